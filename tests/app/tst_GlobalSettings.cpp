// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/GlobalSettings.h"

#include "core/FileSystem.h"
#include "kit/LogCapture.h"
#include "kit/MemorySecretStore.h"
#include "kit/TemporaryData.h"
#include "launch/LogModel.h"

#include <QTest>

namespace {

const QString settingsFile = "tarnwick-launcher.cfg";

void writeSettings(const QByteArray& lines)
{
    FS::write(settingsFile, "[General]\nConfigVersion=1.3\n" + lines);
}

} // namespace

class tst_GlobalSettings : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_secrets = std::make_unique<MemorySecretStore>();
    }
    void cleanup() { m_data.reset(); }

    void beginsWithDefaults()
    {
        const LogCapture capture;
        GlobalSettings settings(m_secrets.get(), &m_log);
        QCOMPARE(capture.texts(QtCriticalMsg), QStringList());
        QVERIFY(!QFile::exists(settingsFile));

        QCOMPARE(settings.get("Language"), "fr");
        QCOMPARE(settings.get("InstanceDir"), "instances");
        QCOMPARE(settings.get("PastebinType"), 3);
        QCOMPARE(settings.get("AutomaticJavaSwitch"), true);
        QCOMPARE(settings.get("AutomaticJavaDownload"), true);
        QVERIFY(!settings.get("ConsoleFont").toString().isEmpty());
        QVERIFY(capture.contains("Detected default console font: "));
        QCOMPARE(settings.get("TechnicClientID"), "");

        QCOMPARE(m_log.getMaxLines(), 100000);
        m_log.setMaxLines(1);
        m_log.append(MessageLevel::Info, "one too many");
        QCOMPARE(m_log.toPlainText(), "Cannot display this log since the log length surpassed 100000 lines.\n");
    }

    void readsWhatEarlierVersionsWrote()
    {
        FS::write("bellweir.cfg", "Language=de\n");
        FS::write("ostrel.cfg", "MCWindowWidth=1024\nPreLaunchCmd=sync\nJavaPath=/usr/bin/java\n"
                                "AutomaticJavaDownload=true\nConsoleMaxLines=70\n");
        GlobalSettings settings(m_secrets.get(), &m_log);
        QCOMPARE(settings.get("MinecraftWinWidth").toInt(), 1024);
        QCOMPARE(settings.get("PreLaunchCommand"), "sync");
        QCOMPARE(settings.get("Language"), "fr");
        QCOMPARE(settings.get("AutomaticJavaSwitch").toBool(), false);
        QCOMPARE(settings.get("AutomaticJavaDownload").toBool(), true);
        QCOMPARE(m_log.getMaxLines(), 70);
    }

    void bringsServicesUpToDate_data()
    {
        QTest::addColumn<QByteArray>("stored");
        QTest::addColumn<QString>("id");
        QTest::addColumn<QString>("value");

        const auto row = [](const QByteArray& stored, const char* id, const char* value) {
            QTest::addRow("%s: %s", stored.constData(), id) << stored << QString(id) << QString(value);
        };
        const QByteArray ownPaste = "PastebinURL=https://paste.example.org";
        row(ownPaste, "PastebinType", "0");
        row(ownPaste, "PastebinCustomAPIBase", "https://paste.example.org");
        row(ownPaste, "PastebinURL", "");
        row("PastebinURL=https://0x0.st", "PastebinType", "3");
        row("PastebinURL=https://0x0.st", "PastebinURL", "https://0x0.st");
        const QByteArray base = "\nPastebinCustomAPIBase=https://paste.example.org";
        row("PastebinType=1" + base, "PastebinCustomAPIBase", "https://paste.example.org");
        for (const char* type : {"4", "-1", "mine"}) {
            row("PastebinType=" + QByteArray(type) + base, "PastebinType", "3");
            row("PastebinType=" + QByteArray(type) + base, "PastebinCustomAPIBase", "");
        }

        row("MetaURLOverride=http://meta.example.org/v1/", "MetaURLOverride", "http://meta.example.org/v1/");
        row("MetaURLOverride=ftp://meta.example.org", "MetaURLOverride", "");
        row("ResourceURL=HTTPS://files.example.org", "ResourceURLOverride", "HTTPS://files.example.org");
        row("ResourceURL=files.example.org", "ResourceURLOverride", "");
        row("LegacyFMLLibsURLOverride=http://[", "LegacyFMLLibsURLOverride", "");
    }
    void bringsServicesUpToDate()
    {
        QFETCH(QByteArray, stored);
        QFETCH(QString, id);
        QFETCH(QString, value);
        writeSettings(stored + '\n');
        QCOMPARE(GlobalSettings(m_secrets.get(), &m_log).get(id).toString(), value);
        QCOMPARE(GlobalSettings(m_secrets.get(), &m_log).get(id).toString(), value); // from the file
    }

    void movesSecretsToTheKeyStore()
    {
        const QByteArray clear = "ProxyPassword=p4ss\nCFKeyOverride=k3y\n";
        writeSettings(clear);
        m_secrets->m_unavailable = true;
        const LogCapture capture;
        {
            GlobalSettings settings(m_secrets.get(), &m_log);
            QCOMPARE(settings.get("ProxyPass"), "p4ss");
            settings.set("Language", "de");
            QVERIFY(FS::read(settingsFile).contains("ProxyPassword=p4ss\n"));
            settings.reset("FlameKeyOverride");
            QCOMPARE(settings.get("FlameKeyOverride"), "");
            QVERIFY(!FS::read(settingsFile).contains("k3y"));
        }

        m_secrets = std::make_unique<MemorySecretStore>();
        GlobalSettings settings(m_secrets.get(), &m_log);
        QCOMPARE(m_secrets->m_items, (QHash<QString, QString>{{"ProxyPass", "p4ss"}}));
        QCOMPARE(settings.get("ProxyPass"), "p4ss");
        QCOMPARE(FS::read(settingsFile), "[General]\nConfigVersion=1.3\nLanguage=de\n");
        QVERIFY(!capture.contains("p4ss") && !capture.contains("k3y"));
    }

    void keepsSecretsOutOfTheFile()
    {
        m_secrets->m_items.insert("ModrinthToken", "t0ken");
        GlobalSettings settings(m_secrets.get(), &m_log);
        QCOMPARE(settings.get("ModrinthToken"), "t0ken");
        m_secrets->m_items.insert("ModrinthToken", "asked again");
        QCOMPARE(settings.get("ModrinthToken"), "t0ken");

        settings.set("ModrinthToken", "n3w");
        settings.set("MSAClientIDOverride", "cl1ent");
        QCOMPARE(settings.get("ModrinthToken"), "n3w");
        QCOMPARE(m_secrets->m_items.value("ModrinthToken"), "n3w");
        settings.set("ModrinthToken", "");
        settings.reset("MSAClientIDOverride");
        QCOMPARE(settings.get("MSAClientIDOverride"), "");
        QVERIFY(m_secrets->m_items.isEmpty());
        QVERIFY(!QFile::exists(settingsFile));
    }

    void neverDeletesASecretThatItCouldNotRead()
    {
        m_secrets->m_items.insert("ModrinthToken", "t0ken");
        m_secrets->m_unavailable = true;
        GlobalSettings settings(m_secrets.get(), &m_log);
        const QVariant shown = settings.get("ModrinthToken");
        m_secrets->m_unavailable = false;
        settings.set("ModrinthToken", shown);
        QCOMPARE(m_secrets->m_items.value("ModrinthToken"), "t0ken");
    }

private:
    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<MemorySecretStore> m_secrets;
    LogModel m_log;
};

QTEST_MAIN(tst_GlobalSettings)
#include "tst_GlobalSettings.moc"
