// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/IconUtils.h"
#include "kit/TemporaryData.h"

#include <QDir>
#include <QTest>

// Tests how a picture is looked up in a folder by its name, and which patterns file dialogs offer.
// The rows of findsIconsByName_data() pair a name with the file expected for it, and an empty text
// stands for no match. For each row, findsIconsByName() builds the same set of files and compares
// the full path.
class tst_IconUtils : public QObject
{
    Q_OBJECT

private slots:
    void findsIconsByName_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("found");
        const auto row = [](const char* title, const QString& name, const QString& found) {
            QTest::newRow(title) << name << found;
        };
        row("without suffix", "pack", "pack.webp");
        row("with suffix", "pack.webp", "pack.webp");
        row("dots in the name", "a.b", "a.b.png");
        row("other case", "Pack", "");
        // The suffix matches in any case here, while the row above shows that the name itself must
        // match in case.
        row("suffix in capitals", "LOUD", "LOUD.PNG");
        row("no picture", "notes", "");
        row("a folder", "folder", "");
        row("in a sub-folder", "inner", "");
    }
    void findsIconsByName()
    {
        QFETCH(QString, name);
        QFETCH(QString, found);

        const TemporaryData data;
        // A folder with a picture's suffix must not count as a picture. It has to exist before
        // inner.png can be created in it.
        QVERIFY(QDir().mkpath("folder.png"));
        // The files stay empty, so the lookup can go by their names alone.
        for (const char* file : {"pack.webp", "pack.txt", "a.b.png", "LOUD.PNG", "notes.txt", "folder.png/inner.png"})
            QVERIFY(QFile(file).open(QIODevice::WriteOnly));
        QCOMPARE(IconUtils::findBestIconIn(".", name), found.isEmpty() ? "" : QDir::current().filePath(found));
        QCOMPARE(IconUtils::findBestIconIn("missing", name), "");
    }

    void offersAllIconsInDialogs()
    {
        QCOMPARE(IconUtils::getIconFilter(), "(*.svg *.png *.ico *.gif *.jpg *.jpeg *.webp)");
    }
};

QTEST_GUILESS_MAIN(tst_IconUtils)
#include "tst_IconUtils.moc"
