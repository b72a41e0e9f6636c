// SPDX-License-Identifier: GPL-3.0-or-later
#include "skins/SkinManageDialog.h"

#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/FileListing.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/SignInServer.h"
#include "kit/TemporaryData.h"
#include "kit/TestPicture.h"
#include "kit/Widgets.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListView>
#include <QRadioButton>
#include <QTest>

/// Steve wears "worn", and has the capes "a" and "b". His folder also holds "other".
class tst_SkinManageDialog : public QObject
{
    Q_OBJECT

private slots:
    // Each step needs the ones before it: the data folder must exist before files are written, the
    // services before signIn() takes the client ID from them, and the server's answers must be set
    // before open(), whose dialog fetches the capes.
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_services = std::make_unique<SignInServices>();
        m_player = std::make_unique<MessageBoxAnswerer>();
        for (const char* name : {"worn", "other"})
            FS::write(QString("skins/%1.png").arg(name), skin(name));
        Json::write({{"skins", QJsonArray{QJsonObject{{"name", "worn"}, {"url", wornUrl()}}}}}, "skins/index.json");
        signIn();
        server().on("/cape/a", Answer(testPicture(64, 32)));
        // The account still owns this cape, but its picture cannot be loaded. So "Second" appears
        // among the choices, while the dialog's pictures lack "b".
        server().on("/cape/b", Answer(404));
        open();
    }
    // Destroys in the reverse order of init(), so that the dialog goes while the account, the
    // services and the data folder that it was built on still exist.
    void cleanup()
    {
        m_dialog.reset();
        m_account.reset();
        m_player.reset();
        m_services.reset();
        m_data.reset();
    }

    void opensOnWhatIsWorn()
    {
        QCOMPARE(selected(), "worn");
        QCOMPARE(capes().currentData(), "a");
        QCOMPARE(rowsOf(*capes().model()), QStringList({"No Cape", "First", "Second"}));
        QCOMPARE(m_dialog->capes().keys(), QStringList("a")); // the other picture cannot be had
        QCOMPARE(filesOf("skins/capes"), QStringList("a.png"));

        open();
        // The dialog from init() made this one request. A count that is still 1 shows that the
        // second dialog did not ask again.
        QCOMPARE(server().hits("/cape/a"), 1);
    }

private:
    static QByteArray skin(const QString& name) { return patternPicture(name, {64, 64}); }
    // Used both in the index record and in the profile, so that the two describe the same skin.
    static QString wornUrl() { return "https://textures.minecraft.net/texture/worn"; }

    void signIn()
    {
        m_account = MinecraftAccount::createBlankMSA();
        AccountData& data = *m_account->accountData();
        data.msaClientId = m_services->getMSAClientID();
        data.msaToken.refreshToken = "old-secret";
        data.gameServicesToken.token = "game-secret";
        data.profile.name = "Steve";
        data.profile.skin = {"id", wornUrl(), "CLASSIC", skin("worn")};
        // The last field of each cape is left empty, so the pictures have to come from the server.
        data.profile.capes = {{"a", {"a", "https://textures.minecraft.net/cape/a", "First", {}}},
                              {"b", {"b", "https://textures.minecraft.net/cape/b", "Second", {}}}};
        data.profile.currentCapeId = "a";
    }

    void open()
    {
        // Without this, the new dialog would be constructed while the old one still exists,
        // because the assignment destroys the old one only afterwards.
        m_dialog.reset();
        m_dialog = std::make_unique<SkinManageDialog>(nullptr, m_account);
        m_dialog->show();
    }

    SignInServer& server() const { return m_services->m_server; }
    QListView& view() const { return *findOne<QListView>(*m_dialog, "listView"); }
    QComboBox& capes() const { return *findOne<QComboBox>(*m_dialog, "capeCombo"); }
    QString selected() const
    {
        // If nothing is selected, value(0) gives an invalid index and the result is an empty
        // string, not a crash.
        return view().selectionModel()->selectedIndexes().value(0).data(Qt::UserRole).toString();
    }

    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<SignInServices> m_services;
    std::unique_ptr<MessageBoxAnswerer> m_player;
    MinecraftAccount::Ptr m_account;
    std::unique_ptr<SkinManageDialog> m_dialog;
};

QTEST_MAIN(tst_SkinManageDialog)
#include "tst_SkinManageDialog.moc"
