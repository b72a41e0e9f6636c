// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/AtlPackVersion.h"

#include <memory>
#include <optional>

namespace Meta {
class VersionList;
}

namespace ATLauncher {

/// What an installation asks the player. Each call returns when that is answered.
class UserInteractionSupport
{
public:
    virtual ~UserInteractionSupport() = default;

    /// The names of those that shall be installed. No value stops the installation.
    virtual std::optional<QStringList> chooseOptionalMods(const PackVersion& version, QList<VersionMod> mods) = 0;
    /// The version of a loader, for any version of the game when that is null. An empty text stops the installation.
    virtual QString chooseVersion(std::shared_ptr<Meta::VersionList> versions, QString gameVersion) = 0;
    virtual void displayMessage(QString message) = 0;
};

} // namespace ATLauncher
