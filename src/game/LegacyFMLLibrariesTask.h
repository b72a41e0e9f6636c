// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/GameUpdateTask.h"

/// Gives an old Forge the libraries that it looks for in the instance, and that no version file names. They are
/// downloaded once for all instances.
class LegacyFMLLibrariesTask : public GameUpdateTask
{
    Q_OBJECT

public:
    using GameUpdateTask::GameUpdateTask;

    /// What the addresses of all these files begin with.
    static QString baseUrl();

protected:
    void executeTask() override;

private slots:
    void fmllibsFinished();
    void fmllibsFailed(const QString& reason);

private:
    QStringList m_missing; ///< from the instance
};
