// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/ModLoader.h"

#include <QTest>

using namespace ModPlatform;

class tst_ModLoader : public QObject
{
    Q_OBJECT

private slots:
    void namesAreThoseOfThePlatforms()
    {
        for (const ModLoaderType loader : modLoaderTypesToList(ModLoaderTypes::fromInt(0xfff)))
            QCOMPARE(getModLoaderFromString(getModLoaderAsString(loader)), loader);
        QCOMPARE(getModLoaderAsString(LegacyFabric), "legacy-fabric");

        QCOMPARE(getModLoaderAsString(DataPack), "datapack");
        QCOMPARE(getModLoaderFromString("datapack"), ModLoaderType());
        QCOMPARE(getModLoaderFromString("Forge"), ModLoaderType());
        QVERIFY(getModLoaderAsString(ModLoaderType(int(Forge) | Fabric)).isEmpty());
    }

    void listsLoadersInTheirOrder()
    {
        QCOMPARE(modLoaderTypesToList(Fabric | Quilt), (QList{Quilt, Fabric}));
        QCOMPARE(modLoaderTypesToList(DataPack | Forge), QList{Forge});
        QVERIFY(modLoaderTypesToList({}).isEmpty());
    }
};

QTEST_GUILESS_MAIN(tst_ModLoader)
#include "tst_ModLoader.moc"
