// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceUpdate.h"

#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/TemporaryData.h"

#include <QTest>

namespace {

/// Thrown in a step, to leave the files as a killed launcher would.
struct Killed
{
};

// Gives a progress callback that throws once the given number of files is done. The exception
// leaves place() with no chance to undo anything, so the files stay as they are at that moment.
ReportProgress killedAfter(qsizetype count)
{
    return [count](const QString&, qint64 done, qint64) {
        if (done == count)
            throw Killed();
    };
}

// Turns names within the instance into the full paths that place() expects for obsolete files.
QStringList absolutePaths(QStringList files)
{
    for (QString& file : files)
        file = QDir::current().absoluteFilePath("instances/old/" + file);
    return files;
}

} // namespace

// Calls the steps of an update directly: place() puts the new files in, finish() puts the new
// settings in, and cleanUpOrRestore() ends the update. What the last one does depends on how far
// the others came: after finish() it deletes the backups, before that it brings the old files
// back.
class tst_InstanceUpdate : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_root = m_data->path("instances/old");
        m_staging = m_data->path("instances/.tmp/next");
        // Target of the links in the tests. Its file must keep its content whatever happens to the
        // links.
        makeFiles("elsewhere", {"a"});
    }
    void cleanup() { m_data.reset(); }

    void replacesAllOrNothing_data()
    {
        QTest::addColumn<QStringList>("old"); // "link" leads to another folder
        QTest::addColumn<QStringList>("next");
        QTest::addColumn<QStringList>("obsolete");
        QTest::addColumn<QStringList>("updated");
        const auto row = [](const char* name, const QStringList& old, const QStringList& next,
                            const QStringList& obsolete,
                            const QStringList& updated) { QTest::newRow(name) << old << next << obsolete << updated; };
        row("files", {"gone", "kept", "same"}, {"added/x", "same"}, {"gone"}, {"added/", "added/x", "kept", "same"});
        // "x" can become a file because all files in it are obsolete; empty folders such as
        // "x/empty/" don't prevent it. A name that ends in a slash stands for an empty folder.
        row("a file for a folder", {"x/a", "x/deep/b", "x/empty/"}, {"x"}, {"x/a", "x/deep/b"}, {"x"});
        row("a file for an empty folder", {"x/"}, {"x"}, {}, {"x"});
        row("a folder for a file", {"x"}, {"x/a", "x/deep/b"}, {"x"}, {"x/", "x/a", "x/deep/", "x/deep/b"});
        // The obsolete file is reached through the link. The link is replaced by a file, while "a"
        // in the other folder stays.
        row("a file for a linked folder", {"link"}, {"link"}, {"link/a"}, {"link"});
        // "x" was a file of the old version, but is now a folder with a file of the player, so it
        // isn't removed.
        row("a folder that has taken the place of a file", {"x/mine"}, {"y"}, {"x"}, {"x/", "x/mine", "y"});
    }
    void replacesAllOrNothing()
    {
        QFETCH(QStringList, old);
        QFETCH(QStringList, next);
        QFETCH(QStringList, obsolete);
        QFETCH(QStringList, updated);
        makeInstance(old);
        const QStringList before = listingOf(m_root);
        // Breaks the update off after each file in turn. With two new files, it is killed once
        // after the first and once after the second.
        for (qsizetype last = 1; last <= next.size(); ++last) {
            makeFiles(m_staging, next);
            QVERIFY_THROWS_EXCEPTION(
                Killed, InstanceUpdate::place(
                            m_staging, m_root, absolutePaths(obsolete), [] { return false; }, killedAfter(last)));
            QVERIFY(listingOf(m_root) != before);
            QVERIFY(InstanceUpdate::cleanUpOrRestore(m_staging));
            QStringList restored = listingOf(m_root);
            restored.removeAll("added/"); // empty folders may remain
            QCOMPARE(restored, before);
            // Removes the folder that may remain, so that each round starts from the same state.
            FS::deletePath(m_root + "/added");
        }

        makeFiles(m_staging, next);
        QVERIFY(place(obsolete).isDone);
        // Only the files of the game were staged, without instance.cfg. A failed finish() keeps
        // the old settings, and the update can still be undone.
        QVERIFY(!InstanceUpdate::finish(m_staging, m_root)); // the new settings are missing
        QCOMPARE(contentOf(m_root + "/instance.cfg"), "old");
        QVERIFY(InstanceUpdate::cleanUpOrRestore(m_staging));
        // Adds just the settings. The other files have to be in the staging folder still, as the
        // final place() takes them from there: undoing an update must not use them up.
        makeFiles(m_staging, {"instance.cfg"});
        const auto abort = [] { return true; };
        // An abort is reported as not done, and the old files are there again without a call of
        // cleanUpOrRestore().
        QVERIFY(!InstanceUpdate::place(m_staging, m_root, absolutePaths(obsolete), abort, [](auto...) {}).isDone);
        FS::deletePath(m_root + "/added");
        QCOMPARE(listingOf(m_root), before);

        QVERIFY(place(obsolete).isDone);
        QCOMPARE(contentOf(m_root + "/instance.cfg"), "old"); // the launcher may still save settings there
        QVERIFY(InstanceUpdate::finish(m_staging, m_root));
        QVERIFY(InstanceUpdate::cleanUpOrRestore(m_staging));
        // The listing is sorted, so the added name has to be sorted in.
        updated += "instance.cfg";
        updated.sort();
        QCOMPARE(listingOf(m_root), updated);
        QCOMPARE(contentOf(m_root + "/instance.cfg"), "instance.cfg");
        for (const QString& file : next)
            QCOMPARE(contentOf(m_root + '/' + file), file);
        QCOMPARE(contentOf("elsewhere/a"), "a");
    }

    /// The copy has links to the folders of the other instance, or folders of its own with a link for each file.
    void updatesLinkedCopies_data()
    {
        QTest::addColumn<bool>("sharesFolders");
        QTest::newRow("links to folders") << true;
        QTest::newRow("links to files") << false;
    }
    void updatesLinkedCopies()
    {
        QFETCH(bool, sharesFolders);
        makeInstance({});
        makeFiles(m_data->path(), {"original/list", "original/game/mod"});
        if (!sharesFolders)
            makeFiles(m_root, {"game/"});
        // In the first row, "game" is one link to the whole folder. In the second, the copy has
        // its own folder "game" with a link to the file "mod".
        for (const QString entry : {"list", sharesFolders ? "game" : "game/mod"})
            QVERIFY(QFile::link(m_data->path("original/" + entry), m_root + '/' + entry));
        const QStringList before = listingOf(m_root);
        // Tells the versions apart by content: the original files contain "original/list" and
        // "original/game/mod", the staged ones "list" and "game/mod". So "" means new and
        // "original/" means old.
        const auto isIn = [](const QString& folder, const QString& source) {
            return contentOf(folder + "/list") == source + "list" &&
                   contentOf(folder + "/game/mod") == source + "game/mod";
        };

        makeFiles(m_staging, {"list", "game/mod", "instance.cfg"});
        // Two files are the whole update apart from instance.cfg, so it is killed with everything
        // in place but not finished.
        QVERIFY_THROWS_EXCEPTION(Killed,
                                 InstanceUpdate::place(m_staging, m_root, {}, [] { return false; }, killedAfter(2)));
        QVERIFY(isIn(m_root, ""));
        QVERIFY(InstanceUpdate::cleanUpOrRestore(m_staging));
        QCOMPARE(listingOf(m_root), before);
        QVERIFY(isIn("original", "original/"));

        QVERIFY(place({}).isDone && InstanceUpdate::finish(m_staging, m_root) &&
                InstanceUpdate::cleanUpOrRestore(m_staging));
        QVERIFY(isIn(m_root, ""));
        // With shared folders, the update reaches the other instance as well. With links to single
        // files, the links are replaced and the other instance keeps its files.
        QVERIFY(isIn("original", sharesFolders ? "" : "original/"));
        // No backups may remain in the folder that the links lead to.
        QCOMPARE(filesOf("original"), QStringList({"game/mod", "list"}));
    }

    void namesWhatIsInTheWay_data()
    {
        QTest::addColumn<QStringList>("old");
        QTest::addColumn<QStringList>("next");
        QTest::addColumn<QString>("blocker");
        // "x/a" is obsolete, but "x/deep/mine" is not, so "x" can't become a file. "b" is there so
        // that another file may already be in place when the blocker is found.
        QTest::newRow("files in a folder") << QStringList{"x/a", "x/deep/mine"} << QStringList{"b", "x"} << "x";
        QTest::newRow("a linked folder") << QStringList{"x/a", "link"} << QStringList{"link"} << "link";
        QTest::newRow("a link in a folder") << QStringList{"x/a", "x/link"} << QStringList{"x"} << "x";
        QTest::newRow("a file") << QStringList{"deep/x"} << QStringList{"b", "deep/x/a"} << "deep/x";
        QTest::newRow("a file, for an empty folder") << QStringList{"x"} << QStringList{"b", "x/"} << "x";
    }
    void namesWhatIsInTheWay()
    {
        QFETCH(QStringList, old);
        QFETCH(QStringList, next);
        QFETCH(QString, blocker);
        makeInstance(old);
        const QStringList before = listingOf(m_root);
        makeFiles(m_staging, next);
        // The same file is obsolete in each row, even where the instance doesn't have it.
        const InstanceUpdate::Placement placement = place({"x/a"});
        QVERIFY(!placement.isDone);
        QCOMPARE(placement.blocker, m_root + '/' + blocker);
        // A blocked place() has to undo its own changes, as nothing else is called here.
        QCOMPARE(listingOf(m_root), before);
    }

private:
    void makeInstance(const QStringList& files)
    {
        makeFiles(m_root, {"instance.cfg"});
        // Names that end in "link" become links to "elsewhere". The folder around a link has to
        // exist, so a row lists "x/a" before "x/link".
        for (const QString& file : files) {
            if (file.endsWith("link"))
                QVERIFY(QFile::link(m_data->path("elsewhere"), m_root + '/' + file));
            else
                makeFiles(m_root, {file});
        }
        // Gives the settings a content that differs from the staged file, so that a test can see
        // which one is in place.
        QFile settings(m_root + "/instance.cfg");
        QVERIFY(settings.open(QIODevice::WriteOnly) && settings.write("old") > 0);
    }

    // Places the staged files without aborting and ignores the progress.
    InstanceUpdate::Placement place(const QStringList& obsolete) const
    {
        return InstanceUpdate::place(m_staging, m_root, absolutePaths(obsolete), [] { return false; }, [](auto...) {});
    }

    std::unique_ptr<TemporaryData> m_data;
    QString m_root;
    QString m_staging;
};

QTEST_GUILESS_MAIN(tst_InstanceUpdate)
#include "tst_InstanceUpdate.moc"
