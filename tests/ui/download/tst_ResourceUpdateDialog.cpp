// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ResourceUpdateDialog.h"

#include "core/FileSystem.h"
#include "kit/HttpServer.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/ModPlatforms.h"
#include "kit/Settle.h"
#include "kit/TestGame.h"
#include "kit/Widgets.h"
#include "resources/ModFolderModel.h"

#include <QTest>
#include <QTextBrowser>
#include <QTreeWidget>

using Outcome = ResourceUpdateDialog::Outcome;

// Checks mods for updates with real files in a test game and with platforms served by an
// HttpServer. A test first calls install(), then tells a MessageBoxAnswerer which dialogs to
// expect, and then calls check(), which returns after those dialogs have been answered. The
// expectations therefore have to be set before the check. The outcome and the text of rows() show
// what the player would be offered. Several tests check twice, since the first check leaves
// metadata behind that changes what the second one asks.
class tst_ResourceUpdateDialog : public QObject
{
    Q_OBJECT

    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<ModPlatforms> m_platforms;
    std::unique_ptr<TestGame> m_game;
    // The widget on which the dialog is built. endsWithItsPage() destroys it while a check is
    // running.
    std::unique_ptr<QWidget> m_page;
    std::unique_ptr<ResourceUpdateDialog> m_dialog;

    ModFolderModel& mods() const { return *m_game->instance().loaderModList(); }

    /// Installs files without metadata. Files unknown to the platforms contain their own name.
    void install(const QStringList& names) const
    {
        for (const QString& name : names) {
            // A trailing slash asks for a folder instead of a file.
            if (name.endsWith('/'))
                mods().dir().mkpath(name);
            else
                FS::write(mods().dir().filePath(name), m_platforms->files().value(name, name.toUtf8()));
        }
        // check() takes its candidates from the mod list, so the list has to know the files first.
        // An empty list of names just waits for the list to catch up with the folder.
        settle(mods());
    }

    /// Checks all mods for updates, or a single one.
    Outcome check(bool includeDependencies = false, const QString& fileName = {})
    {
        QList<ResourceUpdateDialog::ResourcePtr> candidates;
        for (const Resource* mod : mods().allResources()) {
            if (fileName.isEmpty() || mod->internalId() == fileName)
                candidates.append(mods().find(mod->internalId()));
        }
        // The dialog of an earlier check lives until the new one has been built.
        m_dialog = std::make_unique<ResourceUpdateDialog>(m_page.get(), &m_game->instance(), &mods(), candidates,
                                                          includeDependencies, m_game->instance().modLoaders());
        return m_dialog->checkCandidates();
    }

    /// Each row with its details.
    QStringList rows() const
    {
        const auto* tree = findOne<QTreeWidget>(*m_dialog);
        QStringList rows;
        for (int i = 0; i < tree->topLevelItemCount(); ++i) {
            const QTreeWidgetItem* row = tree->topLevelItem(i);
            // A row reads like "Lantern Library (unchecked), Provider: CurseForge". The direct
            // children follow as details, so the changelog appears by its heading and not by its
            // text.
            QStringList texts{row->text(0) + (row->checkState(0) == Qt::Checked ? "" : " (unchecked)")};
            for (int detail = 0; detail < row->childCount(); ++detail)
                texts.append(row->child(detail)->text(0));
            rows.append(texts.join(", "));
        }
        return rows;
    }

    // Makes a handler that clicks the buttons in the given order, such as a provider and then
    // "Confirm". The names are captured by value, because the handler runs after the caller's list
    // has gone.
    static auto press(const QStringList& buttons)
    {
        return [buttons](QDialog& dialog) {
            for (const QString& button : buttons)
                findButton(dialog, button)->click();
        };
    }

private slots:
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_platforms = std::make_unique<ModPlatforms>(*m_server);
        m_game = std::make_unique<TestGame>();
        m_platforms->serve(m_game->services());
        m_game->add("net.minecraft", {{"version", "1.20.1"}});
        m_game->add("net.fabricmc.fabric-loader");
        m_page = std::make_unique<QWidget>();
    }
    void cleanup()
    {
        // The dialog goes first, as it was given pointers to the page, the instance and the mod
        // list.
        m_dialog.reset();
        m_page.reset();
        m_game.reset();
    }

    void offersNewerVersions()
    {
        // Three mods are checked but two rows are expected, so Cave Echoes must not be offered.
        install({"lantern-lib-fabric-2.0.0.jar", "guide-book-3.0.jar", "cave-echoes-0.9.jar"});
        MessageBoxAnswerer player;
        player.expectDialog("Choose a mod provider", press({"CurseForge", "Confirm for all"}));
        QCOMPARE(check(), Outcome::Found);
        const QString details = ", New Version Type: release, Changelog of the latest version";
        // Contains characters that are special in rich text and in button labels. They have to
        // reach the rows unchanged.
        const QString book = "Fish & Chips: the Guide Book #1 <3";
        QCOMPARE(rows(), QStringList({book + ", Provider: CurseForge, Old version: " + book +
                                          " 3.0, New version: " + book + " 3.1" + details,
                                      "Lantern Library, Provider: CurseForge, Old version: Lantern Library 2.0.0, New "
                                      "version: Lantern Library 2.1.0" +
                                          details}));

        auto* tree = findOne<QTreeWidget>(*m_dialog);
        m_dialog->show();
        // The views for the changelogs are created when a row is expanded, not when the dialog is
        // filled.
        QVERIFY(tree->findChildren<QTextBrowser*>().isEmpty());
        tree->expandAll();
        QVERIFY(findOne<QTextBrowser>(*tree)->toPlainText().startsWith("Works with 1.20.1"));
        // Unchecked rows bring no task, so one of the two updates remains.
        tree->topLevelItem(0)->setCheckState(0, Qt::Unchecked);
        QCOMPARE(m_dialog->getTasks().size(), 1);
    }

    void tellsWhatWasNotChecked_data()
    {
        QTest::addColumn<QStringList>("files");
        QTest::addColumn<QStringList>("answers"); // each as "title: button"
        QTest::addColumn<Outcome>("outcome");
        const QString current = "lantern-lib-fabric-2.1.0.jar";
        const QString unknown = "a.jar";
        const QString question = "Choose a mod provider: ";
        const QString notFound = "Metadata generation failed: ";
        QTest::newRow("nothing") << QStringList() << QStringList() << Outcome::UpToDate;
        QTest::newRow("all is new") << QStringList(current) << QStringList(question + "Confirm") << Outcome::UpToDate;
        // The file is the same as in the row above, but it was never checked. The outcome must
        // therefore differ from UpToDate.
        QTest::newRow("skipped") << QStringList(current) << QStringList(question + "Skip this mod")
                                 << Outcome::Reported;
        // One answer covers both files, so the question is expected once.
        QTest::newRow("all skipped") << QStringList{unknown, current} << QStringList(question + "Skip all")
                                     << Outcome::Reported;
        // The first question concerns a.jar and the second the known mod. That one is up to date,
        // but the skipped file still has to be mentioned at the end.
        QTest::newRow("one skipped") << QStringList{unknown, current}
                                     << QStringList{question + "Skip this mod", question + "Confirm",
                                                    "Update checker: OK"}
                                     << Outcome::Reported;
        QTest::newRow("unknown") << QStringList(unknown) << QStringList{question + "Confirm", notFound + "OK"}
                                 << Outcome::Reported;
        // Differs from the row above just in the last button: OK goes on and ends as Reported,
        // Cancel gives up the whole check.
        QTest::newRow("given up") << QStringList(unknown) << QStringList{question + "Confirm", notFound + "Cancel"}
                                  << Outcome::Aborted;
        // A folder cannot be looked up on a platform, so no provider is asked for.
        QTest::newRow("a folder") << QStringList("folder/") << QStringList("Update checker: OK") << Outcome::Reported;
    }
    void tellsWhatWasNotChecked()
    {
        QFETCH(const QStringList, files);
        QFETCH(const QStringList, answers);
        install(files);
        MessageBoxAnswerer player;
        // Splits at the first ": ", so "Choose a mod provider: Confirm" gives the title of the
        // dialog and the button to press.
        for (const QString& answer : answers)
            player.expectDialog(answer.section(": ", 0, 0), press({answer.section(": ", 1)}));
        QTEST(check(), "outcome");
    }

    void tellsWhyFilesAreUnknown_data()
    {
        QTest::addColumn<bool>("answersFail");
        QTest::addColumn<QString>("reason");
        QTest::newRow("without an answer") << true << "api.modrinth.com reported an error (HTTP 502).";
        QTest::newRow("without a key for CurseForge")
            << false << "Couldn't find a valid version on the selected mod provider(s)";
    }
    void tellsWhyFilesAreUnknown()
    {
        QFETCH(const bool, answersFail);
        QFETCH(const QString, reason);
        install({"unknown.jar"});
        // Either the lookup by file fails with an error, or the lookup works but finds nothing and
        // CurseForge cannot be asked. The two cases must give different reasons.
        if (answersFail)
            m_server->on("/v2/version_files", Answer(502));
        else
            m_game->services().m_capabilities = AppServices::None;
        MessageBoxAnswerer player;
        player.expectDialog("Choose a mod provider", press({"Confirm"}));
        player.expectDialog("Metadata generation failed", [&reason](QDialog& dialog) {
            QCOMPARE(findOne<QTextBrowser>(dialog)->toPlainText().trimmed(),
                     "Mod name: unknown\nFile name: unknown.jar\nReason: " + reason);
            dialog.accept();
        });
        QCOMPARE(check(), Outcome::Reported);
    }

    void goesOnWithoutWhatCannotBeChecked()
    {
        install({"lantern-lib-fabric-2.0.0.jar", "ancient-maps-1.9.jar"});
        MessageBoxAnswerer player;
        player.expectDialog("Choose a mod provider", press({"Confirm for all"}));
        QString report;
        player.expectDialog("Failed to check for updates", [&report](QDialog& dialog) {
            // Copies the text while the dialog exists, since it is compared after the check.
            report = findOne<QTextBrowser>(dialog)->toPlainText();
            press({"Disable unavailable mods", "OK"})(dialog);
        });
        QCOMPARE(check(), Outcome::Found);
        QVERIFY2(report.startsWith("Mod name: Ancient Maps\nReason: No valid version"), qPrintable(report));
        QCOMPARE(rows().size(), 1);
        // Pressing the button disables the mod by renaming its file, and the other mod is still
        // offered.
        QVERIFY(QFile::exists(mods().dir().filePath("ancient-maps-1.9.jar.disabled")));
    }

    void leavesOutWhatHasGone()
    {
        install({"lantern-lib-fabric-2.0.0.jar"});
        MessageBoxAnswerer player;
        player.expectDialog("Choose a mod provider", press({"Confirm"}));
        QCOMPARE(check(), Outcome::Found);

        // The earlier file stays installed, so two mods are candidates now. The question comes for
        // the guide book, as the library got its metadata in the first check.
        install({"guide-book-3.0.jar"});
        player.expectDialog("Choose a mod provider", [this](QDialog& dialog) {
            // Removes a mod that is already among the candidates. install({}) then waits until the
            // list has dropped it, before the question is answered.
            QFile::remove(mods().dir().filePath("lantern-lib-fabric-2.0.0.jar"));
            install({});
            press({"Confirm"})(dialog);
        });
        QCOMPARE(check(), Outcome::Found);
        QCOMPARE(rows().size(), 1);
        QVERIFY(rows().first().startsWith("Fish"));
    }

    void tellsOnceThatThePlatformsAreGone()
    {
        install({"lantern-lib-fabric-2.1.0.jar"});
        MessageBoxAnswerer player;
        player.expectDialog("Choose a mod provider", press({"Confirm"}));
        QCOMPARE(check(), Outcome::UpToDate);

        install({"guide-book-3.0.jar"});
        // The new server has none of the platforms' answers. The old one is destroyed by the
        // assignment, so the network has to be pointed to its successor before the next request.
        m_server = std::make_unique<HttpServer>();
        m_game->services().m_network.m_internet = m_server.get();
        player.expectDialog("Choose a mod provider", press({"Confirm"}));
        // Two mods are affected, one with metadata and one without, but a single report is
        // expected.
        player.expectDialog("Failed to check for updates", press({"OK"}));
        QCOMPARE(check(), Outcome::Reported);
    }

    void addsWhatModsNeed()
    {
        install({"copper-lanterns-1.4.0+fabric.jar"});
        MessageBoxAnswerer player;
        player.expectDialog("Choose a mod provider", press({"CurseForge", "Confirm"}));
        // Copper Lanterns gets no row of its own. The outcome is Found because of the two missing
        // mods it requires.
        QCOMPARE(check(true), Outcome::Found);
        const QString details = ", New Version Type: release, Changelog of the latest version";
        QCOMPARE(rows(), QStringList({"Fabric API, Required by: Copper Lanterns, Provider: CurseForge, Old version: "
                                      "Not installed, New version: Fabric API 0.92.2" +
                                          details,
                                      "Lantern Library, Required by: Copper Lanterns, Provider: CurseForge, Old "
                                      "version: Not installed, New version: Lantern Library 2.1.0" +
                                          details}));
    }

    void advisesAgainstWhatTheOtherPlatformBrought()
    {
        install({"copper-lanterns-1.4.0+fabric.jar", "lantern-lib-fabric-2.0.0.jar"});
        MessageBoxAnswerer player;
        // The two questions are answered differently, so one mod belongs to CurseForge and the
        // other to Modrinth.
        player.expectDialog("Choose a mod provider", press({"CurseForge", "Confirm"}));
        player.expectDialog("Choose a mod provider", press({"Modrinth", "Confirm"}));
        QCOMPARE(check(), Outcome::Found);
        // Checks just Copper Lanterns, whose platform also offers the library it needs. The
        // library is already installed from Modrinth, so its row is unchecked and gives the file
        // name as the old version.
        QCOMPARE(check(true, "copper-lanterns-1.4.0+fabric.jar"), Outcome::Found);
        const QString library = rows().last();
        QVERIFY2(library.startsWith("Lantern Library (unchecked)"), qPrintable(library));
        QVERIFY2(library.contains("Old version: lantern-lib-fabric-2.0.0.jar"), qPrintable(library));
    }

    void endsWithItsPage_data()
    {
        QTest::addColumn<QString>("title");
        // Each title names the dialog or progress window during which the page is destroyed.
        for (const char* title : {"Choose a mod provider", "Generating metadata...", "Checking for updates...",
                                  "Metadata generation failed"})
            QTest::newRow(title) << title;
    }
    void endsWithItsPage()
    {
        QFETCH(const QString, title);
        install({"lantern-lib-fabric-2.0.0.jar", "unknown.jar"});
        MessageBoxAnswerer player;
        // In the first case the question itself is the moment of destruction. In the others it has
        // to be answered to get further.
        if (title != "Choose a mod provider")
            player.expectDialog("Choose a mod provider", press({"Confirm for all"}));
        player.expectDialog(title, [this](QDialog&) { m_page.reset(); });
        // The library has a newer version, so a check that went on regardless would end as Found.
        // The unknown file is needed to make the last of the dialogs appear.
        QVERIFY(check() != Outcome::Found);
    }
};

QTEST_MAIN(tst_ResourceUpdateDialog)
#include "tst_ResourceUpdateDialog.moc"
