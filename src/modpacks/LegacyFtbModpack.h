// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMetaType>
#include <QStringList>

namespace LegacyFTB {

/// The list that contains the pack.
enum class PackType { Public, ThirdParty, Private };

struct Modpack
{
    QString name;
    QString description;
    QString author;
    QStringList oldVersions; ///< all versions to install, usually with the current one
    QString currentVersion;
    QString mcVersion;
    QString mods; ///< names, separated by ";"
    QString logo; ///< a file below "static/" on the server

    // The path of the pack's archives on the server.
    QString dir;
    QString zipName;

    bool hadEmptyVersions = false;
    bool broken = false; ///< there is no version to install
    PackType type = PackType::Public;
    QString packCode = {}; ///< of a private pack
};

} // namespace LegacyFTB

Q_DECLARE_METATYPE(LegacyFTB::Modpack)
