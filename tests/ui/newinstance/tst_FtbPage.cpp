// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/FtbPage.h"

#include "NewInstanceServices.h"
#include "core/Json.h"
#include "kit/TestPicture.h"
#include "ui/common/TextBrowser.h"
#include "ui/download/ProjectRole.h"
#include "ui/newinstance/PackView.h"

#include <QComboBox>
#include <QTest>

class tst_FtbPage : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_launcher = std::make_unique<NewInstanceServices>();
        m_launcher->services().m_network.m_internet = &server();
        server().on(listPath, Answer(R"({"packs": [2, 10, 7, 3], "status": "success"})"));
        offer(2, "Pack 2", 500, 60, {"1.0", "1.1", "2.0"});
        offer(10, "Pack 10", 900, 50, {"1.0"});
        offer(7, "Empty", 999, 99, {});
        offer(3, "Crash & Burn!", 700, 70, {"1.0"});
        server().on("/logo", Answer(testPicture(64, 64)));
        m_launcher->open();
    }
    void cleanup() { m_launcher.reset(); }

    void showsEachPackAsItComes()
    {
        server().holdBack(pathOf(3));
        QCOMPARE(server().hits(listPath), 0);
        m_launcher->select("ftb");
        QTRY_COMPARE(server().hits(pathOf(3)), 1);
        QCOMPARE(rows(), QStringList({"Pack 10", "Pack 2"}));
        choose("Pack 2");
        server().release();
        QTRY_COMPARE(rows(), QStringList({"Pack 10", "Crash & Burn!", "Pack 2"}));
        QCOMPARE(m_launcher->suggestedName(), "Pack 2");

        auto& sorting = m_launcher->find<QComboBox>("ftb", "sortByBox");
        QCOMPARE(sorting.currentText(), "Sort by Plays");
        sorting.setCurrentText("Sort by Installs");
        QCOMPARE(rows(), QStringList({"Crash & Burn!", "Pack 2", "Pack 10"}));
        sorting.setCurrentText("Sort by Name");
        QCOMPARE(rows(), QStringList({"Crash & Burn!", "Pack 2", "Pack 10"}));
    }

    void suggestsTheNewestVersion()
    {
        open();
        choose("Pack 2");
        const auto& versions = m_launcher->find<QComboBox>("ftb", "versionSelectionBox");
        QCOMPARE(rowsOf(*versions.model()), QStringList({"2.0", "1.1", "1.0"}));
        QCOMPARE(m_launcher->find<TextBrowser>("ftb", "packDescription").toPlainText().trimmed(), "All of Pack 2");

        choose("Crash & Burn!");
        QTRY_VERIFY(!view().currentIndex().data(LogoFileRole).toString().isEmpty());
        m_launcher->ok().click();
        const auto task = m_launcher->m_dialog->extractTask();
        QCOMPARE(task->name(), "Crash & Burn! 1.0");
        QCOMPARE(task->iconKey(), "ftb_crashburn");
    }

    void startsAnewAfterItWasLeftWhileLoading_data()
    {
        QTest::addColumn<QByteArray>("held");
        QTest::addColumn<int>("next"); ///< what would be asked for then
        QTest::newRow("list") << listPath << 2;
        QTest::newRow("pack") << pathOf(10) << 7;
    }
    void startsAnewAfterItWasLeftWhileLoading()
    {
        QFETCH(const QByteArray, held);
        QFETCH(const int, next);
        server().holdBack(held);
        m_launcher->select("ftb");
        QTRY_COMPARE(server().hits(held), 1);
        view().setCurrentIndex(view().model()->index(0, 0));
        m_launcher->select("import");
        server().release();
        QTest::qWait(50);
        QCOMPARE(server().hits(pathOf(next)), 0);

        open();
        QCOMPARE(server().hits(listPath), 2);
        QVERIFY(!m_launcher->ok().isEnabled()); // the choice has gone with the list
        m_launcher->select("import");
        m_launcher->select("ftb");
        QCOMPARE(server().hits(listPath), 2);
    }

    void endsWithAPackThatCannotBeHad_data()
    {
        QTest::addColumn<bool>("isAnswerOdd");
        QTest::newRow("failed") << false;
        QTest::newRow("unreadable") << true;
    }
    void endsWithAPackThatCannotBeHad()
    {
        QFETCH(const bool, isAnswerOdd);
        const Answer fault = isAnswerOdd ? Answer(R"({"status": "error"})") : Answer(404);
        server().on(pathOf(2), fault);
        m_launcher->select("ftb");
        QTRY_VERIFY(view().shownText().startsWith("A network error occurred. Could not load modpacks.\n"));

        offer(2, "Pack 2", 500, 60, {"1.0"});
        server().on(pathOf(10), fault);
        QTest::keyClick(&search(), Qt::Key_Return);
        QTRY_COMPARE(server().hits(pathOf(10)), 1);
        QTRY_COMPARE(rows(), QStringList("Pack 2"));
        QTest::keyClick(&search(), 'P');
        choose("Pack 2");
        QTest::qWait(500); // longer than a pause of who types, which must not read the list anew
        QCOMPARE(m_launcher->suggestedName(), "Pack 2");
        QCOMPARE(server().hits(pathOf(7)), 0);

        offer(10, "Pack 10", 900, 50, {"1.0"});
        QTest::keyClick(&search(), Qt::Key_Return);
        QTRY_COMPARE(rows(), QStringList({"Pack 10", "Pack 2"}));
    }

private:
    void offer(int id, const QString& name, int plays, int installs, const QStringList& versionNames)
    {
        QJsonArray versions;
        for (const QString& version : versionNames)
            versions.append(QJsonObject{{"id", 1},
                                        {"name", version},
                                        {"type", "Release"},
                                        {"updated", 1},
                                        {"specs", QJsonObject{{"id", 1}, {"minimum", 1}, {"recommended", 1}}}});
        QJsonArray art;
        for (const char* type : {"splash", "square"})
            art.append(QJsonObject{{"id", 1},
                                   {"url", server().url(type == QString("square") ? "/logo" : "/splash").toString()},
                                   {"type", type},
                                   {"width", 64},
                                   {"height", 64},
                                   {"compressed", false},
                                   {"sha1", ""},
                                   {"updated", 1}});
        server().on(pathOf(id), Answer(Json::toText({{"id", id},
                                                     {"name", name},
                                                     {"synopsis", "About " + name},
                                                     {"description", "All of **" + name + "**"},
                                                     {"type", "Curated"},
                                                     {"featured", false},
                                                     {"installs", installs},
                                                     {"plays", plays},
                                                     {"updated", 1},
                                                     {"art", art},
                                                     {"authors", QJsonArray()},
                                                     {"versions", versions},
                                                     {"tags", QJsonArray()}})));
    }

    void open()
    {
        m_launcher->select("ftb");
        QTRY_COMPARE(rows().size(), 3);
    }
    void choose(const QString& name) { view().setCurrentIndex(view().model()->index(int(rows().indexOf(name)), 0)); }

    HttpServer& server() const { return m_launcher->m_server; }
    PackView& view() const { return m_launcher->find<PackView>("ftb", "packView"); }
    QLineEdit& search() const { return m_launcher->find<QLineEdit>("ftb", "searchEdit"); }
    QStringList rows() const { return rowsOf(*view().model()); }

    static QByteArray pathOf(int pack) { return "/v1/modpacks/public/modpack/" + QByteArray::number(pack); }
    inline static const QByteArray listPath = "/v1/modpacks/public/modpack/all";

    std::unique_ptr<NewInstanceServices> m_launcher;
};

QTEST_MAIN(tst_FtbPage)
#include "tst_FtbPage.moc"
