// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/AtlPackVersion.h"

#include <memory>
#include <optional>

namespace Meta {
class VersionList;
}

namespace ATLauncher {

/// The questions of an installation to the player. Each call returns when the player has answered.
class UserInteractionSupport
{
public:
    virtual ~UserInteractionSupport() = default;

    /// Returns the names of the mods to install. No value stops the installation.
    virtual std::optional<QStringList> chooseOptionalMods(const PackVersion& version, QList<VersionMod> mods) = 0;
    /// Returns a version of a loader. An empty `gameVersion` stands for any. An empty result stops the installation.
    virtual QString chooseVersion(std::shared_ptr<Meta::VersionList> versions, QString gameVersion) = 0;
    virtual void displayMessage(QString message) = 0;
};

} // namespace ATLauncher
