// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// Keeps a staging folder from being tidied away by another copy of the launcher, which may have another data folder
/// but the same instances. The system drops the lock when this process ends.
class StagingLock
{
public:
    explicit StagingLock(const QString& folder);
    ~StagingLock();
    Q_DISABLE_COPY_MOVE(StagingLock)

    bool isHeldElsewhere() const { return m_heldElsewhere; }

private:
    const int m_descriptor;
    const bool m_heldElsewhere;
};
