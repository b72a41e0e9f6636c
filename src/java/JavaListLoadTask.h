// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "java/JavaChecker.h"

#include <QPointer>

class ConcurrentTask;
class JavaInstallList;

/// Checks every path where a `java` may be, and fills a list with those that work.
class JavaListLoadTask : public Task
{
    Q_OBJECT

public:
    JavaListLoadTask(JavaInstallList* list, bool onlyManaged);

protected:
    void executeTask() override;

private slots:
    void javaCheckerFinished();

private:
    shared_qobject_ptr<ConcurrentTask> m_job;
    const QPointer<JavaInstallList> m_list;
    QList<JavaChecker::Result> m_results;
    const bool m_onlyManaged;
};
