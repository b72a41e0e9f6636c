// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/BuildConfig.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QTemporaryFile>
#include <QTest>

/// Read before main(), as the constructors of other globals may do.
static const QString versionBeforeMain = BuildConfig.versionString();

class tst_BuildConfig : public QObject
{
    Q_OBJECT

    /// The configuration of a launcher that starts with this services file.
    static Config configFrom(const QByteArray& servicesFile)
    {
        QTemporaryFile file;
        if (!file.open() || file.write(servicesFile) != servicesFile.size() || !file.flush())
            qFatal("could not write the services file");
        return configAt(file.fileName());
    }

    static Config configFrom(const QJsonObject& services) { return configFrom(QJsonDocument(services).toJson()); }

    static Config configAt(const QString& path)
    {
        qputenv("TARNWICKLAUNCHER_SERVICES", path.toLocal8Bit());
        const Config config;
        qunsetenv("TARNWICKLAUNCHER_SERVICES");
        return config;
    }

private slots:
    void isThereBeforeMain()
    {
        QVERIFY(versionBeforeMain != "0.0.0");
        QCOMPARE(versionBeforeMain, BuildConfig.versionString());
    }

    void version_data()
    {
        QTest::addColumn<QString>("refspec");
        QTest::addColumn<QString>("tag");
        QTest::addColumn<QString>("commit");
        QTest::addColumn<QString>("channel");
        QTest::addColumn<QString>("printable");
        QTest::addColumn<QString>("keptCommit");

        const QString commit = "0123456789abcdef";
        QTest::newRow("nothing known") << ""
                                       << "" << commit << "stable"
                                       << "1.2.3"
                                       << "";
        QTest::newRow("no git") << "refs/heads/x"
                                << "GIT-NOTFOUND" << commit << "stable"
                                << "1.2.3"
                                << "";
        QTest::newRow("no repository") << "GITDIR-NOTFOUND"
                                       << "" << commit << "stable"
                                       << "1.2.3"
                                       << "";
        QTest::newRow("branch") << "refs/heads/develop"
                                << "" << commit << "develop"
                                << "1.2.3-develop" << commit;
        QTest::newRow("tagged") << "refs/heads/develop"
                                << "v1.2.3" << commit << "develop"
                                << "1.2.3" << commit;
        QTest::newRow("commit") << "refs/tags/x"
                                << "x" << commit << "01234567"
                                << "1.2.3-01234567" << commit;
        QTest::newRow("neither") << "refs/tags/x"
                                 << "x"
                                 << ""
                                 << "unknown"
                                 << "1.2.3-unknown"
                                 << "";
    }
    void version()
    {
        QFETCH(QString, refspec);
        QFETCH(QString, tag);
        QFETCH(QString, commit);
        const Config config = configFrom(QJsonObject{{"versionMajor", 1},
                                                     {"versionMinor", 2},
                                                     {"versionPatch", 3},
                                                     {"gitRefspec", refspec},
                                                     {"gitTag", tag},
                                                     {"gitCommit", commit}});
        QTEST(config.versionChannel, "channel");
        QTEST(config.printableVersionString(), "printable");
        QTEST(config.gitCommit, "keptCommit");
    }

    void updaterNeedsBothHalves_data()
    {
        QTest::addColumn<QString>("key");
        QTest::addColumn<QString>("feed");
        QTest::addColumn<QString>("source");
        QTest::addColumn<QString>("artifact");
        QTest::addColumn<bool>("enabled");

        QTest::newRow("nothing") << ""
                                 << ""
                                 << ""
                                 << "" << false;
        QTest::newRow("key and feed") << "k"
                                      << "f"
                                      << ""
                                      << "" << true;
        QTest::newRow("source and artifact") << ""
                                             << ""
                                             << "s"
                                             << "a" << true;
        QTest::newRow("half of each") << "k"
                                      << ""
                                      << "s"
                                      << "" << false;
        QTest::newRow("other half of each") << ""
                                            << "f"
                                            << ""
                                            << "a" << false;
    }
    void updaterNeedsBothHalves()
    {
        QFETCH(QString, key);
        QFETCH(QString, feed);
        QFETCH(QString, source);
        QFETCH(QString, artifact);
        const Config config = configFrom(QJsonObject{{"updatePublicKey", key},
                                                     {"updateFeedURL", feed},
                                                     {"updaterReleaseSource", source},
                                                     {"buildArtifact", artifact}});
        QTEST(config.updaterEnabled, "enabled");
        QCOMPARE(config.publicKey, key);
    }

    void servicesFileReplacesFields()
    {
        const Config config = configFrom(QJsonObject{{"siteBaseURL", "http://localhost:1"},
                                                     {"metaURL", "http://localhost:2/"},
                                                     {"trustedModpackHosts", QJsonArray{"localhost"}},
                                                     {"updaterEnabled", true},
                                                     {"compilerVersion", ""}});
        QCOMPARE(config.metaURL, "http://localhost:2/");
        QCOMPARE(config.trustedModpackHosts, QStringList("localhost"));
        QVERIFY(config.updaterEnabled);
        QCOMPARE(config.compilerID(), config.compilerName);
        QCOMPARE(config.libraryBaseURL, BuildConfig.libraryBaseURL);

        // Addresses that are derived from a field change with it, and are empty without it.
        QCOMPARE(config.wikiURL, "http://localhost:1/wiki");
        QCOMPARE(config.domain, "localhost");
        QCOMPARE(configFrom(QJsonObject{{"siteBaseURL", ""}}).wikiURL, "");
    }

    void faultyServicesFileIsReported()
    {
        QTest::ignoreMessage(QtCriticalMsg, QRegularExpression("^Could not read the service addresses: \"/missing\""));
        QCOMPARE(configAt("/missing").metaURL, BuildConfig.metaURL);

        QTest::ignoreMessage(QtCriticalMsg, QRegularExpression("^The service addresses are not a JSON object: "));
        QCOMPARE(configFrom("[").metaURL, BuildConfig.metaURL);

        QTest::ignoreMessage(QtCriticalMsg, QRegularExpression("^There are no such service addresses: .*\"metaUrl\""));
        QCOMPARE(configFrom(QJsonObject{{"metaUrl", "x"}}).metaURL, BuildConfig.metaURL);
    }
};

QTEST_GUILESS_MAIN(tst_BuildConfig)
#include "tst_BuildConfig.moc"
