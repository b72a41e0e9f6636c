// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QString>

class QDebug;

/// A file of a modpack that its platform gives only to people who visit its site. The player fetches it, and the
/// launcher finds it among the player's files.
struct BlockedMod
{
    QString name;
    QString websiteUrl = {};
    QString hash = {}; ///< may be empty
    bool matched = false;
    QString localPath = {}; ///< once it is matched

    QString destinationFolder = {}; ///< below the game folder
    bool installDisabled = false;
    bool moveFromDownloads = false; ///< the player wants no copy to stay among the downloads
};

QDebug operator<<(QDebug debug, const BlockedMod& mod);
