// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QString>

class QDebug;

/// A file of a modpack that can only be downloaded in a browser. The player does that, and the launcher finds the file
/// in the player's folders.
struct BlockedMod
{
    QString name;
    QString websiteUrl = {};
    QString hash = {}; ///< may be empty
    bool matched = false;
    QString localPath = {}; ///< empty unless `matched`

    QString destinationFolder = {}; ///< below the game folder
    bool installDisabled = false;
    bool moveFromDownloads = false; ///< move the file from the downloads folder, not copy it
};

QDebug operator<<(QDebug debug, const BlockedMod& mod);
