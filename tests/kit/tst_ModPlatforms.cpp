// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "formats/ArchiveReader.h"
#include "kit/HttpServer.h"
#include "kit/ModPlatforms.h"

#include <QCryptographicHash>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

// Runs a local HTTP server that plays CurseForge under /v1 and Modrinth under /v2, and asks it
// over real requests. The tests send their questions through the ask() helpers, and slugs() and
// filesOnCurseForge() reduce the replies to lists. Search results are compared with fixed slugs,
// while files, hashes and modpacks are checked against the bytes that m_platforms holds. Server,
// platforms and network manager are shared by the whole run.
class tst_ModPlatforms : public QObject
{
    Q_OBJECT

    HttpServer m_server;
    // Built from m_server, so it has to stay declared after it: members are initialised in the
    // order of their declaration.
    const ModPlatforms m_platforms{m_server};
    QNetworkAccessManager m_network;

    // Sends a GET if the body is empty, otherwise a POST with the body as JSON. The HTTP status is
    // not looked at, so the text of a refusal comes back like any other reply.
    QByteArray ask(const QUrl& url, const QJsonObject& body = {}, const QByteArray& key = ModPlatforms::curseForgeKey)
    {
        QNetworkRequest request(url);
        request.setRawHeader("X-Api-Key", key);
        request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
        std::unique_ptr<QNetworkReply> reply(body.isEmpty() ? m_network.get(request)
                                                            : m_network.post(request, Json::toText(body)));
        // Waiting runs the event loop, which the reply needs to make progress. The spy may be
        // attached after sending because no event loop runs in between.
        QSignalSpy(reply.get(), &QNetworkReply::finished).wait();
        return reply->readAll();
    }

    QJsonDocument ask(const QByteArray& path, const QJsonObject& body = {})
    {
        // Text that is not JSON becomes a null document. Looking up keys in it gives undefined
        // values and empty arrays, so callers can go on without a check.
        return QJsonDocument::fromJson(ask(m_server.url(path), body));
    }

    /// The slugs of the projects that a search finds.
    QStringList slugs(const QByteArray& path)
    {
        const QJsonDocument reply = ask(path);
        QStringList slugs;
        // The two services wrap their results differently: /v1 lists them under "data", /v2 under
        // "hits".
        for (const QJsonValue& project : reply[path.startsWith("/v1") ? "data" : "hits"].toArray())
            slugs.append(project["slug"].toString());
        return slugs;
    }

    /// Fetches all files of the project, page by page.
    QJsonArray filesOnCurseForge(const OfferedProject& project)
    {
        QJsonArray files;
        const QByteArray path = "/v1/mods/" + QByteArray::number(project.curseForgeId) + "/files?index=";
        QJsonArray page;
        // The number of files fetched so far is the index of the next page, so the loop works with
        // whatever page size the server chooses. It ends at the first empty page, which is also
        // what a reply without "data" counts as.
        do {
            page = ask(path + QByteArray::number(files.size()))["data"].toArray();
            for (const QJsonValue& file : std::as_const(page))
                files.append(file);
        } while (!page.isEmpty());
        return files;
    }

private slots:
    void wantsTheKey()
    {
        // With a wrong key the reply is plain text instead of JSON, hence the overload that
        // returns the raw bytes. The next line sends the default key.
        QCOMPARE(ask(m_server.url("/v1/mods/306612"), {}, "wrong"), "Forbidden");
        QCOMPARE(ask("/v1/mods/306612")["data"]["slug"], "fabric-api");
    }

    void dealsOutPages()
    {
        for (const QByteArray path :
             {"/v1/mods/search?pageSize=25&index=", R"(/v2/search?facets=[["project_type:mod"]]&limit=25&offset=)"}) {
            const QStringList first = slugs(path + "0");
            const QStringList second = slugs(path + "25");
            QCOMPARE(first.size(), 25);
            // The first page is full with 25 projects, and both pages together must make up the
            // total, so index 50 lies past the end. The total has to be reported there too.
            const QJsonDocument reply = ask(path + "50");
            const QJsonValue total = path.startsWith("/v1") ? reply["pagination"]["totalCount"] : reply["total_hits"];
            QCOMPARE(first.size() + second.size(), total.toInt());
            const QStringList all = first + second;
            // A set drops duplicates, so equal sizes mean that no project turns up on both pages.
            QCOMPARE(QSet<QString>(all.begin(), all.end()).size(), all.size());
        }
    }

    void finds_data()
    {
        QTest::addColumn<QByteArray>("path");
        QTest::addColumn<QStringList>("expected");
        // The expected slugs are compared as a list, so each row also fixes the order of the
        // results.
        const auto row = [](const char* name, const QByteArray& path, const QStringList& expected) {
            QTest::newRow(name) << path << expected;
        };
        row("class", "/v1/mods/search?classId=6552", {"golden-hour", "morning-mist"});
        // Version and loader have to meet in the same file. A project with one file for the game
        // version and another for the loader must stay out.
        row("one file has to fit game and loader", "/v1/mods/search?classId=6&gameVersion=1.12.2&modLoaderTypes=[4,1]",
            {"ancient-maps"});
        row("the last name first", "/v1/mods/search?sortField=4&searchFilter=copper+LANTERN", {"copper-lanterns"});
        // Decodes to "& #1 100 % +". The coded %2B stays a plus, whereas the bare plus in the next
        // row turns into a blank.
        row("signs", "/v1/mods/search?searchFilter=%26%20%231%20100%20%25%20%2B", {"guide-book"});
        row("a plus is a blank", "/v1/mods/search?searchFilter=oak+chairs", {"oak-chairs"});
        // Facets in an inner list are alternatives, and the outer lists must all hold: (neoforge
        // or forge) and mod.
        row("groups", R"(/v2/search?facets=[["categories:neoforge","categories:forge"],["project_type:mod"]])",
            {"lantern-lib", "copper-lanterns", "guide-book", "ancient-maps"});
        row("closed source", R"(/v2/search?facets=[["open_source:true"],["project_type:resourcepack"]])",
            {"soft-stones", "chalk-board", "charcoal"});
        row("latest", R"(/v2/search?index=updated&limit=1&facets=[["project_type:mod"]])", {"copper-lanterns"});
    }

    void finds()
    {
        QFETCH(QByteArray, path);
        QFETCH(QStringList, expected);
        QCOMPARE(slugs(path), expected);
    }

    void servesTheFilesThatItDescribes()
    {
        int curseForgeFiles = 0;
        int modrinthFiles = 0;
        const QMap<QString, QByteArray>& files = m_platforms.files();
        for (auto file = files.begin(); file != files.end(); ++file) {
            const QString sha1 = QCryptographicHash::hash(*file, QCryptographicHash::Sha1).toHex();
            // Every file is looked up by its hash. For one that Modrinth does not offer, the reply
            // has no "files", so the loop below does not count it.
            const QJsonDocument version = ask("/v2/version_file/" + sha1.toLatin1() + "?algorithm=sha1");
            for (const QJsonValue& candidate : version["files"].toArray()) {
                // A version may list several files, so the one with the hash that was asked for is
                // picked out.
                if (candidate["hashes"]["sha1"] == sha1) {
                    QCOMPARE(candidate["filename"].toString(), file.key());
                    QCOMPARE(ask(QUrl(candidate["url"].toString())), *file);
                    ++modrinthFiles;
                }
            }
        }
        // These totals come from the offered projects themselves. Without them, a file that the
        // server leaves out would go unnoticed, since the loops check just what they are given.
        qsizetype onCurseForge = 0;
        qsizetype onModrinth = 0;
        for (const OfferedProject& project : offeredProjects()) {
            for (const OfferedVersion& version : project.versions) {
                onCurseForge += project.curseForgeId == 0 ? 0 : version.files.size();
                onModrinth += project.modrinthId.isEmpty() ? 0 : version.files.size();
            }
            for (const QJsonValue& file : filesOnCurseForge(project)) {
                // An unknown name yields empty content here, whose hash then differs from the one
                // in the reply.
                const QByteArray content = files[file["fileName"].toString()];
                QCOMPARE(file["hashes"][0]["value"].toString().toLatin1(),
                         QCryptographicHash::hash(content, QCryptographicHash::Sha1).toHex());
                // A file without a download address still has to carry the right hash and
                // fingerprint, so just the download is skipped.
                if (!file["downloadUrl"].isNull())
                    QCOMPARE(ask(QUrl(file["downloadUrl"].toString())), content);
                // The fingerprint goes through a variant because QJsonValue::toString() gives an
                // empty string for a number. The extra "1" matches no file, so exactly one match
                // must come back.
                const QString fingerprint = file["fileFingerprint"].toVariant().toString();
                const QJsonDocument matches = ask("/v1/fingerprints", {{"fingerprints", QJsonArray{fingerprint, "1"}}});
                QCOMPARE(matches["data"]["exactMatches"].toArray().size(), 1);
                QCOMPARE(matches["data"]["exactMatches"][0]["file"]["id"], file["id"]);
                ++curseForgeFiles;
            }
        }
        QCOMPARE(curseForgeFiles, onCurseForge);
        QCOMPARE(modrinthFiles, onModrinth);
    }

    void offersModpacksWhoseFilesAreThere()
    {
        // Unpacks the index of a modpack and returns its "files". If the index is missing, the
        // result is an empty array, which the size checks of the callers catch.
        const auto open = [this](const QString& pack, const QString& index) {
            const QTemporaryDir folder;
            FS::write(folder.filePath("pack"), m_platforms.files()[pack]);
            BWRZip::ArchiveReader archive(folder.filePath("pack"));
            const auto file = archive.goToFile(index);
            return QJsonDocument::fromJson(file ? file->readAll() : QByteArray())["files"].toArray();
        };
        const QJsonArray entries = open("lantern-trails-1.1.mrpack", "modrinth.index.json");
        QCOMPARE(entries.size(), 8);
        for (const QJsonValue& entry : entries) {
            const QByteArray content = ask(QUrl(entry["downloads"][0].toString()));
            QCOMPARE(QCryptographicHash::hash(content, QCryptographicHash::Sha512).toHex(),
                     entry["hashes"]["sha512"].toString().toLatin1());
        }

        // The manifest names its files by id alone, unlike the index above with its addresses and
        // hashes, so the ids are resolved in one request.
        QJsonArray ids;
        for (const QJsonValue& entry : open("lantern-trails-1.1.zip", "manifest.json"))
            ids.append(entry["fileID"]);
        QCOMPARE(ids.size(), 8);
        QStringList blocked;
        const QJsonDocument files = ask("/v1/mods/files", {{"fileIds", ids}});
        QCOMPARE(files["data"].toArray().size(), 8);
        for (const QJsonValue& file : files["data"].toArray()) {
            const QByteArray sha1 = file["hashes"][0]["value"].toString().toLatin1();
            // Blocked is a file that CurseForge gives no address for and whose hash Modrinth does
            // not know either. Modrinth is asked just for files without an address, and its reply
            // to an unknown hash must not be JSON, or the document would not be null.
            if (file["downloadUrl"].isNull() && ask("/v2/version_file/" + sha1 + "?algorithm=sha1").isNull())
                blocked.append(file["fileName"].toString());
        }
        QCOMPARE(blocked, QStringList("rune-stones-1.1.jar"));
    }

    void describesProjectsWithLinksToAnother()
    {
        const QString onModrinth = BuildConfig.modrinthSiteBaseURL + "/mod/lantern-lib";
        const QString formerly = BuildConfig.flameFormerSiteBaseURL + "/projects/lantern-lib";
        const QString text = ask("/v2/project/CoppLant")["body"].toString();
        // The Modrinth text is Markdown, so the end of a link is looked for: "](address)".
        QVERIFY2(text.contains("on Modrinth](" + onModrinth + ")"), qPrintable(text));
        QVERIFY2(text.contains("before](" + formerly + ")"), qPrintable(text));

        const QString html = ask("/v1/mods/900102/description")["data"].toString();
        QVERIFY2(html.contains("<a href=\"" + formerly + "\">"), qPrintable(html));
        // Links to other sites pass through /linkout with their address encoded twice: "://"
        // becomes "%3A%2F%2F" and then "%253A%252F%252F".
        QVERIFY2(html.contains("<a href=\"/linkout?remoteUrl=https%253A%252F%252F"), qPrintable(html));
    }

    void knowsTheLatestVersion()
    {
        const QByteArray old = m_platforms.files()["copper-lanterns-1.4.0+fabric.jar"];
        const QString hash = QCryptographicHash::hash(old, QCryptographicHash::Sha512).toHex();
        // The same question is reused and narrowed step by step below, so each request keeps the
        // fields set before it.
        QJsonObject question{{"algorithm", "sha512"}, {"hashes", QJsonArray{hash, "unknown"}}};
        QCOMPARE(ask("/v2/version_files", question)[hash]["version_number"], "1.4.0+fabric");
        // With a game version but no loader, the newest version wins even though it is a beta.
        question["game_versions"] = QJsonArray{"1.21.4"};
        QCOMPARE(ask("/v2/version_files/update", question)[hash]["version_number"], "2.1.0-beta.1+fabric");
        // Asking for quilt leads back to 2.0.0+fabric: the loaders that a version lists decide,
        // not the suffix of its number.
        question["loaders"] = QJsonArray{"quilt"};
        QCOMPARE(ask("/v2/version_files/update", question)[hash]["version_number"], "2.0.0+fabric");
        // A hash without a fitting version is left out of the answer, which makes the whole object
        // empty.
        question["loaders"] = QJsonArray{"liteloader"};
        QCOMPARE(ask("/v2/version_files/update", question).object(), QJsonObject());
    }
};

QTEST_GUILESS_MAIN(tst_ModPlatforms)
#include "tst_ModPlatforms.moc"
