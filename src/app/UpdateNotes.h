// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDateTime>
#include <QString>

/// The contents of the lock file that the updater writes at its start.
struct UpdateLockInfo
{
    QDateTime timestamp;
    QString from;
    QString to;
    QString target;
    QString data_path;
};

UpdateLockInfo read_lock_File(const QString& path);

/// Shows the result of an update, from the updater's files in the data folder, which is the working directory. Returns
/// false when the player does not want to continue after a failed update.
bool showUpdateResult();
