// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/BWRIcon.h"

#include <QTest>

// Checks which picture an icon shows when it has a file, a built-in picture or neither. The set-up
// builds a small icon theme whose "grass" is green, while pictures given as files are red. The
// colour of a single pixel therefore tells which of the two sources was drawn.
class tst_BWRIcon : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        QVERIFY(QDir(m_folder.path()).mkpath("icons/colours"));
        picture(Qt::green).save(m_folder.filePath("icons/colours/grass.png"));
        QFile index(m_folder.filePath("icons/index.theme"));
        QVERIFY(index.open(QIODevice::WriteOnly));
        // QIcon needs an index.theme that lists the folders of a theme; without it "grass" would
        // not be found.
        index.write("[Icon Theme]\nName=Test\nDirectories=colours\n[colours]\nSize=16\n");
        index.close();
        QIcon::setThemeSearchPaths({m_folder.path()});
        QIcon::setThemeName("icons");
    }

    void isEmptyAtFirst()
    {
        const BWRIcon icon{.key = "grass"};
        QCOMPARE(icon.name(), "grass");
        QCOMPARE(icon.type(), IconType::NoImage);
        QVERIFY(icon.icon().isNull());
        QCOMPARE(icon.getFilePath(), "");
        QVERIFY(!icon.isBuiltIn());
    }

    void showsTheFileWhileThereIsOne()
    {
        BWRIcon icon{.key = "grass", .displayName = "My grass"};
        QCOMPARE(icon.name(), "My grass");
        icon.replace(IconType::File, QIcon(picture(Qt::red)), "/icons/grass.png");
        // Added after the file, yet the file still decides the type, the path and the colour.
        icon.replace(IconType::BuiltIn, "grass");
        QCOMPARE(icon.type(), IconType::File);
        QCOMPARE(icon.getFilePath(), "/icons/grass.png");
        QCOMPARE(colour(icon), QColor(Qt::red));

        icon.remove(IconType::File);
        QVERIFY(icon.isBuiltIn());
        QVERIFY(!icon.has(IconType::File));
        QCOMPARE(icon.getFilePath(), "");
        // With the file gone, the name "grass" leads to the theme, so red turns into green.
        QCOMPARE(colour(icon), QColor(Qt::green));
    }

    void isEmptyAgainWithoutItsOnlyPicture()
    {
        BWRIcon icon;
        icon.replace(IconType::File, QIcon(picture(Qt::red)), "/icons/mine.png");
        icon.remove(IconType::File);
        QCOMPARE(icon.type(), IconType::NoImage);
    }

private:
    static QPixmap picture(const QColor& colour)
    {
        QPixmap picture(16, 16);
        picture.fill(colour);
        return picture;
    }

    // Reads one pixel near the middle, which is enough because each picture has a single colour.
    static QColor colour(const BWRIcon& icon) { return icon.icon().pixmap(16).toImage().pixelColor(8, 8); }

    QTemporaryDir m_folder;
};

QTEST_MAIN(tst_BWRIcon)
#include "tst_BWRIcon.moc"
