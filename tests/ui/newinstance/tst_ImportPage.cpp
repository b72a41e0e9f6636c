// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/ImportPage.h"

#include "NewInstanceServices.h"
#include "instances/InstanceImportTask.h"
#include "kit/FileListing.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/ModPlatforms.h"
#include "kit/TestArchive.h"
#include "ui/common/VersionSelectWidget.h"

#include <QFileDialog>
#include <QTest>

namespace {

// Tests the import page, which takes a file path, a link or a curseforge link as text and decides
// whether it names a pack and what to call it. Paths and plain links are judged at once, so those
// checks do not wait; a curseforge link first needs answers from the server, and OK stays disabled
// until they come. Most tests open the dialog with a pack already entered, then change the text
// through edit(). One test goes further and runs the resulting task to see what reaches the
// installer.
const QString packLink = "curseforge://install?addonId=900601&fileId=90060101";
// The request expected for the link above: addonId becomes the mod and fileId the file.
constexpr char packAddress[] = "/v1/mods/900601/files/90060101";

// Stands in for a real installer. It fails as soon as it runs, which ends the import task without
// installing anything.
class NoInstance : public InstanceTask
{
protected:
    void executeTask() override { emitFailed("There is nothing to install."); }
};

} // namespace

class tst_ImportPage : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_launcher = std::make_unique<NewInstanceServices>();
        // Relative names land in the launcher's data folder, so the launcher has to be made first.
        writeArchive("My pack 1.2.zip", {{"pack/instance.cfg", "name=x\n"}, {"pack/minecraft/options.txt", "x"}});
        // The same archive without a suffix, to show that the content and not the name makes a
        // file a pack.
        QVERIFY(QFile::copy("My pack 1.2.zip", "zipped"));
        makeFiles(".", {"folder/", "notes.txt", "text.mrpack", "text.MRPACK"});
    }
    void cleanup() { m_launcher.reset(); }

    void suggestsWhatTheTextNames_data()
    {
        QTest::addColumn<QString>("text"); ///< %1 is the data folder
        QTest::addColumn<bool>("isPack");
        QTest::addColumn<QString>("name");
        const auto row = [](const char* name, const QString& text, bool isPack, const QString& suggested) {
            QTest::newRow(name) << text << isPack << suggested;
        };
        row("archive", "%1/My pack 1.2.zip", true, "My pack 1.2");
        row("archive without suffix", "%1/zipped", true, "zipped");
        row("mrpack", "%1/text.mrpack", true, "text");
        row("mrpack in capitals", "%1/text.MRPACK", false, "");
        row("folder", "%1/folder", false, "");
        row("other file", "%1/notes.txt", false, "");
        row("nothing there", "%1/gone.zip", false, "");
        // The blank is not trimmed: "zipped" exists, but "zipped " does not.
        row("trailing blank", "%1/zipped ", false, "");
        row("file link", "file://%1/zipped", false, "");
        // The last part of the path is decoded, the query dropped and just the last suffix
        // removed, so "Some%20pack.v2.zip?x=1" becomes "Some pack.v2".
        row("link", "https://example.org/a/Some%20pack.v2.zip?x=1", true, "Some pack.v2");
        // The client parameter changes the result: the name is "file" and not "12" from the path.
        row("client page", "https://example.org/pack/12?client=y", true, "file");
        row("unknown scheme", "gopher://example.org/pack.zip", true, "pack");
        row("link without a file", "https://example.org/", false, ""); // disabled until the player enters a name
        // The ids have to be looked up first, so right after the change there is neither a name
        // nor an enabled OK.
        row("curseforge", "curseforge://install/pack?addonId=1&fileId=2", false, "");
    }
    void suggestsWhatTheTextNames()
    {
        QFETCH(QString, text);
        m_launcher->open({}, m_launcher->path("zipped"));
        // OK starts enabled, so the rows that expect it disabled show a real change.
        QVERIFY(m_launcher->ok().isEnabled());
        // arg() must not run on the links: it would take the "%20" in "Some%20pack" for a place
        // marker and put the folder there.
        edit().setText(text.contains("%1") ? text.arg(QDir::currentPath()) : text);
        QTEST(m_launcher->ok().isEnabled(), "isPack");
        QTEST(m_launcher->suggestedName(), "name");
    }

    void handsOnWhatIsKnownOfThePack_data()
    {
        QTest::addColumn<QString>("chosen");
        QTest::addColumn<QString>("ids");
        QTest::newRow("of this one") << "pack.zip"
                                     << "p v";
        QTest::newRow("of another one") << "other.zip"
                                        << " ";
    }
    void handsOnWhatIsKnownOfThePack()
    {
        QFETCH(QString, chosen);
        std::optional<ExtractedPack> pack;
        // The table of installers is static and this entry refers to a local variable, so it is
        // cleared below before the variable goes away.
        InstanceImportTask::s_installers[PackKind::Modrinth] = [&pack](const ExtractedPack& extracted) {
            pack = extracted;
            return std::make_unique<NoInstance>();
        };
        // Both archives have the same content, so the path alone can tell whether the ids still
        // apply.
        for (const char* archive : {"pack.zip", "other.zip"})
            writeArchive(archive, {{"modrinth.index.json", "{}"}});
        m_launcher->open({}, m_launcher->path("pack.zip"), {{"pack_id", "p"}, {"pack_version_id", "v"}});
        QCOMPARE(edit().text(), m_launcher->path("pack.zip"));
        QVERIFY(!m_launcher->find<VersionSelectWidget>("versionList").isLoading()); // a failure would show a message
        edit().setText(m_launcher->path(chosen));
        m_launcher->ok().click();
        const auto task = m_launcher->m_dialog->extractTask();
        // The task needs its staging folder before it starts.
        task->setStagingFolder("staging");
        task->start();
        QTRY_VERIFY(task->isFinished());
        InstanceImportTask::s_installers.clear();
        // A filled value proves that the installer was called; its fields are read after that.
        QVERIFY(pack);
        QTEST(pack->packId + ' ' + pack->versionId, "ids");
        QVERIFY(!pack->isTrusted);
        QCOMPARE(pack->parent, dynamic_cast<QWidget*>(m_launcher->page("import")));
    }

    void suggestsThePackBehindALinkOfCurseForge()
    {
        openBesideCurseForge();
        // Typing the last three characters passes through the file ids 900601 and 9006010 before
        // the right one, as a player's typing would.
        edit().setText(packLink.chopped(3));
        QTest::keyClicks(&edit(), packLink.right(3));
        QVERIFY(!m_launcher->ok().isEnabled());
        QTRY_COMPARE(m_launcher->suggestedName(), "Lantern Trails 1.0");
        QVERIFY(m_launcher->ok().isEnabled());

        auto& pages = *m_launcher->m_dialog->findChild<PageContainer*>();
        pages.selectPage("vanilla");
        pages.selectPage("import");
        QCOMPARE(m_launcher->suggestedName(), "Lantern Trails 1.0");
        // Coming back to the page must reuse the answer, so one request is all that was sent for
        // this file.
        QCOMPARE(m_launcher->m_server.hits(packAddress), 1);
    }

    void suggestsNothingElseOfCurseForge()
    {
        openBesideCurseForge();
        MessageBoxAnswerer player;
        player.expect("Error", QMessageBox::Ok);
        edit().setText("curseforge://install?addonId=900102&fileId=90010201"); // a mod
        QTRY_COMPARE(player.texts(), QStringList("This url isn't a valid modpack !"));
        QVERIFY(!m_launcher->ok().isEnabled());

        // The file exists but has no download address. The message then names the file,
        // "pack.zip", and not the display name.
        m_launcher->m_server.on("/v1/mods/1/files/2", Answer(R"({"data": {"id": 2, "modId": 1, "displayName": "Pack",
            "fileName": "pack.zip", "downloadUrl": null, "fileDate": "", "releaseType": 1, "gameVersions": []}})"));
        player.expect("Error", QMessageBox::Ok);
        edit().setText("curseforge://install?addonId=1&fileId=2");
        // value() gives an empty string while the second message is missing, so the check can be
        // repeated without reading past the end.
        QTRY_COMPARE(player.texts().value(1),
                     "The modpack pack.zip is blocked for third-parties! Please download it manually.");
        QVERIFY(!m_launcher->ok().isEnabled());
    }

    void asksCurseForgeAgain()
    {
        openBesideCurseForge();
        m_launcher->m_server.on(packAddress, Answer(404));
        MessageBoxAnswerer player;
        player.expect("Error", QMessageBox::Ok);
        edit().setText(packLink);
        QTRY_COMPARE(player.texts().size(), 1);
        m_launcher->m_server.forget(packAddress);
        // The text is unchanged, so Return alone has to trigger the new request. It must not also
        // accept the dialog, which is checked last.
        QTest::keyClick(&edit(), Qt::Key_Return);
        QTRY_VERIFY(m_launcher->ok().isEnabled());
        QVERIFY(m_launcher->m_dialog->isVisible());
    }

    void forgetsALinkThatIsTypedOver()
    {
        openBesideCurseForge();
        // Runs when the request has reached the server. The text is replaced while the answer is
        // held, so the answer comes too late and must not overwrite the name "text".
        m_launcher->m_server.holdBack(packAddress, [this] {
            QVERIFY(!m_launcher->ok().isEnabled());
            edit().setText(m_launcher->path("text.mrpack"));
            m_launcher->m_server.release();
        });
        edit().setText(packLink);
        QTRY_COMPARE(m_launcher->m_server.hits(packAddress), 1);
        QCOMPARE(m_launcher->suggestedName(), "text");
    }

    void browses()
    {
        m_launcher->open({}, m_launcher->path("text.mrpack"));
        MessageBoxAnswerer player;
        // Set up before the click, since the handler works on the dialog while it is open.
        player.expectDialog("Choose modpack", [this](QDialog& dialog) {
            auto& files = static_cast<QFileDialog&>(dialog);
            // The dialog starts at the file that the text already names.
            QCOMPARE(files.selectedFiles(), QStringList(m_launcher->path("text.mrpack")));
            const QStringList filters = files.nameFilters();
            QCOMPARE(filters.size(), 3);
            QVERIFY(filters.at(0).startsWith("Supported files (*.zip"));
            QVERIFY(filters.at(0).endsWith(" *.mrpack)"));
            QVERIFY(filters.at(1).contains("*.zip"));
            QCOMPARE(filters.at(2), "Modrinth pack (*.mrpack)");
            files.selectFile(m_launcher->path("My pack 1.2.zip"));
            dialog.accept();
        });
        m_launcher->find<QPushButton>("modpackBtn").click();
        QCOMPARE(edit().text(), m_launcher->path("My pack 1.2.zip"));
        QCOMPARE(m_launcher->suggestedName(), "My pack 1.2");
    }

private:
    void openBesideCurseForge()
    {
        // The platforms are set up before the dialog opens, so the page can reach them from its
        // first request.
        ModPlatforms(m_launcher->m_server).serve(m_launcher->services());
        m_launcher->open({}, m_launcher->path("zipped"));
    }

    QLineEdit& edit() const { return m_launcher->find<QLineEdit>("modpackEdit"); }

    std::unique_ptr<NewInstanceServices> m_launcher;
};

QTEST_MAIN(tst_ImportPage)
#include "tst_ImportPage.moc"
