// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/GameUpdateTask.h"

/// Copies the libraries into the instance that old versions of Forge need, but no version file lists. Each library is
/// downloaded once for all instances.
class LegacyFMLLibrariesTask : public GameUpdateTask
{
    Q_OBJECT

public:
    using GameUpdateTask::GameUpdateTask;

    /// The base URL of these files.
    static QString baseUrl();

protected:
    void executeTask() override;

private slots:
    void fmllibsFinished();
    void fmllibsFailed(const QString& reason);

private:
    QStringList m_missing; ///< the files that the instance lacks
};
