// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDateTime>
#include <QString>

/// What the updater program wrote down when it began.
struct UpdateLockInfo
{
    QDateTime timestamp;
    QString from;
    QString to;
    QString target;
    QString data_path;
};

UpdateLockInfo read_lock_File(const QString& path);

/// Tells what an update left behind in the data folder, the working directory. False when the player
/// would rather not go on after one that failed.
bool showUpdateNotes();
