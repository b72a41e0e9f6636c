// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/SkinManageDialog.h"

#include "core/FileSystem.h"
#include "kit/DropFile.h"
#include "kit/FileListing.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/SignInServer.h"
#include "kit/SkinServices.h"
#include "kit/TemporaryData.h"
#include "kit/TestPicture.h"
#include "kit/Widgets.h"
#include "ui/skins/SkinChange.h"

#include <QComboBox>
#include <QLineEdit>
#include <QListView>
#include <QRadioButton>
#include <QScrollBar>
#include <QTest>
#include <QTextEdit>

namespace {

// Tests compare saved files and uploads byte for byte with a second call for the same name, so the
// picture must depend on the name alone. 64x64 is one of the two sizes that an import accepts.
QByteArray skin(const QString& name)
{
    return patternPicture(name, {64, 64});
}

// The part after the host is the path that tests register with the server, so textureUrl("new") is
// answered by "/texture/new". An empty name gives the folder itself, which one of the refused
// imports uses.
QString textureUrl(const QString& name)
{
    return "https://textures.minecraft.net/texture/" + name;
}

/// The profile of a player with slim arms.
QJsonObject playerWearing(const QString& skinName)
{
    const QJsonObject player{{"id", "0123456789abcdef0123456789abcdef"}, {"name", "Alex"}};
    // The last argument makes the arms slim. imports() relies on it to see that the model came
    // from the profile, as an import from an address ends up as CLASSIC.
    return SkinServices::sessionProfile(player, textureUrl(skinName), true);
}

} // namespace

/// Steve wears the skin "worn" with the cape "a", and also owns the cape "b". The folder has one more skin.
class tst_SkinManageDialog : public QObject
{
    Q_OBJECT

private slots:
    // The order counts. Relative paths such as "skins/worn.png" lead into the folder of m_data, so
    // that has to exist before the first write. The server needs its answers before open(),
    // because opening the dialog already fetches the pictures of the capes.
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_services = std::make_unique<SignInServices>();
        m_player = std::make_unique<MessageBoxAnswerer>();
        for (const char* name : {"worn", "other"})
            FS::write(QString("skins/%1.png").arg(name), skin(name));
        // Ties worn.png to the address that signIn() puts into the profile. The skin "other" gets
        // no entry, so it starts as a file without a known address.
        Json::write({{"skins", QJsonArray{QJsonObject{{"name", "worn"}, {"url", textureUrl("worn")}}}}},
                    "skins/index.json");
        signIn();
        // "new" is on the server but not in the folder, so a test that finds it in the list knows
        // that it was imported.
        for (const char* name : {"worn", "new"})
            server().on(QByteArray("/texture/") + name, Answer(skin(name)));
        for (const char* cape : {"a", "b"})
            server().on(QByteArray("/texture/") + cape, Answer(testPicture(64, 32)));
        open();
    }
    // Takes things down in the reverse order of init(): the dialog goes before the account it was
    // given, and the folder goes last, when nothing that works in it is left.
    void cleanup()
    {
        m_dialog.reset();
        m_account.reset();
        m_player.reset();
        m_services.reset();
        m_data.reset();
    }

    // Opens the dialog twice: first with both capes to download, then with one cape on disk and
    // the other nowhere to be had.
    void opensOnWhatIsWorn()
    {
        QCOMPARE(selected(), "worn");
        QCOMPARE(capes().currentData(), "a");
        // The row without a cape comes first, then the capes of the profile. Other tests count on
        // these positions: 0 is no cape, 1 is "a" and 2 is "b".
        QCOMPARE(rowsOf(*capes().model()), QStringList({"No Cape", "First", "Second"}));
        QCOMPARE(filesOf("skins/capes"), QStringList({"a.png", "b.png"}));

        // With its file gone and the server answering 404, the cape "b" has no picture. It must
        // still be offered, so the box keeps three rows while the dialog holds a picture for "a"
        // alone.
        QFile::remove("skins/capes/b.png");
        server().on("/texture/b", Answer(404));
        open();
        QCOMPARE(m_dialog->capes().keys(), QStringList("a"));
        QCOMPARE(capes().count(), 3);
        // One request over both openings: the second one took the picture from skins/capes/a.png.
        QCOMPARE(server().hits("/texture/a"), 1);
    }

    /// The list is read again after each change of the folder.
    void keepsWhatIsChosen()
    {
        // The list must be long enough to scroll. With "worn" and "other" the hundred files make
        // 102 rows.
        for (int i = 0; i < 100; ++i)
            FS::write(QString("skins/%1.png").arg(i), skin("many"));
        // Changes in the folder reach the list through the event loop, so the test has to wait for
        // them rather than compare at once.
        QTRY_COMPARE(shown().size(), 102);
        select("other");
        findOne<QRadioButton>(*m_dialog, "alexBtn")->click();
        capes().setCurrentIndex(2);
        // "other" comes after the numbered skins, far below the top. If reading the list again
        // scrolled to the selected skin, the bar would leave 0 and the check below would fail.
        view().verticalScrollBar()->setValue(0);

        FS::write("skins/late.png", skin("late"));
        QTRY_VERIFY(shown().contains("late"));
        QCOMPARE(selected(), "other");
        QCOMPARE(view().verticalScrollBar()->value(), 0);
        QCOMPARE(m_dialog->getSelectedSkin()->getModel(), SkinModel::SLIM);
        QCOMPARE(capes().currentData(), "b");

        // Brings the chosen skin into view before it gets a new name. "00" belongs among the first
        // rows, so the skin moves from near the end to the top, and the view has to follow it
        // there.
        view().scrollTo(view().currentIndex());
        QVERIFY(view().model()->setData(view().currentIndex(), "00"));
        QTRY_VERIFY(shown().indexOf("00") < 10);
        QVERIFY(view().viewport()->rect().contains(view().visualRect(view().currentIndex())));

        // Rejecting the dialog does not undo the choice of the model: the skin, now called "00",
        // still has slim arms when the dialog opens again. Its cape "b" is no longer owned by
        // then, so the box falls back to the first row and the skin to an empty cape id.
        m_dialog->reject();
        m_account->accountData()->profile.capes.remove("b");
        open();
        select("00");
        QVERIFY(findOne<QRadioButton>(*m_dialog, "alexBtn")->isChecked());
        QCOMPARE(capes().currentText(), "No Cape");
        QCOMPARE(m_dialog->getSelectedSkin()->getCapeId(), "");
    }

    // Each answer is set up before the key that brings up the box, since the box is dealt with
    // while the key press is still being handled. That is why the texts and the list can be
    // compared right afterwards.
    void renamesAndDeletes()
    {
        m_player->expect("Delete error", QMessageBox::Ok);
        // The dialog opens with "worn" selected, so the key meets the skin that is in use.
        QTest::keyClick(&view(), Qt::Key_Delete);
        QCOMPARE(m_player->texts(), QStringList("Can not delete skin that is in use."));

        select("other");
        QTest::keyClick(&view(), Qt::Key_F2);
        auto* editor = findOne<QTextEdit>(view());
        QTest::keyClicks(editor, "mine");
        // While a name is being edited, the Delete key belongs to the text. If the list took it,
        // the skin would be up for deletion instead of being renamed.
        QTest::keyClick(editor, Qt::Key_Delete);
        QTest::keyClick(editor, Qt::Key_Return);
        QCOMPARE(m_dialog->getSelectedSkin()->name(), "mine");
        QVERIFY(QFile::exists("skins/mine.png"));

        // The first answer has to leave both rows in place, and the second removes the row
        // together with its file.
        m_player->expect("Confirm Deletion", QMessageBox::No);
        QTest::keyClick(&view(), Qt::Key_Delete);
        QCOMPARE(shown(), QStringList({"mine", "worn"}));
        m_player->expect("Confirm Deletion", QMessageBox::Yes);
        QTest::keyClick(&view(), Qt::Key_Delete);
        QCOMPARE(shown(), QStringList("worn"));
        QVERIFY(!QFile::exists("skins/mine.png"));
    }

    // The file is named after the last part of the address. An ending of .png is not doubled,
    // another ending stays in the name ("new.php" becomes "new.php.png"), and a name that is taken
    // gets a number ("worn" becomes "worn1"). For a player the typed name is used as it is.
    void imports_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("file");
        QTest::newRow("address") << textureUrl("new") + ".png" << "new.png";
        QTest::newRow("address without an ending") << textureUrl("new") << "new.png";
        QTest::newRow("address with another ending") << textureUrl("new.php") << "new.php.png";
        QTest::newRow("address with a name that is taken") << textureUrl("new") + "/worn.png" << "worn1.png";
        QTest::newRow("player") << "Alex & co"
                                << "Alex & co.png";
    }
    // An address leads straight to the picture. A player's name takes three requests: the name
    // gives an id, the id gives a profile, and the profile gives the address of the texture.
    void imports()
    {
        QFETCH(QString, text);
        QFETCH(QString, file);
        for (const char* path : {"/texture/new.png", "/texture/new.php", "/texture/new/worn.png"})
            server().on(path, Answer(skin("new")));
        // The name has to be encoded for the address: each space becomes %20 and the ampersand
        // %26. Otherwise the request would miss this answer.
        server().say("/minecraft/profile/lookup/name/Alex%20%26%20co", {{"id", "5"}});
        server().say("/session/minecraft/profile/5", playerWearing("new"));
        type(text);
        // An import that worked empties the line. It is compared without waiting, so the import
        // must be finished when type() returns.
        QCOMPARE(typed(), "");
        QCOMPARE(FS::read("skins/" + file), skin("new"));
        // Cuts off the last ending only: "new.php.png" gives "new.php", where baseName() would
        // give "new".
        const QString name = QFileInfo(file).completeBaseName();
        QCOMPARE(selected(), name);
        const bool isOfPlayer = text.startsWith("Alex");
        QCOMPARE(findOne<QRadioButton>(*m_dialog, "alexBtn")->isChecked(), isOfPlayer);
        // The dialog has to be gone before the folder is read by a list of its own. What that list
        // knows can then come only from what was saved, not from the dialog's memory.
        m_dialog.reset();
        const SkinList skins(nullptr, "skins", m_account);
        // The address is stored for a skin that came from a player's profile, and left empty for
        // one that was imported from an address.
        QCOMPARE(skins.skin(name)->getURL(), isOfPlayer ? textureUrl("new") : "");
        QCOMPARE(skins.skin(name)->getModel(), isOfPlayer ? SkinModel::SLIM : SkinModel::CLASSIC);
    }

    void refusesOtherImports_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("title");
        QTest::addColumn<QString>("reason");
        const QString wrongUrl = "URL is not a valid skin";
        const QString wrongSize = "Skin images must be 64x64 or 64x32 pixel PNG files.";
        // The bracket opens an IPv6 host that is not closed, so this cannot be parsed as a URL.
        QTest::newRow("no address") << "http://["
                                    << "Invalid url"
                                    << "Invalid url";
        // The server has no answer for "gone", so the download itself fails and the message names
        // the address.
        QTest::newRow("dead address") << textureUrl("gone") << wrongUrl
                                      << "Unable to download the skin: '" + textureUrl("gone") + "'.";
        QTest::newRow("icon") << textureUrl("icon") << wrongUrl << wrongSize;
        // The address ends with a slash and so has no last part to name a file after. It is
        // refused with the same words as a picture of the wrong size.
        QTest::newRow("address of a folder") << textureUrl("") << wrongUrl << wrongSize;
        // The name serves three times: in the title of the row, as the text to type and within the
        // expected message.
        const auto addPlayer = [](const QString& name, const QString& reason) {
            QTest::newRow(qPrintable("player " + name))
                << name << "Username not found"
                << QString("Unable to find the skin for '%1'\n because: %2.").arg(name, reason);
        };
        // Used as a file name, this would lead out of the skins folder.
        addPlayer("../worn", "the skin is invalid");
        addPlayer("nobody", "failed to download skin");
        addPlayer("nameless", "user id is empty");
        addPlayer("odd", "failed to parse get user profile response");
        addPlayer("icon", "the skin is invalid");
    }
    // Each player's name breaks the chain of requests at another point: "nobody" has no answer at
    // all, "nameless" gets no id, "odd" gets an id but an empty profile, and "icon" gets as far as
    // a picture of 32x32.
    void refusesOtherImports()
    {
        QFETCH(QString, text);
        QFETCH(QString, title);
        const QByteArray lookUp = "/minecraft/profile/lookup/name/";
        server().say(lookUp + "nameless", {});
        server().say(lookUp + "odd", {{"id", "1"}});
        server().say("/session/minecraft/profile/1", {});
        server().say(lookUp + "icon", {{"id", "2"}});
        server().say("/session/minecraft/profile/2", playerWearing("icon"));
        server().on("/texture/icon", Answer(testPicture(32, 32)));
        // Taken before the import, to show that a refused one leaves no file behind, not even a
        // partial download.
        const QStringList files = listingOf("skins");

        m_player->expect(title, QMessageBox::Ok);
        type(text);
        // The box may come up after type() has returned, so it is waited for.
        QTRY_COMPARE(m_player->texts().size(), 1);
        QTEST(m_player->texts().first(), "reason");
        // After a refusal the text stays in the line, unlike after an import that worked.
        QCOMPARE(typed(), text);
        QCOMPARE(listingOf("skins"), files);
    }

    // Takes the same picture through the file dialog and by dropping it on the list. The second
    // copy finds the name taken and becomes "new1".
    void importsFiles()
    {
        FS::write("new.png", skin("new"));
        m_player->expectFileDialog("Select Skin Texture", m_data->path("new.png"));
        button("Import File").click();
        QCOMPARE(selected(), "new");
        QVERIFY(dropFile(*view().viewport(), m_data->path("new.png")));
        QCOMPARE(selected(), "new1");
        QCOMPARE(m_dialog->getSelectedSkin()->name(), "new1");
        // An ending in capitals counts as an ending too: the skin is called "CAMERA", not
        // "CAMERA.PNG".
        FS::write("CAMERA.PNG", skin("new"));
        m_player->expectFileDialog("Select Skin Texture", m_data->path("CAMERA.PNG"));
        button("Import File").click();
        QCOMPARE(selected(), "CAMERA");

        // Writes over the earlier file, so the same path now holds a picture of a size that is
        // refused.
        FS::write("new.png", testPicture(32, 32));
        m_player->expectFileDialog("Select Skin Texture", m_data->path("new.png"));
        m_player->expect("Selected file is not a valid skin", QMessageBox::Ok);
        button("Import File").click();
        QTRY_COMPARE(m_player->texts().size(), 1);
    }

    void saysNothingWhenAborted_data()
    {
        QTest::addColumn<QString>("text");
        QTest::newRow("address") << textureUrl("slow");
        QTest::newRow("player") << "slow";
    }
    void saysNothingWhenAborted()
    {
        QFETCH(QString, text);
        // Looks for the button in the modal window that is active when this runs. It must
        // therefore be called while the import is waiting, as it dereferences that window.
        const auto abort = [] { findButton(*QApplication::activeModalWidget(), "Abort")->click(); };
        server().holdBack("/texture/slow", abort);
        // Both paths are held back for both rows. An address uses the first one and a player's
        // name the second.
        server().holdBack("/minecraft/profile/lookup/name/slow", abort);
        type(text);
        QCOMPARE(typed(), text);
        // No box was expected and none may have come up: the player knows about the abort already.
        QCOMPARE(m_player->texts(), QStringList());
    }

    // The number is the row in the box of capes. The method is the one of the request that should
    // reach the services.
    void puttingOn_data()
    {
        QTest::addColumn<int>("cape");
        QTest::addColumn<QByteArray>("method");
        // This is the cape "a", which the account already wears, so no request about capes is
        // expected.
        QTest::newRow("the cape that is worn") << 1 << QByteArray();
        QTest::newRow("another cape") << 2 << QByteArray("PUT");
        QTest::newRow("no cape") << 0 << QByteArray("DELETE");
    }
    // Follows a skin from the choice to the services and back: upload with the chosen model,
    // change of the cape, refresh of the profile, and a reopened dialog that knows which file is
    // worn.
    void puttingOn()
    {
        QFETCH(int, cape);
        select("other");
        findOne<QRadioButton>(*m_dialog, "alexBtn")->click();
        capes().setCurrentIndex(cape);

        server().answerBelow("/minecraft/profile/", [this](const HttpRequest& request) {
            // The profile names the new texture only once the upload has arrived. The account can
            // learn of it only by asking again after that.
            if (request.method == "POST")
                wearsNow("new");
            return Answer(200);
        });
        // The services hand out the uploaded skin at a new address, with the same picture as
        // "other".
        server().on("/texture/new", Answer(skin("other")));
        const QPixmap oldFace = m_account->getFace();
        const QPoint place = view().visualRect(view().currentIndex()).center();
        // A double click on a skin has to accept the dialog, as the OK button does.
        QTest::mouseClick(view().viewport(), Qt::LeftButton, {}, place);
        QTest::mouseDClick(view().viewport(), Qt::LeftButton, {}, place);
        QCOMPARE(m_dialog->result(), int(QDialog::Accepted));

        const HttpRequest upload = server().lastRequest("/minecraft/profile/skins");
        // This is the token of the game services that signIn() set, not the refresh token.
        QCOMPARE(upload.header("Authorization"), "Bearer game-secret");
        QCOMPARE(upload.formParts(), QList<QByteArray>({skin("other"), "SLIM"}));
        QTEST(server().lastRequest("/minecraft/profile/capes/active").method, "method");
        QVERIFY(m_account->getFace().toImage() != oldFace.toImage());

        // The profile now reports the address of "new", which none of the files was named after.
        // "other" is still recognised as worn and no second copy appears, so the address must have
        // been recorded for the uploaded file.
        open();
        QCOMPARE(selected(), "other");
        QCOMPARE(shown(), QStringList({"other", "worn"}));
    }

    /// On some systems buttons take no focus, so a click on one does not end the editing.
    void putsOnWhileTheNameIsTyped()
    {
        // This covers the paths below the profile. The profile itself has no slash at its end and
        // gets its answer from wearsNow().
        server().answerBelow("/minecraft/profile/", [](const HttpRequest&) { return Answer(200); });
        wearsNow("worn");
        select("other");
        QTest::keyClick(&view(), Qt::Key_F2);
        QTest::keyClicks(findOne<QTextEdit>(view()), "mine");
        // No Return was sent to the editor, so the click has to finish the renaming first. The
        // upload must then read the file under its new name.
        button("OK").click();
        QCOMPARE(m_dialog->result(), int(QDialog::Accepted));
        QVERIFY(QFile::exists("skins/mine.png"));
        QVERIFY(server().lastRequest("/minecraft/profile/skins").body.contains(skin("other")));
    }

    /// The earlier refresh may have requested the profile before the skin changed.
    void refreshesAfterARefresh()
    {
        // Keeps the answer to the profile waiting, so that the earlier refresh is still running
        // when the change begins.
        server().holdBack("/minecraft/profile");
        const Task::Ptr earlier = m_account->createSharedRefresh();
        earlier->start();
        // A job without requests stands in for the upload. The change then has two steps: this job
        // and the refresh after it.
        const auto requests = makeShared<NetJob>("None", m_services->network());
        const Task::Ptr change = makeSkinChange(requests, m_account);
        change->start();
        QTRY_COMPARE(change->getStatus(), "Executing task 2 out of 2");
        // The change has reached its refresh, but the single request so far is that of the earlier
        // one. After the release a second request must follow, as the first answer may be out of
        // date.
        QTRY_COMPARE(server().hits("/minecraft/profile"), 1);
        server().release();
        QTRY_VERIFY(change->isFinished());
        QVERIFY(change->wasSuccessful());
        QCOMPARE(server().hits("/minecraft/profile"), 2);
    }

    void tellsWhenTheServicesRefuse_data()
    {
        QTest::addColumn<QString>("buttonText");
        QTest::addColumn<QString>("title");
        QTest::addColumn<QString>("message");
        QTest::newRow("skin") << "OK"
                              << "Skin Upload"
                              << "Failed to upload skin!";
        QTest::newRow("reset") << "Reset Skin"
                               << "Skin Delete"
                               << "Failed to delete current skin!";
    }
    // The server has no answer for the upload or the reset, so both fail. The dialog must close as
    // rejected, without asking for the profile and without touching the list.
    void tellsWhenTheServicesRefuse()
    {
        QFETCH(QString, buttonText);
        QFETCH(QString, title);
        QFETCH(QString, message);
        select("other");
        m_player->expect(title, QMessageBox::Ok);
        button(buttonText).click();
        QCOMPARE(m_player->texts(), QStringList(message));
        QVERIFY(m_dialog->isHidden());
        QCOMPARE(m_dialog->result(), int(QDialog::Rejected));
        QCOMPARE(server().hits("/minecraft/profile"), 0);
        QCOMPARE(shown(), QStringList({"other", "worn"}));
    }

    // The file can vanish before the list notices or after it. The column holds the rows that are
    // shown at the moment of the click.
    void tellsWhenTheSkinIsGone_data()
    {
        QTest::addColumn<QStringList>("listed");
        QTest::newRow("just now") << QStringList({"other", "worn"});
        QTest::newRow("noticed by the list") << QStringList("worn");
    }
    void tellsWhenTheSkinIsGone()
    {
        QFETCH(QStringList, listed);
        select("other");
        QVERIFY(QFile::remove("skins/other.png"));
        // With both skins expected, this holds at the first look, before the event loop has run,
        // so OK meets a row whose file is gone. With "worn" alone, it waits until the list has
        // caught up.
        QTRY_COMPARE(shown(), listed);
        m_player->expect("Skin Upload", QMessageBox::Ok);
        button("OK").click();
        QCOMPARE(m_player->texts(), QStringList("Skin file does not exist!"));
        QCOMPARE(m_dialog->result(), int(QDialog::Rejected));
        QCOMPARE(server().hits("/minecraft/profile/skins"), 0);
    }

    void resets()
    {
        server().on("/minecraft/profile/skins/active", Answer(200));
        // Must be set before the click, since the refresh after the reset reads it. Finding this
        // address in the account afterwards shows that the refresh took place.
        wearsNow("new");
        button("Reset Skin").click();
        QCOMPARE(m_dialog->result(), int(QDialog::Accepted));
        QCOMPARE(server().lastRequest("/minecraft/profile/skins/active").method, "DELETE");
        QCOMPARE(m_account->accountData()->profile.skin.url, textureUrl("new"));
    }

    void changesNothingWithoutASkin()
    {
        // Closes the dialog from init() first, so that the next one starts with an empty folder
        // and an account that wears nothing.
        m_dialog.reset();
        m_account->accountData()->profile.skin = {};
        for (const char* file : {"worn.png", "other.png", "index.json"})
            QFile::remove(QString("skins/") + file);
        open();
        button("OK").click();
        QVERIFY(m_dialog->isHidden());
        QCOMPARE(m_dialog->result(), int(QDialog::Rejected));
        QCOMPARE(server().hits("/minecraft/profile/skins"), 0);
    }

    void drawsCapesAndWings_data()
    {
        QTest::addColumn<QImage::Format>("format");
        QTest::newRow("colours") << QImage::Format_ARGB32;
        QTest::newRow("palette") << QImage::Format_Indexed8;
    }
    // The cape's back is 10x16 pixels, enlarged eight times to 80x128. Pixel (1, 1) of the picture
    // thus fills 0 to 7 in both directions, and (8, 8) is already its neighbour.
    void drawsCapesAndWings()
    {
        QFETCH(QImage::Format, format);
        QImage cape(64, 32, QImage::Format_ARGB32);
        cape.fill(Qt::red);
        cape.setPixelColor(1, 1, Qt::green);  // a pixel of the cape
        cape.setPixelColor(34, 2, Qt::green); // a pixel of a wing
        // The two colours fit into a palette without loss, so both rows expect the same result.
        cape.convertTo(format);
        const QImage back = previewCape(cape, false).toImage();
        QCOMPARE(back.size(), QSize(80, 128));
        QCOMPARE(back.pixelColor(7, 7), QColor(Qt::green));
        QCOMPARE(back.pixelColor(8, 8), QColor(Qt::red));

        const QImage wings = previewCape(cape, true).toImage();
        QCOMPARE(wings.size(), QSize(84, 114));
        QCOMPARE(wings.pixelColor(0, 0).alpha(), 0);
        QCOMPARE(wings.pixelColor(42, 60).alpha(), 0); // the gap between the wings
        QCOMPARE(wings.pixelColor(1, 25), QColor(Qt::green));
        // The second wing mirrors the first: in a width of 84, column 1 corresponds to 83 - 1 =
        // 82.
        QCOMPARE(wings.pixelColor(82, 25), QColor(Qt::green));
    }

private:
    // Fills in by hand what a sign-in would have fetched. The skin's picture is already there,
    // while the capes have just their addresses, so the dialog must download them.
    void signIn()
    {
        m_account = MinecraftAccount::createBlankMSA();
        AccountData& data = *m_account->accountData();
        data.msaClientId = m_services->getMSAClientID();
        data.msaToken.refreshToken = "old-secret";
        data.gameServicesToken.token = "game-secret";
        data.profile.name = "Steve";
        data.profile.skin = {"id", textureUrl("worn"), "CLASSIC", skin("worn")};
        data.profile.capes = {{"a", {"a", textureUrl("a"), "First", {}}}, {"b", {"b", textureUrl("b"), "Second", {}}}};
        data.profile.currentCapeId = "a";
    }

    void open()
    {
        // Without this, the new dialog would be built before the assignment destroyed the old one,
        // and both would work on the same folder for a moment.
        m_dialog.reset();
        m_dialog = std::make_unique<SkinManageDialog>(nullptr, m_account);
        m_dialog->show();
        // A failure here is recorded and leaves this method, but the calling test goes on.
        QVERIFY(QTest::qWaitForWindowExposed(m_dialog.get()));
    }

    /// Sets the skin that the services report.
    void wearsNow(const QString& texture)
    {
        const QJsonObject skin{{"id", "s"}, {"state", "ACTIVE"}, {"url", textureUrl(texture)}, {"variant", "SLIM"}};
        server().say("/minecraft/profile",
                     {{"id", "0123456789abcdef0123456789abcdef"}, {"name", "Steve"}, {"skins", QJsonArray{skin}}});
    }

    // Return starts the import. Its effect on the line, the list and the files can be checked
    // afterwards; a message box may need waiting for.
    void type(const QString& text)
    {
        auto* line = findOne<QLineEdit>(*m_dialog, "urlLine");
        line->setText(text);
        QTest::keyClick(line, Qt::Key_Return);
    }
    QString typed() const { return findOne<QLineEdit>(*m_dialog, "urlLine")->text(); }

    SignInServer& server() const { return m_services->m_server; }
    QListView& view() const { return *findOne<QListView>(*m_dialog, "listView"); }
    QComboBox& capes() const { return *findOne<QComboBox>(*m_dialog, "capeCombo"); }
    QAbstractButton& button(const QString& text) const { return *findButton(*m_dialog, text); }

    QStringList shown() const { return rowsOf(*view().model()); }
    // A name that is not shown gives row -1 and so an invalid index, which clears the current row
    // instead of failing. Wait for a new skin to be shown before selecting it.
    void select(const QString& name) { view().setCurrentIndex(view().model()->index(int(shown().indexOf(name)), 0)); }
    // Gives an empty string when nothing is selected, because value(0) of an empty list is an
    // invalid index.
    QString selected() const { return view().selectionModel()->selectedIndexes().value(0).data().toString(); }

    // Members are destroyed from the last to the first, so the dialog goes before the account and
    // the services, and the folder goes last.
    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<SignInServices> m_services;
    std::unique_ptr<MessageBoxAnswerer> m_player;
    MinecraftAccount::Ptr m_account;
    std::unique_ptr<SkinManageDialog> m_dialog;
};

QTEST_MAIN(tst_SkinManageDialog)
#include "tst_SkinManageDialog.moc"
