// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/TechnicPage.h"

#include "PackPageTest.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "kit/JsonText.h"
#include "kit/MessageBoxAnswerer.h"

// Drives the Technic page of the new-instance dialog against a test HTTP server and checks the
// requests it sends, the packs, versions and errors it shows and the instance it makes. Before
// each data row, init() builds new services, registers the usual answers and opens the dialog. A
// test then calls open() to select the page and wait for the list, and searchFor() or choose() to
// act as the player. An answer has to be registered before the action that requests it. Results
// come through the event loop, so they are awaited with QTRY_ macros.
class tst_TechnicPage : public QObject, PackPageTest
{
    Q_OBJECT

public:
    tst_TechnicPage() : PackPageTest("technic") {}

private slots:
    void init()
    {
        m_launcher = std::make_unique<NewInstanceServices>();
        offerListedPacks();
        // The two slashes at the end have to be dropped when the address of the builds is made:
        // offersAllBuilds() registers its answer under a path with single slashes.
        server().on(isles, json("{'url': null, 'solder': 'https://solder.test/solder//', 'version': '0.9'}"));
        m_launcher->open();
    }
    void cleanup() { m_launcher.reset(); }

    // An empty term asks for the trending packs and plain text starts a search, while a leading #
    // or the address of a pack leads straight to that pack.
    void asksForWhatIsTyped_data()
    {
        const QByteArray pack = "/modpack/salt%20%26%20pepper?build=bellweir";
        const QString address = BuildConfig.technicAPIBaseURL + "modpack/salt%20%26%20pepper";

        QTest::addColumn<QString>("term");
        QTest::addColumn<QByteArray>("target");
        QTest::newRow("nothing") << "" << QByteArray("/trending?build=bellweir");
        // The plus sign has to go out as %2B, because a bare + in a query is commonly read as a
        // space.
        QTest::newRow("text") << "salt & pepper+" << QByteArray("/search?build=bellweir&q=salt%20%26%20pepper%2B");
        QTest::newRow("slug") << "#salt & pepper" << pack;
        QTest::newRow("address") << address << pack;
        // The scheme, the slash at the end and the old query must not matter: build=1 is dropped
        // and the request carries build=bellweir alone.
        QTest::newRow("old address") << QString(address + "/?build=1").replace("https:", "http:") << pack;
    }
    void asksForWhatIsTyped()
    {
        // Unescaped, the & in this ID would end the cid parameter early. The ID is set before
        // open(), since the page requests its first list there.
        m_launcher->set("TechnicClientID", "me & you");
        open();
        QFETCH(QString, term);
        searchFor(term);
        QFETCH(QByteArray, target);
        QTRY_COMPARE(server().hits(target + "&cid=me%20%26%20you"), 1);
    }

    void findsOnePack_data()
    {
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<QStringList>("names");
        QTest::addColumn<QString>("text");
        QTest::newRow("known")
            << json("{'name': 'x', 'displayName': 'The X', 'icon': {'url': 'https://technic.test/x.png'}}")
            << QStringList("The X") << "";
        QTest::newRow("without a logo") << json("{'name': 'x', 'displayName': 'The X', 'icon': {'url': null}}")
                                        << QStringList("The X") << "";
        QTest::newRow("unknown") << json("{'error': 'No such pack'}") << QStringList() << "No modpacks were found.";
        // The answer lacks a displayName. Of the texts in this table, this one alone has a line
        // break, by which findsOnePack() recognizes a failed request.
        QTest::newRow("unreadable") << json("{'name': 'x'}") << QStringList()
                                    << "A network error occurred. Could not load modpacks.\n"
                                       "api.technicpack.net sent an answer that cannot be read.";
    }
    void findsOnePack()
    {
        open();
        QFETCH(Answer, answer);
        server().on("/modpack/x", answer);
        searchFor("#x");
        QTRY_COMPARE(server().hits("/modpack/x"), 1);
        // The server counts a request before the page has dealt with the answer, so wait until
        // there is either a row or a text to compare.
        QTRY_VERIFY(!view().shownEmptyText().isEmpty() || !rows().isEmpty());
        QTEST(rows(), "names");
        QTRY_COMPARE(server().hits("/x.png"), QString(QTest::currentDataTag()) == "known" ? 1 : 0);
        QFETCH(const QString, text);
        QCOMPARE(view().shownEmptyText(), text);
        searchFor("#x");
        // One request has been counted already, so an expected count of 1 would match at once. The
        // wait gives a needless second request time to show up.
        QTest::qWait(50);
        QTRY_COMPARE(server().hits("/modpack/x"), text.contains('\n') ? 2 : 1); // only failed requests are repeated
    }

    void makesAnInstance_data()
    {
        QTest::addColumn<QString>("pack");
        QTest::addColumn<QStringList>("versions");
        QTest::addColumn<QString>("chosen");
        QTest::addColumn<QString>("icon");
        // The markup in the name has to survive as plain text. In the expected icon key, " & " has
        // become one hyphen and " <b>" has become "-b-".
        QTest::newRow("archive") << "Salt & Pepper <b>Kitchen" << QStringList("1.0") << "1.0"
                                 << "technic_salt-pepper-b-kitchen";
        // The version selected at first need not be the top one: 1.1 is expected although 2.0-beta
        // stands above it.
        QTest::newRow("builds") << "Lantern Isles" << QStringList({"2.0-beta", "1.1", "1.0"}) << "1.1"
                                << "technic_lantern-isles";
    }
    void makesAnInstance()
    {
        open();
        QFETCH(const QString, pack);
        choose(pack);
        // The details of the pack have not been processed yet, and without a version there is
        // nothing to create.
        QVERIFY(!m_launcher->ok().isEnabled());
        QFETCH(const QStringList, versions);
        QTRY_COMPARE(shownVersions(), versions);
        QVERIFY(description().startsWith(pack));
        // The picture may arrive later than the versions, and the icon of the instance is checked
        // below.
        QTRY_VERIFY(!logo().isEmpty());

        QCOMPARE(m_launcher->createInstance(), "");
        const BaseInstance& instance = m_launcher->createdInstance();
        QFETCH(const QString, chosen);
        QCOMPARE(instance.name(), pack + ' ' + chosen);
        QTEST(instance.iconKey(), "icon");
        // This file can only come from the contents of the pack, so it shows that they were
        // unpacked into the game folder and not just that an instance was named.
        QCOMPARE(FS::read(instance.gameRoot() + "/config/isles.txt"), "isles=7\n");
    }

    /// All builds are offered if the author of a pack has selected none.
    void offersAllBuilds_data()
    {
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<QString>("chosen");
        // The page lists builds in reverse, so a, b, c is shown as c, b, a. With neither a
        // recommended nor a latest build, the top one, c, is selected; otherwise latest decides,
        // here b.
        QTest::newRow("none chosen") << json("{'recommended': null, 'latest': null, 'builds': ['a', 'b', 'c']}") << "c";
        QTest::newRow("latest") << json("{'recommended': null, 'latest': 'b', 'builds': ['a', 'b', 'c']}") << "b";
    }
    void offersAllBuilds()
    {
        open();
        QFETCH(const Answer, answer);
        server().on(builds, answer);
        choose("Lantern Isles");
        QTRY_COMPARE(shownVersions(), QStringList({"c", "b", "a"}));
        QTEST(versions().currentText(), "chosen");
        QVERIFY(m_launcher->ok().isEnabled());
    }

    void tellsWhatFailed_data()
    {
        const QString unreadable = " sent an answer that cannot be read.";
        const QByteArray own = "0.9";
        const QByteArray none;
        const Answer oddBuilds = json("{'recommended': 'c', 'latest': 'c', 'builds': 'c'}");

        QTest::addColumn<QByteArray>("path");
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<QByteArray>("version"); // the pack's own version, which stays
        QTest::addColumn<QString>("error");
        QTest::newRow("no details") << isles << Answer(404) << none
                                    << "api.technicpack.net reported an error (HTTP 404).";
        QTest::newRow("no JSON") << isles << Answer("text") << none << "api.technicpack.net" + unreadable;
        QTest::newRow("no source") << isles << json("{'version': '1.0'}") << none << "api.technicpack.net" + unreadable;
        // A refused request for the builds is reported even though the pack's own 0.9 stays on
        // offer. The unreadable answers in the next two rows are passed over silently, and the
        // last row shows that the same answer is an error once there is no version to fall back
        // on.
        QTest::newRow("no builds") << builds << Answer(404) << own << "solder.test reported an error (HTTP 404).";
        QTest::newRow("no JSON of builds") << builds << Answer("text") << own << "";
        QTest::newRow("odd builds") << builds << oddBuilds << own << "";
        QTest::newRow("odd builds alone") << builds << oddBuilds << none << "solder.test" + unreadable;
    }
    void tellsWhatFailed()
    {
        open();
        QFETCH(QByteArray, path);
        QFETCH(Answer, answer);
        QFETCH(QByteArray, version);
        QFETCH(QString, error);
        server().on(isles, json("{'solder': 'https://solder.test/solder', 'version': '" + version + "'}"));
        // Has to come second: where path is the pack itself, this answer replaces the one
        // registered just before.
        server().on(path, answer);
        {
            MessageBoxAnswerer player;
            // Has to be announced before choose(), which sets off the request that leads to the
            // message.
            if (!error.isEmpty())
                player.expect("Error", QMessageBox::Ok);
            choose("Lantern Isles");
            QTRY_COMPARE(server().hits(path), 1);
            QTRY_COMPARE(player.texts().join(""), error);
        }
        if (!version.isEmpty()) {
            // With no error expected, the comparison of texts above holds at once. The wait lets
            // the answer about the builds be processed before the versions are checked.
            QTest::qWait(50);
            QCOMPARE(shownVersions(), QStringList(version));
            QVERIFY(m_launcher->ok().isEnabled());
            return;
        }
        QVERIFY(!m_launcher->ok().isEnabled());
        server().on(isles, json("{'url': 'https://technic.test/isles.zip', 'version': '1.1'}"));
        // Return in the search field has to request the failed pack again, which now gets a usable
        // answer.
        QTest::keyClick(&search(), Qt::Key_Return);
        QTRY_COMPARE(shownVersions(), QStringList("1.1"));
    }

    void asksWhereThePlayerStops()
    {
        open();
        // Twelve presses are enough to reach the last of the twelve rows that open() waited for.
        for (int row = 0; row < 12; ++row)
            QTest::keyClick(&view(), Qt::Key_Down);
        QTRY_VERIFY(m_launcher->ok().isEnabled());
        QCOMPARE(m_launcher->suggestedName(), rows().last());
        const auto isAboutAPack = [](const HttpRequest& request) { return request.target.startsWith("/modpack/"); };
        // The bound is loose because timing decides how many of the rows passed on the way are
        // asked about; one request for each row would make twelve.
        QVERIFY(std::ranges::count_if(server().requests(), isAboutAPack) < 6); // mostly for the first and the last pack
    }

    void dropsLateAnswers()
    {
        open();
        server().holdBack(harbour);
        choose("Quiet Harbour");
        QTRY_COMPARE(server().hits(harbour), 1);
        choose("Lantern Isles");
        QTRY_COMPARE(shownVersions().size(), 3);
        // The answer for Quiet Harbour now arrives while Lantern Isles is selected, and must
        // change neither the name nor the three versions.
        server().release();
        QTest::qWait(50);
        QCOMPARE(m_launcher->suggestedName(), "Lantern Isles");
        QCOMPARE(shownVersions().size(), 3);

        server().holdBack(harbour);
        server().holdBack("/search");
        choose("Quiet Harbour");
        // Counts from the start of the test, so 2 means that choosing the pack again sent a new
        // request.
        QTRY_COMPARE(server().hits(harbour), 2);
        searchFor("roads");
        server().release(harbour);
        QTest::qWait(50);
        // The new search has taken the selection away, so the late details must not fill the list
        // of versions.
        QCOMPARE(shownVersions(), QStringList());
        // The search is still held back here. Its answer comes after the dialog is gone, and the
        // test passes if nothing touches the deleted page.
        m_launcher->m_dialog.reset();
        server().release();
        QTest::qWait(50);
    }

private:
    // Lets the tests write JSON with single quotes, which need no escaping in C++; parsing and
    // writing it again gives the server proper JSON.
    static Answer json(const QByteArray& text) { return Answer(jsonDocument(text).toJson()); }

    void open()
    {
        m_launcher->select("technic");
        QTRY_COMPARE(rows().size(), 12);
    }

    inline static const QByteArray harbour = "/modpack/quiet-harbour";
    inline static const QByteArray isles = "/modpack/lantern-isles";
    // The path of the solder address in the pack's details, followed by modpack/ and the name of
    // the pack.
    inline static const QByteArray builds = "/solder/modpack/lantern-isles";
};

QTEST_MAIN(tst_TechnicPage)
#include "tst_TechnicPage.moc"
