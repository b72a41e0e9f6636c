// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FolderWatch.h"

#include <QDir>

using namespace std::chrono_literals;

namespace {

constexpr auto pauseForMore = 50ms; // many files come at once
constexpr auto timeToGrow = 2s;

QString nearestFolder(QString path)
{
    while (!QFileInfo(path).isDir() && !QFileInfo(path).isRoot())
        path = QFileInfo(path).path();
    return path;
}

} // namespace

FolderWatch::FolderWatch(QObject* parent) : QObject(parent)
{
    m_changeTimer.setSingleShot(true);
    m_changeTimer.setInterval(pauseForMore);
    connect(&m_changeTimer, &QTimer::timeout, this, &FolderWatch::tellChanges);
    m_youngFilesTimer.setSingleShot(true);
    m_youngFilesTimer.setInterval(timeToGrow);
    connect(&m_youngFilesTimer, &QTimer::timeout, this, &FolderWatch::lookAgain);
}

bool FolderWatch::start(const QStringList& folders)
{
    if (m_watcher)
        return false;
    for (const QString& folder : folders)
        m_folders.append(QDir::cleanPath(QFileInfo(folder).absoluteFilePath()));
    m_folders.removeDuplicates();
    m_folders.sort(); // so that a folder comes before those in it
    m_watcher = std::make_unique<QFileSystemWatcher>();
    connect(m_watcher.get(), &QFileSystemWatcher::directoryChanged, this, [this](const QString& path) {
        m_hasChanged = m_hasChanged || m_folders.contains(path);
        if (!m_changeTimer.isActive())
            m_changeTimer.start();
    });
    watchFolders();
    m_hasChanged = false;
    return true;
}

bool FolderWatch::stop()
{
    if (!m_watcher)
        return false;
    m_watcher.reset();
    m_changeTimer.stop();
    m_youngFilesTimer.stop();
    m_folders.clear();
    m_births.clear();
    m_youngFiles.clear();
    return true;
}

/// The system forgets a folder that is deleted, and follows one that is renamed.
void FolderWatch::watchFolders()
{
    QStringList watched = m_folders;
    for (const QString& folder : std::as_const(m_folders)) {
        watched.append(watchAbove(folder));
        const QFileInfo info(folder);
        const auto birth = info.isDir() ? std::optional(info.birthTime()) : std::nullopt;
        if (m_births.value(folder) != birth) {
            m_births[folder] = birth;
            m_hasChanged = true;
            m_watcher->removePath(folder);
        }
        if (birth)
            m_watcher->addPath(folder);
    }
    const QStringList paths = m_watcher->directories();
    for (const QString& path : paths) {
        if (!watched.contains(path))
            m_watcher->removePath(path);
    }
}

/// Watches the folder above, or the nearest one that is there, which tells when this one comes, goes or is replaced.
QString FolderWatch::watchAbove(const QString& folder)
{
    const QString above = QFileInfo(folder).path();
    QString watched;
    for (QString path; (path = nearestFolder(above)) != watched; watched = path) // the next one may come meanwhile
        m_watcher->addPath(path);
    return watched;
}

void FolderWatch::tellChanges()
{
    watchFolders();
    if (std::exchange(m_hasChanged, false))
        emit changed();
}

void FolderWatch::lookAgainAt(const QFileInfoList& files)
{
    if (!m_watcher)
        return;
    m_youngFiles.clear();
    const QDateTime grownUp = QDateTime::currentDateTime() - timeToGrow;
    std::copy_if(files.begin(), files.end(), std::back_inserter(m_youngFiles),
                 [&grownUp](const QFileInfo& file) { return file.lastModified() > grownUp; });
    if (!m_youngFiles.isEmpty())
        m_youngFilesTimer.start();
}

void FolderWatch::lookAgain()
{
    const QFileInfoList files = std::exchange(m_youngFiles, {});
    const bool haveChanged = std::any_of(files.begin(), files.end(), [](const QFileInfo& old) {
        const QFileInfo file(old.filePath());
        return file.size() != old.size() || file.lastModified() != old.lastModified();
    });
    if (haveChanged)
        emit changed();
}
