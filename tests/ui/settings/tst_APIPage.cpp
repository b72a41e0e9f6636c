// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/APIPage.h"

#include "core/BuildConfig.h"
#include "core/SettingsObject.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestServices.h"
#include "net/PasteUpload.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QTest>

// Checks how the settings page for services and keys completes, refuses and stores what the player
// types. Each test gets new services from init(), may put old values into the settings with
// store(), and then calls open(), because the page takes its contents from the settings when it is
// built. Fields are found by their object names and changed like a player would, and apply()
// writes them back, where stored() reads them. Nothing reaches the settings before apply(), which
// returns false when an address is refused.
class tst_APIPage : public QObject
{
    Q_OBJECT

    std::unique_ptr<TestServices> m_services;
    std::unique_ptr<APIPage> m_page;

    QVariant stored(const QString& id) const { return m_services->settings()->get(id); }
    void store(const QString& id, const QVariant& value) { m_services->settings()->set(id, value); }
    void open() { m_page = std::make_unique<APIPage>(); }
    QLineEdit* field(const QString& name) const { return m_page->findChild<QLineEdit*>(name); }
    QComboBox* pasteType() const { return m_page->findChild<QComboBox*>("pasteTypeComboBox"); }
    // An entry is found by its data and not by its position, so the order of the box may change. A
    // type without an entry gives index -1, which selects nothing.
    void choose(PasteUpload::PasteType type) const { pasteType()->setCurrentIndex(pasteType()->findData(type)); }

private slots:
    void init() { m_services = std::make_unique<TestServices>(); }
    // The page edits the settings that belong to the services, so it goes first.
    void cleanup()
    {
        m_page.reset();
        m_services.reset();
    }

    void completesTheAddressesOfServers_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("address");
        // The typed text is also the name of the row, so no two rows should type the same.
        const auto row = [](const char* typed, const char* address) { QTest::newRow(typed) << typed << address; };
        // Two changes at once: http becomes https for a host that is not this computer, and the
        // path gets a slash at its end.
        row("http://a.example/meta", "https://a.example/meta/");
        row("HTTP://A.Example", "https://a.example/");
        row("https://a.example/m%2Fv/?a=b#c", "https://a.example/m%2Fv/?a=b#c");
        // The slash belongs at the end of the path, before the query, and %2F must not be decoded,
        // as that would add a level to the path.
        row("https://a.example/m%2Fv?a=b#c", "https://a.example/m%2Fv/?a=b#c");
        // Servers on this computer keep http, and a port that was typed stays even if it is the
        // usual one.
        row("http://localhost:80/meta", "http://localhost:80/meta/");
        row("http://127.0.0.1", "http://127.0.0.1/");
        row("http://[::1]:8080", "http://[::1]:8080/");
        row("http://127.0.0.2/", "https://127.0.0.2/");
        row("a.example", "https://a.example/");
        row(" a.example:80/meta ", "https://a.example:80/meta/");
        row("127.0.0.1:8080/meta", "http://127.0.0.1:8080/meta/");
        // An empty field means that nothing is overridden, so it must not turn into a bare scheme.
        row("", "");
    }
    void completesTheAddressesOfServers()
    {
        QFETCH(QString, typed);
        QFETCH(QString, address);
        open();
        for (const char* name : {"metaURL", "resourceURL", "legacyFMLLibsURL"}) {
            field(name)->clear();
            QTest::keyClicks(field(name), typed);
        }
        QVERIFY(m_page->apply());
        for (const char* id : {"MetaURLOverride", "ResourceURLOverride", "LegacyFMLLibsURLOverride"})
            QCOMPARE(stored(id), address);
        QCOMPARE(field("metaURL")->text(), address);
    }

    void tellsWhatIsNoAddress_data()
    {
        QTest::addColumn<QString>("typed");
        // Refused for a space in the host, a scheme other than http or https, a missing host and a
        // local file.
        for (const char* typed : {"my server", "ftp://a.example", "https://", "file:///tmp"})
            QTest::newRow(typed) << typed;
    }
    void tellsWhatIsNoAddress()
    {
        QFETCH(QString, typed);
        open();
        field("resourceURL")->setText(typed);
        MessageBoxAnswerer player;
        player.expect("Error", QMessageBox::Ok);
        QVERIFY(!m_page->apply());
        // Waits, since the message need not have been answered by the time apply() returns.
        QTRY_VERIFY(player.texts().join("").startsWith('"' + typed + "\" is not the address of a server."));
        QCOMPARE(stored("ResourceURLOverride"), "");
        // focusWidget() names the child that last asked for the focus, which works although the
        // page is not shown here.
        QCOMPARE(m_page->focusWidget(), field("resourceURL"));
    }

    // Unlike the addresses of servers, this one keeps http, its capital letters and an end without
    // a slash; just a missing scheme is filled in.
    void storesTheAddressOfAPasteService_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("address");
        QTest::newRow("as it is") << "http://Paste.example"
                                  << "http://Paste.example";
        QTest::newRow("without a scheme") << "paste.example/api"
                                          << "https://paste.example/api";
    }
    void storesTheAddressOfAPasteService()
    {
        QFETCH(QString, typed);
        open();
        QTest::keyClicks(field("baseURLEntry"), typed);
        QVERIFY(m_page->apply());
        QTEST(stored("PastebinCustomAPIBase").toString(), "address");
    }

    void storesKeysAndClients()
    {
        open();
        const std::initializer_list<std::pair<const char*, const char*>> fields = {
            {"userAgentLineEdit", "UserAgentOverride"},
            {"msaClientID", "MSAClientIDOverride"},
            {"modrinthToken", "ModrinthToken"},
            {"flameKey", "FlameKeyOverride"},
            {"technicClientID", "TechnicClientID"}};
        // The setting's own ID serves as the text, so two fields that were mixed up would show in
        // the comparison below.
        for (const auto& [name, id] : fields)
            field(name)->setText(id);
        auto* fallback = m_page->findChild<QCheckBox*>("FallbackMRBlockedMods");
        QVERIFY(fallback->isChecked());
        m_page->apply();
        for (const auto& [name, id] : fields)
            QCOMPARE(stored(id), id);
        // The box is stored as a Qt::CheckState and not as a bool: 2 is checked, 0 is unchecked.
        QCOMPARE(stored("FallbackMRBlockedMods"), 2);
        fallback->setChecked(false);
        m_page->apply();
        QCOMPARE(stored("FallbackMRBlockedMods"), 0);

        // The text on display differs from the real one, so these secrets cannot be read off the
        // screen.
        for (const char* name : {"modrinthToken", "flameKey"})
            QVERIFY(field(name)->displayText() != field(name)->text());
    }

    void takesOnlyClientIdsWhileTyping()
    {
        open();
        QLineEdit* const clientID = field("msaClientID");
        clientID->clear();
        // Keys that do not fit the next place are ignored. After eight digits the second "abcd" is
        // dropped up to the hyphen; the third group waits for a 4, so "5123-" is lost, the fourth
        // loses "7123-" and starts at the 8, and "cdef" is too much at the end. Capitals become
        // small letters.
        QTest::keyClicks(clientID, "0123ABCDabcd-0123-5123-4123-7123-8123-0123456789abcdef");
        QCOMPARE(clientID->text(), "0123abcd-0123-4123-8123-0123456789ab");
    }

    void warnsOfAnAddressForAnotherPasteService()
    {
        store("PastebinType", int(PasteUpload::PasteApi));
        store("PastebinCustomAPIBase", "https://paste.example");
        open();
        const auto* note = m_page->findChild<QLabel*>("baseURLNote");
        // isHidden() is asked because isVisible() would be false for everything on a page that is
        // not shown.
        QVERIFY(note->isHidden());
        choose(PasteUpload::FileUpload);
        QVERIFY(!note->isHidden());
        QCOMPARE(field("baseURLEntry")->placeholderText(), BuildConfig.pasteFileUploadBaseURL);
        choose(PasteUpload::PasteApi);
        QVERIFY(note->isHidden());

        choose(PasteUpload::FileUpload);
        // An edit makes the address belong to the type selected now, FileUpload. That is why the
        // note disappears here and comes back on the return to PasteApi.
        QTest::keyClick(field("baseURLEntry"), Qt::Key_Backspace);
        QVERIFY(note->isHidden());
        choose(PasteUpload::PasteApi);
        QVERIFY(!note->isHidden());
        m_page->apply(); // after this, the player has read the note
        QVERIFY(note->isHidden());
        QCOMPARE(stored("PastebinType"), int(PasteUpload::PasteApi));

        // An empty address cannot belong to the wrong service, so changing the type gives no
        // warning.
        field("baseURLEntry")->clear();
        choose(PasteUpload::FileUpload);
        QVERIFY(note->isHidden());
    }

    void leavesAPasteServiceThatItDoesNotKnow()
    {
        // The page has no entry for 7, so it falls back to LogShare and leaves out the address
        // that was meant for the other service.
        store("PastebinType", 7);
        store("PastebinCustomAPIBase", "https://paste.example");
        open();
        QCOMPARE(pasteType()->currentData(), int(PasteUpload::LogShare));
        QCOMPARE(field("baseURLEntry")->text(), "");
        // Opening the page must not lose the old address; it is replaced together with the type
        // once the page is applied.
        QCOMPARE(stored("PastebinCustomAPIBase"), "https://paste.example");
        m_page->apply();
        QCOMPARE(stored("PastebinType"), int(PasteUpload::LogShare));
        QCOMPARE(stored("PastebinCustomAPIBase"), "");
    }
};

QTEST_MAIN(tst_APIPage)
#include "tst_APIPage.moc"
