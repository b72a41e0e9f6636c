// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/AtlUserInteractionSupportImpl.h"

#include "kit/HttpServer.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/MetadataTree.h"
#include "kit/TestGame.h"
#include "kit/Widgets.h"
#include "meta/VersionList.h"
#include "ui/common/TextBrowser.h"
#include "ui/common/VersionListView.h"

#include <QLabel>
#include <QTest>

// Plays the part of a player who answers the questions of an ATLauncher installation. Answers are
// queued in a `MessageBoxAnswerer` before the call that opens a dialog, because that call returns
// only once the dialog is closed. The checks inside a callback look at the open dialog, and the
// comparison around the call looks at what the caller gets. For versions, a small metadata tree is
// served over HTTP and loaded through the launcher's index first.
class tst_AtlUserInteractionSupport : public QObject
{
    Q_OBJECT

private slots:
    void returnsTheChosenMods()
    {
        ATLauncher::VersionMod mod;
        mod.name = "Map";
        mod.selected = true;
        QWidget window;
        AtlUserInteractionSupportImpl support(&window);
        const QString title = "Select Mods To Install";
        MessageBoxAnswerer player;
        player.expect(title, "Install");
        QCOMPARE(support.chooseOptionalMods({}, {mod}), QStringList("Map"));
        player.expectDialog(title, [](QDialog& dialog) {
            findButton(dialog, "Clear All")->click();
            findButton(dialog, "Install")->click();
        });
        QCOMPARE(support.chooseOptionalMods({}, {mod}), QStringList());
        // Closing the dialog must differ from installing with nothing ticked: the first gives
        // `std::nullopt`, the second an empty list.
        player.expectDialog(title, [](QDialog& dialog) { dialog.close(); });
        QCOMPARE(support.chooseOptionalMods({}, {mod}), std::nullopt);
    }

    void returnsAVersionOfTheLoader_data()
    {
        QTest::addColumn<QString>("game");
        QTest::addColumn<QStringList>("offered");
        QTest::addColumn<QString>("chosen");
        // Versions 1 to 3 need game 1.20. 3 is the newest but not recommended, so 2 is
        // preselected.
        QTest::newRow("for the game") << "1.20" << QStringList{"3", "2", "1"} << "2";
        // An empty game means no filter: all five are offered, and 4 is the newest recommended
        // one.
        QTest::newRow("for any game") << QString() << QStringList{"5", "4", "3", "2", "1"} << "4";
        QTest::newRow("for an unknown game") << "1.19" << QStringList() << QString();
    }
    void returnsAVersionOfTheLoader()
    {
        QFETCH(QString, game);
        QFETCH(QString, chosen);
        TestGame launcher;
        HttpServer server;
        MetadataTree metadata;
        for (const auto& [version, itsGame, isRecommended] : {std::tuple("1", "1.20", true),
                                                              {"2", "1.20", true},
                                                              {"3", "1.20", false},
                                                              {"4", "1.21", true},
                                                              {"5", "1.21", false}})
            metadata.add("loader", version,
                         {{"requires", MetadataTree::needs({QString("net.minecraft == ") + itsGame})},
                          {"recommended", isRecommended}});
        launcher.set("MetaURLOverride", metadata.serve(server).toString());
        const auto versions = launcher.services().metadataIndex()->get("loader");
        versions->waitToLoad();

        AtlUserInteractionSupportImpl support(nullptr);
        MessageBoxAnswerer player;
        player.expectDialog("Choose Version", [&](QDialog& dialog) {
            QCOMPARE(findOne<QLabel>(dialog)->text(), "Choose the version of loader for this modpack:");
            const auto& list = *findOne<VersionListView>(dialog);
            // For the unknown game there is no current row, so its data is an empty text, which
            // equals `chosen`.
            QTRY_COMPARE(list.currentIndex().data().toString(), chosen);
            QTEST(rowsOf(*list.model()), "offered");
            // No button is pressed, and the call still has to return the preselected version.
            dialog.close();
        });
        QCOMPARE(support.chooseVersion(versions, game), chosen);
    }

    void showsAMessageAboveTheProgress()
    {
        QDialog progress;
        // This parent is never shown, so the message has to attach itself to the dialog that is
        // open at that moment, `progress`.
        QDialog closed;
        AtlUserInteractionSupportImpl support(&closed);
        MessageBoxAnswerer player;
        player.expectDialog("Installing", [&](QDialog& dialog) {
            QCOMPARE(dialog.parentWidget(), &progress);
            QCOMPARE(findOne<TextBrowser>(dialog)->toPlainText(), "Read the wiki.");
            findButton(dialog, "OK")->click();
        });
        // Queued, so that the message is asked for only after `exec()` has started its event loop
        // and `progress` is on screen. Accepting `progress` afterwards ends that loop.
        QMetaObject::invokeMethod(
            &progress,
            [&] {
                support.displayMessage("Read <b>the wiki</b>.");
                progress.accept();
            },
            Qt::QueuedConnection);
        progress.exec();
    }
};

QTEST_MAIN(tst_AtlUserInteractionSupport)
#include "tst_AtlUserInteractionSupport.moc"
