// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/TechnicPage.h"

#include "NewInstanceServices.h"
#include "core/BuildConfig.h"
#include "kit/JsonText.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestPicture.h"
#include "modpacks/TechnicSingleZipPackInstallTask.h"
#include "modpacks/TechnicSolderPackInstallTask.h"
#include "ui/common/TextBrowser.h"
#include "ui/download/ProjectRole.h"
#include "ui/newinstance/PackView.h"

#include <QComboBox>
#include <QTest>

class tst_TechnicPage : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_launcher = std::make_unique<NewInstanceServices>();
        m_launcher->services().m_network.m_internet = &server();
        server().on("/trending", json("{'modpacks': [{'name': 'Lamps & <Co>', 'slug': 'lamps & co', 'iconUrl': "
                                      "'https://technic.test/logo.png?1'}, {'name': 'Game', 'slug': 'vanilla'}, "
                                      "{'name': 'Boats', 'slug': 'boats', 'iconUrl': 'null'}]}"));
        server().on(lamps, json("{'url': 'https://technic.test/lamps.zip', 'minecraft': '1.7.10', 'version': '2.1', "
                                "'platformUrl': 'https://technic.test/lamps', 'user': '<Robin>', "
                                "'description': '<b>Many</b> lamps'}"));
        server().on(boats, json("{'url': null, 'solder': 'https://solder.test/api//', 'version': '1.0'}"));
        server().on(builds, json("{'recommended': 'b', 'latest': 'c', 'builds': ['a', 'b', 'c']}"));
        server().on("/logo.png", Answer(testPicture(50, 50)));
        m_launcher->m_tree.add("net.minecraft", "1.7.10"); // else the first page complains
        m_launcher->open();
    }
    void cleanup() { m_launcher.reset(); }

    void asksForWhatIsTyped_data()
    {
        const QByteArray pack = "/modpack/salt%20%26%20pepper?build=bellweir";
        const QString address = BuildConfig.technicAPIBaseURL + "modpack/salt%20%26%20pepper";

        QTest::addColumn<QString>("term");
        QTest::addColumn<QByteArray>("target");
        QTest::newRow("nothing") << "" << QByteArray("/trending?build=bellweir");
        QTest::newRow("text") << "salt & pepper+" << QByteArray("/search?build=bellweir&q=salt%20%26%20pepper%2B");
        QTest::newRow("slug") << "#salt & pepper" << pack;
        QTest::newRow("address") << address << pack;
        QTest::newRow("old address") << QString(address).replace("https:", "http:") << pack;
    }
    void asksForWhatIsTyped()
    {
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
        QTest::newRow("known") << json("{'name': 'x', 'displayName': 'The X'}") << QStringList("The X") << "";
        QTest::newRow("unknown") << json("{'error': 'No such pack'}") << QStringList() << "No modpacks were found.";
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
        QTRY_VERIFY(!view().shownText().isEmpty() || !rows().isEmpty());
        QTEST(rows(), "names");
        QTEST(view().shownText(), "text");
        searchFor("#x"); // again only what has failed
        QTest::qWait(50);
        QCOMPARE(server().hits("/modpack/x"), view().shownText().contains('\n') ? 2 : 1);
    }

    void suggestsAnArchive()
    {
        open();
        choose("Lamps & <Co>");
        QVERIFY(!m_launcher->ok().isEnabled());
        QTRY_COMPARE(shownVersions(), QStringList("2.1"));
        const auto& description = m_launcher->find<TextBrowser>("technic", "packDescription");
        QCOMPARE(description.toPlainText(), "Lamps & <Co>\nby <Robin>\n\nMany lamps");
        QVERIFY(description.toHtml().contains("href=\"https://technic.test/lamps\""));
        QTRY_VERIFY(!view().currentIndex().data(LogoFileRole).toString().isEmpty());

        m_launcher->ok().click();
        const auto task = m_launcher->m_dialog->extractTask();
        QVERIFY(dynamic_cast<Technic::SingleZipPackInstallTask*>(task.get()));
        QCOMPARE(task->name(), "Lamps & <Co> 2.1");
        QCOMPARE(task->iconKey(), "technic_lamps & co");
    }

    void suggestsTheRecommendedBuild()
    {
        open();
        server().holdBack(builds);
        choose("Boats");
        QTRY_COMPARE(shownVersions(), QStringList("1.0")); // until the builds are known
        QVERIFY(m_launcher->ok().isEnabled());
        server().release();
        QTRY_COMPARE(shownVersions(), QStringList({"c", "b", "a"}));
        const auto task = m_launcher->m_dialog->extractTask();
        QVERIFY(dynamic_cast<Technic::SolderPackInstallTask*>(task.get()));
        QCOMPARE(task->name(), "Boats b");
    }

    void tellsWhatFailed_data()
    {
        const QString unreadable = " sent an answer that cannot be read.";

        QTest::addColumn<QByteArray>("path");
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<QString>("error");
        QTest::newRow("no details") << boats << Answer(404) << "api.technicpack.net reported an error (HTTP 404).";
        QTest::newRow("no JSON") << boats << Answer("text") << "api.technicpack.net" + unreadable;
        QTest::newRow("no source") << boats << json("{'version': '1.0'}") << "api.technicpack.net" + unreadable;
        QTest::newRow("no builds") << builds << Answer(404) << "solder.test reported an error (HTTP 404).";
        QTest::newRow("no JSON of builds") << builds << Answer("text") << "";
        QTest::newRow("odd builds") << builds << json("{'latest': 'c', 'builds': ['c']}") << "";
    }
    void tellsWhatFailed()
    {
        open();
        QFETCH(QByteArray, path);
        QFETCH(Answer, answer);
        QFETCH(QString, error);
        server().on(path, answer);
        {
            MessageBoxAnswerer player;
            if (!error.isEmpty())
                player.expect("Error", QMessageBox::Ok);
            choose("Boats");
            QTRY_COMPARE(server().hits(path), 1);
            QTRY_COMPARE(player.texts().join(""), error);
        }
        if (path == builds) { // the pack's own version stays
            QTest::qWait(50);
            QCOMPARE(shownVersions(), QStringList("1.0"));
            QVERIFY(m_launcher->ok().isEnabled());
            return;
        }
        QVERIFY(!m_launcher->ok().isEnabled());
        server().on(boats, json("{'url': 'https://technic.test/boats.zip', 'version': '1.1'}"));
        QTest::keyClick(&search(), Qt::Key_Return);
        QTRY_COMPARE(shownVersions(), QStringList("1.1"));
    }

    void dropsLateAnswers()
    {
        open();
        server().holdBack(lamps);
        choose("Lamps & <Co>");
        QTRY_COMPARE(server().hits(lamps), 1);
        choose("Boats");
        QTRY_COMPARE(shownVersions().size(), 3);
        server().release();
        QTest::qWait(50);
        QCOMPARE(m_launcher->suggestedName(), "Boats");
        QCOMPARE(shownVersions().size(), 3);

        server().holdBack(lamps);
        choose("Lamps & <Co>");
        QTRY_COMPARE(server().hits(lamps), 2);
        searchFor("#boats");
        server().release();
        QTest::qWait(50);
        QVERIFY(!m_launcher->ok().isEnabled());

        server().holdBack("/trending");
        searchFor("");
        m_launcher->m_dialog.reset();
        server().release();
        QTest::qWait(50);
    }

private:
    static Answer json(const QByteArray& text) { return Answer(jsonDocument(text).toJson()); }

    void open()
    {
        m_launcher->select("technic");
        QTRY_COMPARE(rows(), QStringList({"Lamps & <Co>", "Boats"}));
    }
    void searchFor(const QString& text)
    {
        search().setText(text);
        QTest::keyClick(&search(), Qt::Key_Return);
    }
    void choose(const QString& name) { view().setCurrentIndex(view().model()->index(int(rows().indexOf(name)), 0)); }

    HttpServer& server() const { return m_launcher->m_server; }
    PackView& view() const { return m_launcher->find<PackView>("technic", "packView"); }
    QLineEdit& search() const { return m_launcher->find<QLineEdit>("technic", "searchEdit"); }
    QStringList rows() const { return rowsOf(*view().model()); }
    QStringList shownVersions() const
    {
        return rowsOf(*m_launcher->find<QComboBox>("technic", "versionSelectionBox").model());
    }

    inline static const QByteArray lamps = "/modpack/lamps%20%26%20co";
    inline static const QByteArray boats = "/modpack/boats";
    inline static const QByteArray builds = "/api/modpack/boats";

    std::unique_ptr<NewInstanceServices> m_launcher;
};

Q_DECLARE_METATYPE(Answer)

QTEST_MAIN(tst_TechnicPage)
#include "tst_TechnicPage.moc"
