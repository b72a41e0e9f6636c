// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/ExternalToolsPage.h"

#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "game/MCEditTool.h"
#include "game/Profilers.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QStandardPaths>
#include <QTest>

namespace {

// Plays a user who sets the paths of external tools on their settings page, by file dialog, by
// typing and by the check buttons. init() registers the tools' settings before it creates the
// page. A test first queues the dialogs it expects, with chooseIn() for file dialogs and expect()
// for messages, and then clicks, because the click returns only when the dialogs have been
// answered. The files made beforehand decide which choices count as valid.
void makeProgram(const QString& path)
{
    FS::write(path, "#!/bin/sh\n");
    // This replaces all permissions, so it must follow the writing: the owner can then read and
    // run the file, but no longer change it.
    QFile::setPermissions(path, QFile::ReadOwner | QFile::ExeOwner);
}

} // namespace

class tst_ExternalToolsPage : public QObject
{
    Q_OBJECT

    std::unique_ptr<TemporaryData> m_data;
    // Declared after the data folder, so that it is destroyed before it.
    std::unique_ptr<TestServices> m_services;
    std::unique_ptr<MCEditTool> m_mcedit;
    std::unique_ptr<ExternalToolsPage> m_page;

    QLineEdit* field(const QString& name) const { return m_page->findChild<QLineEdit*>(name); }
    void click(const QString& name) const { m_page->findChild<QPushButton*>(name)->click(); }
    QVariant stored(const QString& id) const { return m_services->settings()->get(id); }

    /// Selects a path in the dialog. `start` is the path that must be selected when the dialog opens.
    void chooseIn(MessageBoxAnswerer& player, const QString& caption, const QString& path, const QString& start = {})
    {
        // The function runs later, when the dialog opens, so it keeps copies of the paths instead
        // of references to arguments that are gone by then.
        player.expectDialog(caption, [this, path, start](QDialog& dialog) {
            // The cast is unchecked: the caption must belong to a file dialog.
            auto& files = static_cast<QFileDialog&>(dialog);
            if (!start.isEmpty())
                QCOMPARE(files.selectedFiles(), QStringList(m_data->path(start)));
            // An empty path stands for a player who cancels.
            if (path.isEmpty()) {
                dialog.reject();
                return;
            }
            files.selectFile(m_data->path(path));
            dialog.accept();
        });
    }

private slots:
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_services = std::make_unique<TestServices>();
        m_services->m_profilers = {{"jprofiler", std::make_shared<JProfilerFactory>()},
                                   {"jvisualvm", std::make_shared<JVisualVMFactory>()}};
        // The tests look up settings such as JProfilerPath by id, so the tools get the settings
        // object before anything asks for them.
        for (const auto& profiler : std::as_const(m_services->m_profilers))
            profiler->registerSettings(m_services->settings());
        m_mcedit = std::make_unique<MCEditTool>(m_services->settings());
        m_page = std::make_unique<ExternalToolsPage>();
    }
    void cleanup()
    {
        // Taken down in the reverse order of init(), so that nothing outlives what it was built
        // on.
        m_page.reset();
        m_mcedit.reset();
        m_services.reset();
        m_data.reset();
    }

    void asksUntilTheLocationWillDo_data()
    {
        // The name is also the start of the object names: "mcedit" leads to mceditPathEdit,
        // mceditPathBtn and mceditCheckBtn.
        QTest::addColumn<QString>("tool");
        QTest::addColumn<QString>("caption");
        QTest::addColumn<QString>("right");
        QTest::addColumn<QString>("reason");
        QTest::newRow("JProfiler") << "jprofiler"
                                   << "JProfiler Folder"
                                   << "tools/jprofiler"
                                   << "Error while checking JProfiler install:\nInvalid JProfiler install";
        QTest::newRow("MCEdit") << "mcedit"
                                << "MCEdit Application"
                                << "tools/mcedit"
                                << "Error while checking MCEdit install:\nPath does not seem to be a MCEdit path";
        QTest::newRow("VisualVM") << "jvisualvm"
                                  << "VisualVM Executable"
                                  << "tools/visualvm"
                                  << "Error while checking VisualVM install:\nInvalid path to VisualVM";
    }
    void asksUntilTheLocationWillDo()
    {
        QFETCH(QString, tool);
        QFETCH(QString, caption);
        QFETCH(QString, right);
        QFETCH(QString, reason);
        // These are the least that makes each location valid: two files for JProfiler, one for
        // MCEdit and a program for VisualVM.
        FS::write("tools/jprofiler/bin/jprofiler", "");
        FS::write("tools/jprofiler/bin/agent.jar", "");
        FS::write("tools/mcedit/Contents/Info.plist", "");
        makeProgram("tools/visualvm");
        QDir().mkpath("folder");
        FS::write("file", "");
        // The wrong choice is of the kind the dialog asks for, a file for VisualVM and a folder
        // for the others, so that only its content is at fault.
        const QString wrong = tool == "jvisualvm" ? "file" : "folder";

        MessageBoxAnswerer player;
        QLineEdit* const path = field(tool + "PathEdit");
        path->setText("old");
        // Each round starts with a wrong choice, after which the dialog must open again at that
        // place. In the first round the player then cancels and "old" stays; in the second the
        // right path replaces it.
        for (const QString& last : {QString(), right}) {
            chooseIn(player, caption, wrong);
            player.expect("Error", QMessageBox::Ok);
            chooseIn(player, caption, last, wrong);
            click(tool + "PathBtn");
            QCOMPARE(path->text(), last.isEmpty() ? "old" : right);
        }
        player.expect("OK", QMessageBox::Ok);
        click(tool + "CheckBtn");
        path->setText(wrong);
        player.expect("Error", QMessageBox::Ok);
        click(tool + "CheckBtn");
        // Each round gives one error, and the two checks give an OK and an error. That makes 4
        // texts, 3 of which are the reason.
        QTRY_COMPARE(player.texts().size(), 4);
        QCOMPARE(player.texts().count(reason), 3);
    }

    void canGoWhileItAsks()
    {
        MessageBoxAnswerer player;
        // The page is destroyed while its own click handler waits for the dialog. The handler must
        // then return without touching the page.
        player.expectDialog("JProfiler Folder", [this](QDialog&) { m_page.reset(); });
        click("jprofilerPathBtn");
        QVERIFY(!m_page);
        m_page = std::make_unique<ExternalToolsPage>();
        // The folder exists but holds no JProfiler, so choosing it leads to the error message, the
        // second moment at which the page can go.
        QDir().mkpath("folder");
        chooseIn(player, "JProfiler Folder", "folder");
        player.expectDialog("Error", [this](QDialog&) { m_page.reset(); });
        click("jprofilerPathBtn");
        QVERIFY(!m_page);
    }

    void takesOnlyAProgramAsTextEditor()
    {
        FS::write("notes.txt", "");
        makeProgram("editor");
        MessageBoxAnswerer player;
        chooseIn(player, "Text Editor", "notes.txt");
        player.expect("Invalid", QMessageBox::Ok);
        click("jsonEditorBrowseBtn");
        // The refused file leaves the field as it was.
        QCOMPARE(field("jsonEditorTextBox")->text(), "");
        chooseIn(player, "Text Editor", "editor");
        click("jsonEditorBrowseBtn");
        // A file dialog returns absolute paths, yet the field holds the short path within the data
        // folder.
        QCOMPARE(field("jsonEditorTextBox")->text(), "editor");
    }

    void findsTheTextEditorByItsName()
    {
        // A folder with the name of the program must not keep the program from being found.
        QDir().mkpath("sh");
        // A name that is found is stored as its full path. One that is not found is stored as
        // typed, and an empty one stays empty; apply() succeeds in all three cases.
        for (const auto& [typed, expected] : {std::pair<QString, QString>("sh", QStandardPaths::findExecutable("sh")),
                                              {"no-such-editor", "no-such-editor"},
                                              {"", ""}}) {
            field("jsonEditorTextBox")->setText(typed);
            QVERIFY(m_page->apply());
            QCOMPARE(stored("JsonEditor"), expected);
        }
    }

    /// An empty path would count as the player's choice, even after VisualVM has been installed.
    void storesOnlyWhatThePlayerChose()
    {
        m_page->apply();
        // Nothing has been entered, so each setting must still give its default.
        for (const char* id : {"JProfilerPath", "JVisualVMPath", "MCEditPath"})
            QVERIFY(stored(id) == m_services->settings()->getSetting(id)->defValue());
        // What has been typed is stored without a check of the location.
        field("mceditPathEdit")->setText("anything");
        m_page->apply();
        QCOMPARE(stored("MCEditPath"), "anything");
    }
};

QTEST_MAIN(tst_ExternalToolsPage)
#include "tst_ExternalToolsPage.moc"
