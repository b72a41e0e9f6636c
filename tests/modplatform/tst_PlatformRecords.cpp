// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/PlatformRecords.h"

#include <QTest>

using namespace ModPlatform;

class tst_PlatformRecords : public QObject
{
    Q_OBJECT

private slots:
    void textsComeBackAsTheyWere()
    {
        for (const Side side : {Side::Client, Side::Server, Side::Both})
            QCOMPARE(SideUtils::fromString(SideUtils::toString(side)), side);
        for (int type = 0; type <= int(DependencyType::UNKNOWN); type++)
            QCOMPARE(DependencyTypeUtils::fromString(DependencyTypeUtils::toString(DependencyType(type))),
                     DependencyType(type));
        for (const auto type : {IndexedVersionType::Release, IndexedVersionType::Beta, IndexedVersionType::Alpha})
            QCOMPARE(IndexedVersionType::fromString(IndexedVersionType(type).toString()), type);
    }

    void takesUnknownTextsForTheNeutralValue()
    {
        QCOMPARE(SideUtils::fromString("Client"), Side::Both);
        QCOMPARE(SideUtils::toString(Side::NoSide), "");
        QCOMPARE(DependencyTypeUtils::fromString("required"), DependencyType::REQUIRED);
        QCOMPARE(DependencyTypeUtils::fromString("needed"), DependencyType::UNKNOWN);
        QCOMPARE(DependencyTypeUtils::toString(DependencyType(9)), "UNKNOWN");
        QCOMPARE(IndexedVersionType::fromString("Release").toString(), "unknown");
        QCOMPARE(ProviderCapabilities::name(ResourceProvider(7)), nullptr);
        QCOMPARE(ResourceTypeUtils::getName(ResourceType::Modpack), "");
        QCOMPARE(ResourceTypeUtils::getName(ResourceType::TexturePack), "texture pack");
    }

    void leadsToTheProjectsPage()
    {
        QVERIFY(getMetaURL(ResourceProvider::CurseForge, 42).endsWith("/projects/42"));
        QVERIFY(getMetaURL(ResourceProvider::Modrinth, "AbC").endsWith("/mod/AbC"));
    }
};

QTEST_GUILESS_MAIN(tst_PlatformRecords)
#include "tst_PlatformRecords.moc"
