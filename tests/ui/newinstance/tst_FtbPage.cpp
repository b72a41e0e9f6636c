// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/FtbPage.h"

#include "PackPageTest.h"

#include <QProgressBar>
#include <QScrollBar>

// Tests the page that lists modpacks of the FTB service, with a local server in place of it. The
// page fetches a list of ids, then one pack after another in that order, and adds a row as each
// readable pack comes. Tests set or hold back answers before selecting the page, because selecting
// it is what starts the requests. holdBack() and release() freeze loading at a known pack, and
// hits() tells what was requested.
class tst_FtbPage : public QObject, PackPageTest
{
    Q_OBJECT

public:
    tst_FtbPage() : PackPageTest("ftb") {}

private slots:
    void init()
    {
        m_launcher = std::make_unique<NewInstanceServices>();
        offerListedPacks();
        // The order matters, since packs are requested in it. 104 is "Deep Roads 2", 103 "Deep
        // Roads 10" and 101 "Lantern Isles".
        server().on(listPath, Answer(R"({"packs": [104, 103, 113, 101]})")); // the third pack has no versions
        m_launcher->open();
    }
    void cleanup() { m_launcher.reset(); }

    void showsEachPackAsItComes()
    {
        // 101 is the last id, so holding it back leaves a list in which everything else has been
        // dealt with.
        server().holdBack(pathOf(101));
        QCOMPARE(server().hits(listPath), 0);
        m_launcher->select("ftb");
        QTRY_COMPARE(server().hits(pathOf(101)), 1);
        QCOMPARE(rows(), QStringList({"Deep Roads 10", "Deep Roads 2"}));
        choose("Deep Roads 2");
        server().release();
        // The late pack goes to its sorted place, here the top, which moves the chosen row down;
        // the choice has to follow the pack and not the row number.
        QTRY_COMPARE(rows(), QStringList({"Lantern Isles", "Deep Roads 10", "Deep Roads 2"}));
        QCOMPARE(m_launcher->suggestedName(), "Deep Roads 2");

        QCOMPARE(sorting().currentText(), "Sort by Plays");
        sorting().setCurrentText("Sort by Installs");
        QCOMPARE(rows(), QStringList({"Deep Roads 10", "Deep Roads 2", "Lantern Isles"}));
        sorting().setCurrentText("Sort by Name");
        QCOMPARE(rows(), QStringList({"Deep Roads 2", "Deep Roads 10", "Lantern Isles"}));
    }

    void keepsInPlaceWhatThePlayerLooksAt_data()
    {
        QTest::addColumn<QList<int>>("late"); ///< the packs that arrive meanwhile
        QTest::addColumn<int>("chosen");
        QTest::addColumn<int>("scrolled");
        // A chosen row of -1 means that nothing is chosen.
        QTest::newRow("scrolled") << QList{102, 101} << -1 << 20;
        QTest::newRow("chosen at the top") << QList{102, 101} << 1 << 0;
        // With one late pack there are 11 rows, so row 10 is the last one, below the visible part.
        QTest::newRow("chosen out of sight") << QList{106} << 10 << 0;
    }
    void keepsInPlaceWhatThePlayerLooksAt()
    {
        QFETCH(const QList<int>, late);
        QJsonArray ids;
        // Moves the late packs to the end of the list. For 102 and 101 the order is 103 to 112,
        // 102, 101: holding back 102 also delays 101, and 10 rows are shown meanwhile.
        for (int id = 101; id <= 112; ++id) {
            if (!late.contains(id))
                ids.append(id);
        }
        for (const int id : late)
            ids.append(id);
        server().on(listPath, Answer(QJsonDocument(QJsonObject{{"packs", ids}}).toJson()));
        server().holdBack(pathOf(late.first()));
        m_launcher->select("ftb");
        QTRY_COMPARE(rows().size(), 12 - late.size());
        // Waits for the layout, because a scroll bar cuts a value down to its maximum and 20 would
        // not be reached.
        QTRY_VERIFY(view().verticalScrollBar()->maximum() > 20);
        QFETCH(const int, chosen);
        chooseRow(chosen);
        QFETCH(const int, scrolled);
        view().verticalScrollBar()->setValue(scrolled);
        // Whatever pack lies at this point of the view must still lie there after rows were
        // inserted. Its name is kept as a string, since the index may point elsewhere by then.
        const auto shown = [this] { return view().indexAt({5, 100}); };
        const QString before = shown().data().toString();
        server().release();
        QTRY_COMPARE(rows().size(), 12);
        QCOMPARE(shown().data(), before);
    }

    void makesAnInstanceOfTheNewestVersion()
    {
        open();
        choose("Deep Roads 10");
        QCOMPARE(shownVersions(), QStringList({"3.0", "2.0", "1.0"}));
        QVERIFY(description().startsWith("What it is\n"));
        QTRY_COMPARE(QImage(logo()).size(), QSize(96, 96)); // not the wide picture that the pack also has
        QCOMPARE(m_launcher->createInstance(), "");
        const BaseInstance& instance = m_launcher->createdInstance();
        // The name of the instance includes the version, while the icon key is made from the name
        // of the pack alone, in small letters and without blanks.
        QCOMPARE(instance.name(), "Deep Roads 10 3.0");
        QCOMPARE(instance.iconKey(), "ftb_deeproads10");
        QCOMPARE(instance.getManagedPackVersionName(), "3.0");
    }

    void goesOnAfterItWasLeftWhileLoading_data()
    {
        QTest::addColumn<QByteArray>("held");
        QTest::addColumn<int>("next"); ///< the pack that would be requested next
        // With the list held back, 104 is the first pack to follow; with 103 held back, 113 is
        // next.
        QTest::newRow("list") << listPath << 104;
        QTest::newRow("pack") << pathOf(103) << 113;
    }
    void goesOnAfterItWasLeftWhileLoading()
    {
        QFETCH(const QByteArray, held);
        QFETCH(const int, next);
        server().holdBack(held);
        m_launcher->select("ftb");
        QTRY_COMPARE(server().hits(held), 1);
        // In the "list" row there is nothing to choose yet, so the name stays empty. In the "pack"
        // row 104 is already there and gets chosen.
        chooseRow(0);
        const QString chosen = m_launcher->suggestedName();
        m_launcher->select("import");
        server().release();
        // That no request follows cannot be waited for as a condition, so this gives a wrong one
        // time to show up.
        QTest::qWait(50);
        QCOMPARE(server().hits(pathOf(next)), 0);

        open();
        QCOMPARE(m_launcher->suggestedName(), chosen);
        QCOMPARE(m_launcher->ok().isEnabled(), !chosen.isEmpty());
        // The list is fetched again, but a pack that already came is not: 104 stays at one request
        // in both rows.
        QCOMPARE(server().hits(listPath), 2);
        QCOMPARE(server().hits(pathOf(104)), 1);
        m_launcher->select("import");
        m_launcher->select("ftb");
        // Once everything is loaded, leaving and returning must not fetch the list a third time.
        QCOMPARE(server().hits(listPath), 2);
    }

    void showsThatWhatIsSearchedForMayStillCome()
    {
        server().holdBack(pathOf(101));
        m_launcher->select("ftb");
        QTRY_COMPARE(rows().size(), 2);
        const auto& progress = find<QProgressBar>("progressBar");
        QVERIFY(!progress.isVisible());
        search().setText("isles");
        // The bar is hidden while rows can be seen. When the search matches none of them but packs
        // are still to come, the bar shows instead of a message that nothing was found.
        QVERIFY(progress.isVisible());
        QCOMPARE(view().shownEmptyText(), "");
        server().release();
        QTRY_COMPARE(rows(), QStringList("Lantern Isles"));
        QTRY_VERIFY(!progress.isVisible());
    }

    void leavesOutWhatCannotBeRead()
    {
        // The request succeeds but its content is no pack, so this one is skipped and loading goes
        // on to the others.
        server().on(pathOf(104), Answer(R"({"status": "error"})"));
        m_launcher->select("ftb");
        QTRY_COMPARE(rows().size(), 2);
    }

    void tellsWhenNothingCanBeRead()
    {
        for (const int pack : {104, 103, 113, 101})
            server().on(pathOf(pack), Answer(R"({"status": "error"})"));
        m_launcher->select("ftb");
        QTRY_VERIFY(view().shownEmptyText().startsWith("A network error occurred. Could not load modpacks.\n"));
    }

    void endsWithAPackThatDoesNotCome()
    {
        // Unlike unreadable content, a failed request ends the loading. It is the first pack here,
        // so no row remains and the message appears.
        server().on(pathOf(104), Answer(404));
        m_launcher->select("ftb");
        QTRY_VERIFY(view().shownEmptyText().startsWith("A network error occurred. Could not load modpacks.\n"));

        server().forget(pathOf(104));
        server().on(pathOf(103), Answer(404));
        // Return in the search field tries again. Now 104 comes and 103 fails, so one row stays
        // and 113 must not be requested.
        QTest::keyClick(&search(), Qt::Key_Return);
        QTRY_COMPARE(server().hits(pathOf(103)), 1);
        QTRY_COMPARE(rows(), QStringList("Deep Roads 2"));
        QTest::keyClick(&search(), 'D');
        choose("Deep Roads 2");
        QTest::qWait(500); // longer than the pause after typing, which must not reload the list
        QCOMPARE(m_launcher->suggestedName(), "Deep Roads 2");
        QCOMPARE(server().hits(pathOf(113)), 0);

        server().forget(pathOf(103));
        QTest::keyClick(&search(), Qt::Key_Return);
        // The "D" typed before still filters the list, so "Lantern Isles" is loaded but not shown;
        // the request for 101 proves that loading reached the end.
        QTRY_COMPARE(rows().size(), 2);
        QTRY_COMPARE(server().hits(pathOf(101)), 1);
    }

private:
    void open()
    {
        m_launcher->select("ftb");
        // Three of the four listed ids, as the one without versions gets no row.
        QTRY_COMPARE(rows().size(), 3);
    }

    static QByteArray pathOf(int pack) { return "/v1/modpacks/public/modpack/" + QByteArray::number(pack); }
    inline static const QByteArray listPath = "/v1/modpacks/public/modpack/all";
};

QTEST_MAIN(tst_FtbPage)
#include "tst_FtbPage.moc"
