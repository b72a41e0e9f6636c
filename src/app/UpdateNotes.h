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

/// Tells the player how an update went, from the files that it left in the data folder, the working directory. False
/// when the player does not want to go on after a failed one.
bool showUpdateNotes();
