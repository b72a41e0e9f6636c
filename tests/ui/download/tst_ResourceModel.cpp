// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ResourceModel.h"

#include "appearance/PixmapCache.h"
#include "kit/HttpServer.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/ModPlatforms.h"
#include "kit/TemporaryData.h"
#include "kit/TestPicture.h"
#include "kit/TestServices.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "resources/ModFolderModel.h"
#include "tasks/RunToEnd.h"
#include "ui/download/ProjectLogos.h"

#include <QListView>
#include <QSignalSpy>
#include <QTest>

using namespace ModPlatform;
using namespace ResourceDownload;

namespace {

/// Finds all mods with a word in their names.
class WordModel : public ResourceModel
{
public:
    // The default word is empty, which every name contains, so a model made without one shows all
    // mods it finds.
    explicit WordModel(ResourceProvider provider, const QString& word = {})
        : ResourceModel(provider, ModPlatform::ResourceType::Mod), m_word(word)
    {
    }

protected:
    // Compares with case, so "Spruce" does not match "spruce".
    bool checkFilters(const IndexedPack& pack) const override { return pack.name.contains(m_word); }

private:
    const QString m_word;
};

} // namespace

// Tests the list model behind the download pages together with ProjectLogos, against a local HTTP
// server. A test searches with finds(), loads the versions of a row where it needs them, and then
// looks at the rows, the signals and how often the server was asked for a path. The server can
// withhold answers or fail on request, which lets the tests control the order in which answers
// arrive. The cache, the settings and the mod folder are shared by the tests, while server and
// model are new for each.
class tst_ResourceModel : public QObject
{
    Q_OBJECT

    TemporaryData m_data;
    TestServices m_app;
    HttpMetaCache m_cache{"metacache"};
    PixmapCache m_pictures;
    ModFolderModel m_mods{QDir("mods"), nullptr, true, true};
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<ModPlatforms> m_platforms;
    std::unique_ptr<ResourceModel> m_model;

    // Replaces the model from init() when a test needs another platform, a filter or changed
    // settings.
    void makeModel(const QString& word = {}, ResourceProvider provider = ResourceProvider::Modrinth)
    {
        m_model = std::make_unique<WordModel>(provider, word);
    }

    // Searches and waits for the end, then compares the number of rows. A failed search ends too
    // and leaves no rows, so finds(term, 0) also fits that case.
    bool finds(const QString& term, int count)
    {
        m_model->searchWithTerm(term, 1, false);
        return QTest::qWaitFor([this] { return !m_model->isSearching(); }) && m_model->rowCount() == count;
    }

    /// Loads the versions of the first row. Returns false if they never arrive.
    bool loadsVersions()
    {
        // The spy has to exist before the request starts, or the signal could be missed.
        QSignalSpy updates(m_model.get(), &ResourceModel::versionListUpdated);
        m_model->loadEntry(m_model->index(0));
        return updates.wait();
    }

    bool isChecked(int row) const { return m_model->index(row).data(Qt::CheckStateRole) == Qt::Checked; }

    // Needs the versions of the row to be loaded, as it takes one by its index in the list.
    void choose(int row, int version)
    {
        const IndexedPack::Ptr pack = m_model->packAt(m_model->index(row));
        m_model->addPack(pack, pack->versions[version], &m_mods, true, "standalone");
    }

private slots:
    // Prepares the cache once for all tests. Files stay in it from one test to the next, so the
    // tests of logos use paths of their own.
    void initTestCase()
    {
        m_app.m_metacache = &m_cache;
        for (const char* base : {"FlameMods", "ModrinthPacks"})
            m_cache.addBase(base, m_data.path(base));
    }
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_platforms = std::make_unique<ModPlatforms>(*m_server);
        m_platforms->serve(m_app);
        makeModel();
    }
    // The model goes before init() replaces the server that it sends requests to.
    void cleanup() { m_model.reset(); }

    /// Further pages are fetched even if one has nothing to show.
    void fillsAView()
    {
        makeModel("Spruce"); // found only on the last page
        QListView view;
        view.setModel(m_model.get());
        // A visible view with space left asks its model for more rows, which is what drives the
        // paging here.
        view.show();
        m_model->searchWithTerm("", 1, false);
        QTRY_COMPARE(m_model->rowCount(), 5);
        // One request for the first page, of which the filter leaves nothing, and one for the
        // last, which has the five rows.
        QCOMPARE(m_server->hits("/v2/search"), 2);
    }

    void describesProjects()
    {
        QVERIFY(finds("copper", 1));
        const QModelIndex row = m_model->index(0);
        for (const int role : {int(TitleRole), int(Qt::DisplayRole)})
            QCOMPARE(row.data(role), "Copper Lanterns");
        QCOMPARE(row.data(PackRole).value<IndexedPack::Ptr>(), m_model->packAt(row));
        QCOMPARE(row.data(InstalledRole), false);

        // The logo is requested once, and arrives later.
        const auto hasLogo = [&row] { return !row.data(Qt::DecorationRole).value<QIcon>().availableSizes().isEmpty(); };
        // Asks twice without returning to the event loop. The count of one hit below shows that
        // the second call started no second request.
        QVERIFY(!hasLogo() && !hasLogo());
        QTRY_VERIFY(hasLogo());
        QCOMPARE(m_server->hits(QUrl(m_model->packAt(row)->logoUrl).path().toLatin1()), 1);

        // Changes the description in the shared pack object, from which the row builds its tool
        // tip.
        const auto toolTip = [&](const QString& description) {
            m_model->packAt(row)->description = description;
            return row.data(Qt::ToolTipRole).toString();
        };
        const QString word(50, 'a');
        QCOMPARE(toolTip(QString(100, 'a')), QString(100, 'a'));
        // The limit is 100 characters including the dots: 97 + 3. A text of exactly 100 is kept
        // whole.
        QCOMPARE(toolTip(QString(101, 'a')), QString(97, 'a') + "...");
        // 50 + 1 + 50 = 101 characters are too many, and the cut is made at the space instead of
        // inside the second word.
        QCOMPARE(toolTip(word + ' ' + word), word + "...");
        // The line break wins over a later space: cutting at the last space would have kept the
        // "a" after "<br>".
        QCOMPARE(toolTip(word + "<br>a a" + word), word + "...");
    }

    void showsOldLogosWhileTheServiceIsBusy()
    {
        const QByteArray path = "/logo.png";
        // The first answer is out of date at once because of "max-age=0", so the second round has
        // to ask again and gets the 429.
        m_server->answers(path, {Answer(testPicture(8, 8)).with("Cache-Control", "max-age=0"), Answer(429)});
        for (const int hits : {1, 2}) {
            ProjectLogos logos("ModrinthPacks");
            const QSignalSpy loaded(&logos, &ProjectLogos::loaded);
            logos.find(m_server->url(path).toString());
            QTRY_COMPARE(loaded.size(), 1);
            QCOMPARE(m_server->hits(path), hits);
            // Empties the pictures held in memory, so that the second round depends on the file in
            // the cache.
            m_pictures._clear();
        }
    }

    /// Some networks answer every request with a page and status 200.
    void takesNoPageForALogo()
    {
        const QByteArray path = "/replaced.png";
        const QUrl url = m_server->url(path);
        const Answer page = Answer("<html>Please sign in</html>").with("ETag", "\"1\"");
        // This must be the name under which ProjectLogos stores a logo, or the page would be put
        // where it never looks.
        const QString digest = QCryptographicHash::hash(url.toEncoded(), QCryptographicHash::Sha1).toHex();
        const auto entry = [&] { return m_cache.resolveEntry("ModrinthPacks", "logos/" + digest + ".png"); };
        m_server->on(path, page);
        // Stores the page as if it were the logo, and accounts for the first hit on the path.
        const auto unchecked = Net::Download::makeCached(url, entry()); // as earlier versions did
        unchecked->setNetwork(m_app.network());
        runToEnd(*unchecked);

        ProjectLogos logos("ModrinthPacks");
        const QSignalSpy loaded(&logos, &ProjectLogos::loaded);
        logos.find(url.toString());
        QTRY_COMPARE(m_server->hits(path), 1 + 3); // the usual number of attempts
        m_server->on("/other.png", Answer(testPicture(8, 8)));
        // A real picture loads after the failed one. The one signal in total is for this, so the
        // page was not reported as a logo.
        logos.find(m_server->url("/other.png").toString());
        QTRY_COMPARE(loaded.size(), 1);

        // Starts from an empty memory with a new object, and tells whether the logo gets loaded
        // from the cache or the server.
        const auto isShown = [&] {
            m_pictures._clear();
            ProjectLogos later("ModrinthPacks");
            QSignalSpy shown(&later, &ProjectLogos::loaded);
            later.find(url.toString());
            return shown.wait();
        };
        m_server->on(path, Answer(testPicture(8, 8)));
        QVERIFY(isShown());
        // One hit for the unchecked download, three failed attempts and one success: 1 + 3 + 1 =
        // 5.
        QCOMPARE(m_server->hits(path), 5);
        // The page came with an ETag. Sending it along would let the server answer "not modified",
        // and the page would stay in the cache.
        QCOMPARE(m_server->lastRequest(path).header("If-None-Match"), "");

        m_server->on(path, page);
        // Makes the cache forget the entry, so the server is asked again and answers with the
        // page.
        m_cache.evictEntry(entry());
        QVERIFY(isShown()); // the old logo stays
        QVERIFY(m_server->hits(path) > 5);
    }

    void keepsWhatIsChosen()
    {
        QVERIFY(finds("lantern", 2));
        QVERIFY(loadsVersions());
        // Picks the second version, so that the check of versions[1] below cannot succeed by a
        // default of the first.
        choose(0, 1);
        const QString name = m_model->packAt(m_model->index(0))->name;
        QVERIFY(isChecked(0) && !isChecked(1));

        QVERIFY(finds("torch", 1));
        // The only row is now another project, so the mark must follow the project and not the row
        // number.
        QVERIFY(!isChecked(0));
        QVERIFY(finds("lantern", 2));
        QVERIFY(isChecked(0) && !isChecked(1));
        // The new search has brought back the chosen pack with its versions and the mark on the
        // right one.
        QVERIFY(m_model->packAt(m_model->index(0))->versions[1].isCurrentlySelected);

        // Removing a name that was never chosen must leave the choice alone.
        m_model->removePack("another");
        QVERIFY(isChecked(0));
        m_model->removePack(name);
        QVERIFY(!isChecked(0) && m_model->selectedPacks().isEmpty());

        // The old object of the project must not be kept, as that of a dependency has only one version.
        QVERIFY(finds("torch", 1) && finds("lantern", 2));
        QVERIFY(!m_model->packAt(m_model->index(0))->versionsLoaded);
    }

    void asksForDetailsOnce()
    {
        makeModel({}, ResourceProvider::CurseForge);
        QVERIFY(finds("night lamp", 1)); // this project has no links
        QSignalSpy updates(m_model.get(), &ResourceModel::projectInfoUpdated);
        // Two calls before any answer has arrived. The third, below, comes when the details are
        // there. Together they may cause one request.
        for (int i = 0; i < 2; ++i)
            m_model->loadEntry(m_model->index(0));
        QVERIFY(updates.wait());
        QVERIFY(m_model->packAt(m_model->index(0))->extraDataLoaded);
        m_model->loadEntry(m_model->index(0));
        // The wait has to run out, since a further signal would mean that the details were fetched
        // again.
        QVERIFY(!updates.wait(50));
        QCOMPARE(m_server->hits("/v1/mods/900107/description"), 1);
    }

    void doesNotWaitForALateAnswer()
    {
        QVERIFY(finds("lantern", 2));
        // Both answers for the first row are withheld, so that its requests stay open while the
        // second row is loaded.
        m_server->holdBack("/v2/project/LanternL");
        m_server->holdBack("/v2/project/LanternL/version");
        m_model->loadEntry(m_model->index(0));
        // Makes sure that the first request is really under way before the next row is asked for.
        QTRY_COMPARE(m_server->hits("/v2/project/LanternL/version"), 1);
        m_model->loadEntry(m_model->index(1));
        QTRY_VERIFY(m_model->packAt(m_model->index(1))->versionsLoaded);
        QVERIFY(!m_model->packAt(m_model->index(0))->versionsLoaded);
    }

    void answersTheLastWishFirst()
    {
        // The model takes the limit when it is made, so it is built between set() and reset(). The
        // one from init() still has the old limit, and later tests are not affected.
        m_app.settings()->set("NumberOfConcurrentDownloads", 1);
        makeModel();
        m_app.settings()->reset("NumberOfConcurrentDownloads");
        QVERIFY(finds("", 25));
        QList<int> rows;
        connect(m_model.get(), &ResourceModel::versionListUpdated, this,
                [&](const auto& index) { rows += index.row(); });
        // The loop does not return to the event loop, so the four wishes wait together. With one
        // download at a time, the last one, row 3, is served first and row 0 last.
        for (int row = 0; row < 4; ++row)
            m_model->loadEntry(m_model->index(row));
        QTRY_COMPARE(rows, QList({3, 2, 1, 0}));
    }

    /// Each action of the player shows only one message box, however many requests fail.
    void tellsOfFailuresOnce()
    {
        QVERIFY(finds("torch", 1));
        // Lets the search, the project and its versions fail with 500, or gives them back their
        // normal answers.
        const auto beGone = [this](bool isGone) {
            for (const char* path : {"/v2/search", "/v2/project/TorchRai", "/v2/project/TorchRai/version"})
                isGone ? m_server->on(path, Answer(500)) : m_server->forget(path);
        };
        MessageBoxAnswerer player;
        beGone(true);
        // Allows a single message, although two calls follow and each needs both the project and
        // its versions.
        player.expect("Error", QMessageBox::Ok);
        QSignalSpy failures(m_model.get(), &ResourceModel::versionListFailed);
        m_model->loadEntry(m_model->index(0));
        m_model->loadEntry(m_model->index(0));
        QVERIFY(failures.wait());
        QTRY_COMPARE(m_server->hits("/v2/project/TorchRai"), 3); // the usual number of attempts
        // Leaves time for a second failure signal, which the next line rules out.
        QTest::qWait(50);
        QCOMPARE(failures.size(), 1);

        // The search is a new action, so it may show a message of its own.
        player.expect("Error", QMessageBox::Ok);
        QVERIFY(finds("lantern", 0));
        QCOMPARE(player.texts().last(), "A network error occurred. Could not load mods.");

        beGone(false);
        // A failure must not stick: the same project can be found and loaded once the server
        // answers again.
        QVERIFY(finds("torch", 1));
        QVERIFY(loadsVersions());
    }

    void dropsWhatIsLate()
    {
        const QByteArray late = "/v2/project/TorchRai";
        QVERIFY(finds("torch", 1));
        QStringList updated;
        // Notes the title at the updated row, so an answer applied to the wrong project would show
        // up by name.
        const auto note = [&](const QModelIndex& row) { updated += row.data(TitleRole).toString(); };
        connect(m_model.get(), &ResourceModel::versionListUpdated, this, note);
        connect(m_model.get(), &ResourceModel::projectInfoUpdated, this, note);
        // Withholds the details but not the versions, so that one half of the project arrives and
        // the other is late.
        m_server->holdBack(late);
        m_model->loadEntry(m_model->index(0));
        QTRY_VERIFY(m_server->hits(late) == 1 && updated == QStringList("Torch Rain")); // its versions
        choose(0, 0);                                                                   // selects the first row

        // The first row now belongs to another project. The late details must not be reported for
        // it, so the count stays at one.
        QVERIFY(finds("lantern", 2));
        m_server->release();
        QTest::qWait(50);
        QCOMPARE(updated.size(), 1);
        QVERIFY(finds("torch", 1));
        // The chosen project still has its versions, so the second update is for the details,
        // which are asked for again.
        m_model->loadEntry(m_model->index(0));
        QTRY_COMPARE(updated.size(), 2);

        QVERIFY(finds("lantern", 2));
        m_server->holdBack("/v2/project/LanternL");
        m_model->loadEntry(m_model->index(0));
        QTRY_COMPARE(m_server->hits("/v2/project/LanternL"), 1);
        // Destroys the model while its request is open. The answer then arrives with no model
        // left, and the wait gives it time to do harm if it still refers to one.
        m_model.reset();
        m_server->release();
        QTest::qWait(50);
    }
};

QTEST_MAIN(tst_ResourceModel)
#include "tst_ResourceModel.moc"
