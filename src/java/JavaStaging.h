// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/StagingLock.h"

/// Where a Java runtime is put together: beside its place, where an older one stays until the new one is complete.
/// A game that runs with the older one keeps the files that it has open.
class JavaStaging
{
public:
    /// Also tidies away what a launcher that was killed has left beside `place`.
    explicit JavaStaging(const QString& place);
    /// Deletes the new runtime, or the one that it has replaced.
    ~JavaStaging();
    Q_DISABLE_COPY_MOVE(JavaStaging)

    bool isValid() const { return !m_folder.isEmpty(); }
    QString newRuntime() const;
    /// Puts the new runtime in place. What lies there may also be a link, whose target stays as it is.
    bool commit();

private:
    const QString m_place;
    const QString m_folder;
    const StagingLock m_lock;
};
