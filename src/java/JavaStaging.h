// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/StagingLock.h"

/// A staging folder in which a Java runtime is installed, beside its final place. An older runtime stays in that place
/// until the new one is complete. A game that runs with the older one keeps its open files.
class JavaStaging
{
public:
    /// Also removes the staging folders that a killed launcher has left beside `finalPath`.
    explicit JavaStaging(const QString& finalPath);
    /// Deletes the runtime that `commit` has replaced or, without a commit, the new one.
    ~JavaStaging();
    Q_DISABLE_COPY_MOVE(JavaStaging)

    bool isValid() const { return !m_folder.isEmpty(); }
    QString newRuntimePath() const;
    /// Moves the new runtime to its final path. Replaces a link there, not the target of the link.
    bool commit();

private:
    const QString m_finalPath;
    const QString m_folder;
    const StagingLock m_lock;
};
