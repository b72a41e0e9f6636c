// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileTree.h"

#include "kit/FileListing.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

class tst_FileLink : public QObject
{
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    QString m_from;
    QString m_to;

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        m_from = m_folder->filePath("from");
        m_to = m_folder->filePath("to");
    }

    void measuresPaths_data()
    {
        QTest::addColumn<QString>("path");
        QTest::addColumn<int>("depth");
        QTest::addColumn<QStringList>("truncated"); // at the levels 0, 1 and so on
        QTest::newRow("empty") << "" << 0 << QStringList{""};
        QTest::newRow("file") << "a.txt" << 0 << QStringList{""};
        QTest::newRow("deep") << "a/b/c/f.txt" << 3 << QStringList{"a", "a/b", "a/b/c"};
        QTest::newRow("absolute") << "/x/y/z" << 2 << QStringList{"/x", "/x/y"};
        QTest::newRow("dot") << "./a/b.txt" << 1 << QStringList{"./a"};
        QTest::newRow("dots") << "../x/y.txt" << 0 << QStringList{"../x"};
    }
    void measuresPaths()
    {
        QFETCH(QString, path);
        QFETCH(int, depth);
        QFETCH(QStringList, truncated);
        QCOMPARE(FS::pathDepth(path), depth);
        QCOMPARE(FS::pathTruncate(path, -1), "");
        for (int level = 0; level < truncated.size(); ++level)
            QCOMPARE(FS::pathTruncate(path, level), truncated[level]);
    }

    void links_data()
    {
        QTest::addColumn<bool>("recursive");
        QTest::addColumn<int>("maxDepth");
        QTest::addColumn<Filter>("filter");
        QTest::addColumn<QStringList>("links"); // each leads to the same path in the source

        const Filter none;
        QTest::newRow("every file") << true << -1 << none
                                    << QStringList{"sub/b", "sub/deeper/c", "sub/deeper/d", "top"};
        QTest::newRow("level 0") << true << 0 << none << QStringList{"sub", "top"};
        QTest::newRow("level 1") << true << 1 << none << QStringList{"sub/b", "sub/deeper", "top"};
        QTest::newRow("one link") << false << 0 << none << QStringList{""};
        QTest::newRow("filter on files") << true << -1 << Filters::startsWith("sub/deeper/")
                                         << QStringList{"sub/b", "top"};
        QTest::newRow("filter on a whole folder") << true << 0 << Filters::equals("sub") << QStringList{"top"};
    }
    void links()
    {
        QFETCH(bool, recursive);
        QFETCH(int, maxDepth);
        QFETCH(Filter, filter);
        QFETCH(QStringList, links);
        makeFiles(m_from, {"top", "sub/b", "sub/deeper/c", "sub/deeper/d", "empty/"});

        FS::create_link link(m_from, m_to);
        link.setRecursive(recursive).setMaxDepth(maxDepth).setFilter(filter);
        QVERIFY(link(true));
        QCOMPARE(link.plannedCount(), links.size());
        QVERIFY(!QFileInfo::exists(m_to));

        QVERIFY(link());
        for (QString& path : links) {
            path = QDir::cleanPath("to/" + path) + " -> " + QDir::cleanPath(m_from + '/' + path);
        }
        QCOMPARE(listingOf(m_folder->path()).filter("->"), links);
    }

    void makesHardLinksOfFiles()
    {
        makeFiles(m_from, {"top", "sub/b"});
        QVERIFY(QFile::link("sub/b", m_from + "/link"));
        QVERIFY(FS::create_link(m_from, m_to).setRecursive(false).setUseHardLinks(true)());
        QCOMPARE(listingOf(m_to), QStringList({"link", "sub/", "sub/b", "top"}));
        QCOMPARE(FS::hardLinkCount(m_to + "/sub/b"), 3);

        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("^Failed to count hard links for .*none"));
        QCOMPARE(FS::hardLinkCount(m_to + "/none"), 0);
    }

    void stopsAtTheFirstFailure()
    {
        makeFiles(m_from, {"a", "b", "c"});
        makeFiles(m_to, {"b"});
        QList<FS::LinkPair> pairs;
        for (const QString name : {"a", "b", "c"})
            pairs.append({m_from + '/' + name, m_to + '/' + name});

        FS::create_link link(pairs);
        QSignalSpy linked(&link, &FS::create_link::fileLinked);
        QSignalSpy failed(&link, &FS::create_link::linkFailed);
        QTest::ignoreMessage(QtWarningMsg, "Failed to link files: File exists");
        QVERIFY(!link());
        QCOMPARE(linked.size(), 1);
        QCOMPARE(failed, QList<QVariantList>({{pairs[1].src, pairs[1].dst, "File exists", EEXIST}}));
        QCOMPARE(link.osError(), std::errc::file_exists);
        QVERIFY(!QFileInfo::exists(pairs[2].dst));
    }
};

QTEST_GUILESS_MAIN(tst_FileLink)
#include "tst_FileLink.moc"
