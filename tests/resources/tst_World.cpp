// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileTree.h"
#include "formats/NbtText.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"
#include "kit/TestArchive.h"
#include "kit/TestWorld.h"
#include "resources/LevelData.h"
#include "resources/World.h"

#include <QTest>

#include <limits>

namespace {

// Checks how a World is read from a folder or an archive, and how it is installed, renamed and
// deleted. Tests write a "level.dat" or an archive below the temporary data, open it by a relative
// path and compare what the World tells or what the disk holds afterwards. Many of them force a
// failure, such as a full disk, an abort or vanishing files, and then require that the disk is as
// it was. Relative paths lead into the folder of m_data, so that has to exist before anything is
// written.
World worldAt(const QString& path)
{
    return World(QFileInfo(path));
}

/// Creates a world with these values in its "level.dat".
World worldWith(std::initializer_list<std::pair<std::string, nbt::value_initializer>> data)
{
    // Each call overwrites the same file, so one test can go through several sets of tags. Other
    // files in "folder" stay, which the test of the seeds relies on.
    FS::write("folder/level.dat", levelDat(data));
    return worldAt("folder");
}

// Returns the whole tree with "Data" still inside, so that a test can also compare tags beside
// "Data".
std::unique_ptr<nbt::tag_compound> levelDataOf(const QString& world)
{
    return parseLevelDat(getDatDataFromFS(QFileInfo(world), "level.dat"));
}

} // namespace

class tst_World : public QObject
{
    Q_OBJECT

private:
    std::unique_ptr<TemporaryData> m_data;

private slots:
    void init() { m_data = std::make_unique<TemporaryData>(); }
    // Without this, init() would create the new data while the old one still exists, as an
    // assignment destroys the old object last.
    void cleanup() { m_data.reset(); }

    void readsWhatTheGameTells()
    {
        makeWorld("folder", nbt::encodeText("Caf\u00e9 \U0001f3f0"));
        FS::write("folder/icon.png", "x");
        // QFileInfo gives an empty file name for a path that ends with a slash, yet folderName()
        // must still be "folder".
        const World world = worldAt("folder/");
        QVERIFY(world.isValid());
        QCOMPARE(world.name(), "Caf\u00e9 \U0001f3f0");
        QCOMPARE(world.folderName(), "folder");
        QCOMPARE(world.iconFile(), m_data->path("folder/icon.png"));
        QCOMPARE(world.lastPlayed(), QDateTime::fromSecsSinceEpoch(1'600'000'000));
        QCOMPARE(world.seed(), 42);
        QCOMPARE(world.gameType().toTranslatedString(), "Creative");
    }

    void takesOtherTagsWhereSomeAreMissing()
    {
        LogCapture log;
        const World bare = worldWith({});
        QVERIFY(bare.isValid());
        QCOMPARE(bare.name(), "folder");
        // Without LastPlayed, the time at which the folder was modified takes its place, just as
        // the folder's name replaces LevelName.
        QCOMPARE(bare.lastPlayed(), QFileInfo("folder").lastModified());
        QCOMPARE(bare.gameType().toLogString(), "Undefined");
        // The whole list is compared, so each missing tag must be reported exactly once and in
        // this order.
        QCOMPARE(
            log.texts(QtWarningMsg),
            QStringList({"String NBT tag LevelName could not be found.", "Long NBT tag LastPlayed could not be found.",
                         "Int NBT tag GameType could not be found.", "Long NBT tag RandomSeed could not be found."}));
    }

    void ignoresTagsOfOtherTypes()
    {
        LogCapture log;
        // All four tags exist but have another type than expected, such as a byte for GameType and
        // an int for RandomSeed. They count as unknown, so the seed is 0 and not 7, but unlike
        // missing tags they cause no warning.
        const World odd =
            worldWith({{"LevelName", 5}, {"LastPlayed", "x"}, {"GameType", std::int8_t(1)}, {"RandomSeed", 7}});
        QCOMPARE(odd.name(), "folder");
        QCOMPARE(odd.gameType().toLogString(), "Undefined");
        QCOMPARE(odd.seed(), 0);
        QCOMPARE(log.texts(QtWarningMsg), QStringList());

        // An empty name has the right type and is kept. The folder's name replaces only a
        // LevelName that is missing or no string.
        QCOMPARE(worldWith({{"LevelName", ""}}).name(), "");
        QCOMPARE(worldWith({{"GameType", 7}}).gameType().toTranslatedString(), "Unknown (7)");
        QCOMPARE(worldWith({{"GameType", -1}}).gameType().toLogString(), "Unknown (-1)");
        // The largest possible time must not make the world invalid.
        QVERIFY(worldWith({{"LastPlayed", std::numeric_limits<std::int64_t>::max()}}).isValid());
    }

    void findsTheSeedOfEveryVersion()
    {
        const auto old = std::int64_t(1);
        const auto newer = std::int64_t(2);
        const auto newest = std::int64_t(3);
        // A seed in WorldGenSettings goes before RandomSeed, so 2 wins over 1. If WorldGenSettings
        // is empty or no compound, the result is 1 again.
        QCOMPARE(worldWith({{"RandomSeed", old}, {"WorldGenSettings", compoundOf({{"seed", newer}})}}).seed(), newer);
        QCOMPARE(worldWith({{"RandomSeed", old}, {"WorldGenSettings", compoundOf({})}}).seed(), old);
        QCOMPARE(worldWith({{"RandomSeed", old}, {"WorldGenSettings", 5}}).seed(), old);

        // This file remains for both checks below. A RandomSeed of 1 still wins over the 3 in it,
        // but a RandomSeed of 0 counts as not set and lets the 3 through.
        FS::write("folder/data/minecraft/world_gen_settings.dat",
                  zippedNbt(compoundOf({{"data", compoundOf({{"seed", newest}})}})));
        QCOMPARE(worldWith({{"RandomSeed", old}}).seed(), old);
        QCOMPARE(worldWith({{"RandomSeed", std::int64_t(0)}}).seed(), newest);
    }

    void refusesWhatIsNoLevelData()
    {
        QByteArray large; // "Data" with an array of 128 MiB
        const QByteArray head = QByteArray::fromHex("0a00000a0004446174610700017808000000");
        // The zeros are more than the 134'217'728 bytes that the array claims, so this case cannot
        // fail merely because its data ends too early. Zipped, they take little space on the disk.
        GZip::zip(head + QByteArray(140'000'000, '\0'), large);
        const auto whole = levelDat({{"LevelName", "x"}});
        // Some cases cannot be unpacked at all, others are readable tags in a wrong shape, such as
        // a "Data" that is a number.
        const QByteArray cases[] = {
            "",
            "no gzip",
            whole.first(whole.size() / 2),
            zippedNbt(compoundOf({{"Data", compoundOf({})}}), "named"),
            zippedNbt(compoundOf({})),
            zippedNbt(compoundOf({{"Data", 5}})),
            large,
        };
        for (const QByteArray& levelDat : cases) {
            FS::write("folder/level.dat", levelDat);
            World world = worldAt("folder");
            QVERIFY(!world.isValid());
            // An invalid world must refuse every change. Otherwise destroy() could delete a folder
            // that is no world at all, so the file is compared afterwards.
            QVERIFY(!world.rename("New"));
            QVERIFY(!world.destroy());
            QCOMPARE(FS::read("folder/level.dat"), levelDat);
        }
        QVERIFY(!worldAt("missing").isValid());
        // This makes the file a terabyte long without writing that much. It has to be refused
        // without an attempt to hold it in memory.
        QVERIFY(QFile::resize("folder/level.dat", 1'000'000'000'000));
        QVERIFY(!worldAt("folder").isValid());
    }

    void installsFromArchives()
    {
        const QByteArray data = levelDat({{"LevelName", "My World"}});
        // "My World 2" begins with the same letters as "My World", so comparing paths without the
        // slash after the folder would mix the files of both. The World made from this archive
        // stands for the first one only.
        writeArchive("a.zip", {{"saves/My World/level.dat", data},
                               {"saves/My World/datapacks/first!.zip", "x"},
                               {"saves/My World 2/level.dat", data},
                               {"readme.txt", "x"}});
        const World world = worldAt("a.zip");
        QVERIFY(world.isValid());
        // The tags hold no LastPlayed here, so the time has to come from the archive.
        QCOMPARE(world.lastPlayed(), QDateTime::fromSecsSinceEpoch(1'600'000'000));
        QVERIFY(world.install("saves"));
        // A name given to install() is used for the folder and also written as LevelName, as the
        // check of "Copy" below shows.
        QVERIFY(world.install("saves", "Copy"));
        QCOMPARE(listingOf("saves"),
                 QStringList({"Copy/", "Copy/datapacks/", "Copy/datapacks/first!.zip", "Copy/level.dat", "My World/",
                              "My World/datapacks/", "My World/datapacks/first!.zip", "My World/level.dat"}));
        QCOMPARE(worldAt("saves/Copy").name(), "Copy");
        // rename() changes the object, hence the copy of the const world. A world inside an
        // archive cannot be renamed.
        QVERIFY(!World(world).rename("New"));

        writeArchive("odd.zip", {{"LEVEL.DAT", "no level data"}});
        // For an archive, an entry called "level.dat" in any mix of the two cases seen here is
        // enough to be valid, even if its content is unreadable; the name is then empty. The
        // suffix of the archive itself is stricter, as "a.ZIP" is refused.
        QVERIFY(worldAt("odd.zip").isValid());
        QCOMPARE(worldAt("odd.zip").name(), "");
        QVERIFY(QFile::rename("a.zip", "a.ZIP"));
        QVERIFY(!worldAt("a.ZIP").isValid());
    }

    void namesTheFolderOfAWorldAfterWhatIsKnown()
    {
        const QByteArray old = levelDat({}); // the first versions of the game stored no name
        // The LevelName goes first, so this becomes "My World" and not "New". "level.dat" is not
        // the first entry here, and what comes before it must be installed as well.
        writeArchive("New.zip", {{"data/raids.dat"}, {"level.dat", levelDat({{"LevelName", "My World"}})}});
        // Without a LevelName, the archive gives the name. Only the last suffix is cut off, so
        // "Old 1.2.zip" becomes "Old 1.2".
        writeArchive("Old 1.2.zip", {{"level.dat", old}});
        writeArchive("Damaged.zip", {{"level.dat", "no level data"}});
        // The name of the archive could not tell these two apart, so each takes the name of its
        // own folder.
        writeArchive("Several.zip", {{"saves/World1/level.dat", old}, {"saves/World2/level.dat", old}});
        for (const QString archive : {"New.zip", "Old 1.2.zip", "Damaged.zip", "Several.zip"}) {
            for (const World& world : World::allIn(QFileInfo(archive)))
                QVERIFY(world.install("saves"));
        }
        QCOMPARE(QDir("saves").entryList(QDir::AllEntries | QDir::NoDotAndDotDot),
                 QStringList({"Damaged", "My World", "Old 1.2", "World1", "World2"}));
        QVERIFY(QFile::exists("saves/My World/data/raids.dat"));
    }

    /// Modded games keep a "level.dat" for each dimension, too.
    void takesNoDimensionForAWorld()
    {
        const QByteArray data = levelDat({});
        // One dimension comes before the "level.dat" of its world and one after it, so the result
        // must not depend on the order of the entries. Both belong to "First", and the folders
        // above it are dropped.
        writeArchive("a.zip", {{"backups/1/First/DIM-1/level.dat", data},
                               {"backups/1/First/level.dat", data},
                               {"backups/1/First/DIM2/level.dat", data},
                               {"Second/level.dat", data}});
        for (const World& world : World::allIn(QFileInfo("a.zip")))
            QVERIFY(world.install("saves"));
        QCOMPARE(filesOf("saves"),
                 QStringList({"First/DIM-1/level.dat", "First/DIM2/level.dat", "First/level.dat", "Second/level.dat"}));
    }

    void leavesNoHalfWorldBehind()
    {
        makeWorld("folder", "World");
        writeArchive("a.zip", {{"level.dat", levelDat({{"LevelName", "World"}})}, {"region/r", QByteArray(5000, 'x')}});
        // From a folder directly in "saves", this path leads to "escaped" beside "saves"; from one
        // level deeper, it ends within "saves". The two checks after the loop cover both places.
        writeArchive("evil.zip", {{"level.dat", levelDat({{"LevelName", "World"}})}, {"../../escaped", "x"}});
        writeArchive("damaged.zip", {{"level.dat", levelDat({{"LevelName", "World"}})}, {"last\xc3\xa9"}});
        // The new bytes cannot occur in UTF-8, and being as many as the old ones, they shift
        // nothing else in the archive. The failure thus comes after a good "level.dat".
        damage("damaged.zip", "last\xc3\xa9", "last\xff\xff");
        makeFiles("saves", {"World/mine", ".copy-of a killed launcher/world/file"});
        using namespace std::filesystem;
        // A temporary folder this old must be gone at the end, as the final listing has no place
        // for it.
        last_write_time("saves/.copy-of a killed launcher", file_time_type::clock::now() - std::chrono::hours(72));
        for (const QString container : {"folder", "a.zip"}) {
            const World world = worldAt(container);
            QVERIFY(world.isValid());
            {
                // The block ends the full disk before the next install, which must fail through
                // its callback alone.
                const FullDisk full(900);
                QVERIFY(!world.install("saves"));
            }
            int files = 0;
            QVERIFY(!world.install("saves", {}, [&files] { return ++files >= 2; })); // aborted at the last file
        }
        QVERIFY(!worldAt("evil.zip").install("saves"));
        QVERIFY(!worldAt("damaged.zip").install("saves"));
        // The user's own "World" has the name that each failed install was aiming for, and must
        // survive all of them.
        QCOMPARE(listingOf("saves"), QStringList({"World/", "World/mine"}));
        QVERIFY(!QFile::exists("escaped"));

        // The target is a file, so no world can be put into it.
        QVERIFY(!worldAt("folder").install("folder/level.dat"));
    }

    void letsTheGameSaveWhatWasInstalled()
    {
        const QByteArray data = levelDat({{"LevelName", "World"}});
        // Taken over as they are, these modes would leave a folder that cannot be written to and
        // files that the game cannot save. The folder below has a read-only file for the same
        // reason.
        writeArchive("a.zip", {{.name = "region/", .mode = AE_IFDIR | 0111},
                               {.name = "region/r", .mode = AE_IFREG},
                               {.name = "level.dat", .data = data, .mode = AE_IFREG | 0444}});
        makeWorld("folder", "World");
        QVERIFY(QFile::setPermissions("folder/region/r.0.0.mca", QFile::ReadOwner));
        QDir().mkdir("saves");
        // QFile::exists() returns false for a link to nothing, yet the name is taken. The installs
        // must therefore move on to "World(1)" and "World(2)".
        QVERIFY(QFile::link("missing disk", "saves/World"));
        QVERIFY(worldAt("a.zip").install("saves"));
        QVERIFY(worldAt("folder").install("saves"));
        for (const QString file : {"(1)/level.dat", "(1)/region/r", "(2)/region/r.0.0.mca"})
            QVERIFY(QFileInfo("saves/World" + file).permission(QFile::ReadOwner | QFile::WriteOwner));
    }

    void copiesLinkedPartsToo()
    {
        // A leading dot would hide the installed folder, so it becomes "-hidden".
        makeWorld("folder", ".hidden");
        makeFiles("disk", {"region/r.1.1.mca"});
        QVERIFY(QFile::link(m_data->path("disk"), "folder/DIM1"));
        QVERIFY(worldAt("folder").install("saves"));
        QCOMPARE(contentOf("saves/-hidden/DIM1/region/r.1.1.mca"), "region/r.1.1.mca");
        // The copy must hold the files themselves, or it would break as soon as the linked disk is
        // gone.
        QVERIFY(!QFileInfo("saves/-hidden/DIM1").isSymLink());
    }

    void isCopiedWhileTheGameSavesIt()
    {
        makeWorld("folder", "World");
        makeFiles("folder/data", {"a.tmp", "b.tmp", "c.tmp"});
        // Returning true aborts the copy. This callback deletes files that are waiting to be
        // copied and aborts if "saves/World" is already there. Success thus means that vanished
        // files are tolerated and that the world gets its final name only when it is complete.
        QVERIFY(worldAt("folder").install("saves", {}, [] {
            return QFile::exists("saves/World") /* while incomplete */ || !FS::deletePath("folder/data");
        }));
        // Losing the whole world is different from losing some files and must make the install
        // fail.
        QVERIFY(!worldAt("folder").install("saves", {}, [] { return !FS::deletePath("folder"); }));
        // Hidden entries are included so that a temporary folder left behind would be noticed.
        QCOMPARE(QDir("saves").entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot), QStringList("World"));
        QVERIFY(worldAt("saves/World").isValid());
    }

    void keepsAllOtherTagsWhenItIsRenamed()
    {
        makeWorld("saves/Old", "Old");
        auto expected = levelDataOf("saves/Old");
        // This refers to a part of expected, so the later put() of LevelName changes the tree that
        // is compared.
        auto& data = static_cast<nbt::tag_compound&>(*expected->at("Data").get_tag());
        // The text is not valid UTF-8, so decoding and encoding it again would change it. Tags
        // that the launcher does not know must be written back byte for byte.
        data.put("modded", compoundOf({{"numbers", nbt::tag_long_array({1, 2})}, {"text", "\xed\xa0\xbc"}}));
        expected->put("fml", compoundOf({{"x", 1.5}}));
        FS::write("saves/Old/level.dat", zippedNbt(*expected));

        const QString name = "New/World: Caf\u00e9";
        World world = worldAt("saves/Old");
        QVERIFY(world.rename(name));
        QCOMPARE(world.name(), name);
        // "/" and ":" cannot stay in the folder's name and become "-", while the LevelName keeps
        // them.
        const QString folder = "saves/New-World- Caf\u00e9";
        QCOMPARE(worldAt(folder).name(), name);
        data.put("LevelName", nbt::encodeText(name));
        QVERIFY(*levelDataOf(folder) == *expected);

        // The world's own folder counts as taken, so the same name again moves it to "(1)" and
        // leaves no second folder.
        QVERIFY(worldAt(folder).rename(name));
        QCOMPARE(QDir("saves").entryList(QDir::AllEntries | QDir::NoDotAndDotDot),
                 QStringList("New-World- Caf\u00e9(1)"));
    }

    void staysAsItWasWhenItCannotBeRenamed()
    {
        makeWorld("saves/World", "World");
        const QByteArray levelDat = FS::read("saves/World/level.dat");
        const QStringList files = listingOf("saves");
        World world = worldAt("saves/World");
        {
            const FullDisk full;
            QVERIFY(!world.rename("New"));
        }
        // NBT stores the length of a string in 16 bits, so at most 65'535 bytes fit and 70'000
        // letters cannot be written. The object, the file and the folder must all keep the old
        // name.
        QVERIFY(!world.rename(QString(70'000, 'x')));
        QCOMPARE(world.name(), "World");
        QCOMPARE(FS::read("saves/World/level.dat"), levelDat);
        QCOMPARE(listingOf("saves"), files);
    }

    void removesOnlyTheLinkToAWorld()
    {
        makeWorld("real", "World");
        makeWorld("saves/World", "World");
        QVERIFY(QFile::link(m_data->path("real"), "saves/linked"));
        const QStringList files = listingOf("real");
        QVERIFY(worldAt("saves/linked").isSymLinkUnder(m_data->path()));
        QVERIFY(!worldAt("saves/World").isSymLinkUnder(m_data->path()));

        // The trash lies below XDG_DATA_HOME. Nothing can be created below "/dev/null", so
        // destroy() has to delete directly in the first round, while the second round expects the
        // world in the trash.
        for (const QString& home : {QString("/dev/null/x"), m_data->path("home")}) { // the first one prevents any trash
            qputenv("XDG_DATA_HOME", home.toUtf8());
            // With a slash at its end, the path leads through the link to the real world. Only the
            // link may go, which the listing of "real" proves.
            const bool isLinkGone = worldAt("saves/linked/").destroy();
            const bool isWorldGone = worldAt("saves/World").destroy();
            // The variable is reset before any check, since a failing QVERIFY leaves the function
            // and would pass it on to later tests.
            qunsetenv("XDG_DATA_HOME");
            QVERIFY(isLinkGone && isWorldGone);
            QCOMPARE(listingOf("saves"), QStringList());
            QCOMPARE(listingOf("real"), files);
            QCOMPARE(QFile::exists("home/Trash/files/World/level.dat"), home == m_data->path("home"));

            // Both were just deleted and are needed again for the next round.
            makeWorld("saves/World", "World");
            QVERIFY(QFile::link(m_data->path("real"), "saves/linked"));
        }
    }

    void losesItsIcon()
    {
        makeWorld("folder", "World");
        QVERIFY(!worldAt("folder").resetIcon());
        FS::write("folder/icon.png", "x");
        World world = worldAt("folder");
        QVERIFY(world.resetIcon());
        QCOMPARE(world.iconFile(), "");
        QVERIFY(!QFile::exists("folder/icon.png"));
        QVERIFY(!world.isMoreThanOneHardLink());
        // Hard links share their files with "folder", so the same World object must now notice a
        // second link.
        QVERIFY(FS::create_link("folder", "linked").setUseHardLinks(true)());
        QVERIFY(world.isMoreThanOneHardLink());
    }
};

QTEST_GUILESS_MAIN(tst_World)
#include "tst_World.moc"
