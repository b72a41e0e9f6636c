// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FolderWatch.h"

#include <QDebug>
#include <QDir>
#include <QSocketNotifier>

#include <cerrno>
#include <climits>

#include <sys/inotify.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

constexpr auto debounceInterval = 50ms; // collects the changes of many files
constexpr auto folderPollInterval = 1s;

} // namespace

/// Wraps inotify, as `QFileSystemWatcher` does not report when a file has been written. A folder keeps its watch
/// descriptor when it is renamed, and no other folder ever gets the same one.
class FolderWatch::Inotify
{
public:
    Inotify() : m_descriptor(::inotify_init1(IN_NONBLOCK | IN_CLOEXEC)), m_notifier(QSocketNotifier::Read)
    {
        if (!isAvailable())
            return;
        m_notifier.setSocket(m_descriptor);
        m_notifier.setEnabled(true);
        if (m_mounts.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) {
            m_mountNotifier.setSocket(m_mounts.handle());
            m_mountNotifier.setEnabled(true);
        }
    }
    ~Inotify() { close(); }
    Inotify(const Inotify&) = delete;

    /// False once the user's programs have reached a limit of inotify, which may also happen with a later folder.
    bool isAvailable() const { return m_descriptor >= 0; }
    const QSocketNotifier& notifier() const { return m_notifier; }
    /// Activated when a disk is mounted or unmounted, for which inotify has no event.
    const QSocketNotifier& mountNotifier() const { return m_mountNotifier; }

    /// Returns a watch descriptor, negative if there is no folder. Without inotify, it is the time of the last change.
    int watch(const QString& folder)
    {
        if (isAvailable()) {
            constexpr uint32_t changes =
                IN_CREATE | IN_DELETE | IN_MOVE | IN_CLOSE_WRITE | IN_ATTRIB | IN_DELETE_SELF | IN_MOVE_SELF;
            const QByteArray path = QFile::encodeName(folder);
            const int watch = ::inotify_add_watch(m_descriptor, path, changes | IN_ONLYDIR);
            if (watch >= 0 || errno != ENOSPC)
                return watch;
            close();
        }
        const QFileInfo info(folder);
        return info.isDir() ? int(info.lastModified().toMSecsSinceEpoch() & INT_MAX) : -1;
    }
    void forget(int watch) { ::inotify_rm_watch(m_descriptor, watch); }

    /// Returns the watch descriptors of all changed folders, and -1 if the event queue has overflowed.
    QSet<int> readEvents()
    {
        QSet<int> watches;
        alignas(inotify_event) char buffer[16 * 1024];
        for (ssize_t size; (size = ::read(m_descriptor, buffer, sizeof(buffer))) > 0;) {
            for (const char* next = buffer; next < buffer + size;) {
                const auto* event = reinterpret_cast<const inotify_event*>(next);
                watches.insert(event->wd);
                next += sizeof(inotify_event) + event->len;
            }
        }
        return watches;
    }

private:
    void close()
    {
        m_notifier.setEnabled(false);
        if (isAvailable())
            ::close(std::exchange(m_descriptor, -1));
    }

    int m_descriptor;
    QSocketNotifier m_notifier;
    QFile m_mounts{"/proc/self/mountinfo"};
    QSocketNotifier m_mountNotifier{QSocketNotifier::Exception};
};

FolderWatch::FolderWatch(QObject* parent) : QObject(parent)
{
    connect(&m_changeTimer, &QTimer::timeout, this, &FolderWatch::reportChanges);
}

FolderWatch::~FolderWatch() = default;

bool FolderWatch::start(const QStringList& folders)
{
    if (m_inotify)
        return false;
    for (const QString& folder : folders) {
        if (!folder.isEmpty()) // settings may be empty
            m_folders.append(QDir::cleanPath(QFileInfo(folder).absoluteFilePath()));
    }
    m_inotify = std::make_unique<Inotify>();
    for (const QSocketNotifier* notifier : {&m_inotify->notifier(), &m_inotify->mountNotifier()})
        connect(notifier, &QSocketNotifier::activated, this, &FolderWatch::readEvents);
    m_changeTimer.setSingleShot(true);
    m_changeTimer.setInterval(debounceInterval);
    watchFolders();
    m_hasChanged = false;
    return true;
}

bool FolderWatch::stop()
{
    if (!m_inotify)
        return false;
    m_inotify.reset();
    m_changeTimer.stop();
    m_folders.clear();
    m_subfolders.clear();
    m_watches.clear();
    m_parentWatches.clear();
    return true;
}

void FolderWatch::watchSubfolders(const QStringList& subfolders)
{
    if (!m_inotify)
        return;
    m_subfolders = subfolders;
    watchFolders();
    if (m_hasChanged && !m_changeTimer.isActive())
        m_changeTimer.start();
}

void FolderWatch::forgetChanges()
{
    if (!m_inotify)
        return;
    readEvents();
    m_hasChanged = false;
}

/// Renews all watches, as inotify drops those of deleted folders and follows renamed ones.
void FolderWatch::watchFolders()
{
    const QHash<QString, int> old = std::exchange(m_watches, {});
    QSet<int> unused = std::exchange(m_parentWatches, {});
    unused.unite({old.begin(), old.end()});
    for (const QString& folder : m_folders + m_subfolders) {
        m_parentWatches.insert(watchNearestParent(folder));
        const int watch = m_inotify->watch(folder);
        m_watches.insert(folder, watch);
        m_hasChanged = m_hasChanged || watch != old.value(folder, -1);
    }
    unused.subtract(m_parentWatches);
    unused.subtract({m_watches.begin(), m_watches.end()});
    for (const int watch : std::as_const(unused))
        m_inotify->forget(watch);
    if (!m_inotify->isAvailable() && m_changeTimer.isSingleShot())
        startPolling();
}

void FolderWatch::startPolling()
{
    m_changeTimer.setSingleShot(false);
    m_changeTimer.start(folderPollInterval);
    watchFolders(); // replaces the watches that use inotify
}

/// Watches the nearest existing parent folder, to notice when the folder is created, deleted or replaced.
int FolderWatch::watchNearestParent(const QString& folder)
{
    const auto watchNearest = [this, &folder] {
        QString path = folder;
        int watch = -1;
        while (watch < 0 && !QFileInfo(path).isRoot()) {
            path = QFileInfo(path).path();
            watch = m_inotify->watch(path);
        }
        return watch;
    };
    int watch = watchNearest();
    for (int next; (next = watchNearest()) != watch; watch = next) { // a nearer one may have been created meanwhile
    }
    return watch;
}

void FolderWatch::readEvents()
{
    const QSet<int> changed = m_inotify->readEvents();
    m_hasChanged = m_hasChanged || changed.contains(-1) || changed.intersects({m_watches.begin(), m_watches.end()});
    if (!m_changeTimer.isActive())
        m_changeTimer.start();
}

void FolderWatch::reportChanges()
{
    watchFolders();
    if (std::exchange(m_hasChanged, false))
        emit changed();
}
