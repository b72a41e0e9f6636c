// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMetaType>
#include <QStringList>

namespace LegacyFTB {

/// The list that a pack stands in.
enum class PackType { Public, ThirdParty, Private };

struct Modpack
{
    QString name;
    QString description;
    QString author;
    QStringList oldVersions; ///< all that can be installed, most often with the current one
    QString currentVersion;
    QString mcVersion;
    QString mods; ///< names with ";" between them
    QString logo; ///< a file below "static/" on the server

    // Where the archives of its versions lie.
    QString dir;
    QString zipName;

    bool hadEmptyVersions = false;
    bool broken = false; ///< there is no version to install
    PackType type = PackType::Public;
    QString packCode = {}; ///< of a private pack
};

} // namespace LegacyFTB

Q_DECLARE_METATYPE(LegacyFTB::Modpack)
