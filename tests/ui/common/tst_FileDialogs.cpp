// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/FileDialogs.h"

#include "core/FileSystem.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TemporaryData.h"
#include "kit/Widgets.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QTest>

// Drives the file dialogs of FileDialogs the way a player would and checks the paths they return.
// The calls block, so each test first tells a MessageBoxAnswerer which dialogs to expect, by
// caption and in order, and what to do in them. The answer then runs while the dialog is open.
// Files are written with relative names and compared with absolute paths in the temporary folder.
// Some answers destroy the parent window, which has to end the dialog with an empty path.
class tst_FileDialogs : public QObject
{
    Q_OBJECT

    std::optional<TemporaryData> m_data;
    // Held by pointer, so that an answer can destroy it while a dialog is open.
    std::unique_ptr<QWidget> m_window;

private slots:
    void initTestCase() { QApplication::setQuitOnLastWindowClosed(false); }

    void init()
    {
        // Runs before each test and each data row, so no files are carried over. The window is
        // made anew because a test may have destroyed it.
        m_data.emplace();
        m_window = std::make_unique<QWidget>();
    }

    void startsWhereThePlayerLeftIt()
    {
        QDir().mkpath("a");
        QDir().mkpath("b");
        FS::write("a/mod.jar", "");
        MessageBoxAnswerer player;
        // Registers the answer first, since chooseFile() returns only after the dialog has closed.
        // The folder is always "a", so any other starting place comes from an earlier choice.
        const auto choose = [&](const QString& purpose, const std::function<void(QFileDialog&)>& act) {
            player.expectDialog("Select", [&](QDialog& dialog) { act(static_cast<QFileDialog&>(dialog)); });
            return FileDialogs::chooseFile({.parent = m_window.get(),
                                            .purpose = purpose,
                                            .caption = "Select",
                                            .filter = "Mods (*.jar)",
                                            .folder = m_data->path("a")});
        };
        QCOMPARE(choose("mods",
                        [&](QFileDialog& dialog) {
                            QCOMPARE(dialog.directory(), QDir("a"));
                            QVERIFY(dialog.sidebarUrls().contains(QUrl::fromLocalFile(m_data->path("a"))));
                            dialog.selectFile(m_data->path("a/mod.jar"));
                            // accept() is protected in QFileDialog but public in QDialog, hence
                            // the cast.
                            static_cast<QDialog&>(dialog).accept();
                        }),
                 m_data->path("a/mod.jar"));
        QCOMPARE(choose("mods",
                        [](QFileDialog& dialog) {
                            // The dialog is left in "b" and then cancelled. It returns nothing,
                            // yet the folder counts as the last place for "mods".
                            dialog.setDirectory("b");
                            dialog.reject();
                        }),
                 "");
        QString folders;
        for (const char* purpose : {"mods", "worlds"})
            choose(purpose, [&folders](QFileDialog& dialog) {
                folders += dialog.directory().dirName();
                dialog.reject();
            });
        // "mods" opens in "b", where it was left, and "worlds" in the given "a", since each
        // purpose has a place of its own.
        QCOMPARE(folders, "ba");
        // Losing the parent window counts as cancelling.
        QCOMPARE(choose("mods", [this](QFileDialog&) { m_window.reset(); }), "");
    }

    void selectsWhatIsChosen()
    {
        FS::write("a/mod.jar", "");
        MessageBoxAnswerer player;
        // The first file exists, so its name is filled in. The second is in a folder that does not
        // exist, and the field stays empty.
        for (const auto& [chosen, selected] : {std::pair("a/mod.jar", "mod.jar"), {"gone/mod.jar", ""}}) {
            // The name is copied into a new variable, because C++17 does not let a lambda capture
            // a structured binding directly.
            player.expectDialog("Select", [selected = selected](QDialog& dialog) {
                QCOMPARE(dialog.findChild<QLineEdit*>()->text(), selected);
                dialog.reject();
            });
            FileDialogs::chooseFile(
                {.parent = m_window.get(), .purpose = "mods", .caption = "Select", .chosen = chosen});
        }
    }

    void choosesAFolder()
    {
        QDir().mkpath("a");
        MessageBoxAnswerer player;
        // Answers with the folder itself, which has to come back unchanged.
        player.expectFileDialog("Select", m_data->path("a"));
        QCOMPARE(FileDialogs::chooseFolder({m_window.get(), "folders", "Select"}), m_data->path("a"));
    }

    void completesTheNameOfANewFile_data()
    {
        // What is typed into the name field. A '|' separates entries that are each confirmed with
        // Return, and an empty text keeps the suggested name.
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("path");
        // The title "A/B 1.20" contains a slash, which would mean a folder, so it is suggested as
        // "A-B 1.20".
        QTest::newRow("as suggested") << ""
                                      << "A-B 1.20.mrpack";
        // The ".20" is not taken for an ending, so ".mrpack" is still added.
        QTest::newRow("without an ending") << "other 1.20"
                                           << "other 1.20.mrpack";
        // The filter allows *.zip, and its case does not matter, so the name is left alone.
        QTest::newRow("with another that will do") << "other.ZIP"
                                                   << "other.ZIP";
        QTest::newRow("in a folder") << "a/b"
                                     << "a/b.mrpack";
        // Return on "a" enters the folder and leaves the dialog open; "b" is then saved inside it.
        QTest::newRow("after a folder, which is entered") << "a|b"
                                                          << "a/b.mrpack";
    }

    void completesTheNameOfANewFile()
    {
        QFETCH(QString, typed);
        QFETCH(QString, path);
        // Needed by the last two rows, which save into this folder.
        QDir().mkpath("a");
        MessageBoxAnswerer player;
        player.expectDialog("Export", [&](QDialog& dialog) {
            auto* name = dialog.findChild<QLineEdit*>();
            name->setFocus();
            // Splitting an empty text gives one empty part, so Return is still pressed once for
            // the suggested name.
            for (const QString& text : typed.split('|')) {
                if (!text.isEmpty())
                    name->setText(text);
                QTest::keyClick(name, Qt::Key_Return);
            }
        });
        const FileDialogs::Options options{.parent = m_window.get(),
                                           .purpose = "export",
                                           .caption = "Export",
                                           .filter = "Pack (*.mrpack *.zip)",
                                           .folder = m_data->path()};
        QCOMPARE(FileDialogs::chooseSavePath(options, {.title = "A/B 1.20", .ending = ".mrpack"}), m_data->path(path));
    }

    void completesTheNameOfASelectedFile()
    {
        // An existing file without an ending: selecting it must still give the completed name
        // "notes.zip", not the file itself.
        FS::write("notes", "");
        MessageBoxAnswerer player;
        player.expectDialog("Export", [this](QDialog& dialog) {
            static_cast<QFileDialog&>(dialog).selectFile(m_data->path("notes"));
            // Saves with the button instead of Return, so completing the name must not depend on
            // the key.
            findButton(dialog, "Save")->setFocus();
            findButton(dialog, "Save")->click();
        });
        const FileDialogs::Options options{
            .parent = m_window.get(), .purpose = "", .caption = "Export", .filter = {}, .folder = m_data->path()};
        QCOMPARE(FileDialogs::chooseSavePath(options, {"Pack", ".zip"}), m_data->path("notes.zip"));
    }

    void asksAboutTheFileThatItWouldReplace_data()
    {
        // Passed on as the third save option, which decides whether the dialog asks or leaves the
        // question to its caller.
        QTest::addColumn<bool>("replaces");
        QTest::newRow("asked") << true;
        QTest::newRow("left to the caller") << false;
    }

    void asksAboutTheFileThatItWouldReplace()
    {
        QFETCH(bool, replaces);
        FS::write("pack.zip", "");
        MessageBoxAnswerer player;
        player.expectDialog("Export", [](QDialog& dialog) {
            auto* name = dialog.findChild<QLineEdit*>();
            // The file on disk is "pack.zip", so the clash appears only after the ending has been
            // added to "pack".
            name->setText("pack");
            QTest::keyClick(name, Qt::Key_Return);
        });
        // The question is expected only when it should be asked. Without it the path is returned
        // directly.
        if (replaces)
            player.expect("Export", QMessageBox::Yes);
        const FileDialogs::Options options{
            .parent = m_window.get(), .purpose = "", .caption = "Export", .filter = {}, .folder = m_data->path()};
        QCOMPARE(FileDialogs::chooseSavePath(options, {"Pack", ".zip", replaces}), m_data->path("pack.zip"));
        // Counts the questions: one when asked, none when left to the caller.
        QCOMPARE(player.texts().size(), replaces ? 1 : 0);
    }

    void replacesNothingWhenTheWindowGoes()
    {
        FS::write("pack.zip", "");
        MessageBoxAnswerer player;
        // Return accepts the suggested "pack", which becomes the existing "pack.zip". That brings
        // up the question, which has the same caption and is met by the second answer.
        player.expectDialog("Export", [](QDialog& dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });
        player.expectDialog("Export", [this](QDialog&) { m_window.reset(); });
        const FileDialogs::Options options{
            .parent = m_window.get(), .purpose = "", .caption = "Export", .filter = {}, .folder = m_data->path()};
        // A question that ends without a reply must not count as consent, so no path is returned.
        QCOMPARE(FileDialogs::chooseSavePath(options, {"pack", ".zip"}), "");
    }
};

QTEST_MAIN(tst_FileDialogs)
#include "tst_FileDialogs.moc"
