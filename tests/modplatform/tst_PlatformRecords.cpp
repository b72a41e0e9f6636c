// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/PlatformRecords.h"

#include <QTest>

using namespace ModPlatform;

// Checks the conversions between the platforms' texts and the enums, the label of a version and
// the address of a project's page. All of them are plain function calls, so neither a server nor
// application services are needed. Known values must survive the way to text and back, while
// unknown ones fall back to a neutral value instead of failing. The tests share no state and can
// run in any order.
class tst_PlatformRecords : public QObject
{
    Q_OBJECT

private slots:
    void textsComeBackAsTheyWere()
    {
        // NoSide is left out, since its text is empty, as the next test shows.
        for (const Side side : {Side::Client, Side::Server, Side::Both})
            QCOMPARE(SideUtils::fromString(SideUtils::toString(side)), side);
        // Counts through the numbers up to UNKNOWN, so it covers the whole enum only while UNKNOWN
        // is the last enumerator.
        for (int type = 0; type <= int(DependencyType::UNKNOWN); type++)
            QCOMPARE(DependencyTypeUtils::fromString(DependencyTypeUtils::toString(DependencyType(type))),
                     DependencyType(type));
        for (const auto type : {IndexedVersionType::Release, IndexedVersionType::Beta, IndexedVersionType::Alpha})
            QCOMPARE(IndexedVersionType::fromString(IndexedVersionType(type).toString()), type);
    }

    void takesUnknownTextsForTheNeutralValue()
    {
        // Case matters for sides: "Client" with a capital is not recognised and counts as Both.
        QCOMPARE(SideUtils::fromString("Client"), Side::Both);
        QCOMPARE(SideUtils::toString(Side::NoSide), "");
        QCOMPARE(DependencyTypeUtils::fromString("required"), DependencyType::REQUIRED);
        QCOMPARE(DependencyTypeUtils::fromString("needed"), DependencyType::UNKNOWN);
        // A cast can produce a number without an enumerator, and toString has to give a text for
        // it too.
        QCOMPARE(DependencyTypeUtils::toString(DependencyType(9)), "UNKNOWN");
        QCOMPARE(IndexedVersionType::fromString("Release").toString(), "unknown");
        // Here the fallback is a null pointer, not an empty text, so a caller has to check before
        // reading it.
        QCOMPARE(ProviderCapabilities::name(ResourceProvider(7)), nullptr);
        QCOMPARE(ResourceTypeUtils::getName(ResourceType::Modpack), "");
        QCOMPARE(ResourceTypeUtils::getName(ResourceType::TexturePack), "texture pack");
    }

    void labelsVersions_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("number");
        QTest::addColumn<QStringList>("games");
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("label");
        const QStringList games{"1.20", "1.20.1"};
        // Of several game versions the label names the first, 1.20, and leaves out 1.20.1.
        QTest::newRow("all") << "Pack"
                             << "1.5" << games << "beta"
                             << "Pack for 1.20 — 1.5 [beta]";
        // The name already contains both the number and the text "1.20", as a part of "1.20.1", so
        // only the type is added.
        QTest::newRow("nothing new") << "Pack 1.5 (1.20.1)"
                                     << "1.5" << games << "alpha"
                                     << "Pack 1.5 (1.20.1) [alpha]";
        // Without games and type, neither "for" nor a pair of brackets may be left behind.
        QTest::newRow("only a number") << "Pack"
                                       << "1.5" << QStringList() << ""
                                       << "Pack — 1.5";
    }
    void labelsVersions()
    {
        QFETCH(QString, name);
        QFETCH(QString, number);
        QFETCH(QStringList, games);
        QFETCH(QString, type);
        IndexedVersion version;
        version.versionName = name;
        version.versionNumber = number;
        version.gameVersions = games;
        version.versionType = IndexedVersionType::fromString(type);
        QTEST(versionDisplayText(version), "label");
    }

    void leadsToTheProjectsPage()
    {
        // Ids may be numbers or text, depending on the platform. Only the end of the address is
        // compared.
        QVERIFY(getMetaURL(ResourceProvider::CurseForge, 42).endsWith("/projects/42"));
        QVERIFY(getMetaURL(ResourceProvider::Modrinth, "AbC").endsWith("/mod/AbC"));
    }
};

QTEST_GUILESS_MAIN(tst_PlatformRecords)
#include "tst_PlatformRecords.moc"
