// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// Keeps other copies of the launcher from deleting a staging folder. They may have another data folder but the same
/// instances or Java runtimes. The system releases the lock when this process ends.
class StagingLock
{
public:
    explicit StagingLock(const QString& folder);
    ~StagingLock();
    Q_DISABLE_COPY_MOVE(StagingLock)

    /// Both return false where the file system has no locks.
    bool isHeld() const { return m_error == 0; }
    bool isHeldElsewhere() const;

private:
    const int m_descriptor;
    const int m_error;
};
