// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/AppServices.h"

#include <QMutexLocker>

#include <atomic>

namespace {
std::atomic<AppServices*> runningServices = nullptr;
}

AppServices::AppServices(QObject* parent) : QObject(parent)
{
    Q_ASSERT(!runningServices);
    runningServices = this;
}

AppServices::~AppServices()
{
    runningServices = nullptr;
}

AppServices* AppServices::instance()
{
    return runningServices;
}

void AppServices::addQSavePath(const QString& prefix)
{
    QMutexLocker lock(&m_savePathsMutex);
    ++m_savePaths[prefix];
}

void AppServices::removeQSavePath(const QString& prefix)
{
    QMutexLocker lock(&m_savePathsMutex);
    if (const auto it = m_savePaths.find(prefix); it != m_savePaths.end() && --*it <= 0)
        m_savePaths.erase(it);
}

bool AppServices::checkQSavePath(const QString& path) const
{
    QMutexLocker lock(&m_savePathsMutex);
    return std::any_of(m_savePaths.keyBegin(), m_savePaths.keyEnd(),
                       [&path](const QString& prefix) { return path.startsWith(prefix); });
}
