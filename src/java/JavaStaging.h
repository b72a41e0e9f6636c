// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/StagingLock.h"

/// A staging folder in which a Java runtime is installed, beside its final place. An older runtime stays in that place
/// until the new one is complete. A game that runs with the older one keeps its open files.
class JavaStaging
{
public:
    /// Also removes the staging folders that a killed launcher has left beside `place`.
    explicit JavaStaging(const QString& place);
    /// Deletes the new runtime, or the one that it has replaced.
    ~JavaStaging();
    Q_DISABLE_COPY_MOVE(JavaStaging)

    bool isValid() const { return !m_folder.isEmpty(); }
    QString newRuntime() const;
    /// Moves the new runtime into its place. If there is a link, replaces that, and not its target.
    bool commit();

private:
    const QString m_place;
    const QString m_folder;
    const StagingLock m_lock;
};
