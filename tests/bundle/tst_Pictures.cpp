// SPDX-License-Identifier: GPL-3.0-or-later
#include <QDir>
#include <QImage>
#include <QTest>

// Checks the pictures in the resources: the instance icons, the emblem and wordmark, and the
// seasonal backgrounds. Each test lists the paths it expects and passes them to checkPicture(),
// which loads the picture and checks its size and that it is not blank. For the icons and the
// backgrounds, the content of the folder is checked too, so adding a file there means changing the
// test.
class tst_Pictures : public QObject
{
    Q_OBJECT

private slots:
    void offersInstanceIcons_data()
    {
        QTest::addColumn<QString>("folder");
        QTest::addColumn<QSize>("size");
        QTest::addColumn<QString>("names");

        // The names found in both PNG folders. The space at the end lets the rows append their own
        // names.
        const QString both = "chicken_legacy.png creeper_legacy.png enderpearl_legacy.png ftb_glow.png "
                             "ftb_logo_legacy.png gear_legacy.png herobrine_legacy.png magitech_legacy.png "
                             "meat_legacy.png netherstar_legacy.png skeleton_legacy.png squarecreeper_legacy.png "
                             "steve_legacy.png ";
        QTest::newRow("scalable") << "scalable" << QSize(128, 128)
                                  << "bee.svg bee_legacy.svg brick.svg chicken.svg creeper.svg diamond.svg dirt.svg "
                                     "enderman.svg enderpearl.svg fabricmc.svg flame.svg fox.svg fox_legacy.svg "
                                     "ftb_logo.svg gear.svg gold.svg grass.svg herobrine.svg iron.svg "
                                     "korvellauncher.svg magitech.svg meat.svg modrinth.svg neoforged.svg "
                                     "netherstar.svg planks.svg quiltmc.svg skeleton.svg squarecreeper.svg steve.svg "
                                     "stone.svg tnt.svg";
        QTest::newRow("small") << "32x32" << QSize(32, 32)
                               << both + "brick_legacy.png diamond_legacy.png dirt_legacy.png gold_legacy.png "
                                         "grass_legacy.png iron_legacy.png planks_legacy.png stone_legacy.png "
                                         "tnt_legacy.png";
        QTest::newRow("large") << "128x128" << QSize(128, 128) << both + "flame_legacy.png forge.png liteloader.png";
        QTest::newRow("odd") << "50x50" << QSize(50, 50) << "enderman_legacy.png";
    }
    void offersInstanceIcons()
    {
        QFETCH(QString, folder);
        QFETCH(QSize, size);
        QFETCH(QString, names);

        // The player can choose each of these files, so there must be no others.
        QStringList expected = names.split(' ', Qt::SkipEmptyParts);
        // Puts the names in the order in which the folder is listed, so the rows may name them in
        // any order.
        expected.sort();
        const QDir icons(":/icons/bellweir/" + folder + "/instances");
        QCOMPARE(icons.entryList(QDir::Files, QDir::Name), expected);
        for (const QString& name : expected)
            checkPicture(icons.filePath(name), size);
    }

    void holdsEmblemAndWordmark()
    {
        checkPicture(":/tarnwick/icon.png", {128, 128});
        checkPicture(":/tarnwick/wordmark.png", {800, 160});
    }

    void dressesEachFigureForTheSeasons()
    {
        for (const QString figure : {"pumbrel", "nimsel", "nimsel-flat", "wuffet"})
            for (const char* season : {"", "-xmas", "-spooky", "-bday"})
                checkPicture(":/backgrounds/" + figure + season, {480, 640});
        // Both pictures would pass checkPicture() even if they were the same one under two names.
        QVERIFY(QImage(":/backgrounds/pumbrel") != QImage(":/backgrounds/pumbrel-xmas"));
        // Four figures with four variants each make 16, so nothing else may be in the folder.
        QCOMPARE(QDir(":/backgrounds").count(), 16u);
    }

private:
    // A missing or unreadable file gives a null image of size 0x0 and fails the size check. A
    // failure returns only from this function, so a calling loop goes on and reports the other
    // pictures as well.
    static void checkPicture(const QString& path, QSize size)
    {
        const QImage picture(path);
        QVERIFY2(picture.size() == size, qPrintable(path));
        QImage blank(size, picture.format());
        blank.fill(Qt::transparent);
        QVERIFY2(picture != blank, qPrintable(path));
    }
};

// QImage works without a GUI application, unlike QPixmap.
QTEST_GUILESS_MAIN(tst_Pictures)
#include "tst_Pictures.moc"
