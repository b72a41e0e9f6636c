// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FolderWatch.h"
#include "kit/TemporaryData.h"

#include <QDir>
#include <QSignalSpy>
#include <QTest>

#include <filesystem>

#include <sys/resource.h>

namespace {

/// While it lives, this process cannot open anything.
class NoMoreFiles
{
public:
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

} // namespace

class tst_FolderWatch : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        QDir().mkpath("game/mods");
    }
    void cleanup() { m_data.reset(); } // before the next one, as each goes back to the folder before it

    void tellsWhatHappensToTheFolders_data()
    {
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
        QVERIFY(!watch.stop());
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
        QCOMPARE(changes.size(), steps.size());
    }

    void ignoresTheFilesBeside()
    {
        FolderWatch watch;
        watch.start({"game/mods"});
        QSignalSpy changes(&watch, &FolderWatch::changed);
        write("game/options.txt");
        QVERIFY(!changes.wait(150));
    }

    void tellsWhenAFileIsWritten()
    {
        write("game/mods/old.jar");
        FolderWatch watch;
        watch.start({"game/mods"});
        QSignalSpy changes(&watch, &FolderWatch::changed);
        write("game/mods/old.jar"); // in place
        QVERIFY(changes.wait());
        QFile file("game/mods/new.jar");
        QVERIFY(file.open(QIODevice::WriteOnly));
        QVERIFY(changes.wait());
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
        for (int i = 0; i < 2; ++i)
            watch.watchInside({m_data->path("game/mods/pack")});
        QVERIFY(changes.wait()); // the folder may have changed since it was found
        write("game/mods/pack/pack.mcmeta");
        QVERIFY(changes.wait());
        write("game/mods/pack/assets/picture");
        watch.watchInside({});
        write("game/mods/pack/pack.mcmeta");
        QVERIFY(!changes.wait(150));
    }

    void managesWhenTheSystemHasNoWatchesLeft()
    {
        std::filesystem::last_write_time("game/mods", {}); // else the next change may have the same time
        FolderWatch watch;
        {
            const NoMoreFiles none;
            watch.start({"game/mods/.index", "game/mods"});
        }
        QSignalSpy changes(&watch, &FolderWatch::changed);
        write("game/mods/a.jar");
        QVERIFY(changes.wait());
        QVERIFY(!changes.wait(1200));
    }

private:
    static void write(const QString& path)
    {
        QFile file(path);
        QVERIFY(file.open(QIODevice::Append) && file.write("more"));
    }
    static void remakeMods()
    {
        QDir("game/mods").removeRecursively();
        QDir().mkpath("game/mods");
    }
    static void replaceMods()
    {
        QDir().rename("game/mods", "game/mods-old");
        QDir().mkpath("game/mods");
    }

    std::unique_ptr<TemporaryData> m_data;
};

QTEST_GUILESS_MAIN(tst_FolderWatch)
#include "tst_FolderWatch.moc"
