// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/ModLoader.h"

#include <QTest>

using namespace ModPlatform;

// Checks the loader table and the functions that turn loader flags into names and lists, and names
// back into flags.
class tst_ModLoader : public QObject
{
    Q_OBJECT

private slots:
    void eachLoaderIsKnownOnce()
    {
        ModLoaderTypes known;
        for (const ModLoader& loader : modLoaders) {
            QVERIFY2(!known.testFlag(loader.type), loader.name);
            known |= loader.type;
            // Title and control are either both set or both null.
            QVERIFY2(!loader.title == !loader.control, loader.name);
            QVERIFY2(!loader.uid || (loader.title && loader.icon), loader.name);
        }
        // With the check for duplicates above, this proves that the table covers each of the
        // twelve lowest bits exactly once.
        QCOMPARE(known, ModLoaderTypes::fromInt(0xfff));
    }

    void namesAreThoseOfThePlatforms()
    {
        for (const ModLoaderType loader : modLoaderTypesToList(ModLoaderTypes::fromInt(0xfff)))
            QCOMPARE(getModLoaderFromString(getModLoaderAsString(loader)), loader);
        QCOMPARE(getModLoaderAsString(LegacyFabric), "legacy-fabric");

        QCOMPARE(getModLoaderAsString(DataPack), "datapack");
        // The name of DataPack can be written but does not lead back to a flag.
        QCOMPARE(getModLoaderFromString("datapack"), ModLoaderType());
        QCOMPARE(getModLoaderFromString("Forge"), ModLoaderType());
        // Two flags in one value have no common name.
        QVERIFY(getModLoaderAsString(ModLoaderType(int(Forge) | Fabric)).isEmpty());
    }

    void listsLoadersInTheirOrder()
    {
        // The table sets the order, not the operands: Quilt comes out before Fabric.
        QCOMPARE(modLoaderTypesToList(Fabric | Quilt), (QList{Quilt, Fabric}));
        QCOMPARE(modLoaderTypesToList(DataPack | Forge), QList{Forge});
        QVERIFY(modLoaderTypesToList({}).isEmpty());
    }
};

QTEST_GUILESS_MAIN(tst_ModLoader)
#include "tst_ModLoader.moc"
