// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "core/Json.h"
#include "net/HttpMetaCache.h"

#include "kit/FileListing.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"

#include <QCryptographicHash>
#include <QTest>

namespace {

// Checks HttpMetaCache, which remembers for downloaded files whether they can be used again
// without asking the server. Each test gets its own data folder and a cache opened on it, with an
// index file named metacache and a base folder packs. addDownloaded plays a finished download by
// filling in an entry and registering it; the tests then change the file, the entry or the index
// and ask for the entry again. A restart is played by destroying the cache, which saves the index,
// and opening a new one. Ages are made by setting file times, so no test has to wait.
void setFileTime(const QString& path, const QDateTime& time)
{
    QFile file(path);
    QVERIFY(file.open(QIODevice::ReadWrite));
    QVERIFY(file.setFileTime(time, QFileDevice::FileModificationTime));
}

QJsonObject indexOf(const QString& path)
{
    return Json::requireObject(Json::requireDocument(path));
}

} // namespace

class tst_HttpMetaCache : public QObject
{
    Q_OBJECT

    std::unique_ptr<TemporaryData> m_data;
    // Declared after the data so that it is destroyed first; it writes its index into that folder
    // when it goes.
    std::unique_ptr<HttpMetaCache> m_cache;

    // Also used to reopen the cache in the middle of a test. The old cache must be reset before
    // that: a plain assignment would load the new one first, and the old one would save over the
    // index afterwards.
    std::unique_ptr<HttpMetaCache> openCache()
    {
        auto cache = std::make_unique<HttpMetaCache>(m_data->path("metacache"));
        cache->addBase("packs", m_data->path("packs"));
        cache->addBase("packs", "/elsewhere"); // the first folder stays
        cache->Load();
        return cache;
    }

    /// Adds a file that was downloaded an hour ago.
    MetaEntryPtr addDownloaded(const QString& path)
    {
        // The steps follow a real download. The file has to exist with its final time before that
        // time is read into the entry, and stale must be cleared before updateEntry, which refuses
        // stale entries.
        const MetaEntryPtr entry = m_cache->staleEntry("packs", path);
        FS::write(entry->getFullPath(), "content");
        setFileTime(entry->getFullPath(), QDateTime::currentDateTime().addSecs(-3600));
        entry->md5sum = QCryptographicHash::hash("content", QCryptographicHash::Md5).toHex();
        entry->etag = "\"v1\"";
        entry->localChangedTimestamp = QFileInfo(entry->getFullPath()).lastModified().toMSecsSinceEpoch();
        // The file is 3600 s old, which leaves it fresh for another 100 s.
        entry->maxAge = 3700;
        entry->stale = false;
        m_cache->updateEntry(entry);
        return entry;
    }

private slots:
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_cache = openCache();
    }

    void cleanup()
    {
        // The cache saves while being destroyed and needs its folder for that.
        m_cache.reset();
        m_data.reset();
    }

    void trustsOnlyFreshAndUnchangedFiles_data()
    {
        using Change = std::function<void(MetaEntry&)>;
        QTest::addColumn<Change>("change");
        QTest::addColumn<QString>("expectedEtag");
        QTest::addColumn<bool>("isTrusted");

        // The age at arrival is added to the time since the download. With 200 and 3700 this gives
        // 3600 + 200 = 3800 s, which is too old; with 0 and 3600 the limit has just been reached.
        const auto aged = [](qint64 currentAge, qint64 maxAge) -> Change {
            return [=](MetaEntry& entry) {
                entry.currentAge = currentAge;
                entry.maxAge = maxAge;
            };
        };
        // Adding an hour to this value would overflow. "endlessly old" makes sure that the sum
        // does not turn negative and pass as fresh.
        constexpr qint64 huge = std::numeric_limits<qint64>::max();
        QTest::newRow("unchanged") << Change([](MetaEntry&) {}) << "" << true;
        // A new time with the same content is still trusted, because the checksum matches.
        // "changed" differs from the original in one letter and fails by it.
        QTest::newRow("touched") << Change([](MetaEntry& e) { FS::updateTimestamp(e.getFullPath()); }) << "" << true;
        QTest::newRow("changed") << Change([](MetaEntry& e) { FS::write(e.getFullPath(), "Content"); }) << "" << false;
        QTest::newRow("gone") << Change([](MetaEntry& e) { QFile::remove(e.getFullPath()); }) << "" << false;
        QTest::newRow("expected version") << Change([](MetaEntry&) {}) << "\"v1\"" << true;
        // Version tags are compared exactly, including case.
        QTest::newRow("another version") << Change([](MetaEntry&) {}) << "\"V1\"" << false;
        QTest::newRow("old") << aged(0, 3600) << "" << false;
        QTest::newRow("old when it came") << aged(200, 3700) << "" << false;
        QTest::newRow("endless") << aged(0, huge) << "" << true;
        QTest::newRow("endlessly old") << aged(huge, 3700) << "" << false;
        // An eternal entry stays fresh even with a maximum age of 0.
        QTest::newRow("eternal") << Change([](MetaEntry& e) { e.maxAge = 0, e.eternal = true; }) << "" << true;
    }

    void trustsOnlyFreshAndUnchangedFiles()
    {
        QFETCH(std::function<void(MetaEntry&)>, change);
        QFETCH(QString, expectedEtag);
        QFETCH(bool, isTrusted);
        // The cache holds this same object, so the change below acts on what it knows.
        const MetaEntryPtr known = addDownloaded("a/b.zip");
        change(*known);

        const MetaEntryPtr entry = m_cache->resolveEntry("packs", "a/b.zip", expectedEtag);
        // A trusted entry is returned as the same object. Otherwise a new, stale one comes back,
        // and the cache forgets the known one.
        QCOMPARE(entry == known, isTrusted);
        QCOMPARE(m_cache->getEntry("packs", "a/b.zip"), isTrusted ? known : nullptr);
        QCOMPARE(entry->stale, !isTrusted);
        QCOMPARE(entry->getFullPath(), m_data->path("packs/a/b.zip"));
        // For a touched file the entry must have taken over the new time. A new entry starts at 0.
        QCOMPARE(entry->localChangedTimestamp,
                 isTrusted ? QFileInfo(entry->getFullPath()).lastModified().toMSecsSinceEpoch() : 0);
        if (!isTrusted)
            QCOMPARE(entry->etag, ""); // otherwise the server could answer 304 for the wrong file
    }

    void keepsEveryPathInItsBase_data()
    {
        QTest::addColumn<QString>("path");
        QTest::addColumn<QString>("inBase");
        QTest::newRow("plain") << "host/a.zip"
                               << "host/a.zip";
        QTest::newRow("above") << "../../secrets"
                               << "secrets";
        // The first two steps up cancel "a" and "b". The third has nothing left to leave and is
        // dropped, so only "c/d" remains.
        QTest::newRow("above on a detour") << "a/../b/../../c/./d"
                                           << "c/d";
        QTest::newRow("absolute") << "//etc/passwd"
                                  << "etc/passwd";
        QTest::newRow("only up") << ".."
                                 << "";
        // Dots are special only when they make up a whole part of the path.
        QTest::newRow("dots in names") << "..a/b.."
                                       << "..a/b..";
    }

    void keepsEveryPathInItsBase()
    {
        QFETCH(QString, path);
        QFETCH(QString, inBase);
        QCOMPARE(m_cache->resolveEntry("packs", path)->relativePath, inBase);
        QCOMPARE(m_cache->staleEntry("packs", path)->relativePath, inBase);

        // The reset comes before the index is written, because it saves and would overwrite it.
        // Paths read from an index have to be confined to the base just like those passed in by
        // callers.
        m_cache.reset();
        Json::write({{"version", "1"}, {"entries", QJsonArray{QJsonObject{{"base", "packs"}, {"path", path}}}}},
                    m_data->path("metacache"));
        m_cache = openCache();
        QVERIFY(m_cache->getEntry("packs", inBase));
    }

    void replacesInvalidCharacters()
    {
        const MetaEntryPtr known = addDownloaded("a-b-.zip");
        // Both ":" and "?" become "-", which leads to the entry added above.
        QCOMPARE(m_cache->resolveEntry("packs", "a:b?.zip"), known);
    }

    void keepsLinksApart()
    {
        const auto pathOf = [this](const QString& link) {
            return m_cache->entryOfLink("packs", QUrl(link))->relativePath;
        };
        // These links would clash or fail if their paths were used directly. "pack" would have to
        // be a file and a folder at once, others differ only in host or query, some have no usable
        // file name, and one name of over 300 characters is longer than common file systems allow.
        const QStringList links{"https://a/pack",
                                "https://a/pack/2.zip",
                                "https://a/b%2Fpack",
                                "https://b/pack",
                                "https://a/pack?v=2",
                                "https://a/..",
                                "https://a/%2e%2e/",
                                "https://a",
                                "https://a/" + QString(300, 'x') + ".zip",
                                "https://a/%2e%2e%2fpack"};
        QSet<QString> folders;
        for (const QString& link : links) {
            const QFileInfo file(m_data->path("packs/" + pathOf(link)));
            folders.insert(file.path());
            // Writing each file proves that its path can really be created and that no earlier
            // file is in the way.
            FS::write(file.filePath(), "content");
        }
        // Each link needs a folder of its own, not just a different file name.
        QCOMPARE(folders.size(), links.size());
        QCOMPARE(pathOf(links[1]).section('/', -1), "2.zip");
        // The encoded slash is decoded before the name is taken, so only the part after it
        // remains.
        QCOMPARE(pathOf(links[2]).section('/', -1), "pack");
    }

    void asksEachTimeWhetherALinkLeadsToMore()
    {
        const auto entryOfLink = [this] { return m_cache->entryOfLink("packs", QUrl("https://a/pack")); };
        // Registers a download under the path that the link leads to, so that later calls find it.
        const MetaEntryPtr known = addDownloaded(entryOfLink()->relativePath);
        known->maxAge = 0;
        known->remoteChangedTimestamp = "today";
        // A link is stale on every call, but the etag comes along so that the server can answer
        // "not modified". The returned entry is a separate one, and the known entry stays
        // untouched.
        QVERIFY(entryOfLink()->stale);
        QCOMPARE(entryOfLink()->etag, "\"v1\"");
        QCOMPARE(entryOfLink()->remoteChangedTimestamp, ""); // the link may lead to an older file again
        QVERIFY(!known->stale); // otherwise the entry would be lost when the server does not answer

        FS::write(known->getFullPath(), "damaged");
        setFileTime(known->getFullPath(), QDateTime::currentDateTime().addSecs(-60));
        // With the etag of the good file, such an answer would keep the damaged one in use.
        QCOMPARE(entryOfLink()->etag, "");
    }

    void savesWhileChangesKeepComing()
    {
        addDownloaded("a");
        auto* timer = m_cache->findChild<QTimer*>();
        QVERIFY(timer->isActive());
        // Shortens the timer that the first change started. The second change must not put the
        // save off again, or a steady stream of changes would prevent it for good.
        timer->setInterval(0); // the timeout is near
        addDownloaded("b");
        // Waiting here runs the event loop, without which the timer would not fire.
        QTRY_VERIFY(QFile::exists(m_data->path("metacache")));
        QCOMPARE(indexOf(m_data->path("metacache"))["entries"].toArray().size(), 2);
    }

    void remembersOverRestarts()
    {
        addDownloaded("fresh");
        // The entry is changed after it was registered. That is enough, since the cache shares the
        // object and reads it when saving.
        addDownloaded("eternal")->eternal = true;
        const MetaEntryPtr evicted = addDownloaded("evicted");
        QVERIFY(m_cache->evictEntry(evicted));
        QVERIFY(!m_cache->evictEntry(nullptr));
        // The next request for the evicted file is conditional.
        QCOMPARE(m_cache->resolveEntry("packs", "evicted"), evicted);
        QVERIFY(evicted->stale);

        m_cache.reset(); // saves
        const QJsonObject index = indexOf(m_data->path("metacache"));
        QCOMPARE(index["version"], "1");
        const QJsonArray entries = index["entries"].toArray();
        // The evicted entry is missing: stale ones are not saved. The two others are sorted by
        // path, "eternal" before "fresh".
        QCOMPARE(entries.size(), 2);
        // An eternal entry is saved without ages, and any other with its ages but without the
        // mark.
        QCOMPARE(entries[0].toObject().keys(),
                 QStringList({"base", "etag", "eternal", "last_changed_timestamp", "md5sum", "path"}));
        QCOMPARE(entries[1].toObject().keys(),
                 QStringList({"base", "current_age", "etag", "last_changed_timestamp", "max_age", "md5sum", "path"}));

        m_cache = openCache();
        QVERIFY(!m_cache->resolveEntry("packs", "eternal")->stale);
        QVERIFY(m_cache->resolveEntry("packs", "evicted")->stale);
        const MetaEntryPtr fresh = m_cache->resolveEntry("packs", "fresh");
        QVERIFY(!fresh->stale);
        QCOMPARE(fresh->maxAge, 3700);
        QCOMPARE(fresh->etag, "\"v1\"");
        QCOMPARE(fresh->getFullPath(), m_data->path("packs/fresh"));
    }

    void startsEmptyWithAForeignIndex_data()
    {
        QTest::addColumn<QByteArray>("index");
        QTest::addColumn<QString>("complaint");
        // The last brace closes the object that each row opens before it. The second entry names a
        // base that this cache does not have.
        const QByteArray entries = R"("entries": [{"base": "packs", "path": "a"}, {"base": "other", "path": "a"}]})";
        QTest::newRow("another version") << R"({"version": "2", )" + entries << "";
        QTest::newRow("version of another type") << R"({"version": 1, )" + entries << "";
        QTest::newRow("broken") << QByteArray("{\"version\"") << "Failed to parse HttpMetaCache file: ";
        QTest::newRow("no object") << QByteArray("[]") << "HttpMetaCache root should be an object.";
    }

    void startsEmptyWithAForeignIndex()
    {
        QFETCH(QByteArray, index);
        QFETCH(QString, complaint);
        // The reset saves an index of its own, so it has to come before the foreign one is
        // written.
        m_cache.reset();
        FS::write(m_data->path("metacache"), index);
        LogCapture log;
        m_cache = openCache();
        QVERIFY(!m_cache->getEntry("packs", "a"));
        // Where no complaint is expected the text is empty, which is contained in anything. Those
        // rows check only that the entries were ignored.
        QVERIFY(log.texts(QtCriticalMsg).join('\n').contains(complaint));

        // The foreign index does not block saving; it is replaced by a valid one.
        m_cache->SaveNow();
        QCOMPARE(indexOf(m_data->path("metacache"))["version"], "1");
    }

    void refusesWhatItCannotKeep()
    {
        LogCapture log;
        QVERIFY(!m_cache->updateEntry(m_cache->staleEntry("packs", "a")));
        const MetaEntryPtr homeless = m_cache->resolveEntry("nowhere", "a");
        QCOMPARE(homeless->basePath, "");
        // Without this the entry would be refused as stale, and the unknown base would never be
        // looked at.
        homeless->stale = false;
        QVERIFY(!m_cache->updateEntry(homeless));
        QCOMPARE(log.texts(QtCriticalMsg), QStringList({"Cannot add stale entry: \"" + m_data->path("packs/a") + '"',
                                                        "Cannot add entry with unknown base: \"nowhere\""}));
    }

    void evictsAll()
    {
        const MetaEntryPtr held = addDownloaded("a/b.zip");
        // A base whose folder does not exist must not make the eviction fail.
        m_cache->addBase("empty", m_data->path("never made"));
        QVERIFY(m_cache->evictAll());
        // The entry is still held here after the cache let go of it, and it tells its holder that
        // the file is gone.
        QVERIFY(held->stale);
        QVERIFY(!m_cache->getEntry("packs", "a/b.zip"));
        QVERIFY(QDir(m_data->path("packs")).isEmpty());

        addDownloaded("changed");
        // The file no longer matches its entry, so it may be someone else's by now and is kept, as
        // is "a/own", which the cache never knew.
        QVERIFY(QFile::resize(m_data->path("packs/changed"), 1));
        makeFiles(m_data->path("packs"), {"a/own"});
        addDownloaded("links/1/installed today");
        // Files of links are deleted only when they are old. The one above is an hour old and
        // stays, while this one is two days old and goes.
        setFileTime(addDownloaded("links/2/old")->getFullPath(), QDateTime::currentDateTime().addDays(-2));
        QVERIFY(m_cache->evictAll());
        QCOMPARE(filesOf(m_data->path("packs")), QStringList({"a/own", "changed", "links/1/installed today"}));
        QVERIFY(!m_cache->getEntry("packs", "links/1/installed today")); // a damaged file must be downloaded again
    }

    /// Keeps files that the player already had in a folder of this name.
    void deletesWhatIsLeftOfOtherDays()
    {
        // The folder of this base lies within that of "packs", so a single clean-up reaches both.
        m_cache->addBase("java", m_data->path("packs/java"));
        const auto entryOfLink = [this] { return m_cache->entryOfLink("packs", QUrl("https://a/pack")); };
        const QString fetchedAgain = entryOfLink()->relativePath;
        const QStringList files = {"links/1/pack", "links/2/new", "java/java.zip", "logos/a.png", "photos/own.png"};
        makeFiles(m_data->path("packs"), files);
        addDownloaded("host/pack");
        addDownloaded(fetchedAgain);
        // Everything becomes two days old except "links/2/new", so only that file is kept for its
        // age.
        for (const QString& name : files + QStringList({"host/pack", fetchedAgain}))
            setFileTime(m_data->path("packs/" + name),
                        QDateTime::currentDateTime().addDays(name.contains("new") ? 0 : -2));
        m_cache->deleteOldFiles(m_data->path("packs"), {"logos"});
        QCOMPARE(entryOfLink()->etag, "\"v1\""); // the server may answer "not modified"
        // The files go some time after the call has returned, hence the wait. Of the old ones,
        // three are kept: the file whose link was asked for again, the folder named as an
        // exception, and "photos", which is no base and has no entry. "java.zip" goes because its
        // folder is a base, and "host/pack" because it has an entry.
        QTRY_COMPARE(filesOf(m_data->path("packs")),
                     QStringList({"links/2/new", fetchedAgain, "logos/a.png", "photos/own.png"}));
    }

    void keepsThePlayersFilesDespiteADamagedIndex()
    {
        m_cache->addBase("java", m_data->path("packs/java"));
        // With an empty path the entry stands for the folder of its base and not for a file in it.
        // An index can contain such an entry when it is damaged, and it must not widen what gets
        // deleted.
        const MetaEntryPtr withoutPath = m_cache->staleEntry("java", "");
        withoutPath->stale = false;
        QVERIFY(m_cache->updateEntry(withoutPath));
        const QStringList files = {"java/java.zip", "photos/own.png"};
        makeFiles(m_data->path("packs"), files);
        for (const QString& name : files)
            setFileTime(m_data->path("packs/" + name), QDateTime::currentDateTime().addDays(-2));
        m_cache->deleteOldFiles(m_data->path("packs"), {});
        // Waits until the old file of the base has gone. Only then does the check below tell
        // anything, since before that nothing might have been deleted yet.
        QTRY_VERIFY(!QFile::exists(m_data->path("packs/java/java.zip")));
        QVERIFY(QFile::exists(m_data->path("packs/photos/own.png")));
    }
};

QTEST_GUILESS_MAIN(tst_HttpMetaCache)
#include "tst_HttpMetaCache.moc"
