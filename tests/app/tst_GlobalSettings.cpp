// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/GlobalSettings.h"

#include "core/FileSystem.h"
#include "core/UnsavedFiles.h"
#include "kit/FullDisk.h"
#include "kit/LogCapture.h"
#include "kit/MemorySecretStore.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "launch/LogModel.h"
#include "ui/settings/SettingsForm.h"

#include <QFontMetrics>
#include <QLineEdit>
#include <QSignalSpy>
#include <QTest>

namespace {

using Values = QMap<QString, QString>;

// A relative name, so it refers to the working directory of the test.
const QString settingsFile = "tarnwick-launcher.cfg";

// Begins with the same two lines that GlobalSettings writes, so tests can compare the whole file
// afterwards.
void writeSettings(const QByteArray& lines)
{
    FS::write(settingsFile, "[General]\nConfigVersion=1.3\n" + lines);
}

} // namespace

// Tests how the global settings are read, brought up to date and stored, with secrets kept in a
// separate store. Tests create GlobalSettings themselves, often twice over the same files, to see
// what lasts from one start to the next. MemorySecretStore can be made unavailable, which is how a
// locked key store is played through.
class tst_GlobalSettings : public QObject
{
    Q_OBJECT

private slots:
    // Qt Test calls this before each test and each row of data, so neither files nor secrets pass
    // from one to the next.
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_secrets = std::make_unique<MemorySecretStore>();
    }
    void cleanup() { m_data.reset(); }

    void beginsWithDefaults()
    {
        // Must exist before the settings do, in order to catch what their constructor logs.
        const LogCapture capture;
        GlobalSettings settings(m_secrets.get(), &m_log);
        QCOMPARE(capture.texts(QtCriticalMsg), QStringList());
        QVERIFY(!QFile::exists(settingsFile));

        QCOMPARE(settings.get("Language"), "fr");
        QCOMPARE(settings.get("InstanceDir"), "instances");
        QCOMPARE(settings.get("PastebinType"), 3);
        QCOMPARE(settings.get("AutomaticJavaSwitch"), true);
        QCOMPARE(settings.get("AutomaticJavaDownload"), true);
        const QFontMetrics font(QFont(settings.get("ConsoleFont").toString()));
        // A narrow and a wide letter take the same space only in a font of fixed width.
        QCOMPARE(font.horizontalAdvance("iii"), font.horizontalAdvance("MMM"));
        QVERIFY(capture.contains("Detected default console font: "));
        QCOMPARE(settings.get("TechnicClientID"), "");

        QCOMPARE(m_log.getMaxLines(), 100000);
        // Lowers the limit so that a single line is enough to reach it. The message still names
        // 100000, as its text does not follow this call.
        m_log.setMaxLines(1);
        m_log.append(MessageLevel::Info, "one too many");
        QCOMPARE(m_log.toPlainText(), "Cannot display this log since the log length surpassed 100000 lines.\n");
    }

    void leavesJavaAutomaticWhenOneIsChosen()
    {
        // The temporary object is gone at the end of the statement, so the next one has to read
        // the choice from the disk.
        GlobalSettings(m_secrets.get(), &m_log).set("JavaPath", "/usr/bin/java");
        GlobalSettings next(m_secrets.get(), &m_log);
        QCOMPARE(next.get("AutomaticJavaSwitch").toBool(), true);
        QCOMPARE(next.get("AutomaticJavaDownload").toBool(), true);
    }

    void readsWhatEarlierVersionsWrote()
    {
        // Two older files are present, but only the second is used: the language stays fr although
        // this one says de.
        FS::write("bellweir.cfg", "Language=de\n");
        FS::write("ostrel.cfg", "MCWindowWidth=1024\nPreLaunchCmd=sync\nJavaPath=/usr/bin/java\n"
                                "AutomaticJavaDownload=true\nConsoleMaxLines=70\n");
        GlobalSettings settings(m_secrets.get(), &m_log);
        QCOMPARE(settings.get("MinecraftWinWidth").toInt(), 1024);
        QCOMPARE(settings.get("PreLaunchCommand"), "sync");
        QCOMPARE(settings.get("Language"), "fr");
        // An old file with a path to Java but no entry for the switch turns it off, unlike a path
        // that is chosen in the current settings.
        QCOMPARE(settings.get("AutomaticJavaSwitch").toBool(), false);
        QCOMPARE(settings.get("AutomaticJavaDownload").toBool(), true);
        QCOMPARE(m_log.getMaxLines(), 70);
        // The log must follow a change at once and not just at the next start.
        settings.set("ConsoleMaxLines", 80);
        QCOMPARE(m_log.getMaxLines(), 80);
    }

    void bringsServicesUpToDate_data()
    {
        QTest::addColumn<QByteArray>("stored");
        QTest::addColumn<Values>("expected");
        // The typed parameters let the rows give their expected values as plain lists in braces,
        // which the operator << could not deduce.
        const auto row = [](const char* name, const QByteArray& stored, const Values& expected) {
            QTest::newRow(name) << stored << expected;
        };

        const QString own = "https://paste.example.org";
        // Ends in the middle of an entry, so each row can append its own kind.
        const QByteArray ownBase = "PastebinCustomAPIBase=https://paste.example.org\nPastebinType=";
        // A kind that is not valid also drops the address that belonged to it.
        const Values reset{{"PastebinType", "3"}, {"PastebinCustomAPIBase", ""}};
        // An address of one's own becomes kind 0 with a base, and the old entry disappears. The
        // usual address in the next row keeps the default kind 3 and its old entry, so that the
        // player can still be asked about it.
        row("own paste service", "PastebinURL=https://paste.example.org",
            {{"PastebinType", "0"}, {"PastebinCustomAPIBase", own}, {"PastebinURL", ""}});
        row("usual paste service", "PastebinURL=https://0x0.st",
            {{"PastebinType", "3"}, {"PastebinURL", "https://0x0.st"}});
        row("known kind", ownBase + "1", {{"PastebinType", "1"}, {"PastebinCustomAPIBase", own}});
        row("unknown kind", ownBase + "4", reset);
        row("negative kind", ownBase + "-1", reset);
        row("kind is a word", ownBase + "mine", reset);

        row("http", "MetaURLOverride=http://meta.example.org/v1/",
            {{"MetaURLOverride", "http://meta.example.org/v1/"}});
        // The scheme is recognised in capitals too, and the address is taken over under its new
        // key without being changed.
        row("https", "ResourceURL=HTTPS://a.example.org", {{"ResourceURLOverride", "HTTPS://a.example.org"}});
        row("ftp", "MetaURLOverride=ftp://meta.example.org", {{"MetaURLOverride", ""}});
        row("no scheme", "ResourceURL=a.example.org", {{"ResourceURLOverride", ""}});
        row("no URL", "LegacyFMLLibsURLOverride=http://[", {{"LegacyFMLLibsURLOverride", ""}});
    }
    void bringsServicesUpToDate()
    {
        QFETCH(QByteArray, stored);
        QFETCH(Values, expected);
        writeSettings(stored + '\n');
        // The second start reads what the first one left behind, so a conversion that is lost, or
        // that does more harm when repeated, shows up here.
        for (int start = 1; start <= 2; ++start) {
            GlobalSettings settings(m_secrets.get(), &m_log);
            for (auto it = expected.cbegin(); it != expected.cend(); ++it)
                QCOMPARE(settings.get(it.key()).toString(), it.value());
        }
    }

    void movesSecretsToTheKeyStore()
    {
        writeSettings("ProxyPassword=p4ss\nCFKeyOverride=k3y\n");
        // While the store cannot be used, a secret has to stay in the file, or it would be lost.
        m_secrets->m_unavailable = true;
        const LogCapture capture;
        {
            GlobalSettings settings(m_secrets.get(), &m_log);
            QCOMPARE(settings.get("ProxyPass"), "p4ss");
            settings.set("Language", "de");
            QVERIFY(FS::read(settingsFile).contains("ProxyPassword=p4ss\n"));
            // Resetting must remove the entry under its old key as well, even though the store is
            // locked; otherwise a later start would bring the secret back.
            settings.reset("FlameKeyOverride");
            QCOMPARE(settings.get("FlameKeyOverride"), "");
            QVERIFY(!FS::read(settingsFile).contains("k3y"));
        }

        // The first settings hold a bare pointer to the old store, so their scope has to end
        // before it is replaced. The new store is open, and this start moves the one secret that
        // is left.
        m_secrets = std::make_unique<MemorySecretStore>();
        GlobalSettings settings(m_secrets.get(), &m_log);
        QCOMPARE(m_secrets->m_items, (QHash<QString, QString>{{"ProxyPass", "p4ss"}}));
        QCOMPARE(settings.get("ProxyPass"), "p4ss");
        QCOMPARE(FS::read(settingsFile), "[General]\nConfigVersion=1.3\nLanguage=de\n");
        // The capture spans both starts, so neither may have logged a secret.
        QVERIFY(!capture.contains("p4ss") && !capture.contains("k3y"));
    }

    void keepsSecretsOutOfTheFile()
    {
        // The current key is present but empty, and the old key has a value. The empty one wins:
        // at the end the old value is neither in the store nor in the file.
        writeSettings("FlameKeyOverride=\nCFKeyOverride=0ld\n");
        GlobalSettings settings(m_secrets.get(), &m_log);
        // Added after the constructor has run, so finding it shows that secrets are read at the
        // first request. The change below stays unseen, because the value is then remembered.
        m_secrets->m_items.insert("ModrinthToken", "t0ken"); // the token has not been read before
        QCOMPARE(settings.get("ModrinthToken"), "t0ken");
        m_secrets->m_items.insert("ModrinthToken", "asked again");
        QCOMPARE(settings.get("ModrinthToken"), "t0ken");

        settings.set("ModrinthToken", "n3w");
        settings.set("MSAClientIDOverride", "cl1ent");
        QCOMPARE(settings.get("ModrinthToken"), "n3w");
        QCOMPARE(m_secrets->m_items.value("ModrinthToken"), "n3w");
        // An empty value and a reset have the same effect: the item is removed from the store and
        // not kept as an empty one.
        settings.set("ModrinthToken", "");
        settings.reset("MSAClientIDOverride");
        QCOMPARE(settings.get("MSAClientIDOverride"), "");
        QVERIFY(m_secrets->m_items.isEmpty());
        QCOMPARE(FS::read(settingsFile), "[General]\nConfigVersion=1.3\n");
    }

    void neverDeletesASecretThatItCouldNotRead()
    {
        m_secrets->m_items.insert("ModrinthToken", "t0ken");
        m_secrets->m_unavailable = true;
        GlobalSettings settings(m_secrets.get(), &m_log);
        // This is what a settings page would show while the store is locked. Writing the same
        // value back is no wish to delete, so the stored token must survive.
        const QVariant shown = settings.get("ModrinthToken");
        m_secrets->m_unavailable = false;
        settings.set("ModrinthToken", shown);
        QCOMPARE(m_secrets->m_items.value("ModrinthToken"), "t0ken");
    }

    void findsSecretsOnceTheStoreIsOpen_data()
    {
        QTest::addColumn<bool>("isNoticed");
        QTest::newRow("others ask the store") << true;
        QTest::newRow("the player returns to the launcher") << false;
    }
    void findsSecretsOnceTheStoreIsOpen()
    {
        QFETCH(bool, isNoticed);
        m_secrets->m_items = {{"ProxyPass", "p4ss"}, {"FlameKeyOverride", "k3y"}};
        m_secrets->m_unavailable = true;
        GlobalSettings settings(m_secrets.get(), &m_log);
        const QSignalSpy found(&settings, &GlobalSettings::secretsFound);
        // This failed read matters: it is how the settings learn that the store is locked and that
        // they have to look again later.
        QCOMPARE(settings.get("FlameKeyOverride"), "");
        QLineEdit untouched;
        QLineEdit edited;
        SettingsForm page(&settings);
        page.bind(&untouched, "ProxyPass");
        page.bind(&edited, "FlameKeyOverride");
        page.load();
        // Only this field is changed by the player. The other one was loaded empty because the
        // store was locked.
        edited.setText("n3w");

        m_secrets->m_unavailable = false;
        // Either a successful read by someone else or the return to the launcher must start a new
        // attempt. The signal is emitted by hand to simulate that return.
        if (isNoticed)
            m_secrets->read("another");
        else
            emit qGuiApp->applicationStateChanged(Qt::ApplicationActive);
        QTRY_COMPARE(found.size(), 1);
        QCOMPARE(settings.get("ProxyPass"), "p4ss");
        QCOMPARE(edited.text(), "n3w");
        // Applying stores the edited key but must not write the emptiness of the untouched field
        // over the password that has since been found.
        page.apply();
        QCOMPARE(m_secrets->m_items, (QHash<QString, QString>{{"ProxyPass", "p4ss"}, {"FlameKeyOverride", "n3w"}}));
    }

    void triesAgainToStoreSecretsAndTellsOfThoseThatAreNew()
    {
        TestServices services;
        UnsavedFiles& unsaved = *services.unsavedFiles();
        const QSignalSpy warnings(&unsaved, &UnsavedFiles::keepFailing);
        GlobalSettings settings(m_secrets.get(), &m_log);
        m_secrets->m_unavailable = true;
        // Returns the number of warnings so far, not those of this call. Two secrets that fail
        // together give 1, pressing OK again adds none, and a new secret raises the total to 2.
        const auto pressOK = [&] {
            emit services.globalSettingsApplied();
            unsaved.retry();
            unsaved.retry();
            return warnings.size();
        };
        settings.set("ModrinthToken", "t0ken");
        settings.set("ProxyPass", "p4ss");
        QCOMPARE(pressOK(), 1);
        QCOMPARE(pressOK(), 1);
        settings.set("FlameKeyOverride", "k3y");
        QCOMPARE(pressOK(), 2);
        QCOMPARE(settings.get("ModrinthToken"), "t0ken");
        {
            // The disk is full only within this scope, so the language fails to be saved here and
            // is written by a later attempt.
            const FullDisk full;
            settings.set("Language", "de");
            unsaved.retry();
        }
        QCOMPARE(warnings.last(), QVariantList{settingsFile}); // only the settings file is named

        // Cleared before it could ever be stored, so the next attempt must not bring it into the
        // store.
        settings.set("ProxyPass", "");
        m_secrets->m_unavailable = false;
        unsaved.retry();
        QCOMPARE(m_secrets->m_items,
                 (QHash<QString, QString>{{"ModrinthToken", "t0ken"}, {"FlameKeyOverride", "k3y"}}));
        QCOMPARE(FS::read(settingsFile), "[General]\nConfigVersion=1.3\nLanguage=de\n");
    }

    void clearsASecretForGoodWhileTheStoreIsLocked()
    {
        m_secrets->m_items.insert("ModrinthToken", "t0ken");
        {
            GlobalSettings settings(m_secrets.get(), &m_log);
            // The token has to be read first: only then is the empty value below a real change and
            // not just what a locked store shows.
            QCOMPARE(settings.get("ModrinthToken"), "t0ken");
            m_secrets->m_unavailable = true;
            settings.set("ModrinthToken", "");
        }
        // The store is locked, so it still holds the token. The copy lets each restart begin with
        // a new store of the same content.
        const auto items = m_secrets->m_items;
        // The wish to clear the token must outlast a start at which the store is still locked, and
        // be carried out at the next. Afterwards the file contains no trace of it.
        for (const bool isLocked : {true, false}) { // two restarts
            m_secrets = std::make_unique<MemorySecretStore>();
            m_secrets->m_items = items;
            m_secrets->m_unavailable = isLocked;
            GlobalSettings settings(m_secrets.get(), &m_log);
            QCOMPARE(settings.get("ModrinthToken"), "");
        }
        QVERIFY(m_secrets->m_items.isEmpty());
        QCOMPARE(FS::read(settingsFile), "[General]\nConfigVersion=1.3\n");
    }

private:
    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<MemorySecretStore> m_secrets;
    // Not renewed by init(), so it keeps its lines from test to test, while each new
    // GlobalSettings sets its limit.
    LogModel m_log;
};

// Needs an application with a user interface, because the tests measure fonts, create input fields
// and use qGuiApp.
QTEST_MAIN(tst_GlobalSettings)
#include "tst_GlobalSettings.moc"
