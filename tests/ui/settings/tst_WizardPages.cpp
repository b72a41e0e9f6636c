// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AccountList.h"
#include "appearance/TranslationsModel.h"
#include "core/FileSystem.h"
#include "kit/MemorySecretStore.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/SignInServer.h"
#include "kit/TemporaryData.h"
#include "kit/Widgets.h"
#include "net/HttpMetaCache.h"
#include "net/PasteUpload.h"
#include "ui/settings/LanguageWizardPage.h"
#include "ui/settings/LoginWizardPage.h"
#include "ui/settings/PasteWizardPage.h"
#include "ui/settings/SetupWizard.h"

#include <QRadioButton>
#include <QTest>
#include <QTreeView>

namespace {

// Builds a translation index with the given languages. The same format serves as the local file
// and as the server's answer.
QByteArray indexOf(const QJsonObject& languages)
{
    return Json::toText({{"file_type", "BWR-TRANSLATION-INDEX"}, {"version", 2}, {"languages", languages}});
}

} // namespace

// Runs the real wizard pages, alone or inside a SetupWizard, with test services in place of the
// launcher's own. The tests look at the settings or accounts that a page leaves behind, because
// those decide what the launcher does after setup.
class tst_WizardPages : public QObject
{
    Q_OBJECT

private slots:
    void asksForTheLanguage()
    {
        const TemporaryData data;
        TestServices services;
        HttpMetaCache cache;
        services.m_metacache = &cache;
        cache.addBase("translations", "translations");
        HttpServer server;
        SettingsObject* const settings = services.settings();
        settings->set("Language", "");
        // The local index is empty, so "tok" is known only through its own file. That file
        // translates the page's title, which makes a change of language visible.
        FS::write("translations/index_v2.json", indexOf({}));
        FS::write("translations/tok.po", "msgctxt \"LanguageWizardPage\"\nmsgid \"Language\"\nmsgstr \"Toki\"\n");
        // The model asks the local server, so the test decides when an answer exists and what it
        // contains.
        TranslationsModel languages("translations", nullptr, server.url("/").toString());
        services.m_translations = &languages;

        // Continuing without a selection chooses the language of the page.
        LanguageWizardPage page;
        QVERIFY(page.validatePage());
        QCOMPARE(settings->get("Language"), "en_US");

        // The service answers after the player has selected a language.
        settings->set("Language", "");
        // Finds the rows with a language key. The result is empty while the language is not
        // listed, which lets the test wait for its arrival.
        const auto rowOf = [&](const QString& key) { return languages.match(languages.index(0), Qt::UserRole, key); };
        page.findChild<QTreeView*>("languageView")->setCurrentIndex(rowOf("tok").value(0));
        // Selecting a language already translates the page, but the setting stays empty until
        // validatePage.
        QTRY_COMPARE(page.title(), "Toki");
        // The answer adds "eo" to the list while "tok" is selected. Updating the rows must not
        // lose that selection, or validatePage would store another language.
        server.on("/index_v2.json", Answer(indexOf({{"eo", QJsonObject{{"file", ""}, {"size", 1}, {"sha1", ""}}}})));
        page.refresh();
        QTRY_COMPARE(rowOf("eo").size(), 1);
        QCOMPARE(settings->get("Language"), "");
        QVERIFY(page.validatePage());
        QCOMPARE(settings->get("Language"), "tok");

        SetupWizard wizard;
        wizard.addPage(new LanguageWizardPage);
        wizard.show();
        // "tok" is stored at this point, so rejecting the wizard has to clear the setting and not
        // merely leave it alone.
        wizard.reject();
        QCOMPARE(settings->get("Language"), ""); // so that the next start asks again
    }

    void settlesTheOldPasteService_data()
    {
        QTest::addColumn<QString>("address");
        QTest::addColumn<QString>("choice");
        QTest::addColumn<int>("type");
        QTest::addColumn<QString>("ownAddress");

        // This address is the default of its type, so keeping it needs no address of the player's
        // own. Any other address has to be saved as one, as in the last row.
        const QString oldDefault = PasteUpload::PasteTypes[PasteUpload::FileUpload].defaultBase;
        QTest::newRow("new one") << oldDefault << "Use new default service" << int(PasteUpload::LogShare) << "";
        QTest::newRow("old one") << oldDefault << "Keep previous settings" << int(PasteUpload::FileUpload) << "";
        QTest::newRow("own one") << "https://paste.example"
                                 << "Keep previous settings" << int(PasteUpload::FileUpload) << "https://paste.example";
    }
    void settlesTheOldPasteService()
    {
        QFETCH(QString, address);
        QFETCH(QString, choice);
        QFETCH(int, type);
        QFETCH(QString, ownAddress);
        TestServices services;
        SettingsObject* const settings = services.settings();
        settings->set("PastebinURL", address);

        PasteWizardPage page;
        // Opening the page preselects the new service but leaves the old address in place until
        // the page is validated.
        QVERIFY(page.findChild<QRadioButton*>("defaultSettingsRadioButton")->isChecked());
        QCOMPARE(settings->get("PastebinURL"), address);
        // Only the last answer counts.
        for (const QString& answer : {QString("Keep previous settings"), QString("Use new default service"), choice}) {
            // The page has to remember the address it started with. For "own one" the answers are
            // keep, new and keep again, and the last must bring back the address that the second
            // discarded.
            findButton(page, answer)->click();
            QVERIFY(page.validatePage());
        }
        QCOMPARE(settings->get("PastebinURL"), "");
        QCOMPARE(settings->get("PastebinType"), type);
        QCOMPARE(settings->get("PastebinCustomAPIBase"), ownAddress);
    }

    void signsIn()
    {
        MemorySecretStore secrets;
        TestServices services;
        services.m_secrets = &secrets;
        AccountList accounts;
        services.m_accounts = &accounts;
        // An offline account is the default at first, so the test can see the new account take
        // over that role.
        accounts.addAccount(MinecraftAccount::createOffline("Alex"));
        accounts.setDefaultAccount(accounts.at(0));
        const SignInServer server(services);

        SetupWizard wizard;
        auto* const page = new LoginWizardPage;
        wizard.addPage(page);
        // The page after the login shows whether the wizard goes on by itself after signing in.
        const int nextPage = wizard.addPage(new PasteWizardPage);
        wizard.show();
        MessageBoxAnswerer player;
        // The reaction must be set up before the click, because click returns only after the
        // dialog has been closed.
        player.expectDialog("Add Microsoft Account", [&wizard](QDialog& dialog) {
            QVERIFY(!wizard.isVisible());
            dialog.reject();
        });
        QAbstractButton* const button = findButton(*page, "Add Microsoft account");
        button->click();
        QVERIFY(wizard.isVisible());
        // Cancelling the dialog brings the wizard back on the same page and adds no account.
        QCOMPARE(wizard.currentPage(), page);
        QCOMPARE(accounts.count(), 1);

        // This reaction leaves the dialog alone and waits until a successful sign-in closes it.
        const auto waitForSignIn = [](QDialog& dialog) { QTRY_VERIFY(!dialog.isVisible()); };
        player.expectDialog("Add Microsoft Account", waitForSignIn);
        button->click();
        QCOMPARE(wizard.currentId(), nextPage);
        QCOMPARE(accounts.profileNames(), QStringList({"Alex", "Steve"}));
        QCOMPARE(accounts.defaultAccount()->displayName(), "Steve");

        wizard.back();
        // Without the following page, the login page is the last one. Signing in then has to
        // finish the wizard, as there is no page to go on to.
        wizard.removePage(nextPage);
        player.expectDialog("Add Microsoft Account", waitForSignIn);
        button->click();
        QVERIFY(!wizard.isVisible());
        QCOMPARE(wizard.result(), QDialog::Accepted);
    }
};

QTEST_MAIN(tst_WizardPages)
#include "tst_WizardPages.moc"
