// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// Keeps a staging folder from being tidied away by another copy of the launcher, which may have another data folder
/// but the same instances or Java runtimes. The system drops the lock when this process ends.
class StagingLock
{
public:
    explicit StagingLock(const QString& folder);
    ~StagingLock();
    Q_DISABLE_COPY_MOVE(StagingLock)

    /// Where the disk has no locks, neither is true.
    bool isHeld() const { return m_error == 0; }
    bool isHeldElsewhere() const;

private:
    const int m_descriptor;
    const int m_error;
};
