// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/ProjectPackPage.h"

#include "PackPageTest.h"
#include "instances/InstanceImportTask.h"
#include "kit/MessageBoxAnswerer.h"
#include "modpacks/FlameCreationTask.h"
#include "modpacks/ModrinthCreationTask.h"

#include <QCheckBox>

/// Tests the pages of Modrinth and CurseForge.
class tst_ProjectPackPage : public QObject, PackPageTest
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        // The installers are static and thus shared by the tests, so registering them once is
        // enough.
        install<FlameCreationTask>(PackKind::Flame);
        install<ModrinthCreationTask>(PackKind::Modrinth);
    }
    void init()
    {
        m_launcher = std::make_unique<NewInstanceServices>();
        ModPlatforms(server()).serve(m_launcher->services());
        m_launcher->m_tree.add("net.minecraft", "1.20.1"); // otherwise the first page shows an error
        // Unlike the other settings, the answers of single requests may still change after this,
        // since the pages load when they are selected.
        m_launcher->open();
    }
    void cleanup() { m_launcher.reset(); }

    void makesAnInstanceOfThePack_data()
    {
        QTest::addColumn<QString>("platform");
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("icon");
        QTest::addColumn<QString>("ids");
        // The key is the platform and the name in lower case, with each run of other characters
        // turned into one hyphen. The closing quotation mark is what leaves the hyphen at the end.
        QTest::newRow("Modrinth") << "modrinth" << oddName + " 1.0" << "modrinth_bread-butter-b-deluxe-b-3-4-"
                                  << "Pack10Mr Pack1010";
        // The two platforms name the instance differently: here the version is not part of it.
        QTest::newRow("CurseForge") << "flame" << oddName << "curseforge_bread-butter-b-deluxe-b-3-4-"
                                    << "900610 90061001";
    }
    void makesAnInstanceOfThePack()
    {
        QFETCH(QString, platform);
        open(platform);
        choose(oddName);
        // The versions are requested when the pack is chosen, and there is nothing to install
        // until they arrive.
        QVERIFY(!m_launcher->ok().isEnabled());
        QTRY_COMPARE(versions().count(), 2);
        // The newest version, 1.1, comes first, so index 1 is 1.0. Picking it shows that the
        // choice counts and not just the default.
        versions().setCurrentIndex(1);
        // The icon is made from the logo, so creating the instance earlier could miss it.
        QTRY_VERIFY(!logo().isEmpty());

        QCOMPARE(m_launcher->createInstance(), "");
        // Set by the installer that `install` registered, so this also shows that the pack went
        // through it.
        QVERIFY(m_isTrusted);
        const BaseInstance& instance = m_launcher->createdInstance();
        QTEST(instance.name(), "name");
        QTEST(instance.iconKey(), "icon");
        QVERIFY(m_launcher->m_icons.iconFileExists(instance.iconKey()));
        QTEST(instance.getManagedPackID() + ' ' + instance.getManagedPackVersionID(), "ids");
        QCOMPARE(QDir(instance.gameRoot() + "/mods").entryList(QDir::Files).size(), 1);
    }

    void asksForWhatIsSet_data()
    {
        QTest::addColumn<QString>("platform");
        QTest::addColumn<QString>("order");
        QTest::addColumn<QString>("orderInQuery");
        QTest::addColumn<QString>("category");
        QTest::newRow("Modrinth") << "modrinth"
                                  << "Sort by Newest"
                                  << "&index=newest&"
                                  << "magic";
        QTest::newRow("CurseForge") << "flame"
                                    << "Sort by Total Downloads"
                                    << "&sortField=6&"
                                    << "Magic";
    }
    void asksForWhatIsSet()
    {
        QFETCH(QString, platform);
        open(platform);
        QCOMPARE(rows().size(), 25);
        // Scrolls again on each poll, because every batch that arrives moves the bottom further
        // down.
        const auto scrolls = [this] {
            view().scrollToBottom();
            return rows().size() > 60;
        };
        QVERIFY(QTest::qWaitFor(scrolls));
        // A batch has up to 25 packs, so more than 60 rows take three requests.
        QCOMPARE(server().hits(searchPath()), 3);

        choose("Lantern Trails");
        QFETCH(QString, order);
        sorting().setCurrentText(order);
        // Another order starts a new list, which drops the chosen pack.
        QVERIFY(!view().currentIndex().isValid());
        QTRY_COMPARE(rows().size(), 25);
        QFETCH(QString, orderInQuery);
        // The ampersands on both sides make sure that the whole parameter matches, not just the
        // beginning of a longer value.
        QVERIFY(server().lastRequest(searchPath()).target.contains(orderInQuery.toUtf8()));

        find<QPushButton>("filterButton").click();
        const auto& filter = find<QWidget>("ModFilterWidget");
        QVERIFY(filter.isVisible());
        QFETCH(QString, category);
        // The categories come from the server as well, so their buttons may appear after the
        // filter does.
        QTRY_VERIFY(findButton(filter, category));
        findButton(filter, category)->click();
        QTRY_VERIFY(!rows().isEmpty() && rows().size() < 25);
        QVERIFY(!rows().contains("Lantern Trails"));
    }

    void findsOneById_data()
    {
        QTest::addColumn<QString>("platform");
        QTest::addColumn<QString>("text");
        QTest::addColumn<QStringList>("found");
        QTest::newRow("Modrinth") << "modrinth"
                                  << "#TrailsMP" << QStringList("Lantern Trails");
        QTest::newRow("CurseForge") << "flame"
                                    << "#900601" << QStringList("Lantern Trails");
        // An id can belong to a project that is no modpack. Such a project exists but must not be
        // listed.
        QTest::newRow("a mod on Modrinth") << "modrinth"
                                           << "#LanternL" << QStringList();
        QTest::newRow("a mod on CurseForge") << "flame"
                                             << "#900101" << QStringList();
        QTest::newRow("not on CurseForge") << "flame"
                                           << "#1" << QStringList();
        QTest::newRow("no id of CurseForge") << "flame"
                                             << "#trails" << QStringList();
    }
    void findsOneById()
    {
        QFETCH(QString, platform);
        open(platform);
        QFETCH(QString, text);
        searchFor(text);
        // The search ends either with a row or with a text in the empty list, so both have to end
        // the wait.
        QTRY_VERIFY(rows().size() == 1 || !view().shownEmptyText().isEmpty());
        QTEST(rows(), "found");
        QCOMPARE(view().shownEmptyText(), rows().isEmpty() ? "No modpacks were found." : "");
        // Ids of CurseForge are numbers, so "trails" must be turned down without asking the
        // server.
        QCOMPARE(server().hits("/v1/mods/trails"), 0);
    }

    void tellsOfThePack_data() { addPlatforms(); }
    void tellsOfThePack()
    {
        QFETCH(QString, platform);
        open(platform);
        choose("Unbuilt Bridge");
        // A pack without versions says so in the version box and can't be installed.
        QTRY_COMPARE(versions().currentText(), "No version is available!");
        QVERIFY(!m_launcher->ok().isEnabled());

        choose(oddName);
        // The name and author are known from the list and appear at once, with the tags in the
        // name shown as text. The longer description is loaded afterwards.
        QVERIFY(description().startsWith(oddName + "\nby Robin\n"));
        QTRY_VERIFY(description().contains("What it does"));
        QTRY_VERIFY(m_launcher->ok().isEnabled());
        const QStringList labels = shownVersions();
        QCOMPARE(labels.size(), 2);
        QVERIFY(labels[0].startsWith(oddName + " 1.1 for 1.21.4"));

        choose("Closed Mine");
        // Checked without waiting: the text and versions of the previous pack must be gone as soon
        // as another one is chosen.
        QVERIFY(!description().contains("What it does") && !m_launcher->ok().isEnabled());
        // Only Modrinth is expected to show this notice.
        QTRY_COMPARE(description().contains("This project has been archived."), platform == "modrinth");
        choose(oddName);
        // No waiting here either, as a pack that was loaded before is shown from memory.
        QVERIFY(description().contains("What it does"));
        QCOMPARE(shownVersions(), labels);

        // Versions that are hidden by a filter stay loaded.
        find<QCheckBox>("betaCb").click();
        // Changing the filter loads a new list, so no pack is chosen any more.
        QVERIFY(!m_launcher->ok().isEnabled());
        QTRY_VERIFY(rows().contains(oddName));
        choose(oddName);
        // Neither version of this pack is a beta. Ticking releases as well brings both back
        // without another request, as the count at the end shows.
        QCOMPARE(versions().currentText(), "No version is available!");
        find<QCheckBox>("releaseCb").click();
        QTRY_VERIFY(rows().contains(oddName));
        choose(oddName);
        QCOMPARE(shownVersions(), labels);
        QCOMPARE(server().hits(versionsPath(1)), 1);
    }

    void asksWhereThePlayerStops_data() { addPlatforms(); }
    void asksWhereThePlayerStops()
    {
        QFETCH(QString, platform);
        open(platform);
        chooseRow(0);
        // The first pack must be loaded completely before the requests are counted, or some of its
        // own would be included.
        QTRY_VERIFY(m_launcher->ok().isEnabled());
        QTRY_VERIFY(description().contains("What it does"));
        const auto asked = server().requests().size();
        for (int row = 1; row < 20; ++row) {
            QTest::keyClick(&view(), Qt::Key_Down);
            // While the player moves on, each row shows its own description but no versions,
            // neither its own nor those of an earlier row.
            QVERIFY(!m_launcher->ok().isEnabled() && versions().count() == 0);
            QVERIFY(description().startsWith(rows()[row]));
        }
        QTRY_VERIFY(m_launcher->ok().isEnabled());
        QCOMPARE(m_launcher->suggestedName(), rows()[19]);
        QVERIFY(versions().currentText().startsWith(rows()[19]));
        // Leaves out searches and logos, which don't depend on how long the player stays on a row.
        const auto isAboutAPack = [](const HttpRequest& request) {
            return request.target.startsWith("/v2/project/") || request.target.startsWith("/v1/mods/9");
        };
        // Loading each of the 19 rows with two requests would take 38, far above the limit below.
        const auto requests = server().requests().mid(asked);
        QVERIFY(std::ranges::count_if(requests, isAboutAPack) < 20); // mostly two each for the first and the last pack
    }

    void tellsOfPauses_data() { addPlatforms(); }
    void tellsOfPauses()
    {
        // The waiting time is taken from this header, and both platforms are expected to
        // understand it.
        const Answer pause = Answer(429).with("X-Ratelimit-Reset", "42");
        const QString notice = "Rate Limited: Waiting 42 second(s)";
        QFETCH(QString, platform);
        open(platform);
        server().on(versionsPath(1), pause);
        chooseRow(1);
        QTRY_COMPARE(versions().placeholderText(), notice);
        chooseRow(2);
        // The notice belongs to the pack before, so it must disappear at once and not when the
        // next versions arrive.
        QCOMPARE(versions().placeholderText(), "");
        server().on(searchPath(), pause);
        searchFor("caves");
        QTRY_COMPARE(view().shownEmptyText(), notice);
    }

    void createsOnlyWhatIsShown_data() { addPlatforms(); }
    void createsOnlyWhatIsShown()
    {
        QFETCH(QString, platform);
        open(platform);
        choose("Amber Caves");
        QTRY_VERIFY(m_launcher->ok().isEnabled());
        // The versions of this pack are held back, so they arrive after the player has returned to
        // the first one and must not replace what is shown.
        chooseWithLateVersions(1);
        QVERIFY(!m_launcher->ok().isEnabled());
        choose("Amber Caves");
        QCOMPARE(m_launcher->suggestedName(), "Amber Caves");
        answerLate();
        QCOMPARE(m_launcher->suggestedName(), "Amber Caves");
        QCOMPARE(versions().count(), 1);

        chooseWithLateVersions(2);
        // Here the late answer belongs to a pack that was chosen in the previous list, and nothing
        // is chosen in the new one.
        searchFor("caves");
        QTRY_COMPARE(rows().size(), 8);
        answerLate();
        QVERIFY(!m_launcher->ok().isEnabled() && versions().count() == 0 && description().isEmpty());

        choose("Amber Caves");
        m_launcher->select("import");
        QVERIFY(!m_launcher->ok().isEnabled());
        m_launcher->select(m_page);
        // The page suggests its chosen pack again when it is shown again, without a new choice.
        QCOMPARE(m_launcher->suggestedName(), "Amber Caves");
    }

    void isClosedWhileAnswersAreOnTheirWay_data() { addPlatforms(); }
    void isClosedWhileAnswersAreOnTheirWay()
    {
        QFETCH(QString, platform);
        open(platform);
        // Held back before scrolling, so the request for more packs is pending as well as the one
        // for versions when the dialog is destroyed.
        server().holdBack(searchPath());
        view().scrollToBottom();
        chooseWithLateVersions(1);
        m_launcher->m_dialog.reset();
        answerLate();
    }

    void asksForAnUpdateWhereItIsTooOld()
    {
        // Set by hand, since `open` would wait for rows that don't come, and `searchPath` depends
        // on it.
        m_page = "modrinth";
        server().on(searchPath(), Answer(409));
        MessageBoxAnswerer player;
        player.expect("Error", QMessageBox::Ok);
        m_launcher->select(m_page);
        QTRY_COMPARE(player.texts(), QStringList("Modrinth API version too old!\nPlease update Tarnwick Launcher!"));
    }

    void tellsWhatFailedAndTriesAgain_data() { addPlatforms(); }
    void tellsWhatFailedAndTriesAgain()
    {
        QFETCH(QString, platform);
        m_page = platform;
        MessageBoxAnswerer player;
        // When the list can't be loaded, the page of Modrinth opens a message box in addition to
        // the text in the list. That of CurseForge shows just the text.
        const bool hasBox = isModrinth();
        if (hasBox)
            player.expect("Error", QMessageBox::Ok);
        // The answer promises 100 bytes but ends after one, so the connection breaks in the middle
        // of it.
        server().on(searchPath(), Answer("{").announcing(100).thenClose());
        // A typed name must survive the failures and reloads; it is compared below.
        m_launcher->find<QLineEdit>("instNameTextBox").setText("Mine");
        m_launcher->select(platform);
        QTRY_VERIFY(view().shownEmptyText().startsWith("A network error occurred. Could not load modpacks.\n"));
        QTRY_COMPARE(player.texts().size(), int(hasBox));

        const int asked = server().hits(searchPath());
        // Home moves the cursor and leaves the text as it is, so it must not start another search.
        QTest::keyClick(&search(), Qt::Key_Home);
        QTest::qWait(500); // longer than the pause of `SearchField`, which ignores unchanged text
        QCOMPARE(server().hits(searchPath()), asked);
        QTest::keyClick(&search(), Qt::Key_A); // a new text fails too, without a second message box
        QTRY_VERIFY(server().hits(searchPath()) > asked);
        QTRY_VERIFY(!view().shownEmptyText().isEmpty());
        // Removes the failing answer, so the server offers its packs again.
        server().forget(searchPath());
        searchFor("");
        QTRY_COMPARE(rows().size(), 25);
        QCOMPARE(m_launcher->m_dialog->instName(), "Mine");

        // If versions can't be loaded, both platforms open a box, so the total is 2 for Modrinth
        // and 1 for CurseForge.
        player.expect("Error", QMessageBox::Ok);
        server().on(versionsPath(1), Answer(500));
        chooseRow(1);
        QTRY_COMPARE(player.texts().size(), 1 + int(hasBox));
        QVERIFY(player.texts().last().endsWith("reported an error (HTTP 500)."));
        QVERIFY(!m_launcher->ok().isEnabled());
        server().forget(versionsPath(1));
        // The row is already the current one, so selecting it again would change nothing. A real
        // click on it is what makes the page try again.
        QTest::mouseClick(view().viewport(), Qt::LeftButton, {}, view().visualRect(view().currentIndex()).center());
        QTRY_VERIFY(m_launcher->ok().isEnabled());
    }

    void showsOneErrorAtATime()
    {
        open("modrinth");
        // Looks for the boxes anew at each call, as they come and go with the errors.
        const auto boxes = [this] { return m_launcher->m_dialog->findChildren<QMessageBox*>(); };
        for (const int row : {1, 2}) {
            server().on(versionsPath(row), Answer(500));
            chooseRow(row);
            QTRY_COMPARE(server().hits(versionsPath(row)), 3); // requests are sent three times
            QTRY_VERIFY(!boxes().isEmpty());
            // Leaves time for a second box to open beside the first, which nobody has closed.
            QTest::qWait(50);
            QCOMPARE(boxes().size(), 1);
        }
    }

private:
    // Registers an installer that works like the usual one but first notes whether the pack is
    // trusted, which can't be seen from the finished instance.
    template <typename Installer>
    void install(PackKind kind)
    {
        InstanceImportTask::s_installers[kind] = [this](const ExtractedPack& pack) {
            m_isTrusted = pack.isTrusted;
            return std::make_unique<Installer>(pack);
        };
    }

    static void addPlatforms()
    {
        QTest::addColumn<QString>("platform");
        for (const char* platform : {"modrinth", "flame"})
            QTest::newRow(platform) << platform;
    }
    // The paths below depend on this, so `m_page` must be set before they are used; `open` does so
    // first.
    bool isModrinth() const { return m_page == "modrinth"; }
    QByteArray searchPath() const { return isModrinth() ? "/v2/search" : "/v1/mods/search"; }
    /// The path of the versions of the pack in this row of the first list.
    QByteArray versionsPath(int row) const
    {
        // Row 1 gives 10, and thus the project Pack10Mr or 900610, which is the pack called
        // `oddName`.
        const QByteArray number = QByteArray::number(9 + row);
        return isModrinth() ? "/v2/project/Pack" + number + "Mr/version" : "/v1/mods/9006" + number + "/files";
    }
    // Returns when the request has reached the server but is still unanswered. It counts from the
    // earlier hits, so it also works for a pack that was requested before.
    void chooseWithLateVersions(int row)
    {
        const int asked = server().hits(versionsPath(row));
        server().holdBack(versionsPath(row));
        chooseRow(row);
        QTRY_COMPARE(server().hits(versionsPath(row)), asked + 1);
    }
    // Releases what was held back and lets the event loop run, so that late answers are handled
    // before the next check.
    void answerLate()
    {
        server().release();
        QTest::qWait(50);
    }

    void open(const QString& platform)
    {
        m_page = platform;
        m_launcher->select(platform);
        QTRY_VERIFY(!rows().isEmpty());
    }

    // Has characters that are special in HTML, which show whether names are escaped, and many that
    // can't stay in an icon key.
    inline static const QString oddName = "Bread & Butter <b>Deluxe</b> \"3 < 4\"";

    bool m_isTrusted = false; ///< whether the last installed pack is trusted
};

QTEST_MAIN(tst_ProjectPackPage)
#include "tst_ProjectPackPage.moc"
