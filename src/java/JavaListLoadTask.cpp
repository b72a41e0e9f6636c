// SPDX-License-Identifier: GPL-3.0-or-later
#include "java/JavaListLoadTask.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "java/JavaInstallList.h"
#include "java/JavaUtils.h"
#include "tasks/ConcurrentTask.h"

#include <algorithm>

// Probes candidate paths through a `ConcurrentTask` and hands the working ones to a list.
// `executeTask` makes one checker for each path and collects the results as they arrive.
// `javaCheckerFinished` runs when the whole job has ended, then sorts, filters and publishes them.
// The task succeeds even when no Java was found.
JavaListLoadTask::JavaListLoadTask(JavaInstallList* list, bool onlyManaged) : m_list(list), m_onlyManaged(onlyManaged)
{
}

void JavaListLoadTask::executeTask()
{
    setStatus(tr("Detecting Java installations..."));
    const QStringList paths = m_onlyManaged ? getKorvelJavaBundle() : JavaUtils::FindJavaPaths();

    const int width = AppServices::instance()->settings()->get("NumberOfConcurrentTasks").toInt();
    m_job = makeShared<ConcurrentTask>("Java detection", width);
    connect(m_job.get(), &Task::finished, this, &JavaListLoadTask::javaCheckerFinished);
    connect(m_job.get(), &Task::progress, this, &Task::setProgress);

    m_results.clear();
    qDebug() << "Probing the following Java paths: ";
    for (int id = 0; id < paths.size(); ++id) {
        // The index serves as the id. Results arrive in the order in which the probes end, and
        // sorting by id brings back the order of `paths`.
        const auto checker = makeShared<JavaChecker>(paths[id], QString(), 0, 0, 0, id);
        connect(checker.get(), &JavaChecker::checkFinished, this,
                [this](const JavaChecker::Result& result) { m_results += result; });
        m_job->addTask(checker);
    }
    m_job->start();
}

void JavaListLoadTask::javaCheckerFinished()
{
    std::sort(m_results.begin(), m_results.end(), [](const auto& a, const auto& b) { return a.id < b.id; });

    qDebug() << "Found the following valid Java installations:";
    QList<BaseVersion::Ptr> javas;
    for (const JavaChecker::Result& result : std::as_const(m_results)) {
        if (result.outcome != JavaChecker::Result::Valid)
            continue;
        auto java = std::make_shared<JavaInstall>(result.runtimeVersion, result.osArch, result.path);
        java->is64Bit = result.is64Bit;
        qDebug() << " " << java->id.toString() << java->arch << java->path;
        javas += java;
    }
    // The `QPointer` becomes null if the list is deleted during the probing.
    if (m_list)
        m_list->updateListData(javas);
    emitSucceeded();
}
