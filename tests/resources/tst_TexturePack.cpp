// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/PixmapCache.h"
#include "kit/TemporaryData.h"
#include "kit/TestPack.h"
#include "kit/TestPicture.h"
#include "resources/PackParseTasks.h"
#include "resources/TexturePackUtils.h"
#include "tasks/RunToEnd.h"

#include <QTest>

// Checks how texture packs are judged and read, both as folders and as archives. A table holds the
// files of each pack with two separate verdicts: the one from validate() and the one from running
// the parse task to its end. The task's result reaches the pack only through applyTo(), which is
// called after a success alone. The last test loads a pack in full and asks for its picture again
// once the cache is empty.
class tst_TexturePack : public QObject
{
    Q_OBJECT

    std::optional<TemporaryData> m_data;

private slots:
    // emplace() destroys the data of the previous test before it creates new data, so no cleanup()
    // is needed.
    void init() { m_data.emplace(); }

    void isReadOrRefused_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QList<ArchivedEntry>>("entries");
        QTest::addColumn<bool>("isValid");  // by its text alone
        QTest::addColumn<bool>("isListed"); // after reading the whole pack
        QTest::addColumn<QString>("description");
        const ArchivedEntry text{"pack.txt", "Cubes\nin gold"};
        const ArchivedEntry picture{"pack.png", testPicture(8, 8)};
        const ArchivedEntry noPicture{"pack.png", "no picture"};
        // The text is expected as description only if both verdicts are true. "folder without a
        // picture" has a text too, but as its task fails, the pack must stay without a
        // description.
        const auto row = [&](const char* title, const QString& name, const QList<ArchivedEntry>& entries, bool isValid,
                             bool isListed) {
            QTest::newRow(title) << name << entries << isValid << isListed
                                 << (isValid && isListed ? QString(text.data) : QString());
        };
        row("folder", "pack", {text, picture}, true, true);
        row("folder without a picture", "pack", {text}, true, false);
        row("folder without a text", "pack", {picture}, false, false);
        row("archive", "pack.zip", {text, picture}, true, true);
        row("archive without a picture", "pack.zip", {text}, true, true);
        row("archive without a text", "pack.zip", {picture}, false, true);
        row("empty text", "pack.zip", {{"pack.txt"}, picture}, false, true);
        row("text that is far too long", "pack.zip", {{"pack.txt", QByteArray(2'000'000, 'x')}}, false, true);
        // The same two files in both orders: a text that comes first is enough for validate(),
        // while reading the whole pack still meets the broken picture.
        row("broken picture last", "pack.zip", {text, noPicture}, true, false);
        row("broken picture first", "pack.zip", {noPicture, text}, false, false);
        row("another kind of file", "pack.tar", {text}, false, false);
    }

    void isReadOrRefused()
    {
        PixmapCache cache;
        QFETCH(QString, name);
        QFETCH(QList<ArchivedEntry>, entries);
        QFETCH(bool, isListed);
        const QFileInfo file = makePack(name, entries);
        QTEST(TexturePackUtils::validate(file), "isValid");

        TexturePack shown(file);
        LocalTexturePackParseTask task(shown);
        runToEnd(task);
        QCOMPARE(task.wasSuccessful(), isListed);
        if (isListed)
            task.applyTo(shown);
        else
            QCOMPARE(task.failReason(), "this is not a texture pack");
        QTEST(shown.description(), "description");
    }

    void showsItsPictureAgain()
    {
        PixmapCache cache;
        TexturePack pack(makePack("pack", {{"pack.txt", "x"}, {"pack.png", testPicture(128, 64)}}));
        QVERIFY(TexturePackUtils::process(pack, TexturePackUtils::ProcessingLevel::Full));
        // The second round finds the cache emptied, so the picture has to be loaded again. To
        // cover 32x32, 128x64 is halved to 64x32.
        for (int i = 0; i < 2; i++) {
            QCOMPARE(pack.image({32, 32}, Qt::KeepAspectRatioByExpanding).size(), QSize(64, 32));
            cache._clear();
        }
    }
};

QTEST_MAIN(tst_TexturePack)
#include "tst_TexturePack.moc"
