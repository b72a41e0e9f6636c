// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/CheckUpdateTask.h"

/// Asks CurseForge for the files of each project, and chooses the newest one that fits.
class FlameCheckUpdate : public CheckUpdateTask
{
    Q_OBJECT

public:
    using CheckUpdateTask::CheckUpdateTask;

protected:
    void executeTask() override;

private:
    /// A resource whose newest file only players may download.
    struct Blocked
    {
        Installed installed;
        QString fileId;
    };

    Net::JsonRequest::Ptr createVersionsRequest(const Installed& installed);
    void findUpdate(const Installed& installed, const QJsonDocument& answer);
    void requestDetails();
    Net::JsonRequest::Ptr createChangelogRequest(qsizetype update);
    Net::JsonRequest::Ptr createBlockedProjectsRequest();
    void reportBlocked(const QJsonArray& projects);

    QList<Blocked> m_blocked;
};
