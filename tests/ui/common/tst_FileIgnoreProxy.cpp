// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/FileIgnoreProxy.h"

#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"
#include "kit/Widgets.h"
#include "ui/common/FastFileIconProvider.h"

#include <QApplication>
#include <QFileSystemModel>
#include <QSignalSpy>
#include <QStyle>
#include <QTest>

// Checks which files FileIgnoreProxy shows, ticks and exports, and how it reads and writes its
// list of blocked paths. Each test gets a new folder, a QFileSystemModel on top of it and the
// proxy on top of that. Tests usually set the ignored names first, then call show() to create
// files and load them, then look up rows by relative path. Clicks go through setData() as from a
// view, and their effect is read back from the saved file. The file model loads in the background,
// so rows may be looked up only after loading.
class tst_FileIgnoreProxy : public QObject
{
    Q_OBJECT

    std::optional<TemporaryData> m_data;
    // The proxy refers to this model, so cleanup() removes the proxy first.
    std::optional<QFileSystemModel> m_files;
    std::optional<FileIgnoreProxy> m_proxy;

    // Creates the files, then loads the root and each folder below it, as QFileSystemModel reads a
    // folder only on demand. The blocked paths are set last, when the rows exist.
    void show(const QStringList& files, const QStringList& blocked = {})
    {
        makeFiles(m_data->path(), files);
        load(m_data->path());
        QDirIterator folders(m_data->path(), QDir::Dirs | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
        while (folders.hasNext())
            load(folders.next());
        m_proxy->setBlockedPaths(blocked);
    }

    void load(const QString& folder)
    {
        // The spy has to exist before the path is set, or the signal could be missed.
        QSignalSpy loaded(&*m_files, &QFileSystemModel::directoryLoaded);
        m_files->setRootPath(folder);
        QTRY_VERIFY(loaded.contains(QList<QVariant>{folder}));
    }

    QModelIndex row(const QString& path, int column = 0) const
    {
        // Gives an invalid index when the proxy leaves the file out, which the tests use to see
        // whether it is shown.
        return m_proxy->mapFromSource(m_files->index(m_data->path(path), column));
    }

    // A row that is left out has no value and reads as 0, the same as Qt::Unchecked. Tests that
    // expect this state should use files that are shown.
    int state(const QString& path) const { return row(path).data(Qt::CheckStateRole).toInt(); }
    bool click(const QString& path, int state) { return m_proxy->setData(row(path), state, Qt::CheckStateRole); }

    // Returns the blocked paths as they are written to a file. The folder "new" does not exist at
    // first, so saving has to create it.
    QString saved() const
    {
        m_proxy->saveBlockedPathsToFile(m_data->path("new/.packignore"));
        return contentOf(m_data->path("new/.packignore"));
    }

private slots:
    void init()
    {
        m_data.emplace();
        m_files.emplace();
        // Replaces the default filter, which would leave out hidden files.
        m_files->setFilter(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
        m_proxy.emplace(m_data->path(), nullptr);
        m_proxy->setSourceModel(&*m_files);
        m_proxy->sort(0);
    }

    void cleanup()
    {
        // From the top down: the proxy before the model it reads, and both before init() replaces
        // the folder.
        m_proxy.reset();
        m_files.reset();
    }

    void derivesStatesFromTheBlockedPaths()
    {
        // "mods-old" begins like "mods" but is another folder, so the blocked file in "mods" must
        // not affect it.
        show({"config/x.toml", "mods/a.jar", "mods/b.jar", "mods-old/c.jar"}, {"config", "mods/a.jar"});
        // One of the two files is blocked, so the folder is neither fully checked nor unchecked.
        QCOMPARE(state("mods"), int(Qt::PartiallyChecked));
        QCOMPARE(state("mods/a.jar"), int(Qt::Unchecked));
        QCOMPARE(state("mods/b.jar"), int(Qt::Checked));
        QCOMPARE(state("mods-old"), int(Qt::Checked));
        // Not listed itself, but its folder is.
        QCOMPARE(state("config/x.toml"), int(Qt::Unchecked));
        // Only a folder with mixed contents is worth opening. In "config" everything is blocked
        // alike.
        QVERIFY(m_proxy->shouldExpand(row("mods")));
        QVERIFY(!m_proxy->shouldExpand(row("config")));
        QVERIFY(m_proxy->flags(row("mods")).testFlags(Qt::ItemIsUserCheckable | Qt::ItemIsAutoTristate));
        // Only the first column has a check box.
        QVERIFY(!m_proxy->flags(row("mods", 1)).testFlag(Qt::ItemIsUserCheckable));
    }

    void changesTheBlockedPaths_data()
    {
        QTest::addColumn<QStringList>("blocked");
        QTest::addColumn<QString>("clicked");
        QTest::addColumn<int>("state");
        QTest::addColumn<QString>("result");
        const auto row = [](const char* name, const QStringList& blocked, const QString& clicked, int state,
                            const QString& result) { QTest::newRow(name) << blocked << clicked << state << result; };
        // Blocking "a" makes the entry "a/sub/f" below it needless, so one line replaces it. "b"
        // is not touched.
        row("uncheck a folder", {"a/sub/f", "b"}, "a", Qt::Unchecked, "a\nb");
        row("check a folder", {"a", "b"}, "a", Qt::Checked, "b");
        row("check a partially checked folder", {"a/sub/f", "a/x", "b"}, "a", Qt::Checked, "b");
        // "a" can no longer be blocked as a whole, so its entry is replaced by its other children:
        // everything in "a" except "a/x".
        row("check under a blocked folder", {"a"}, "a/x", Qt::Checked, "a/hidden\na/su\na/sub");
        row("check a folder under a blocked one", {"a"}, "a/sub", Qt::Checked, "a/hidden\na/su\na/x");
        // The block is split on each level down to the file: the siblings of "a/sub" in "a", then
        // "a/sub/g" beside the clicked file.
        row("check deep under a blocked folder", {"a"}, "a/sub/f", Qt::Checked, "a/hidden\na/su\na/sub/g\na/x");
        // Both entries above the file have to go, or one of them would still block it.
        row("check under two blocked folders", {"a", "a/sub"}, "a/sub/f", Qt::Checked, "a/hidden\na/su\na/sub/g\na/x");
        row("check what is blocked twice", {"a", "a/sub"}, "a/sub", Qt::Checked, "a/hidden\na/su\na/x");
        row("check what is checked", {"b"}, "a/x", Qt::Checked, "b");
        // 7 is no Qt::CheckState, so the blocked paths stay as they are, although setData() still
        // returns true.
        row("no known state", {"b"}, "a/x", 7, "b");
    }
    void changesTheBlockedPaths()
    {
        QFETCH(QStringList, blocked);
        QFETCH(QString, clicked);
        QFETCH(int, state);
        // Set before the rows are loaded. The file "a/hidden" gets no row, yet it has to appear in
        // the result when the block on "a" is split.
        m_proxy->ignoredNames() << "hidden";
        // "a/su" is there because its name is the beginning of "a/sub", which a plain comparison
        // of texts would confuse.
        show({"a/sub/f", "a/sub/g", "a/su/f", "a/x", "a/hidden", "b"}, blocked);
        QVERIFY(click(clicked, state));
        QTEST(saved(), "result");
        // Skips the unknown state 7. The member function needs "this", because the local variable
        // has the same name.
        if (state <= Qt::Checked)
            QCOMPARE(this->state(clicked), state);
    }

    void tellsTheViewsOfEachChangedRow()
    {
        show({"a/1", "a/2", "a/sub/3", "b/4"});
        QSignalSpy changes(&*m_proxy, &QAbstractItemModel::dataChanged);
        click("a", Qt::Unchecked);
        QStringList changed;
        for (const QList<QVariant>& change : changes) {
            // Only the check state is announced, so views need not fetch anything else again.
            QCOMPARE(change[2].value<QList<int>>(), QList<int>{Qt::CheckStateRole});
            const auto first = change[0].toModelIndex();
            const auto last = change[1].toModelIndex();
            if (m_proxy->relPath(m_files->filePath(m_proxy->mapToSource(first))).startsWith('.'))
                continue; // a folder above the instance
            changed.append(first.data().toString() + '-' + last.data().toString());
        }
        // One range per level: the folder itself, its children from "sub" to "2", as folders come
        // first, and then the only file in "sub". Nothing is announced for "b".
        QCOMPARE(changed, QStringList({"a-a", "sub-2", "3-3"}));
    }

    void leavesOutWhatIsBlockedOrIgnored_data()
    {
        QTest::addColumn<QString>("path");
        QTest::addColumn<bool>("isShown");
        QTest::addColumn<bool>("isExported");
        QTest::newRow("plain") << "mods/b.jar" << true << true;
        QTest::newRow("blocked") << "mods/a.jar" << true << false;
        // Blocked files stay visible so that they can be ticked again; ignored ones below have no
        // row at all.
        QTest::newRow("in a blocked folder") << "config/deep/x" << true << false;
        QTest::newRow("ignored name") << "mods/Thumbs.db" << false << false;
        // Ignored names are compared with their case.
        QTest::newRow("name in another case") << "mods/thumbs.DB" << true << true;
        QTest::newRow("ignored ending") << "mods/b.pw.toml" << false << false;
        QTest::newRow("ignored folder") << "logs" << false << false;
        QTest::newRow("in an ignored folder") << "logs/latest.log" << false << false;
        // The ignored path "logs" covers what is inside that folder, not names that begin the same
        // way.
        QTest::newRow("begins like an ignored folder") << "logs2" << true << true;
    }
    void leavesOutWhatIsBlockedOrIgnored()
    {
        QFETCH(QString, path);
        m_proxy->ignoredNames() << "Thumbs.db";
        m_proxy->ignoredSuffixes() << ".pw.toml";
        m_proxy->ignoredPaths().insert("logs");
        show({path}, {"config", "mods/a.jar"});
        QTEST(row(path).isValid(), "isShown");
        // filterFile() is true for files to leave out, hence the negation.
        QTEST(!m_proxy->filterFile(QFileInfo(m_data->path(path))), "isExported");
    }

    void keepsTheIgnoreFile_data()
    {
        QTest::addColumn<QByteArray>("content");
        QTest::addColumn<QByteArray>("result");
        // The lines are added in turn, and adding a folder removes the entries below it.
        QTest::newRow("folder after its file") << QByteArray("a/b\na") << QByteArray("a");
        // A file added after its folder stays, and is written before it.
        QTest::newRow("folder before its file") << QByteArray("a\na/b") << QByteArray("a/b\na");
        // Empty lines are dropped, but a carriage return and a leading space are kept as parts of
        // the name.
        QTest::newRow("lines as they are") << QByteArray("\n\nb\r\n a\n") << QByteArray(" a\nb\r");
        // As plain text "a-b" would come before "a/", since '-' sorts before '/'. Compared by
        // component, "a" comes before "a-b".
        QTest::newRow("by component") << QByteArray("a-b\na/\xc3\xa4\nA") << QByteArray("A\na/\xc3\xa4\na-b");
        QTest::newRow("empty") << QByteArray("\n") << QByteArray();
    }
    void keepsTheIgnoreFile()
    {
        QFETCH(QByteArray, content);
        // Loading has to replace this entry, so it appears in none of the results.
        m_proxy->setBlockedPaths({"before"});
        FS::write(m_data->path(".packignore"), content);
        m_proxy->loadBlockedPathsFromFile(m_data->path(".packignore"));
        QTEST(saved().toUtf8(), "result");
    }

    void copesWithoutAnIgnoreFile()
    {
        m_proxy->setBlockedPaths({"a"});
        // A missing file leaves the entries alone, whereas an empty one clears them.
        m_proxy->loadBlockedPathsFromFile(m_data->path("missing"));
        QCOMPARE(saved(), "a");
        // A plain file stands where the folder should be, so saving must fail. The failure is
        // logged as a warning.
        makeFiles(m_data->path(), {"file"});
        const LogCapture log;
        m_proxy->saveBlockedPathsToFile(m_data->path("file/.packignore"));
        QVERIFY(!log.texts(QtWarningMsg).isEmpty());
    }

    void sortsFoldersFirst()
    {
        // In "f" there are two folders and three files. Only "big" differs in size, so "mod2" and
        // "Mod10" are a tie when sorted by size.
        for (const auto& [name, size] : {std::pair("Mod10", 1), {"mod2", 1}, {"big", 9}, {"b/x", 1}, {"A/x", 1}})
            FS::write(m_data->path("f/") + name, QByteArray(size, 'x'));
        show({});
        const auto sorted = [this](int column, Qt::SortOrder order) {
            m_proxy->sort(column, order);
            return rowsOf(*m_proxy, Qt::DisplayRole, row("f")).join(' ');
        };
        // Case is ignored and numbers count by value, so 2 comes before 10.
        QCOMPARE(sorted(0, Qt::AscendingOrder), "A b big mod2 Mod10");
        // The direction turns both groups around, but folders stay on top.
        QCOMPARE(sorted(0, Qt::DescendingOrder), "b A Mod10 mod2 big");
        QCOMPARE(sorted(1, Qt::AscendingOrder), "A b mod2 Mod10 big");
        // Folders, and files of equal size, keep the ascending order by name even when the sizes
        // descend.
        QCOMPARE(sorted(1, Qt::DescendingOrder), "A b big mod2 Mod10");
        QCOMPARE(m_proxy->columnCount(), 2);
    }

    void keepsTheOrderOfEqualNames()
    {
        // The names differ only in case and the sizes are the same, so neither comparison that
        // ignores case can decide. The order must still not change with the direction.
        show({"f/a.txt", "f/A.txt"});
        const auto shown = [this] { return rowsOf(*m_proxy, Qt::DisplayRole, row("f")); };
        const QStringList order = shown();
        for (const Qt::SortOrder direction : {Qt::AscendingOrder, Qt::DescendingOrder}) {
            m_proxy->sort(1, direction);
            QCOMPARE(shown(), order);
        }
    }

    void showsLinksAsSuch()
    {
        makeFiles(m_data->path(), {"folder/file"});
        // Links are made to a folder and to a file, as each kind has an icon of its own.
        QFile::link(m_data->path("folder"), m_data->path("folder link"));
        QFile::link(m_data->path("folder/file"), m_data->path("file link"));
        const FastFileIconProvider icons;
        const auto isShown = [&](const char* path, QStyle::StandardPixmap expected) {
            // QIcon has no comparison, so the icons are drawn at 16 pixels and their images
            // compared.
            const auto image = [](const QIcon& icon) { return icon.pixmap(16).toImage(); };
            return image(icons.icon(QFileInfo(m_data->path(path)))) == image(qApp->style()->standardIcon(expected));
        };
        QVERIFY(isShown("folder", QStyle::SP_DirIcon));
        QVERIFY(isShown("folder link", QStyle::SP_DirLinkIcon));
        QVERIFY(isShown("folder/file", QStyle::SP_FileIcon));
        QVERIFY(isShown("file link", QStyle::SP_FileLinkIcon));
    }
};

QTEST_MAIN(tst_FileIgnoreProxy)
#include "tst_FileIgnoreProxy.moc"
