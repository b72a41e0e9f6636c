// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FolderWatch.h"
#include "kit/TemporaryData.h"

#include <QDir>
#include <QScopedValueRollback>
#include <QSignalSpy>
#include <QTest>

#include <climits>
#include <filesystem>
#include <optional>

#include <sched.h>
#include <sys/inotify.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

/// While this object exists, the process cannot open files.
class NoMoreFiles
{
public:
    // Lowers just the soft limit, which may be raised again up to the hard limit without special
    // rights; that is what the destructor relies on. Files that are already open keep working.
    NoMoreFiles()
    {
        ::getrlimit(RLIMIT_NOFILE, &m_limit);
        const rlimit none{0, m_limit.rlim_max};
        ::setrlimit(RLIMIT_NOFILE, &none);
    }
    ~NoMoreFiles() { ::setrlimit(RLIMIT_NOFILE, &m_limit); }
    NoMoreFiles(const NoMoreFiles&) = delete;

private:
    rlimit m_limit = {};
};

int freeWatches = INT_MAX; ///< how many more the system grants

} // namespace

/// Replaces the system's function, whose limit is shared by all programs of the user.
extern "C" int inotify_add_watch(int inotify, const char* path, uint32_t changes) noexcept
{
    // Passes the call on while the budget lasts. Afterwards it answers like a system whose limit
    // is reached, with -1 and ENOSPC, so the shortage can be produced at a chosen moment.
    if (freeWatches > 0) {
        --freeWatches;
        // Goes straight to the kernel, since calling the function by its name would end up here
        // again.
        return int(::syscall(SYS_inotify_add_watch, inotify, path, changes));
    }
    errno = ENOSPC;
    return -1;
}

// Changes files below game/mods in a new temporary folder and checks which changes make
// FolderWatch send its signal. Waiting on the spy runs the event loop until a signal comes or the
// time is over, so a false result of a short wait means silence. Before a change is made, the
// signals of the previous one have to be waited for, or they would be taken for the new ones.
class tst_FolderWatch : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        QDir().mkpath("game/mods");
    }
    void cleanup() { m_data.reset(); } // before the next `init`, as this restores the working directory

    void tellsWhatHappensToTheFolders_data()
    {
        // A row is a list of steps. Each step has to cause exactly one signal, even if it changes
        // several things, like removing a folder and making it again.
        QTest::addColumn<QList<std::function<void()>>>("steps");
        const auto rows = QList<std::pair<const char*, QList<std::function<void()>>>>{
            {"files", {[] { write("game/mods/a.jar"); }, [] { QFile::remove("game/mods/a.jar"); }}},
            {"folder that was missing",
             {[] { QDir().mkpath("game/mods/.index"); }, [] { write("game/mods/.index/a.pw.toml"); }}},
            {"made again", {&remakeMods, [] { write("game/mods/a.jar"); }}},
            {"replaced", {&replaceMods, [] { write("game/mods/a.jar"); }}},
            {"gone with the folder above",
             {[] { QDir("game").removeRecursively(); }, [] { QDir().mkpath("game/mods/.index"); },
              [] { write("game/mods/.index/a.pw.toml"); }}},
        };
        for (const auto& [name, steps] : rows)
            QTest::newRow(name) << steps;
    }
    void tellsWhatHappensToTheFolders()
    {
        QFETCH(QList<std::function<void()>>, steps);
        FolderWatch watch;
        // Stopping fails if nothing is being watched, and starting fails while a watch is running.
        QVERIFY(!watch.stop());
        // An empty path and a folder that does not exist yet must not keep the watch from
        // starting.
        QVERIFY(watch.start({"", "game/mods/.index", "game/mods"}));
        QVERIFY(!watch.start({"game/mods"}));
        QSignalSpy changes(&watch, &FolderWatch::changed);
        for (const auto& step : std::as_const(steps)) {
            step();
            QVERIFY(changes.wait());
            QVERIFY(!changes.wait(150)); // only one signal for all changes
        }
        write("game/options.txt");
        QVERIFY(watch.stop());
        write("game/mods/b.jar");
        QVERIFY(!changes.wait(150));
        // Neither the file beside the folder nor the change after stop may add to the one signal
        // per step.
        QCOMPARE(changes.size(), steps.size());
    }

    void tellsWhenADiskIsMountedThere()
    {
        if (::unshare(CLONE_NEWNS) != 0 || ::mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0)
            QSKIP("This user may not mount disks");
        FolderWatch watch;
        watch.start({"game/mods"});
        QSignalSpy changes(&watch, &FolderWatch::changed);
        // Another folder now lies at the same path. The write that follows must be noticed there,
        // so the watch has to move to the new one. Unmounting brings the old folder back and
        // counts as a change again.
        QCOMPARE(::mount("none", "game/mods", "tmpfs", 0, nullptr), 0); // visible to this process only
        QVERIFY(changes.wait());
        write("game/mods/a.jar");
        QVERIFY(changes.wait());
        QCOMPARE(::umount2("game/mods", MNT_DETACH), 0);
        QVERIFY(changes.wait());
    }

    void forgetsWhatTheCallerHasWritten()
    {
        FolderWatch watch;
        watch.start({"game/mods"});
        QSignalSpy changes(&watch, &FolderWatch::changed);
        write("game/mods/a.jar");
        // Follows the write directly, without the event loop running in between, so the change is
        // still waiting to be reported and can be dropped. Later changes must be reported as
        // usual.
        watch.forgetChanges();
        QVERIFY(!changes.wait(150));
        write("game/mods/b.jar");
        QVERIFY(changes.wait());
    }

    void ignoresTheFilesBeside()
    {
        FolderWatch watch;
        watch.start({"game/mods"});
        QSignalSpy changes(&watch, &FolderWatch::changed);
        // Lies in the folder above the watched one. That folder matters only as far as game/mods
        // itself appears or disappears.
        write("game/options.txt");
        QVERIFY(!changes.wait(150));
    }

    void tellsWhenAFileIsWritten()
    {
        write("game/mods/old.jar");
        FolderWatch watch;
        watch.start({"game/mods"});
        QSignalSpy changes(&watch, &FolderWatch::changed);
        // No name appears or disappears here, so the change of the content alone has to be enough.
        write("game/mods/old.jar"); // overwritten in place
        QVERIFY(changes.wait());
        QFile file("game/mods/new.jar");
        QVERIFY(file.open(QIODevice::WriteOnly));
        QVERIFY(changes.wait());
        // Written data does not count while the file is open. The creation was reported before,
        // and the next signal comes when the file is closed and therefore complete.
        QVERIFY(file.write("all") && file.flush());
        QVERIFY(!changes.wait(150));
        file.close();
        QVERIFY(changes.wait());
        QVERIFY(!changes.wait(150));
    }

    void looksInsideFoundFolders()
    {
        QDir().mkpath("game/mods/pack/assets");
        FolderWatch watch;
        watch.start({"game/mods"});
        QSignalSpy changes(&watch, &FolderWatch::changed);
        // Asking twice for the same folder must not disturb the watch.
        for (int i = 0; i < 2; ++i)
            watch.watchSubfolders({m_data->path("game/mods/pack")});
        QVERIFY(changes.wait()); // the folder may have changed since it was found
        write("game/mods/pack/pack.mcmeta");
        QVERIFY(changes.wait());
        // Lies one level deeper than the folder that was named, so it must not be reported.
        write("game/mods/pack/assets/picture");
        // The list replaces the earlier one, so an empty list ends the watch on pack and the write
        // below goes unnoticed.
        watch.watchSubfolders({});
        write("game/mods/pack/pack.mcmeta");
        QVERIFY(!changes.wait(150));
    }

    void managesWhenTheSystemHasNoWatchesLeft_data()
    {
        QTest::addColumn<int>("freeAtStart");
        QTest::addColumn<bool>("hasInotify");
        // The number is the budget for the function above: two watches are granted during start
        // and the next is refused. The second row has plenty until the test takes them away, and
        // the third cannot even open inotify.
        QTest::newRow("used up at the start") << 2 << true;
        QTest::newRow("used up later") << INT_MAX << true;
        QTest::newRow("not even inotify") << 0 << false;
    }
    void managesWhenTheSystemHasNoWatchesLeft()
    {
        QFETCH(const int, freeAtStart);
        QFETCH(const bool, hasInotify);
        QDir().mkpath("game/mods/pack");
        for (const char* folder : {"game/mods", "game/mods/pack"})
            std::filesystem::last_write_time(folder, {}); // else the next change may have the same time
        FolderWatch watch;
        // Sets the budget for this test and puts the old value back when the function ends, also
        // when a failed check leaves it early.
        const QScopedValueRollback limit(freeWatches, freeAtStart);
        {
            // The optional makes the limit on open files depend on the row. It ends with this
            // block, so it affects just the start of the watch, and later steps can open files
            // again.
            std::optional<NoMoreFiles> none;
            if (!hasInotify)
                none.emplace();
            watch.start({"game/mods/.index", "game/mods"});
        }
        // From here on no row gets another watch, yet the subfolder named below still has to be
        // followed.
        freeWatches = 0;
        QSignalSpy changes(&watch, &FolderWatch::changed);
        watch.watchSubfolders({m_data->path("game/mods/pack")});
        QVERIFY(changes.wait());
        for (const QString file : {"game/mods/a.jar", "game/mods/pack/pack.mcmeta"}) {
            write(file);
            QVERIFY(changes.wait());
        }
        // Waits longer than the other tests: without new changes there must be silence, even if
        // the folders are not followed by the system's watches.
        QVERIFY(!changes.wait(1200));
    }

private:
    // Makes the file if it is missing, but not its folder, and otherwise adds to it in place. A
    // failed check marks the test as failed but leaves just this helper, and the calling test goes
    // on.
    static void write(const QString& path)
    {
        QFile file(path);
        QVERIFY(file.open(QIODevice::Append) && file.write("more"));
    }
    // Afterwards the path is the same but the folder is a new one, so a watch on the old folder no
    // longer sees anything.
    static void remakeMods()
    {
        QDir("game/mods").removeRecursively();
        QDir().mkpath("game/mods");
    }
    // Unlike in remakeMods, the old folder lives on under another name. A watch that belongs to
    // the folder and not to its path would stay with it and miss the new file.
    static void replaceMods()
    {
        QDir().rename("game/mods", "game/mods-old");
        QDir().mkpath("game/mods");
    }

    std::unique_ptr<TemporaryData> m_data;
};

// Runs the tests with an event loop, which the spies need for waiting, but without a display.
QTEST_GUILESS_MAIN(tst_FolderWatch)
#include "tst_FolderWatch.moc"
