// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/LegacyFtbPage.h"

#include "PackPageTest.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestArchive.h"
#include "kit/TestPicture.h"
#include "ui/newinstance/LegacyFtbListModel.h"

#include <QTabBar>

// Drives the page for old FTB packs inside the real dialog, with a test server answering in place
// of the internet. `init` prepares the server and the services but opens nothing, because several
// tests must first write the file of private codes or replace an answer. `open` then selects the
// page, which loads the public lists, and the tests read rows, versions and the suggested name
// through inherited helpers. Private packs come from the codes kept in `codesFile`, so tests that
// check what is remembered close the dialog and then read that file.
class tst_LegacyFtbPage : public QObject, PackPageTest
{
    Q_OBJECT

public:
    tst_LegacyFtbPage() : PackPageTest("legacy_ftb") {}

private slots:
    void init()
    {
        m_launcher = std::make_unique<NewInstanceServices>();
        m_launcher->services().m_network.m_internet = &server();
        // These are the Minecraft versions of Old and New, the two packs that
        // `makesAnInstanceOfTheFirstVersion` installs.
        for (const char* version : {"1.7.10", "1.12.2"})
            m_launcher->m_tree.add("net.minecraft", version);
        offerPacks();
        for (const char* logo : {"FTBOld.png", "New.png"})
            server().on(QByteArray("/FTB2/static/") + logo, Answer(testPicture(100, 100)));
        // The path consists of the pack's `dir`, the version with underscores for its dots, and
        // its `url`: version 1.2 of Old is fetched from d/1_2/p.zip. Its versions 1.1 and 1.3 get
        // no archive here.
        for (const char* version : {"1_2", "2_0"})
            server().on(QByteArray("/FTB2/modpacks/d/") + version + "/p.zip",
                        Answer(archiveOf({{"instMods/forge.jar", archiveOf({{"a", "b"}})}})));
    }
    void cleanup() { m_launcher.reset(); }

    void listsPacksInTabs()
    {
        FS::write(codesFile, "a");
        open();
        // The server lists Old, New, Broken, but the page puts the newest Minecraft version first:
        // 1.12.2, 1.7.10, 1.2.5. Versions are compared by number, as text would put 1.7.10 before
        // 1.12.2.
        QCOMPARE(rows(), QStringList({"New", "Old", "Broken"}));
        search().setText("r");
        QCOMPARE(rows(), QStringList("Broken"));
        // The search text stays when the tab changes; Third is still listed because it contains an
        // "r" as well.
        tabs().setCurrentIndex(1);
        QCOMPARE(rows(), QStringList("Third"));
        search().clear();
        tabs().setCurrentIndex(2);
        QTRY_COMPARE(rows(), QStringList({"Private 2", "Private 1"}));
        sorting().setCurrentText("Sort by Name");
        QCOMPARE(rows(), QStringList({"Private 1", "Private 2"}));
        // A leading # searches for the code instead of the name. Both packs came with the code
        // "a", and the comparison respects case, so "#A" finds none.
        search().setText("#a");
        QCOMPARE(rows().size(), 2);
        search().setText("#A");
        QCOMPARE(rows().size(), 0);

        // Leaving the page and coming back must reuse the loaded lists, hence one request for each
        // of the three.
        m_launcher->select("import");
        m_launcher->select("legacy_ftb");
        for (const char* list : {"modpacks", "thirdparty", "a"})
            QCOMPARE(server().hits(pathOf(list)), 1);
    }

    void makesAnInstanceOfTheFirstVersion_data()
    {
        QTest::addColumn<QString>("pack");
        QTest::addColumn<QStringList>("versions");
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("icon");
        // Old names 1.3 as its current version, but its `oldVersions` are 1.2 and 1.1. The missing
        // 1.3 is added at the end, so 1.2 remains the first one and is preselected.
        QTest::newRow("the current one is missing") << "Old" << QStringList({"1.2", "1.1", "1.3"}) << "Old 1.2"
                                                    << "FTBOld";
        // New has no `version` at all, just one entry in `oldVersions`. Its logo New.png becomes
        // the icon key ftb_New, while FTBOld.png above keeps its name without a second prefix.
        QTest::newRow("a single one") << "New" << QStringList("2.0") << "New 2.0"
                                      << "ftb_New";
    }
    void makesAnInstanceOfTheFirstVersion()
    {
        QFETCH(QString, pack);
        open();
        choose(pack);
        QTEST(shownVersions(), "versions");
        // The icon key is compared below, so the logo has to arrive before the instance is
        // created.
        QTRY_VERIFY(!logo().isEmpty());
        QCOMPARE(m_launcher->createInstance(), "");
        QTEST(m_launcher->createdInstance().name(), "name");
        QTEST(m_launcher->createdInstance().iconKey(), "icon");
    }

    // OK must follow the current choice: Broken has no version, directory or file to install, and
    // changing the tab leaves no pack chosen.
    void suggestsNothingElse()
    {
        open();
        choose("Old");
        QVERIFY(m_launcher->ok().isEnabled());
        choose("Broken");
        QVERIFY(!m_launcher->ok().isEnabled());
        choose("Old");
        tabs().setCurrentIndex(1);
        QVERIFY(!m_launcher->ok().isEnabled());
    }

    void describesPacks()
    {
        open();
        choose("Old");
        // The author is plain text, so its tag stays visible, while the description is rich text
        // whose tags take effect and vanish. The mods are split at the semicolon, one to a line.
        QCOMPARE(description(), "Pack by <i>Robin\nMinecraft 1.7.10\n\nFine\nTom & Jerry\nB");
    }

    void tellsWhatFailedAndTriesAgain()
    {
        FS::write(codesFile, "a\nb");
        // The first request is told to pause for one second, and the repeated one fails for good,
        // so the page shows the notice and then the error.
        server().answers(pathOf("modpacks"), {Answer(429).with("Retry-After", "1"), Answer(404)});
        server().on(pathOf("a"), Answer(404));
        MessageBoxAnswerer player;
        // The helper `open` can't be used here, as it waits for three packs that don't arrive.
        m_launcher->open();
        m_launcher->select("legacy_ftb");
        QTRY_COMPARE(view().shownEmptyText(), "Rate Limited: Waiting 1 second(s)");
        const QString problem = "A network error occurred. Could not load modpacks.\n" +
                                QUrl(BuildConfig.legacyFTBBaseURL).host() + " reported an error (HTTP 404).";
        for (int tab = 0; tab < tabs().count(); ++tab) {
            // No question about private codes may appear while another tab is shown. The answer is
            // therefore registered just before the third tab opens.
            QCOMPARE(player.texts().size(), 0);
            if (tab == 2)
                player.expect("FTB private packs", QMessageBox::No);
            tabs().setCurrentIndex(tab);
            QTRY_COMPARE(view().shownEmptyText(), problem);
        }
        QTRY_COMPARE(player.texts().size(), 1);
        // The first line introduces the question and the last one asks it. Between them are the
        // failed codes, a blank line and the reason. A set is compared because the order of the
        // codes is not fixed.
        const QStringList question = player.texts()[0].split('\n');
        QCOMPARE(QSet<QString>(question.begin() + 1, question.end() - 1),
                 QSet<QString>({"a", "b", "", problem.section('\n', 1)}));

        // Replaces the failing answers for the public lists and for "a"; "b" still has none.
        offerPacks();
        tabs().setCurrentIndex(1);
        // Return in the search field loads the failed lists again, although the text has not
        // changed.
        QTest::keyClick(&search(), Qt::Key_Return);
        QTRY_COMPARE(rows().size(), 1);
        tabs().setCurrentIndex(0); // this list was loaded together with the other tab's
        QCOMPARE(rows().size(), 3);
        m_launcher->select("import");
        m_launcher->select("legacy_ftb");
        tabs().setCurrentIndex(2);
        QTRY_COMPARE(rows().size(), 2);
        QTest::qWait(50); // the other code must not be requested again
    }

    // The code fails while another tab is shown, so the question is still pending when the page is
    // left. Coming back requests the code again, and as it succeeds this time, nothing may be
    // asked when the private tab opens.
    void asksNothingAboutPrivatePacksThatComeLate()
    {
        FS::write(codesFile, "a");
        server().on(pathOf("a"), Answer(404));
        const MessageBoxAnswerer player;
        open();
        awaitPrivatePacks();
        QCOMPARE(server().hits(pathOf("a")), 1);
        offerPacks();
        m_launcher->select("import");
        m_launcher->select("legacy_ftb");
        QTRY_COMPARE(server().hits(pathOf("a")), 2);
        tabs().setCurrentIndex(2);
        QTRY_COMPARE(rows().size(), 2);
        QTest::qWait(50);
    }

    void addsPrivatePacks()
    {
        open();
        tabs().setCurrentIndex(2);
        QCOMPARE(view().shownEmptyText(), "No modpacks were found.");
        addCode("a");
        QTRY_COMPARE(rows().size(), 2);
        // Entering a known code again lists its two packs a second time, but the file checked at
        // the end holds the code once.
        addCode("a");
        QTRY_COMPARE(rows().size(), 4);
        // An empty code must leave no entry in the file.
        addCode("");
        for (const int tab : {0, 2}) // the question also appears after other packs were shown
            tabs().setCurrentIndex(tab);

        MessageBoxAnswerer player;
        int questions = 0;
        // Refusing to remove a code keeps it, accepting drops it: " b" is kept, "c" is first kept
        // and then removed.
        for (const auto& [code, answer] :
             {std::pair(" b", QMessageBox::No), {"c", QMessageBox::No}, {"c", QMessageBox::Yes}}) {
            player.expect("FTB private packs", answer);
            addCode(code);
            ++questions;
            QTRY_COMPARE(player.texts().size(), questions);
        }
        // Codes are not trimmed. The space that belongs to " b" follows the one in the sentence,
        // which makes two.
        QCOMPARE(player.texts()[0], "Failed to download pack information for code  b.\nShould it be removed now?");
        // The file is read once the dialog is gone, and the codes are sorted because their order
        // doesn't matter here.
        m_launcher->m_dialog.reset();
        QStringList codes = QString::fromUtf8(FS::read(codesFile)).split('\n');
        codes.sort();
        QCOMPARE(codes, QStringList({" b", "a"}));
    }

    void isLeftWhileAPrivatePackIsOnItsWay()
    {
        const MessageBoxAnswerer player; // fails if a message box opens
        open();
        server().holdBack(pathOf("b"));
        tabs().setCurrentIndex(2);
        addCode("b");
        QTRY_COMPARE(server().hits(pathOf("b")), 1);
        // The request is still unanswered when the page is left, so its failure arrives while
        // another page is shown and must not open a question.
        m_launcher->select("import");
        server().release();
        awaitPrivatePacks();

        server().holdBack(pathOf("b"));
        m_launcher->select("legacy_ftb");
        QTRY_COMPARE(server().hits(pathOf("b")), 2);
        // The dialog is destroyed before the answer is released. The wait below gives the late
        // answer time to reach anything that still listens.
        m_launcher->m_dialog.reset();
        server().release();
        QTest::qWait(50);
    }

    void removesTheChosenPrivatePack()
    {
        FS::write(codesFile, "a");
        open();
        tabs().setCurrentIndex(2);
        QTRY_COMPARE(rows(), QStringList({"Private 2", "Private 1"}));
        QVERIFY(!removeButton().isEnabled());
        choose("Private 2");
        MessageBoxAnswerer player;
        player.expect("Remove pack", QMessageBox::No);
        removeButton().click();
        // After a refusal the pack is still chosen and suggested.
        QCOMPARE(m_launcher->suggestedName(), "Private 2");
        player.expect("Remove pack", QMessageBox::Yes);
        removeButton().click();
        QCOMPARE(player.texts().last(), "Are you sure you want to remove pack Private 2?");
        QCOMPARE(rows(), QStringList("Private 1"));
        QVERIFY(!view().currentIndex().isValid());
        QVERIFY(!m_launcher->ok().isEnabled());
        m_launcher->m_dialog.reset();
        // Both packs belong to the code "a", so removing one of them forgets the code, although
        // Private 1 stayed in the list until the dialog closed.
        QCOMPARE(FS::read(codesFile), "");
    }

private:
    // Sets the answers for the two public lists and the code "a". Tests call it again to replace
    // failures they have set up.
    void offerPacks()
    {
        offer("modpacks", R"(<modpack name="Old" author="&lt;i>Robin" description="&lt;i>Fine&lt;/i>"
                                      mods="Tom &amp; Jerry;B" mcVersion="1.7.10" logo="FTBOld.png"
                                      version="1.3" oldVersions="1.2;1.1" dir="d" url="p.zip"/>
                             <modpack name="New" mcVersion="1.12.2" oldVersions="2.0" logo="New.png"
                                      dir="d" url="p.zip"/>
                             <modpack name="Broken" mcVersion="1.2.5"/>)");
        offer("thirdparty", R"(<modpack name="Third" mcVersion="1.6.4" version="3"/>)");
        offer("a", R"(<modpack name="Private 1" mcVersion="1.6.4" version="1"/>
                      <modpack name="Private 2" mcVersion="1.12.2" version="1"/>)");
    }
    void offer(const QByteArray& list, const QByteArray& packs)
    {
        server().on(pathOf(list), Answer("<modpacks>" + packs + "</modpacks>"));
    }
    // Private codes are used like list names: the code "a" is requested as /FTB2/static/a.xml.
    static QByteArray pathOf(const QByteArray& list) { return "/FTB2/static/" + list + ".xml"; }

    void open()
    {
        m_launcher->open();
        // The public list must not be requested before the page is shown, so call this once in a
        // test, before anything else loads the list.
        QCOMPARE(server().hits(pathOf("modpacks")), 0);
        m_launcher->select("legacy_ftb");
        QTRY_COMPARE(rows().size(), 3);
    }
    /// Waits until the private packs are loaded, and the page could have asked about the codes that failed.
    void awaitPrivatePacks() const
    {
        const auto* packs = m_launcher->m_dialog->findChild<LegacyFTB::PrivateListModel*>();
        QTRY_VERIFY(!packs->isLoading());
        // Delivers calls that are already queued, so a question that was wrongly scheduled would
        // open now and not after the test.
        QCoreApplication::sendPostedEvents();
    }
    void addCode(const QString& code)
    {
        MessageBoxAnswerer player;
        // The answer must be registered before the click that opens the input dialog.
        player.expectInput("Add FTB pack", code);
        find<QPushButton>("addPackBtn").click();
    }

    // Tab 0 holds the public packs, tab 1 those of third parties and tab 2 the private ones.
    QTabBar& tabs() const { return find<QTabBar>("tabBar"); }
    QPushButton& removeButton() const { return find<QPushButton>("removePackBtn"); }

    // Holds one code per line, relative to the working directory.
    inline static const QString codesFile = "private_packs.txt";
};

QTEST_MAIN(tst_LegacyFtbPage)
#include "tst_LegacyFtbPage.moc"
