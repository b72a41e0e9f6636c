// SPDX-License-Identifier: GPL-3.0-or-later
#include "InstanceFolders.h"
#include "appearance/IconList.h"
#include "core/FileSystem.h"
#include "core/INIFile.h"
#include "instances/InstanceCommands.h"
#include "instances/InstanceImportTask.h"
#include "instances/InstanceList.h"
#include "instances/InstanceQuestions.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/HttpServer.h"
#include "kit/ScriptedTask.h"
#include "kit/TestArchive.h"
#include "kit/TestServices.h"
#include "modplatform/PlatformRecords.h"
#include "net/HttpMetaCache.h"

#include <QBuffer>
#include <QImage>
#include <QSignalSpy>
#include <QTest>

namespace {

// Returns a PNG of one colour. PNG is lossless, so the tests can compare exact pixels, and equal
// colours give equal bytes.
QByteArray picture(Qt::GlobalColor color)
{
    QImage image(4, 4, QImage::Format_RGB32);
    image.fill(color);
    QByteArray bytes;
    // QImage::save() opens the buffer itself, and what it writes goes straight into the byte
    // array.
    QBuffer buffer(&bytes);
    image.save(&buffer, "png");
    return bytes;
}

} // namespace

/// Answers the question about the commands that came with an instance.
class CommandsQuestion : public InstanceQuestions
{
public:
    // The answer is a function so that a test can not only reply, but also look at the commands or
    // do something drastic while the task is waiting.
    explicit CommandsQuestion(std::function<bool(const QStringList& commands)> answer) : m_answer(std::move(answer)) {}
    bool askIfShouldKeepCommands(QWidget*, const QList<InstanceCommand>& commands) override
    {
        QStringList texts;
        for (const InstanceCommand& command : commands)
            texts += command.text;
        return m_answer(texts);
    }

private:
    // Tests capture their local variables by reference here, so it must not be called after the
    // test function has returned. cleanup() takes the question away in time.
    const std::function<bool(const QStringList&)> m_answer;
};

// Takes the place of a platform's installer. It installs nothing and succeeds at once, but first
// claims to override the instance "old", so that a test can see whether the import task passes
// this on.
class FakeInstaller : public InstanceTask
{
protected:
    void executeTask() override
    {
        setOverridesExisting(true, "old");
        emitSucceeded();
    }
};

// Checks how an archive or a link becomes an instance in the staging folder. Most tests write an
// archive into the working directory, run a task from makeTask() to its end and then look at the
// folder, at the instance opened from it or at the reason of the failure. The installers, the
// maker of the game files task and the current question are static, so a test sets them before it
// starts the task, and cleanup() clears them.
class tst_InstanceImportTask : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_folders = std::make_unique<InstanceFolders>();
        m_services = std::make_unique<TestServices>();
        m_icons = std::make_unique<IconList>(QStringList(), "icons");
        m_cache = std::make_unique<HttpMetaCache>();
        m_cache->addBase("general", QDir("cache").absolutePath());
        // The services get plain pointers. The icons and the cache still belong to this class,
        // which must keep them alive as long as the services.
        m_services->m_icons = m_icons.get();
        m_services->m_metacache = m_cache.get();
    }
    void cleanup()
    {
        // The question and the functions below are static and may refer to local variables of the
        // test that has just ended, so they must not reach the next one.
        InstanceQuestions::setCurrent(nullptr);
        InstanceImportTask::s_installers.clear();
        InstanceImportTask::s_makeGameFilesTask = {};
        // The services go before the cache and the icons that they point to. Left to the
        // destructor, the order would be the other way round, as members are destroyed in reverse
        // order of declaration.
        m_services.reset();
        m_cache.reset();
        m_icons.reset();
        m_folders.reset();
    }

    void recognizesArchives_data()
    {
        QTest::addColumn<QByteArrayList>("entries");
        QTest::addColumn<PackKind>("kind");
        QTest::newRow("Modrinth") << QByteArrayList{"a", "modrinth.index.json"} << PackKind::Modrinth;
        QTest::newRow("Technic, old") << QByteArrayList{"bin/modpack.jar"} << PackKind::Technic;
        QTest::newRow("Technic, new") << QByteArrayList{"bin/version.json"} << PackKind::Technic;
        // A manifest at the top wins over an instance.cfg, be it beside it or, as in the next row,
        // deeper and earlier in the archive.
        QTest::newRow("CurseForge") << QByteArrayList{"manifest.json", "instance.cfg"} << PackKind::Flame;
        QTest::newRow("instance inside") << QByteArrayList{"overrides/instance.cfg", "manifest.json"}
                                         << PackKind::Flame;
        // The Technic file wins even over a manifest at the top, although it comes with an
        // instance.cfg as well.
        QTest::newRow("Technic with a manifest")
            << QByteArrayList{"bin/modpack.jar", "config/instance.cfg", "manifest.json"} << PackKind::Technic;
        // The manifest counts only at the top of the archive, and the next row shows that upper
        // and lower case matter.
        QTest::newRow("manifest deeper") << QByteArrayList{"pack/manifest.json"} << PackKind::Unknown;
        QTest::newRow("other case") << QByteArrayList{"Instance.cfg"} << PackKind::Unknown;
    }
    void recognizesArchives()
    {
        QFETCH(QByteArrayList, entries);
        QFETCH(PackKind, kind);
        // Each platform gets an installer that succeeds, so the result depends only on how the
        // archive was recognized.
        for (const PackKind pack : {PackKind::Modrinth, PackKind::Technic, PackKind::Flame})
            InstanceImportTask::s_installers[pack] = [](const ExtractedPack&) {
                return std::make_unique<FakeInstaller>();
            };
        QList<ArchivedEntry> archived;
        for (const QByteArray& name : entries)
            archived << ArchivedEntry{name, "text"};
        writeArchive("pack.zip", archived);
        const auto task = import("pack.zip");
        QCOMPARE(task->kind(), kind);
        QCOMPARE(task->failReason(),
                 kind == PackKind::Unknown ? "Archive does not contain a recognized modpack type." : "");

        // With the id of an existing instance, the import is an update. Technic packs are refused
        // then, although their installer would succeed.
        const auto update = makeTask("pack.zip", {{"original_instance_id", "old"}});
        run(*update);
        QCOMPARE(update->wasSuccessful(), kind == PackKind::Modrinth || kind == PackKind::Flame);
    }

    void refusesWhatIsNoArchive()
    {
        makeFiles(".", {"pack.zip"});
        QCOMPARE(import("pack.zip")->failReason(),
                 "Unable to open supplied modpack zip file.\nUnrecognized archive format");
        QCOMPARE(import("missing.zip")->failReason(),
                 "Unable to open supplied modpack zip file.\nNo such file or directory");
        // The 120 bytes that are left are enough to open the archive and to find instance.cfg. The
        // import gets as far as extracting and fails at the header of a later entry.
        writeArchive("cut.zip", {{"instance.cfg", "[General]\n"}, {"minecraft/options.txt", "text"}});
        QVERIFY(QFile::resize("cut.zip", 120));
        QCOMPARE(import("cut.zip")->failReason(),
                 "Failed to extract modpack\nFailed to enumerate files in archive\nTruncated ZIP file header");
        // One byte over the limit. The line breaks compress to almost nothing, so it is the
        // unpacked size that counts, and such a file is not taken for the settings of an instance.
        writeArchive("small.tar.gz", {{"instance.cfg", QByteArray(INIFile::maxFileSize + 1, '\n')}});
        QCOMPARE(import("small.tar.gz")->failReason(), "Archive does not contain a recognized modpack type.");
    }

    void acceptsLongSettingsOnlyAsNotes()
    {
        // Two of these are longer than FS::maxReadSize, while one alone is well below it. Joined
        // by an escaped line break, they make notes that are accepted.
        const QByteArray line(FS::maxReadSize / 2 + 1, 'x');
        writeArchive("pack.tar.gz", {{"instance.cfg", "[General]\nConfigVersion=1.3\nnotes=" + line + "\\n" + line}});
        QVERIFY(import("pack.tar.gz")->wasSuccessful());
        // Both lines and the line break between them, which is one character once it is unescaped.
        QCOMPARE(m_folders->open("staging")->notes().size(), 2 * line.size() + 1);
        // Each line break takes two characters here, so the text has only about half of
        // FS::maxReadSize and is still refused. So are notes without a break and Java arguments of
        // that length.
        const QByteArray emptyLines = QByteArray("\\n").repeated(FS::maxReadSize / 4 + 1);
        for (const QByteArray& text : {"notes=" + line + line, "notes=" + emptyLines, "JvmArgs=" + line + line}) {
            writeArchive("pack.tar.gz", {{"instance.cfg", "[General]\nConfigVersion=1.3\n" + text}});
            QCOMPARE(import("pack.tar.gz")->failReason(), "Archive does not contain a recognized modpack type.");
        }
    }

    void extractsTheFolderOfTheInstance_data()
    {
        // The folder in the archive that holds instance.cfg, with and without a leading "./" and
        // up to two levels deep.
        QTest::addColumn<QByteArray>("folder");
        for (const char* folder : {"", "./", "pack/", "./pack/", "a/b/"})
            QTest::newRow(folder) << QByteArray(folder);
    }
    void extractsTheFolderOfTheInstance()
    {
        QFETCH(QByteArray, folder);
        // A third value makes the entry a symbolic link to that target. The link to options.txt
        // arrives, while the two links to "patches", for which there is no entry, do not.
        QList<ArchivedEntry> entries = {{folder + "instance.cfg", "[General]\n"},
                                        {folder + "minecraft/options.txt"},
                                        {folder + "minecraft/copy", {}, "options.txt"},
                                        {folder + "minecraft/config", {}, "../patches"},
                                        {folder + "mods", {}, "patches"}};
        // Adds a neighbour whose name begins like the folder: for "pack/" this is "pack2/file". It
        // must stay out, which a comparison without the slash would miss. The rows "" and "./"
        // have no folder name to extend.
        if (!QDir::cleanPath(folder).isEmpty() && folder != "./")
            entries += {folder.chopped(1) + "2/file"};
        // It comes first in the archive, so taking the first instance.cfg would pick the wrong
        // folder. The one nearest to the top has to win.
        entries.prepend({folder + "minecraft/old/instance.cfg"}); // an old instance that the player keeps inside
        writeArchive("pack.tar.gz", entries);
        QVERIFY(import("pack.tar.gz")->wasSuccessful());
        // The listing is the same for all rows, as the path up to the folder of the instance is
        // cut off.
        QCOMPARE(listingOf(staging()),
                 QStringList({"instance.cfg", "minecraft/", "minecraft/copy -> options.txt", "minecraft/old/",
                              "minecraft/old/instance.cfg", "minecraft/options.txt"}));
    }

    void makesAnInstanceOfItsOwn()
    {
        // These settings mix what belongs to the old instance, such as its uuid, play time, links
        // and shortcuts, with JvmArgs, which the new instance should keep.
        writeArchive("pack.zip", {{"instance.cfg", "[General]\n"
                                                   "ConfigVersion=1.3\n"
                                                   "name=Old\n"
                                                   "uuid=0123\n"
                                                   "totalTimePlayed=50\n"
                                                   "lastTimePlayed=5\n"
                                                   "JvmArgs=-Xss1M\n"
                                                   "linkedInstances=\"[\\\"x\\\"]\"\n"
                                                   "shortcuts=\"[{\\\"name\\\":\\\"x\\\",\\\"filePath\\\":\\\"/\\\","
                                                   "\\\"target\\\":0}]\"\n"
                                                   "[UI]\n"
                                                   "mods_Page\\Columns=AAAA\n"}});
        QVERIFY(import("pack.zip")->wasSuccessful());
        const auto instance = m_folders->open("staging");
        QCOMPARE(instance->name(), "Pack 1.0");
        // A new uuid has 32 characters, so "0123" was replaced and not just kept.
        QCOMPARE(instance->uuid().size(), 32);
        QCOMPARE(instance->totalTimePlayed(), 0);
        QCOMPARE(instance->lastTimePlayed(), 0);
        QVERIFY(instance->shortcuts().isEmpty());
        QVERIFY(instance->getLinkedInstances().isEmpty());
        // The default is empty, so the value that comes back can only be from the file. For the
        // columns below it is the reverse: getting the default shows that the entry is gone.
        instance->settings()->registerSetting("JvmArgs", "");
        QCOMPARE(instance->settings()->get("JvmArgs"), "-Xss1M");
        instance->settings()->registerSetting("UI/mods_Page/Columns", "");
        QCOMPARE(instance->settings()->get("UI/mods_Page/Columns"), "");
    }

    void showsCommandsBeforeThereIsAnInstance_data()
    {
        QTest::addColumn<QByteArray>("settings");
        QTest::addColumn<bool>("isOfficial");
        QTest::addColumn<bool>("isKept");
        QTest::addColumn<QStringList>("shown");
        QTest::addColumn<QString>("command");
        // The command is only compared as text. When it is dropped, the instance falls back to
        // "global command".
        const QByteArray command = "OverrideCommands=true\nPreLaunchCommand=touch pwned\n";
        QTest::newRow("kept") << command << false << true << QStringList("touch pwned") << "touch pwned";
        QTest::newRow("refused") << command << false << false << QStringList("touch pwned") << "global command";
        // Nobody is asked about an official pack. The list of shown commands stays empty, and the
        // command is kept although the answer would have been no.
        QTest::newRow("official pack") << command << true << false << QStringList() << "touch pwned";
        // Settings that override something other than commands raise no question.
        QTest::newRow("none") << QByteArray("JvmArgs=-Xmx4G\nOverrideJavaArgs=true\n") << false << false
                              << QStringList() << "global command";
    }
    void showsCommandsBeforeThereIsAnInstance()
    {
        QFETCH(QByteArray, settings);
        QFETCH(bool, isOfficial);
        QFETCH(bool, isKept);
        // Filled only by the question, so an empty list also means that nobody was asked.
        QStringList shown;
        InstanceQuestions::setCurrent(std::make_unique<CommandsQuestion>([&](const QStringList& commands) {
            shown = commands;
            return isKept;
        }));
        writeArchive("pack.zip", {{"instance.cfg", "[General]\nConfigVersion=1.3\n" + settings}});
        const auto task = makeTask("pack.zip");
        // Has to be set before the start, because the question comes up during the run.
        if (isOfficial)
            task->setCommandsTrusted();
        run(*task);
        QVERIFY(task->wasSuccessful());
        QTEST(shown, "shown");
        QTEST(m_folders->open("staging")->getPreLaunchCommand(), "command");
    }

    void mayVanishWhileItAsks()
    {
        writeArchive("pack.zip", {{"instance.cfg", "[General]\nOverrideCommands=true\nPreLaunchCommand=a\n"}});
        // The test gives up ownership, since the question deletes the task. The QPointer becomes
        // null then, which is what the wait below looks for.
        QPointer<Task> task = makeTask("pack.zip").release();
        InstanceQuestions::setCurrent(std::make_unique<CommandsQuestion>([&](const QStringList&) {
            delete task;
            // Success counts as the answer "keep them". The task that gets this answer is gone by
            // now, so nothing may touch its members or write the settings, which could bring the
            // folder back.
            return FS::deletePath(staging());
        }));
        task->start();
        QTRY_VERIFY(!task);
        QVERIFY(!QFileInfo::exists(staging()));
    }

    void endsWithTheLauncherWhileItAsks()
    {
        writeArchive("pack.zip", {{"instance.cfg", "[General]\nOverrideCommands=true\nPreLaunchCommand=a\n"}});
        InstanceQuestions::setCurrent(std::make_unique<CommandsQuestion>([this](const QStringList&) {
            // Once the launcher is ending, the answer no longer counts as a refusal. The import is
            // aborted instead of going on without the commands.
            m_services->setEnding();
            return false;
        }));
        QVERIFY(import("pack.zip")->wasAborted());
    }

    void failsWhenItCannotSaveTheSettings()
    {
        writeArchive("pack.zip", {{"instance.cfg", "[General]\nConfigVersion=1.3\nshortcuts=x\n"}});
        // The extracted file has 10 + 18 + 12 = 40 bytes, so it fits. The limit is set after the
        // archive is written, which would not fit.
        const FullDisk disk(60); // enough for the extracted file, but not for the new one
        QCOMPARE(import("pack.zip")->failReason(), "The settings of the instance could not be saved.\nFile too large");
    }

    void staysWhenItsGameCannotBeHad()
    {
        InstanceImportTask::s_makeGameFilesTask = [](SettingsObject*, const QString& folder) {
            return std::make_unique<ScriptedTask>([folder](ScriptedTask& task) {
                // The reason depends on whether the settings are there already, so "No internet"
                // in the warning also proves that the instance is complete before its game is
                // fetched.
                task.emitFailed(QFileInfo::exists(folder + "/instance.cfg") ? "No internet" : "No instance");
            });
        };
        writeArchive("pack.zip", {{"instance.cfg", "[General]\n"}});
        const auto task = import("pack.zip");
        // The failure of the game files becomes a warning, and the import itself still succeeds.
        QVERIFY(task->wasSuccessful());
        QCOMPARE(task->warnings().join('\n'),
                 "No internet\n\nThe instance has been imported, but its first launch needs the internet.");
        // The maker of the task is still set and its task would fail as before, so the absence of
        // warnings shows that this type of instance is left alone.
        writeArchive("pack.zip", {{"instance.cfg", "[General]\nConfigVersion=1.3\nInstanceType=Unknown\n"}});
        QVERIFY(import("pack.zip")->warnings().isEmpty()); // only the launcher of that type knows what is missing
    }

    void letsThePlayerSkipTheGame()
    {
        InstanceImportTask::s_makeGameFilesTask = [](SettingsObject*, const QString&) {
            // This task only names its button and then stays unfinished, so the import is waiting
            // for it when the test aborts.
            auto game = std::make_unique<ScriptedTask>([](ScriptedTask& task) { task.setAbortButtonText("Skip"); });
            // Aborting ends the game files with success and not as aborted. This lets the import
            // finish as a success without them.
            game->m_onAbort = [](ScriptedTask& task) {
                task.emitSucceeded();
                return true;
            };
            return game;
        };
        writeArchive("pack.zip", {{"instance.cfg", "[General]\n"}});
        const auto task = makeTask("pack.zip");
        const QSignalSpy texts(task.get(), &Task::abortButtonTextChanged);
        task->start();
        // The text of the inner task must come through to the import task. Waiting for it also
        // makes sure that abort() meets the running game task.
        QTRY_COMPARE(texts, QList<QVariantList>{{"Skip"}});
        QVERIFY(task->abort() && task->wasSuccessful());
    }

    void bringsTheInstanceIntoTheList()
    {
        writeArchive("pack.zip", {{"a/instance.cfg", "[General]\nname=Old\n"}, {"a/minecraft/options.txt"}});
        InstanceList list(m_folders->settings(), "instances");
        list.loadList();
        // The list wraps the import in a task of its own, which moves the finished instance from
        // staging into the instance folder and adds it to the list.
        const std::unique_ptr<Task> staging = list.wrapInstanceTask(makeTask("pack.zip"));
        run(*staging);
        QCOMPARE(staging->failReason(), "");
        QCOMPARE(list.count(), 1);
        // The folder is named after the pack without its version, while the shown name has both.
        // "Old" from the archive is used for neither.
        QCOMPARE(list.at(0)->id(), "Pack");
        QCOMPARE(list.at(0)->name(), "Pack 1.0");
        QVERIFY(QFileInfo::exists(m_folders->path("Pack/minecraft/options.txt")));
    }

    void mayVanishWhileItLooksIntoTheArchive()
    {
        writeArchive("pack.zip", {{"a"}, {"b"}, {"instance.cfg"}});
        QPointer<Task> task = makeTask("pack.zip").release();
        const auto vanish = [task] { delete task; };
        // Queued before the start, so it runs as soon as the event loop does, when a worker thread
        // may still be reading the archive.
        QMetaObject::invokeMethod(this, vanish, Qt::QueuedConnection);
        task->start();
        QTRY_VERIFY(!task);
        // The worker can outlive the task. Only after it has ended is it certain that it has not
        // created the staging folder.
        QVERIFY(QThreadPool::globalInstance()->waitForDone());
        QVERIFY(!QFileInfo::exists(staging()));
    }

    void installsTheIcon_data()
    {
        QTest::addColumn<QString>("key");
        QTest::addColumn<QByteArray>("file");
        QTest::addColumn<QString>("chosen");
        QTest::addColumn<QString>("iconKey");
        QTest::addColumn<QColor>("shown"); ///< red: the player's own "my"; green: the icon that came with the instance
        const auto row = [](const char* title, const QString& key, const QByteArray& file, const QString& iconKey,
                            const QColor& shown, const QString& chosen = "default") {
            QTest::newRow(title) << key << file << chosen << iconKey << shown;
        };
        row("named", "your", "your.png", "your", Qt::green);
        // The key "my" belongs to an icon of the player, so the new one gets a free key and leaves
        // the old one alone. The next two rows do the same with the other places where an icon may
        // lie.
        row("taken", "my", "my.png", "my 2", Qt::green);
        row("icon.png", "my", "icon.png", "my 2", Qt::green);
        row("override", "my", "overrides/icon.png", "my 2", Qt::green);
        // Without a matching file nothing is installed. The key stays and shows the player's own
        // icon of that name.
        row("missing", "my", "other.png", "my", Qt::red);
        // A choice by the player wins over the archive. The icon that came along is not installed,
        // and the invalid colour stands for a key without an icon.
        row("chosen", "my", "my.png", "steve", {}, "steve");
        // The key becomes a file name, so it must not lead out of the icon folder: the first dot
        // and both slashes turn into dashes. The next row does this with a colon, and the file is
        // still found by its original name.
        row("path", "../a/b", "icon.png", "-.-a-b", Qt::green);
        row("no file name", "a: b", "a: b.png", "a- b", Qt::green);
        // An icon called "default" would change all instances without an icon of their own, so it
        // is not installed.
        row("of all others", "default", "icon.png", "default", {});
    }
    void installsTheIcon()
    {
        QFETCH(QString, key);
        QFETCH(QByteArray, file);
        QFETCH(QString, chosen);
        QFETCH(QString, iconKey);
        FS::write("icons/my.png", picture(Qt::red));
        // Tells the list about the new file directly, instead of waiting for a folder watch.
        m_icons->directoryChanged("icons");

        writeArchive("pack.zip", {{"instance.cfg", "[General]\niconKey=" + key.toUtf8()}, {file, picture(Qt::green)}});
        auto task = makeTask("pack.zip");
        // "default" means that the player has not chosen, and only then is the key from the
        // archive used.
        task->setIconKey(chosen);
        run(*task);
        QVERIFY(task->wasSuccessful());
        QCOMPARE(m_folders->open("staging")->iconKey(), iconKey);
        const QIcon icon = m_icons->getIcon(iconKey);
        QTEST(icon.isNull() ? QColor() : icon.pixmap(4).toImage().pixelColor(2, 2), "shown");
        // Whatever was installed, the player's own file must keep its exact bytes.
        QCOMPARE(FS::read("icons/my.png"), picture(Qt::red));
    }

    void mendsPermissions()
    {
        // The owner may not write to the first folder, has no rights at all to "locked" and to the
        // settings, and may only read the last file. Both folders come before their contents, so
        // extracting needs more rights than the archive grants.
        writeArchive("pack.tar", {{.name = "a/", .mode = AE_IFDIR | 0550},
                                  {.name = "a/instance.cfg", .data = "[General]\n", .mode = AE_IFREG | 0040},
                                  {.name = "a/locked/", .mode = AE_IFDIR | 0050},
                                  {.name = "a/locked/file", .mode = AE_IFREG | 0400}});
        QVERIFY(import("pack.tar")->wasSuccessful());
        QVERIFY(QFileInfo(staging()).permission(QFile::WriteOwner)); // without this, the folder cannot be moved
        QVERIFY(QFileInfo(staging() + "/instance.cfg").permission(QFile::ReadOwner | QFile::WriteOwner));
        // A folder also needs the right to execute, or its files could not be reached.
        QVERIFY(QFileInfo(staging() + "/locked").permission(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
        QVERIFY(QFileInfo(staging() + "/locked/file").permission(QFile::ReadOwner | QFile::WriteOwner));
    }

    void handsPacksToTheirInstallers_data()
    {
        using Info = QMap<QString, QString>;
        QTest::addColumn<PackKind>("kind");
        QTest::addColumn<QByteArray>("entry");
        QTest::addColumn<Info>("info");
        // In this order: the pack, its version and the existing instance.
        QTest::addColumn<QStringList>("ids");
        QTest::addColumn<QString>("iconKey");
        const Info info{{"pack_id", "p"}, {"pack_version_id", "v"}, {"original_instance_id", "i"}};
        // A Technic pack takes nothing from the path of the file and keeps the default icon. The
        // other kinds install the icon.png under a key made from the platform and the name.
        QTest::newRow("Technic") << PackKind::Technic << QByteArray("bin/version.json") << Info()
                                 << QStringList{"", "", ""} << "default";
        QTest::newRow("CurseForge") << PackKind::Flame << QByteArray("manifest.json") << info
                                    << QStringList{"p", "v", "i"} << "Flame_Pack 1.0_Icon";
        QTest::newRow("Modrinth") << PackKind::Modrinth << QByteArray("modrinth.index.json") << info
                                  << QStringList{"p", "v", "i"} << "Modrinth_Pack 1.0_Icon";
        // Without further information, the id is taken from the path, which the test gives the
        // form of a Modrinth link: data/ABC/versions/pack.zip yields "ABC". It has no folder for
        // the version, so that stays empty.
        QTest::newRow("Modrinth file") << PackKind::Modrinth << QByteArray("modrinth.index.json") << Info()
                                       << QStringList{"ABC", "", ""} << "Modrinth_Pack 1.0_Icon";
        // The link wins over the path of the local file: data/DEF/versions/1/ gives "DEF" and "1",
        // and "ABC" is not used.
        QTest::newRow("downloaded Modrinth file")
            << PackKind::Modrinth << QByteArray("modrinth.index.json")
            << Info{{"link", "https://cdn.modrinth.com/data/DEF/versions/1/pack.mrpack"}} << QStringList{"DEF", "1", ""}
            << "Modrinth_Pack 1.0_Icon";
    }
    void handsPacksToTheirInstallers()
    {
        QFETCH(PackKind, kind);
        QFETCH(QByteArray, entry);
        using Info = QMap<QString, QString>;
        QFETCH(Info, info);
        // The installer belongs to the import task. This becomes null if the task drops it, so the
        // check after the run also shows that it is still alive.
        QPointer<FakeInstaller> installer;
        InstanceImportTask::s_installers[kind] = [&](const ExtractedPack& pack) {
            // The test macros leave a function with a plain return, which does not fit one that
            // returns a task. The inner function returns nothing, so they can be used in it.
            [&] {
                QCOMPARE(pack.stagingFolder, staging());
                QCOMPARE(pack.globalSettings, m_folders->settings());
                QVERIFY(pack.isTrusted);
                QTEST(QStringList({pack.packId, pack.versionId, pack.existingInstanceId}), "ids");
            }();
            auto task = std::make_unique<FakeInstaller>();
            installer = task.get();
            return task;
        };

        QDir().mkpath("data/ABC/versions");
        writeArchive("data/ABC/versions/pack.zip", {{entry}, {"icon.png", picture(Qt::green)}});
        auto task = makeTask("data/ABC/versions/pack.zip", std::move(info));
        // These two differ from what prepared() leaves, so finding them in the installer shows
        // that they were passed on.
        task->setGroupName("A");
        task->setConfirmsUpdate(false);
        run(*task);
        QVERIFY(task->wasSuccessful());
        QVERIFY(installer);
        QCOMPARE(installer->stagingFolder(), staging());
        QCOMPARE(installer->globalSettings(), m_folders->settings());
        QCOMPARE(installer->name(), "Pack 1.0");
        QCOMPARE(installer->groupName(), "A");
        QVERIFY(!installer->confirmsUpdate());
        QTEST(installer->iconKey(), "iconKey");
        // This goes the other way: what the installer has found out about the existing instance
        // must reach whoever started the import.
        QVERIFY(task->overridesExisting());
        QCOMPARE(task->existingInstanceId(), "old");
        // Technic packs hold the contents of the game folder, so they are unpacked one level
        // deeper than the others.
        QVERIFY(QFileInfo::exists(staging() + (kind == PackKind::Technic ? "/minecraft/" : "/") + entry));
    }

    void downloadsLinksAnew()
    {
        HttpServer server;
        writeArchive("old.zip", {{"instance.cfg", "[General]\n"}, {"old"}});
        writeArchive("new.zip", {{"instance.cfg", "[General]\n"}, {"new"}});
        const auto served = [](const QString& path) {
            // The answer may be cached for 1000 seconds, so a download that relied on this would
            // get the old archive in the second round.
            return Answer(FS::read(path)).with("ETag", path.toLatin1()).with("Cache-Control", "max-age=1000");
        };
        server.answers("/pack.zip", {served("old.zip"), served("new.zip")});
        for (const char* file : {"old", "new"}) {
            const auto task = import(server.url("/pack.zip"));
            QVERIFY(task->wasSuccessful());
            QCOMPARE(task->getProgress(), QFileInfo(QString(file) + ".zip").size());
            QVERIFY(QFileInfo::exists(staging() + '/' + file));
            // The second round starts without a staging folder, so the file "new" can only come
            // from the second archive.
            FS::deletePath(staging());
        }
    }

    void checksWhatAPlatformOffers_data()
    {
        QTest::addColumn<QString>("hashType");
        QTest::addColumn<QString>("hash");
        QTest::addColumn<bool>("isTaken");
        // Computed from a second archive with the same contents as the one served later, so
        // archiveOf() has to give the same bytes each time.
        const QByteArray digest = QCryptographicHash::hash(archiveOf({{"manifest.json"}}), QCryptographicHash::Sha1);
        QTest::newRow("right") << "sha1" << QString(digest.toHex()) << true;
        // A SHA-1 has 20 bytes or 40 hexadecimal digits, so this one is well formed and can be
        // compared. It is the only row that is refused. The others are too short, not hexadecimal
        // or of an unknown kind, so there is nothing to compare with.
        QTest::newRow("wrong") << "sha1" << QString(40, '0') << false;
        QTest::newRow("cut off") << "sha1" << QString(38, '0') << true;
        QTest::newRow("no digest") << "sha1" << QString(40, 'x') << true;
        QTest::newRow("unknown kind") << "sha0" << QString(40, '0') << true;
    }
    void checksWhatAPlatformOffers()
    {
        QFETCH(QString, hashType);
        QFETCH(QString, hash);
        QStringList ids;
        InstanceImportTask::s_installers[PackKind::Flame] = [&](const ExtractedPack& pack) {
            // The first import sets two empty ids. If the second is refused, its installer is
            // never called and they stay empty, which the last check relies on.
            ids = {pack.packId, pack.versionId};
            return std::make_unique<FakeInstaller>();
        };
        HttpServer server;
        server.on("/pack.zip", Answer(archiveOf({{"manifest.json"}})).with("ETag", "1"));
        QVERIFY(import(server.url("/pack.zip"))->wasSuccessful()); // leaves an unverified copy in the cache

        ModPlatform::IndexedVersion record;
        record.projectId = 1;
        record.fileId = 2;
        record.downloadUrl = server.url("/pack.zip").toString();
        record.hashType = hashType;
        record.hash = hash;
        // The record takes the place of the link and brings its own ids, 1 and 2, which reach the
        // installer as text.
        const auto task = prepared(std::make_unique<InstanceImportTask>(record, true, nullptr));
        run(*task);
        QTEST(task->wasSuccessful(), "isTaken");
        QCOMPARE(ids, task->wasSuccessful() ? QStringList({"1", "2"}) : QStringList({"", ""}));
    }

    void stopsADownload()
    {
        HttpServer server;
        // The server never answers, so the download is certain to be running when the test aborts
        // it.
        server.on("/pack.zip", Answer::never());
        auto task = makeTask(server.url("/pack.zip"));
        task->start();
        // Aborting before the request has arrived would not test a running download.
        QTRY_COMPARE(server.hits("/pack.zip"), 1);
        QVERIFY(task->abort());
        QTRY_VERIFY(task->wasAborted());

        server.on("/pack.zip", Answer(archiveOf({{"instance.cfg", "[General]\n"}})));
        task = makeTask(server.url("/pack.zip"));
        bool couldStop = false;
        // At this status the download is over and the archive is being examined. The task then
        // declines to stop and goes on to its end, so abort() returns false and the import
        // succeeds.
        connect(task.get(), &Task::status, this, [&](const QString& status) {
            if (status == "Attempting to determine instance type")
                couldStop = task->abort();
        });
        run(*task);
        QVERIFY(task->wasSuccessful() && !couldStop);
    }

private:
    QString staging() const { return m_folders->path("staging"); }

    std::unique_ptr<InstanceImportTask> makeTask(const QUrl& url, QMap<QString, QString> info = {})
    {
        return prepared(std::make_unique<InstanceImportTask>(url, true, nullptr, std::move(info)));
    }
    // Sets what an import needs before its start, for tasks made from a link as well as from a
    // record. Tests may still replace single values before they run the task.
    std::unique_ptr<InstanceImportTask> prepared(std::unique_ptr<InstanceImportTask> task)
    {
        task->setName(InstanceName("Pack", "1.0"));
        task->setIconKey("default");
        task->setStagingFolder(staging());
        task->setGlobalSettings(m_folders->settings());
        return task;
    }
    // Archives lie in the working directory under relative names, while a file link needs the
    // absolute path.
    std::unique_ptr<InstanceImportTask> makeTask(const QString& path, QMap<QString, QString> info = {})
    {
        return makeTask(QUrl::fromLocalFile(QFileInfo(path).absoluteFilePath()), std::move(info));
    }

    // Keeps the event loop running until the task has ended in whatever way, so callers check the
    // result themselves. If the time runs out, the macro leaves only this function.
    static void run(Task& task)
    {
        task.start();
        QTRY_VERIFY(task.isFinished());
    }
    // Takes a link or a path, as the type of the argument selects the makeTask(). The task is
    // returned finished, so that its reason and warnings can still be read.
    std::unique_ptr<InstanceImportTask> import(const auto& source)
    {
        auto task = makeTask(source);
        run(*task);
        return task;
    }

    std::unique_ptr<InstanceFolders> m_folders;
    std::unique_ptr<TestServices> m_services;
    std::unique_ptr<IconList> m_icons;
    std::unique_ptr<HttpMetaCache> m_cache;
};

// Icons and pixmaps need a QGuiApplication, so the variant without a user interface would not do
// here.
QTEST_MAIN(tst_InstanceImportTask)
#include "tst_InstanceImportTask.moc"
