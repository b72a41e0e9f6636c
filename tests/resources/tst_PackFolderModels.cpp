// SPDX-License-Identifier: GPL-3.0-or-later
#include "FakeGame.h"
#include "appearance/PixmapCache.h"
#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/Settle.h"
#include "kit/TemporaryData.h"
#include "kit/TestArchive.h"
#include "kit/TestPack.h"
#include "kit/TestPicture.h"
#include "kit/WriteRecord.h"
#include "modplatform/ResourceRecords.h"
#include "resources/PackFolderModels.h"

// Fills a "packs" folder with small archives, lets a folder model read it, and compares the rows,
// files and metadata records that come out. Each test gets fresh temporary data from init(), and
// relative paths such as "packs" lead into it. Most tests call settle() before they look at a
// list, since the folder is read in the background. The tests of watching wait for updateFinished
// instead, because what they check is whether a change on the disk starts another update.
class tst_PackFolderModels : public QObject
{
    Q_OBJECT

private:
    // Optional so that init() can replace it: emplace() destroys the data of the previous test
    // before it makes the new one.
    std::optional<TemporaryData> m_data;

    /// The titles of the columns, then the texts in the row of a file.
    static QStringList textsOf(const ResourceFolderModel& list, const QString& file)
    {
        // The row is the position of the found object in allResources(), so this needs the rows of
        // the model to be in the order of that list.
        const int row = int(list.allResources().indexOf(list.find(file).get()));
        QStringList titles;
        QStringList texts;
        for (int i = 0; i < list.columnCount(); ++i) {
            titles += list.headerData(i, Qt::Horizontal).toString();
            texts += list.index(row).siblingAtColumn(i).data().toString();
        }
        // Titles are at 0 and texts at 1. A cell without text leaves nothing between its bars, so
        // "||new|" means that the first two columns have no text.
        return {titles.join('|'), texts.join('|')};
    }

private slots:
    void init() { m_data.emplace(); }

    void listPacksOfTheirKind()
    {
        PixmapCache cache;
        const ArchivedEntry picture{"pack.png", testPicture(64, 64)};
        const ArchivedEntry info{"pack.mcmeta", R"({"pack":{"pack_format":15,"description":"a"}})"};
        makeFiles("packs", {"readme.txt"});
        makePack("packs/new.zip", {info, picture});
        makePack("packs/old.zip", {{"pack.txt", "a"}, picture});
        makePack("packs/light.zip", {{"shaders/final.fsh"}});
        const QString date = QDateTime::fromSecsSinceEpoch(1'600'000'000).toString(Qt::ISODateWithMs);
        for (const QString name : {"new.zip", "old.zip", "light.zip"}) {
            // setFileTime() needs an open file. ReadWrite keeps the archive as it is, whereas
            // WriteOnly alone would empty it.
            QFile file("packs/" + name);
            QVERIFY(file.open(QIODevice::ReadWrite));
            QVERIFY(file.setFileTime(QDateTime::fromSecsSinceEpoch(1'600'000'000), QFileDevice::FileModificationTime));
        }

        DataPackFolderModel dataPacks(QDir("packs"), nullptr, true, false);
        settle(dataPacks);
        QCOMPARE(textsOf(dataPacks, "new.zip"),
                 QStringList({"Enable|Image|Name|Pack Format|Last Modified", "||new|15 (1.20 - 1.20.1)|" + date}));
        // Column 1 is the image. Its 64 pixels are shown at a size of 32, which makes a device
        // pixel ratio of 2.
        const auto shown = dataPacks.index(0, 0).siblingAtColumn(1).data(Qt::DecorationRole).value<QPixmap>();
        QCOMPARE(shown.deviceIndependentSize(), QSizeF(32, 32));
        QCOMPARE(shown.size(), QSize(64, 64)); // for sharp screens

        ResourcePackFolderModel resourcePacks(QDir("packs"), nullptr, true, false);
        settle(resourcePacks);
        QCOMPARE(textsOf(resourcePacks, "new.zip")[0], "Enable|Image|Name|Pack Format|Last Modified|Provider|Size");
        // The text of the last column is left out, as the size depends on how the archive was
        // packed.
        QVERIFY(textsOf(resourcePacks, "new.zip")[1].startsWith("||new|15 (1.20 - 1.20.1)|" + date + "|Unknown|"));

        TexturePackFolderModel texturePacks(QDir("packs"), nullptr, true, false);
        settle(texturePacks);
        QCOMPARE(textsOf(texturePacks, "old.zip")[0], "Enable|Image|Name|Last Modified|Provider|Size");
        QVERIFY(textsOf(texturePacks, "old.zip")[1].startsWith("||old|" + date + "|Unknown|"));

        ShaderPackFolderModel shaderPacks(QDir("packs"), nullptr, true, false);
        settle(shaderPacks);
        // Of the four files, light.zip is the one with a shaders folder. The others must not be
        // listed here.
        QCOMPARE(shaderPacks.size(), 1);
        QVERIFY(textsOf(shaderPacks, "light.zip")[1].startsWith("|light|" + date + "|Unknown|"));
    }

    void showsDisabledPacksBesideOthersOfTheirNames()
    {
        const QByteArray pack = archiveOf({{"pack.mcmeta", R"({"pack":{"pack_format":15,"description":""}})"}});
        for (const char* name : {"1.20.zip", "1.20.zip.disabled", "old.zip.duplicate"}) // as older versions called them
            FS::write(QString("packs/") + name, pack);
        ResourcePackFolderModel list(QDir("packs"), nullptr, true, false);
        settle(list);
        QCOMPARE(list.size(), 3);
        // The list has given the disabled files names that can be enabled side by side. 1.20.zip
        // is taken, so 1.20.zip.disabled is now "1.20 (2).zip.disabled", and old.zip.duplicate is
        // now old.zip.disabled.
        QVERIFY(list.setResourceEnabled({list.indexOf("1.20 (2).zip.disabled"), list.indexOf("old.zip.disabled")},
                                        EnableAction::ENABLE));
        QCOMPARE(listingOf("packs"), QStringList({"1.20 (2).zip", "1.20.zip", "old.zip"}));
    }

    void showsPacksThatAreUnpackedSlowly()
    {
        ResourcePackFolderModel list(QDir("packs"), nullptr, true, true);
        // Connected before watching starts, so that the first update cannot be missed.
        QSignalSpy updates(&list, &ResourceFolderModel::updateFinished);
        list.startWatching();
        QVERIFY(updates.wait());
        makeFiles("packs", {"Large/assets/sound"});
        // Waits until no update has come for 200 ms. Then the size is that of a list at rest, not
        // of one that has yet to notice the folder.
        while (updates.wait(200)) {
        }
        QCOMPARE(list.size(), 0);
        // This changes the folder Large and not packs itself, so the list must also notice what
        // happens inside a folder that it does not show yet.
        FS::write("packs/Large/pack.mcmeta", R"({"pack":{"pack_format":15,"description":""}})");
        QTRY_COMPARE(list.size(), 1);
    }

    void keepsRecordsBesideShaderPacks()
    {
        ShaderPackFolderModel list(QDir("packs"), nullptr, true, true);
        const QDir oldIndex("packs/.index");
        makePack("packs/light.zip", {{"shaders/final.fsh"}});
        // A folder named Light.pw.toml takes the place to which the record of Light has to move.
        makeFiles("packs", {".index/readme", "Light.pw.toml/in the way"});
        writeRecord(oldIndex, recordNamed("Light", "light.zip"));
        writeRecord(oldIndex, recordNamed("Other", "other.zip"));
        auto other = recordNamed("Other", "else.zip"); // another pack with the same name
        QCOMPARE(ResourceRecords(QDir("packs")).write(other), "");
        const QStringList names = oldIndex.entryList(QDir::Files);
        QCOMPARE(names.size(), 3);
        settle(list); // fails to move the metadata, and will try again at the next update
        QCOMPARE(list.size(), 0);
        // One of the three files has left the old folder. The record of Light is still there, as
        // its place is taken.
        QCOMPARE(oldIndex.entryList(QDir::Files).size(), 2);

        QVERIFY(QDir("packs/Light.pw.toml").removeRecursively());
        settle(list);
        QVERIFY(!oldIndex.exists());
        // One pack with its file and two records without files. Both records named "Other"
        // survive, as they belong to different files.
        QCOMPARE(list.size(), 3);
        QCOMPARE(list.find("else.zip")->status(), ResourceStatus::NOT_INSTALLED);
        QCOMPARE(list.find("light.zip")->name(), "Light");
        QCOMPARE(list.find("other.zip")->status(), ResourceStatus::NOT_INSTALLED);
    }

    /// A failed attempt must not change the folder, as each change starts another attempt.
    void restsWhenRecordsOfShaderPacksCannotBeMoved()
    {
        makeFiles("packs", {"Light.pw.toml/in the way"});
        writeRecord(QDir("packs/.index"), recordNamed("Light", "light.zip"));
        ShaderPackFolderModel list(QDir("packs"), nullptr, true, true);
        QSignalSpy updates(&list, &ResourceFolderModel::updateFinished);
        list.startWatching();
        QVERIFY(updates.wait());
        // The wait before this took the update that startWatching() causes. Another one would mean
        // that the failed move had touched the folder.
        QVERIFY(!updates.wait(200));
    }
};

// Pixmaps need a GUI application, so the variant without one would not do here.
QTEST_MAIN(tst_PackFolderModels)
#include "tst_PackFolderModels.moc"
