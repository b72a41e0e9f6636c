// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/BlockedModFinder.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "modplatform/Hashing.h"
#include "tasks/ConcurrentTask.h"
#include "tasks/WorkerTask.h"

#include <QDateTime>
#include <QDirIterator>
#include <QRegularExpression>

using namespace std::chrono_literals;

/// A file that may be one of the mods.
struct BlockedModFinder::Candidate
{
    QString path;
    FileState state;
    bool mayBeIncomplete = false; ///< changed within the last `minimumFileAge`
    int mod = -1;                 ///< the index of the mod with that name, or -1
};

// The result that a search on the worker thread hands to `startHashing`.
struct BlockedModFinder::Findings
{
    QStringList folders;
    QList<Candidate> files;
};

namespace {

constexpr auto minimumFileAge = 2s;

QVariant setting(const char* id)
{
    return AppServices::instance()->settings()->get(id);
}

/// Makes file names comparable, as sites and browsers replace some of their characters.
QString normalizedName(QString name)
{
    // "Foo-Bar_1.2.jar" becomes "foo bar 1 2 jar". The dot before the extension turns into a space
    // too, which `withoutCopyNumber` relies on.
    for (QChar& letter : name)
        letter = QStringView(u"-+._").contains(letter) ? QChar(' ') : letter.toLower();
    // Collapses runs of spaces, so "Foo - Bar.jar" and "Foo-Bar.jar" compare equal.
    return name.simplified();
}

/// Removes the number that browsers add to a duplicate file: "mod (1).jar", "mod-1.jar".
QString withoutCopyNumber(QString name)
{
    // Expects a normalized name and removes only a number right before the extension: "mod (1)
    // jar" and "mod 1 jar" both become "mod jar", while "mod 1 2 jar" becomes "mod 1 jar".
    static const QRegularExpression number("( ?\\(\\d+\\)| \\d+)(?= \\w+$)");
    return name.remove(number);
}

/// Adds readable folders. The map's values tell whether the subfolders were added, too.
void collectReadableFolders(QMap<QString, bool>& folders, const QString& path, bool isRecursive,
                            const IsAborted& isAborted)
{
    const QFileInfo info(path);
    const QString folder = info.canonicalFilePath(); // links may lead in circles
    const auto known = folders.constFind(folder);
    // A folder that was added without its subfolders is visited again when they are wanted now.
    const bool isKnown = known != folders.constEnd() && (*known || !isRecursive);
    if (isKnown || !info.isDir() || !info.isReadable() || isAborted())
        return;
    // Must precede the recursion: a link back to this folder then finds it known and ends there.
    folders.insert(folder, isRecursive);
    if (!isRecursive)
        return;
    for (const QString& name : QDir(folder).entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Unsorted))
        collectReadableFolders(folders, FS::PathCombine(folder, name), true, isAborted);
}

} // namespace

/// Searches the folders, on a worker thread.
struct BlockedModFinder::Search
{
    // Copies of the finder's members, so the worker thread never touches the originals.
    QMap<QString, bool> folders;
    QHash<QString, int> modsByName;
    QSet<QString> addedFiles;

    Findings operator()(const IsAborted& isAborted) const
    {
        QMap<QString, bool> readable;
        for (auto folder = folders.begin(); folder != folders.end(); ++folder)
            collectReadableFolders(readable, folder.key(), *folder, isAborted);

        Findings findings;
        // Map keys are unique and sorted, so overlapping watch paths do not list a folder twice.
        findings.folders = readable.keys();
        for (const QString& folder : std::as_const(findings.folders)) {
            // Not recursive, because wanted subfolders are already in the list.
            QDirIterator files(folder, QDir::Files | QDir::Hidden);
            while (files.hasNext() && !isAborted()) {
                const QString path = files.next();
                const int mod = findByName(files.fileName());
                if (mod >= 0 || addedFiles.contains(path))
                    findings.files.append(toCandidate(files.fileInfo(), mod));
            }
        }
        return findings;
    }

    int findByName(const QString& fileName) const
    {
        const QString name = normalizedName(fileName);
        // The full name goes first, since a trailing number may belong to the real name, as in
        // "mod-1.2.jar".
        const int mod = modsByName.value(name, -1);
        return mod >= 0 ? mod : modsByName.value(withoutCopyNumber(name), -1);
    }

    static Candidate toCandidate(const QFileInfo& file, int mod)
    {
        const FileState state = sizeAndTimeOf(file);
        // The absolute value also treats a time slightly in the future as recent. A file changed
        // 1.5 s ago may be incomplete, one changed 2 s ago is not.
        const auto age = std::chrono::milliseconds(QDateTime::currentMSecsSinceEpoch() - state.time);
        return {.path = file.filePath(),
                .state = state,
                .mayBeIncomplete = std::chrono::abs(age) < minimumFileAge,
                .mod = mod};
    }
};

BlockedModFinder::FileState BlockedModFinder::sizeAndTimeOf(const QFileInfo& file)
{
    return {file.size(), file.lastModified().toMSecsSinceEpoch()};
}

// Keeps a reference to `mods` and indexes into it, so the list must outlive the finder and must
// not be resized or reordered meanwhile.
BlockedModFinder::BlockedModFinder(QList<BlockedMod>& mods, const QString& hashType)
    : m_mods(mods), m_hashType(hashType)
{
    // Runs backwards because `insert` overwrites: if mods 0 and 3 share a name, 0 remains.
    for (int i = int(mods.size()) - 1; i >= 0; --i)
        m_modsByName.insert(normalizedName(mods[i].name), i);
    m_nextScan.setSingleShot(true);
    m_nextScan.setTimerType(Qt::PreciseTimer); // coarse timers may fire early, before the minimum file age
    connect(&m_nextScan, &QTimer::timeout, this, &BlockedModFinder::scanPaths);
    connect(&m_watch, &FolderWatch::changed, this, &BlockedModFinder::scanPaths);
}

BlockedModFinder::~BlockedModFinder()
{
    stop();
}

void BlockedModFinder::start()
{
    watchPath(setting("DownloadsDir").toString(), setting("DownloadsDirWatchRecursive").toBool());
    watchPath(setting("CentralModsDir").toString(), true);
    m_watch.start(m_folders.keys());
}

void BlockedModFinder::stop()
{
    m_watch.stop();
    m_nextScan.stop();
    if (m_task) {
        // Disconnects before aborting, so that the abort cannot call back into the finder and
        // start another scan.
        m_task->disconnect(this);
        m_task->abort();
        m_task.reset();
    }
}

void BlockedModFinder::watchPath(const QString& folder, bool isRecursive)
{
    if (folder.isEmpty()) // some settings are empty by default
        return;
    if (QFileInfo(folder).isReadable())
        qDebug() << "[Blocked Mods Dialog] Adding Watch Path:" << folder;
    else
        qWarning() << "[Blocked Mods Dialog] Failed to add Watch Path (unable to read):" << folder;
    // A new path starts as false, and `|=` can only switch recursion on, so adding a folder again
    // never narrows its search. Unreadable folders are registered too and get searched once they
    // become readable.
    bool& isAlreadyRecursive = m_folders[QFileInfo(folder).absoluteFilePath()];
    isAlreadyRecursive |= isRecursive;
    // Runs after control returns to the event loop, so several calls in a row cause one scan.
    m_nextScan.start(0);
}

void BlockedModFinder::addFile(const QString& path)
{
    const QFileInfo file(path);
    if (file.isDir()) {
        watchPath(path);
        return;
    }
    // Has the same form as the paths in `Search`, a canonical folder plus the file name; otherwise
    // the lookup there would miss the file.
    m_addedFiles.insert(FS::PathCombine(file.dir().canonicalPath(), file.fileName()));
    watchPath(file.path());
}

// Runs one pass: check old matches, search the folders on a worker, then hash what was found.
// `m_task` is set during both later phases, so a call in that time only notes that another pass is
// needed, and `hashTaskFinished` starts it.
void BlockedModFinder::scanPaths()
{
    // Comes first so that a mod whose file has vanished can be matched again in the same pass.
    validateMatchedMods();
    m_isRescanPending = m_task != nullptr;
    if (m_task)
        return;
    const auto search = makeShared<WorkerTask<Findings>>(Search{m_folders, m_modsByName, m_addedFiles});
    // Captures a raw pointer, as a shared one stored in the task's own connection would keep the
    // task alive.
    connect(search.get(), &Task::succeeded, this, [this, search = search.get()] { startHashing(search->result()); });
    m_task = search;
    search->start();
}

/// Starts to hash the files that were found.
void BlockedModFinder::startHashing(const Findings& findings)
{
    // The configured folders are included because the findings lack those that could not be read.
    m_watch.watchSubfolders(m_folders.keys() + findings.folders);
    if (m_watchedFolders != findings.folders) {
        m_watchedFolders = findings.folders;
        emit changed();
    }

    const auto batch = makeShared<ConcurrentTask>("MakeHashesTask", setting("NumberOfConcurrentTasks").toInt());
    for (const Candidate& file : findings.files) {
        // Looks again once the file has had time to settle. A scan that is already due is not
        // postponed.
        if (file.mayBeIncomplete && !m_nextScan.isActive())
            m_nextScan.start(minimumFileAge);
        if (!matchWithoutHashing(file))
            batch->addTask(buildHashTask(file));
    }
    connect(batch.get(), &Task::finished, this, &BlockedModFinder::hashTaskFinished);
    m_task = batch;
    batch->start();
}

void BlockedModFinder::hashTaskFinished()
{
    // Must come before `scanPaths`, which would otherwise see a running task and only mark itself
    // pending again.
    m_task.reset();
    if (m_isRescanPending)
        scanPaths();
}

/// Returns false when the file has to be hashed.
bool BlockedModFinder::matchWithoutHashing(const Candidate& file)
{
    // A file that already serves one mod is not offered to another.
    const auto hasFile = [&file](const BlockedMod& mod) { return mod.matched && mod.localPath == file.path; };
    if (std::ranges::any_of(m_mods, hasFile))
        return true;

    BlockedMod* const mod = file.mod < 0 ? nullptr : &m_mods[file.mod];
    const QString name = QFileInfo(file.path).fileName();
    // Without a hash only the name can decide, so it must be equal apart from case; the looser
    // normalized match is not enough.
    if (mod && !mod->matched && mod->hash.isEmpty() && mod->name.compare(name, Qt::CaseInsensitive) == 0) {
        if (!file.mayBeIncomplete && file.state.size > 0) { // otherwise the download may have just begun
            qDebug() << "[Blocked Mods Dialog] Name match found:" << mod->name << "| From path:" << file.path;
            match(*mod, file);
        }
        // Also reached when the file is still too new or empty: hashing would not help, and a
        // later scan decides.
        return true;
    }

    // An unknown path gives an empty hash. A different size or time makes the stored hash
    // outdated.
    const Digest known = m_digests.value(file.path);
    if (known.hash.isEmpty() || known.state != file.state)
        return false;
    checkMatchHash(known.hash, file);
    return true;
}

Task::Ptr BlockedModFinder::buildHashTask(const Candidate& file)
{
    const auto hasher = Hashing::createHasher(file.path, m_hashType);
    connect(hasher.get(), &Hashing::Hasher::resultsReady, this, [this, file](const QString& hash) {
        // A recent file may still change without a visible difference in size or time, so its hash
        // is not stored. It is still compared, since a matching hash shows that the content is
        // complete.
        if (!file.mayBeIncomplete)
            m_digests.insert(file.path, {file.state, hash});
        checkMatchHash(hash, file);
    });
    connect(hasher.get(), &Task::failed, this,
            [path = file.path] { qWarning() << "[Blocked Mods Dialog] Failed to hash path:" << path; });
    return hasher;
}

// Takes the first unmatched mod with this hash. If two mods share a hash, the first file goes to
// one and a second file to the other.
void BlockedModFinder::checkMatchHash(const QString& hash, const Candidate& file)
{
    const auto isMissing = [&hash](const BlockedMod& mod) {
        return !mod.matched && mod.hash.compare(hash, Qt::CaseInsensitive) == 0;
    };
    const auto mod = std::ranges::find_if(m_mods, isMissing);
    if (mod == m_mods.end())
        return;
    qDebug() << "[Blocked Mods Dialog] Hash match found:" << mod->name << hash << "| From path:" << file.path;
    match(*mod, file);
}

void BlockedModFinder::match(BlockedMod& mod, const Candidate& file)
{
    mod.matched = true;
    mod.localPath = file.path;
    // This state was recorded before hashing, so a change made during hashing is noticed by the
    // next validation.
    m_foundStates.insert(file.path, file.state);
    if (setting("MoveModsFromDownloadsDir").toBool()) {
        // Candidates lie in canonical folders, so the downloads folder must be resolved too. The
        // result is empty if it does not exist.
        const QString downloads = QFileInfo(setting("DownloadsDir").toString()).canonicalFilePath();
        mod.moveFromDownloads = !downloads.isEmpty() && FS::isInside(downloads, file.path);
    }
    emit changed();
}

void BlockedModFinder::validateMatchedMods()
{
    for (BlockedMod& mod : m_mods) {
        const QFileInfo file(mod.localPath);
        const FileState state = sizeAndTimeOf(file);
        // A match without a recorded state defaults to the current one, so it only has to exist as
        // a file.
        if (!mod.matched || (file.isFile() && m_foundStates.value(mod.localPath, state) == state))
            continue;
        qDebug() << "[Blocked Mods Dialog] File" << mod.localPath << "for mod" << mod.name
                 << "has vanished or changed! marking as not matched.";
        mod.localPath.clear();
        mod.matched = false;
        emit changed();
    }
}
