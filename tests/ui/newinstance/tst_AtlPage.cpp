// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/AtlPage.h"

#include "PackPageTest.h"
#include "kit/JsonText.h"
#include "kit/TestPicture.h"

#include <QJsonArray>

namespace {

// Builds one entry of the pack list as the service sends it. Each game version gives one pack
// version with "-1" added, so "1.12.2" becomes "1.12.2-1". Fields in `more` replace those of the
// same name or are added. The description has both a `<br>` and a plain line break, as the page
// has to show both as new lines.
QJsonObject pack(int id, int position, const QString& name, const QStringList& gameVersions,
                 const QJsonObject& more = {})
{
    QJsonArray versions;
    for (const QString& game : gameVersions)
        versions.append(QJsonObject{{"version", game + "-1"}, {"minecraft", game}});
    const QJsonObject pack{
        {"id", id},         {"position", position}, {"name", name},
        {"type", "public"}, {"versions", versions}, {"description", "About " + name + "<br>All\nof it"}};
    return with(pack, more);
}

} // namespace

/// Also tests what all pages with packs have in common.
class tst_AtlPage : public QObject, PackPageTest
{
    Q_OBJECT

public:
    tst_AtlPage() : PackPageTest("atl") {}

private slots:
    void init()
    {
        m_launcher = std::make_unique<NewInstanceServices>();
        // Sends the launcher's requests to the test server. This has to be in place before the
        // dialog opens and a page can ask for anything.
        m_launcher->services().m_network.m_internet = &server();
        offerPacks();
        for (const char* logo : {"coolpack.png", "pack2.png", "pack10.png"})
            server().on(logoBase + logo, Answer(testPicture(200, 100)));
        m_launcher->m_tree.add("net.minecraft", "1.20.1"); // otherwise a message box says that there are no versions
        m_launcher->open();
    }
    void cleanup() { m_launcher.reset(); }

    void listsWhatPlayersMayInstall()
    {
        // The list is requested only when the page is first selected, not when the dialog opens.
        QCOMPARE(server().hits(listPath), 0);
        open();
        // Popularity follows `position`: Pack 10 has 1, Cool Pack! has 2 and Pack 2 has 3. The
        // other four entries of `offerPacks()` are left out.
        QCOMPARE(rows(), QStringList({"Pack 10", "Cool Pack!", "Pack 2"}));
        for (const int role : {int(DescriptionRole), int(Qt::ToolTipRole)})
            QCOMPARE(view().model()->index(0, 0).data(role), "About Pack 10\nAll\nof it");
        QCOMPARE(sorting().currentText(), "Sort by Popularity");
        sorting().setCurrentText("Sort by Name");
        // Numbers in names are compared by value, so 2 comes before 10; as plain text, "Pack 10"
        // would be first.
        QCOMPARE(rows(), QStringList({"Cool Pack!", "Pack 2", "Pack 10"}));
        sorting().setCurrentText("Sort by Game Version");
        // Newest game first: 1.20.1, 1.16.5, then 1.12.2.
        QCOMPARE(rows(), QStringList({"Pack 2", "Pack 10", "Cool Pack!"}));
    }

    void filters_data()
    {
        QTest::addColumn<QString>("term");
        QTest::addColumn<QStringList>("names");
        // Blanks around the term and upper or lower case do not matter.
        QTest::newRow("part of a name") << " PACK 1" << QStringList("Pack 10");
        QTest::newRow("id") << " #12 " << QStringList("Pack 2");
        // The id is compared as text: 012 is not the id 12 of Pack 2.
        QTest::newRow("id with a zero") << "#012" << QStringList();
        QTest::newRow("no id") << "#" << QStringList();
        QTest::newRow("blanks") << "  " << QStringList({"Pack 10", "Cool Pack!", "Pack 2"});
    }
    void filters()
    {
        open();
        QFETCH(QString, term);
        search().setText(term);
        QTEST(rows(), "names");
        // The view has a message for the player exactly when it has no rows.
        QCOMPARE(view().shownEmptyText().isEmpty(), !rows().isEmpty());
    }

    void suggestsTheChosenVersion()
    {
        open();
        // Lets the logo arrive after the other version is chosen. Its late arrival must not bring
        // back the first version, as the task's name shows.
        server().holdBack(logoBase + "coolpack.png");
        choose("Cool Pack!");
        QCOMPARE(m_launcher->suggestedName(), "Cool Pack!");
        QCOMPARE(shownVersions(), QStringList({"1.12.2-1", "1.7.10-1"}));
        QVERIFY(description().contains("About Cool Pack!\nAll\nof it"));
        versions().setCurrentIndex(1);
        server().release();
        QTRY_VERIFY(!logo().isEmpty());

        m_launcher->ok().click();
        const auto task = m_launcher->m_dialog->extractTask();
        QCOMPARE(task->name(), "Cool Pack! 1.7.10-1");
        // The key is made from the pack's name in lower case without the blank and the exclamation
        // mark, like the name of the logo file.
        QCOMPARE(task->iconKey(), "atl_coolpack");
        QVERIFY(m_launcher->m_icons.iconFileExists("atl_coolpack"));
    }

    void keepsTheIconOfThePlayer_data()
    {
        QTest::addColumn<bool>("isLogoLate");
        QTest::newRow("after the logo") << false;
        QTest::newRow("before the logo") << true;
    }
    void keepsTheIconOfThePlayer()
    {
        QFETCH(bool, isLogoLate);
        // Held back before the list is loaded, since showing the packs can already request their
        // logos.
        if (isLogoLate)
            server().holdBack(logoBase + "coolpack.png");
        open();
        choose("Cool Pack!");
        if (!isLogoLate)
            QTRY_VERIFY(!logo().isEmpty());
        m_launcher->pickIcon("mine");
        server().release();
        QTRY_VERIFY(!logo().isEmpty());
        // Changing the version and coming back to the page are moments when the page could suggest
        // its logo again. The player's icon has to win each time.
        versions().setCurrentIndex(1);
        m_launcher->select("vanilla");
        m_launcher->select("atl");
        m_launcher->m_dialog->accept();
        QCOMPARE(m_launcher->m_dialog->iconKey(), "mine");
    }

    void keepsALogoThatCannotBeHadAnew()
    {
        const QByteArray address = logoBase + "pack10.png";
        // `max-age=0` makes the stored logo outdated at once, so a later dialog asks the server
        // for it again.
        server().on(address, Answer(testPicture(200, 100)).with("Cache-Control", "max-age=0"));
        open();
        const auto dataOfFirst = [this](int role) { return view().model()->index(0, 0).data(role); };
        QTRY_VERIFY(!dataOfFirst(LogoFileRole).toString().isEmpty());
        const int asked = server().hits(address);

        // The renewed request now fails, and the picture already stored has to be shown all the
        // same.
        server().on(address, Answer(404));
        m_launcher->m_pictures._clear(); // as after a restart
        m_launcher->open();
        open();
        // One more request proves that the server was really asked, and that the logo below is not
        // just an unquestioned copy from the cache.
        QTRY_COMPARE(server().hits(address), asked + 1);
        QTRY_VERIFY(!dataOfFirst(Qt::DecorationRole).value<QIcon>().availableSizes().isEmpty());

        m_launcher->m_pictures._clear();
        server().holdBack(address);
        m_launcher->open();
        open();
        QTRY_COMPARE(server().hits(address), asked + 2);
        m_launcher->m_dialog.reset(); // closes the dialog before the answer arrives
    }

    void givesOtherPagesNoLateLogo()
    {
        server().holdBack(logoBase + "pack2.png");
        open();
        choose("Pack 2");
        m_launcher->select("import");
        server().release();
        // The logo arrives while the import page is shown. The pack's page may keep it, but must
        // not set it as the icon of the dialog.
        QTRY_VERIFY(!logo().isEmpty());
        m_launcher->m_dialog->accept();
        QCOMPARE(m_launcher->m_dialog->iconKey(), "default");
    }

    void keepsTheChoiceUntilAnotherSearch()
    {
        open();
        choose("Pack 2");
        m_launcher->select("import");
        QVERIFY(!m_launcher->ok().isEnabled());
        m_launcher->select("atl");
        QCOMPARE(m_launcher->suggestedName(), "Pack 2");
        QVERIFY(m_launcher->ok().isEnabled());
        sorting().setCurrentText("Sort by Name");
        QCOMPARE(m_launcher->suggestedName(), "Pack 2");

        // A point below the three rows. A click there would normally clear the selection, and a
        // click with Ctrl on the row would deselect it. Both have to leave the pack selected,
        // since the dialog still suggests it.
        const QPoint beside = view().viewport()->rect().bottomLeft();
        QTest::mouseClick(view().viewport(), Qt::LeftButton, {}, beside);
        QVERIFY(view().selectionModel()->isSelected(view().currentIndex()));
        const QPoint row = view().visualRect(view().currentIndex()).center();
        QTest::mouseClick(view().viewport(), Qt::LeftButton, Qt::ControlModifier, row);
        QVERIFY(view().selectionModel()->isSelected(view().currentIndex()));

        search().setFocus();
        QTest::keyClick(&search(), Qt::Key_Return); // with unchanged text
        QCOMPARE(m_launcher->suggestedName(), "Pack 2");
        QVERIFY(m_launcher->m_dialog->isVisible());
        // The term "1" matches only "Pack 10", so the chosen Pack 2 disappears. Its versions and
        // the OK button have to go with it.
        QTest::keyClick(&search(), '1');
        QCOMPARE(rows(), QStringList("Pack 10"));
        QVERIFY(!m_launcher->ok().isEnabled());
        QVERIFY(!view().currentIndex().isValid());
        QCOMPARE(versions().count(), 0);
        // Sorting, filtering and changing pages all worked on the list loaded once.
        QCOMPARE(server().hits(listPath), 1);
    }

    void tellsWhatFailedAndTriesAgain_data()
    {
        QTest::addColumn<QJsonDocument>("answer");
        // A null document makes the test answer with 404. The other rows are answers that arrive
        // but give no packs: an object instead of a list, and a list whose only entry is broken.
        QTest::newRow("no service") << QJsonDocument();
        QTest::newRow("no list") << QJsonDocument(QJsonObject{{"error", "too many questions"}});
        QTest::newRow("nothing that can be read") << QJsonDocument(QJsonArray{unreadable});
    }
    void tellsWhatFailedAndTriesAgain()
    {
        QFETCH(QJsonDocument, answer);
        // Replaces the answer from `init()`. This works because the page has not been selected yet
        // and so has not asked for its list.
        server().on(listPath, answer.isNull() ? Answer(404) : Answer(answer.toJson()));
        m_launcher->find<QLineEdit>("instNameTextBox").setText("Mine");
        m_launcher->select("atl");
        QTRY_VERIFY(view().shownEmptyText().startsWith("A network error occurred. Could not load modpacks.\n"));
        QVERIFY(!m_launcher->ok().isEnabled());

        offerPacks();
        // After a failure, Return loads the list again although the search text is unchanged.
        QTest::keyClick(&search(), Qt::Key_Return);
        QTRY_COMPARE(rows().size(), 3);
        // The name was typed before the failure, and neither the failure nor the retry may replace
        // it.
        QCOMPARE(m_launcher->m_dialog->instName(), "Mine");
    }

    void isClosedWhileItsListIsOnItsWay()
    {
        server().holdBack(listPath);
        m_launcher->select("atl");
        // The request has to be on its way before the dialog is destroyed; otherwise nothing would
        // be left to answer.
        QTRY_COMPARE(server().hits(listPath), 1);
        m_launcher->m_dialog.reset();
        server().release();
        // Gives the released answer time to arrive. There is nothing to compare: the test passes
        // if the answer does not reach a destroyed page.
        QTest::qWait(50);
    }

private:
    void offerPacks()
    {
        // The first three packs are listed. The others each have one reason to be left out: no
        // versions, a private type, the system flag, or a position that cannot be read.
        const QJsonArray packs{pack(11, 2, "Cool Pack!", {"1.12.2", "1.7.10"}),
                               pack(12, 3, "Pack 2", {"1.20.1"}),
                               pack(13, 1, "Pack 10", {"1.16.5"}),
                               pack(14, 0, "Without versions", {}),
                               pack(15, 0, "Private", {"1.0"}, {{"type", "private"}}),
                               pack(16, 0, "System", {"1.0"}, {{"system", true}}),
                               unreadable};
        server().on(listPath, Answer(QJsonDocument(packs).toJson()));
    }

    void open()
    {
        m_launcher->select("atl");
        // Exactly three rows, so each test that opens the page also notices an entry that should
        // have been left out.
        QTRY_COMPARE(rows().size(), 3);
    }

    // Its position is null instead of a number. One such entry must not spoil the rest of the
    // list, but a list with nothing else counts as failed.
    inline static const QJsonObject unreadable = pack(17, 0, "Unreadable", {"1.0"}, {{"position", {}}});
    inline static const QByteArray listPath = "/containers/atl/launcher/json/packsnew.json";
    inline static const QByteArray logoBase = "/containers/atl/launcher/images/";
};

QTEST_MAIN(tst_AtlPage)
#include "tst_AtlPage.moc"
