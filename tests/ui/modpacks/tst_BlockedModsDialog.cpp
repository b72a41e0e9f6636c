// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/BlockedModsDialog.h"

#include "kit/FileListing.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "kit/Widgets.h"
#include "modplatform/Hashing.h"
#include "ui/common/TextBrowser.h"
#include "ui/modpacks/PackQuestionBoxes.h"

#include <QDesktopServices>
#include <QDropEvent>
#include <QLabel>
#include <QMimeData>
#include <QPushButton>
#include <QScrollBar>
#include <QTest>
#include <QTextCursor>

namespace {

/// A mod whose file will contain the mod's name.
BlockedMod blockedMod(const QString& name)
{
    // The hash is taken from the bytes of the name, so a file is matched by its content and not by
    // what it is called.
    return {.name = name,
            .websiteUrl = "https://example.org/" + name,
            .hash = Hashing::hash(name.toUtf8(), Hashing::Algorithm::Sha1)};
}

} // namespace

// Runs the dialog against real files in temporary folders that stand in for the downloads folder
// and the central mods folder. Files are found in the background, so checks on the list of mods
// retry instead of comparing at once. Links that the dialog opens are caught in `m_opened`.
class tst_BlockedModsDialog : public QObject
{
    Q_OBJECT

    std::optional<TemporaryData> m_data;
    std::optional<TestServices> m_services;
    QList<QUrl> m_opened;

public slots:
    // `QDesktopServices` calls this by name, so it has to be a slot. It is not among the private
    // slots, since Qt Test would take it for a test.
    void takeUrl(const QUrl& url) { m_opened.append(url); }

private slots:
    void init()
    {
        m_data.emplace();
        m_services.emplace();
        makeFiles(m_data->path(), {"downloads/", "mods/"});
        // Set before a test creates its dialog, so that the dialog looks into the temporary
        // folders and not into those of the person running the tests.
        m_services->settings()->set("DownloadsDir", m_data->path("downloads"));
        m_services->settings()->set("CentralModsDir", m_data->path("mods"));
        m_opened.clear();
        // Pages use `https` and folders use `file`. With both handled here, no browser or file
        // manager starts during the tests.
        for (const char* scheme : {"https", "file"})
            QDesktopServices::setUrlHandler(scheme, this, "takeUrl");
    }
    void cleanup()
    {
        // The handlers are global and point to this object, so they must not outlast the test.
        for (const char* scheme : {"https", "file"})
            QDesktopServices::unsetUrlHandler(scheme);
    }

    void waitsForWhatIsMissing()
    {
        // Only one of the two files exists at first, so the dialog opens with one mod found and
        // one missing.
        makeFiles(m_data->path("downloads"), {"a.jar"});
        QList<BlockedMod> mods = {blockedMod("a.jar"), blockedMod("<b>.jar")};
        BlockedModsDialog dialog(nullptr, "Title", "Text", mods, "sha1");
        dialog.show();
        const auto* list = findOne<TextBrowser>(dialog, "textBrowserModsListing");
        auto* openMissing = findOne<QPushButton>(dialog, "openMissingButton");
        QTRY_VERIFY(list->toPlainText().contains("Found at " + m_data->path("downloads/a.jar")));
        // The name looks like an HTML tag. It appears in the plain text only if the dialog escapes
        // it.
        QVERIFY(list->toPlainText().contains("<b>.jar: https://example.org/<b>.jar"));
        QVERIFY(findButton(dialog, "Skip"));
        openMissing->click();
        // Just the page of the missing mod is opened, not that of `a.jar`, which was already
        // found.
        QCOMPARE(m_opened, QList<QUrl>{QUrl(mods[1].websiteUrl)});

        // Nothing is clicked after this file appears: the dialog has to notice the change in the
        // folder by itself.
        makeFiles(m_data->path("downloads"), {"<b>.jar"});
        QTRY_VERIFY(!openMissing->isEnabled());
        QVERIFY(findOne<QLabel>(dialog, "labelModsFound")->text().endsWith("All mods found"));
        QTest::keyClick(&dialog, Qt::Key_Return);
        QCOMPARE(dialog.result(), int(QDialog::Accepted));
    }

    void keepsItsPlaceInALongList()
    {
        QList<BlockedMod> mods;
        // Enough entries that the list has to scroll.
        for (int i = 0; i < 300; ++i)
            mods.append(blockedMod(QString::number(i) + ".jar"));
        BlockedModsDialog dialog(nullptr, "Title", "Text", mods, "sha1");
        dialog.show();
        const auto* list = findOne<TextBrowser>(dialog, "textBrowserModsListing");
        list->verticalScrollBar()->setValue(list->verticalScrollBar()->maximum() / 2);
        const int place = list->verticalScrollBar()->value();
        // At position 0 the last comparison would also hold for a list that jumps back to its top.
        QVERIFY(place > 0);
        // The last mod is found while the list is scrolled to its middle, which changes the text
        // of the list. The file lies in the central mods folder, so this also shows that the
        // folder is searched.
        makeFiles(m_data->path("mods"), {"299.jar"});
        QTRY_VERIFY(list->toPlainText().contains("Found at"));
        QCOMPARE(list->verticalScrollBar()->value(), place);
    }

    void takesFilesAndFoldersOfThePlayer()
    {
        makeFiles(m_data->path("dropped"), {"any"});
        makeFiles(m_data->path("more #1"), {"b.jar"});
        QList<BlockedMod> mods = {blockedMod("any"), blockedMod("b.jar")};
        // Renamed after hashing: the dropped file is called `any`, so only its hash can connect it
        // with this mod. The dialog reports matches in this very list, which therefore is declared
        // before the dialog and outlives it.
        mods[0].name = "a.jar";
        BlockedModsDialog dialog(nullptr, "Title", "Text", mods, "sha1");
        dialog.show();

        QMimeData files;
        files.setUrls({QUrl::fromLocalFile(m_data->path("dropped/any"))});
        QDragEnterEvent drag({5, 5}, Qt::CopyAction, &files, Qt::LeftButton, {});
        // Sent to the viewport of the list, which covers part of the dialog and would otherwise
        // receive the drag itself.
        QCoreApplication::sendEvent(findOne<TextBrowser>(dialog, "textBrowserModsListing")->viewport(), &drag);
        QVERIFY(drag.isAccepted());
        QDropEvent drop({5, 5}, Qt::CopyAction | Qt::MoveAction, &files, Qt::LeftButton, {});
        // The drop proposes a move. The dialog has to turn it into a copy, as the source of a
        // completed move may delete the player's file.
        drop.setDropAction(Qt::MoveAction);
        QCoreApplication::sendEvent(&dialog, &drop);
        QCOMPARE(drop.dropAction(), Qt::CopyAction);
        QTRY_VERIFY(mods[0].matched);

        MessageBoxAnswerer player;
        // The `#` in the folder's name would begin a fragment if the path were put into a link
        // without encoding. The link is followed further down to check this.
        player.expectFileDialog("Select directory where you downloaded the mods", m_data->path("more #1"));
        findOne<QPushButton>(dialog, "downloadFolderButton")->click();
        QTRY_VERIFY(mods[1].matched);

        auto* folders = findOne<TextBrowser>(dialog, "textBrowserWatched");
        QTRY_VERIFY(folders->toPlainText().contains("more #1"));
        // Takes the address from the format of the found text, so the test needs no mouse position
        // for the link.
        const QTextCharFormat link = folders->document()->find("more #1").charFormat();
        emit folders->anchorClicked(QUrl(link.anchorHref()));
        QTRY_COMPARE(m_opened, QList<QUrl>{QUrl::fromLocalFile(m_data->path("more #1"))});
    }

    void isAskedByInstallers()
    {
        makeFiles(m_data->path("downloads"), {"a.jar"});
        const QList<BlockedMod> mods = {blockedMod("a.jar")};
        PackQuestionBoxes questions;
        MessageBoxAnswerer player;
        player.expect("Blocked mods found", "Cancel");
        QVERIFY(!questions.askForBlockedMods(nullptr, "Blocked mods found", mods, "sha1"));
        player.expectDialog("Blocked files found", [](QDialog& dialog) {
            // The button is called "Skip" while a mod is missing and "OK" once all are found, so
            // this waits for the search to end.
            QTRY_VERIFY(findButton(dialog, "OK"));
            dialog.accept();
        });
        const auto supplied = questions.askForBlockedMods(nullptr, "Blocked files found", mods, "sha1");
        QVERIFY(supplied);
        // The list passed in is const, so the paths of the files come back in the returned list.
        QCOMPARE(supplied->first().localPath, m_data->path("downloads/a.jar"));
    }
};

QTEST_MAIN(tst_BlockedModsDialog)
#include "tst_BlockedModsDialog.moc"
