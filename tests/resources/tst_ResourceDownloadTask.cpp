// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ResourceDownloadTask.h"

#include "FakeGame.h"
#include "core/BuildConfig.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/HttpServer.h"
#include "kit/Settle.h"
#include "kit/TemporaryData.h"
#include "kit/TestArchive.h"
#include "kit/TestServices.h"
#include "modplatform/ResourceRecords.h"
#include "resources/ModFolderModel.h"
#include "resources/PackFolderModels.h"
#include "tasks/ConcurrentTask.h"
#include "tasks/RunToEnd.h"

#include <QCryptographicHash>
#include <QSemaphore>

// Runs downloads against a local HTTP server and checks which files and records are in the mods
// folder afterwards. A test puts files there with install(), chooses what the server sends with
// offer(), makes a task with createTask() and runs it, then compares files() with what it expects.
// install() and files() share a short notation for files with their metadata, so states before and
// after can be read side by side. offer() has to come before createTask(), because the task gets
// the digest of the offered content when it is made.
class tst_ResourceDownloadTask : public QObject
{
    Q_OBJECT

    TestServices m_app;
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<TemporaryData> m_data;
    // Works in the folder of m_data, so it is made after it and has to go before it.
    std::unique_ptr<ResourceFolderModel> m_list;
    // What the next task expects to receive; its digest is taken from here.
    QByteArray m_newFile;
    // Serves as id and slug of the project and as the query of the download address, so tests with
    // several projects can give each its own answer.
    QString m_project;

    // Without isIndexed the task writes no record. An oldFileName makes it an update of that file;
    // if it is empty, the task is a plain download that finds for itself what to replace.
    ResourceDownloadTask::Ptr createTask(const QString& fileName, bool isIndexed = true,
                                         const QString& oldFileName = {}) const
    {
        const auto pack = std::make_shared<ModPlatform::IndexedPack>();
        pack->projectId = m_project;
        pack->slug = m_project;
        pack->name = "Lantern Library";
        ModPlatform::IndexedVersion version;
        version.projectId = pack->projectId;
        version.fileId = "new version";
        version.fileName = fileName;
        version.downloadUrl = "https://" + BuildConfig.modrinthCDNHost + "/new?" + m_project;
        version.hashType = "sha512";
        version.hash = QCryptographicHash::hash(m_newFile, QCryptographicHash::Sha512).toHex();
        return makeShared<ResourceDownloadTask>(pack, version, m_list.get(), isIndexed, "standalone", oldFileName);
    }

    std::unique_ptr<ResourceFolderModel> makeList(BaseInstance* instance = nullptr) const
    {
        return std::make_unique<ModFolderModel>(QDir("mods"), instance, true, true);
    }

    // Sets the answer and the expected digest together. A test that wants a damaged download sets
    // the answer at the server alone.
    void offer(const QByteArray& content)
    {
        m_newFile = content;
        m_server->on("/new", Answer(content));
    }

    // Files are written as "name: content", or as "name: content < project" with metadata, which can end in " < title".
    // Ids of CurseForge's projects are numbers. "mod 1" and "mod 2" are versions of one mod. "gone" stands for no file.

    static QStringList partsOf(const QString& file) { return file.split(QRegularExpression(": | < ")); }

    // Turns a name of the notation into bytes. "mod 1" becomes an archive with the description of
    // "mod" and an entry called "mod 1", so versions 1 and 2 have the same mod id but different
    // digests. A name whose first word is not in the table, such as "old", is its own content.
    // Equal names must give equal bytes, as files() compares them.
    static QByteArray contentNamed(const QString& name)
    {
        // A bundle contains the lantern mod and another one. The template has the id that a mod
        // has when nobody has filled it in, so it must not identify anything.
        static const QHash<QString, ArchivedEntry> mods{
            {"mod", {"fabric.mod.json", R"({"id": "lantern"})"}},
            {"bundle", {"META-INF/mods.toml", "mods = [{modId = 'lantern'}, {modId = 'anvil'}]"}},
            {"template", {"mcmod.info", R"([{"modid": "examplemod"}])"}}};
        const auto mod = mods.constFind(name.section(' ', 0, 0));
        return mod == mods.constEnd() ? name.toUtf8() : archiveOf({*mod, {name.toUtf8()}});
    }

    /// Adds files before the list has read the folder.
    void install(const QStringList& files) const
    {
        for (const QString& file : files) {
            const QStringList parts = partsOf(file);
            // "gone" leaves the file out but still writes its record, as after a file was renamed
            // by hand.
            if (parts[1] != "gone")
                FS::write("mods/" + parts[0], contentNamed(parts[1]));
            if (parts.size() < 3)
                continue;
            // Records name the file without ".disabled", whether it is enabled or not. The title
            // of this one makes it "record old.jar.pw.toml" on the disk.
            ResourceRecords::Record record = recordNamed("record " + parts[0], QString(parts[0]).remove(".disabled"));
            record.name = parts.value(3, "Lantern Library");
            record.projectId = parts[2];
            record.hashFormat = "sha512";
            record.hash = QCryptographicHash::hash(contentNamed(parts[1]), QCryptographicHash::Sha512).toHex();
            // toInt() gives 0 for "LanternL", so that stays with the default provider. "900101" is
            // a number and becomes a project of CurseForge.
            if (const int number = parts[2].toInt()) {
                record.provider = ModPlatform::ResourceProvider::CurseForge;
                record.projectId = record.fileId = number;
            }
            QCOMPARE(ResourceRecords(m_list->indexDir()).write(record), "");
        }
    }

    /// The files in the same notation. Metadata without a file appears as "name: < project".
    QStringList files() const
    {
        // A map keeps the lines in the order of the file names, so tests can compare whole lists.
        QMap<QString, QString> lines;
        // Folders and hidden files are not in this listing. Tests that care about them have to
        // look at them separately.
        for (const QString& name : QDir("mods").entryList(QDir::Files)) {
            QByteArray content = FS::read("mods/" + name);
            // Turns the bytes of known archives back into their names. Other contents are short
            // texts and appear as they are.
            for (const char* const mod : {"mod 1", "mod 2", "bundle 1", "bundle 2", "template 1", "template 2"}) {
                if (content == contentNamed(mod))
                    content = mod;
            }
            lines[name] = name + ": " + content;
        }
        for (const ResourceRecords::Record& record : ResourceRecords(m_list->indexDir()).all()) {
            const QString disabled = record.filename + ".disabled";
            // A record is shown at the disabled file if there is one. With new.jar and
            // new.jar.disabled both present, the line of the disabled one gets the project. If
            // there is no file, a new line such as "new.jar: < LanternL" appears.
            QString& line = lines[lines.contains(disabled) ? disabled : record.filename];
            line += (line.isEmpty() ? record.filename + ':' : QString()) + " < " + record.projectId.toString();
        }
        return lines.values();
    }

private slots:
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_project = "LanternL";
        offer("new");
        // From here on, requests of the launcher go to this server, whichever host they name.
        m_app.m_network.m_internet = m_server.get();
        m_data = std::make_unique<TemporaryData>();
        m_list = makeList();
    }
    void cleanup()
    {
        // The list goes first, as its folder disappears with the data.
        m_list.reset();
        m_data.reset();
    }

    void takesThePlaceOfWhatIsTheSame_data()
    {
        QTest::addColumn<QStringList>("before");
        QTest::addColumn<QString>("download"); ///< a third part names the file to update
        QTest::addColumn<QStringList>("after");
        const auto row = [](const char* name, const QStringList& before, const QString& download,
                            const QStringList& after) { QTest::newRow(name) << before << download << after; };
        // The usual result: the new file is alone and has a record of its project.
        const QStringList installed{"new.jar: new < LanternL"};
        row("nothing there", {}, "new.jar: new", installed);
        row("a name with a folder", {}, "../../new.jar: new", installed);

        row("older version", {"old.jar: old < LanternL"}, "new.jar: new", installed);
        row("older version of this name", {"new.jar: old < LanternL"}, "new.jar: new", installed);
        // A plain download installs an enabled file, even if the version it replaces was disabled.
        // Only an update, further below, keeps that state.
        row("disabled version", {"old.jar.disabled: old < LanternL"}, "new.jar: new", installed);
        row("disabled version of this name", {"new.jar.disabled: old < LanternL"}, "new.jar: new", installed);
        // With one version disabled and one enabled, the player has kept the disabled one on
        // purpose, so the enabled one is replaced.
        row("version that was kept", {"a.jar.disabled: a < LanternL", "b.jar: b < LanternL"}, "new.jar: new",
            {"a.jar.disabled: a < LanternL", "new.jar: new < LanternL"});
        // The kept file is the very one being downloaded, so it would be there twice if it stayed.
        row("back to the version that was kept", {"new.jar.disabled: new < LanternL", "old.jar: old < LanternL"},
            "new.jar: new", installed);

        // Updates name the file without ".disabled", and the new file is disabled again.
        row("update of a disabled file", {"old.jar.disabled: old < LanternL"}, "new.jar: new < old.jar",
            {"new.jar.disabled: new < LanternL"});
        row("update under the same name", {"new.jar.disabled: old < LanternL"}, "new.jar: new < new.jar",
            {"new.jar.disabled: new < LanternL"});
        // The project alone would fit both files; the name of the file to update decides.
        row("update of one of several", {"old.jar: old < LanternL", "older.jar: older < LanternL"},
            "new.jar: new < older.jar", {"new.jar: new < LanternL", "old.jar: old < LanternL"});
        row("update of the other", {"new.jar: new < LanternL", "old.jar: old < LanternL"}, "new.jar: new < old.jar",
            installed);

        // The name is taken by another project, so the number goes before the ending: "1.20.zip"
        // becomes "1.20 (2).zip".
        row("another project's file", {"1.20.zip: a < Other"}, "1.20.zip: b",
            {"1.20 (2).zip: b < LanternL", "1.20.zip: a < Other"});
        row("another project's disabled file", {"1.20.zip.disabled: a < Other"}, "1.20.zip: b",
            {"1.20 (2).zip: b < LanternL", "1.20.zip.disabled: a < Other"});
        // The new version would like to be 1.20.zip, which is still taken. It gets the number 2
        // again, as the file it replaces does not stand in its way.
        row("update beside another project's file", {"1.20.zip: a < Other", "1.20 (2).zip: b < LanternL"},
            "1.20.zip: c < 1.20 (2).zip", {"1.20 (2).zip: c < LanternL", "1.20.zip: a < Other"});
        row("the player's own file", {"1.20.zip: a"}, "1.20.zip: b", {"1.20 (2).zip: b < LanternL", "1.20.zip: a"});
        // Both files could claim the name new.jar. The player's own stays, and just the disabled
        // version with the record is replaced.
        row("the player's own file beside a disabled version", {"new.jar: own", "new.jar.disabled: old < LanternL"},
            "new.jar: new", {"new (2).jar: new < LanternL", "new.jar: own"});
        row("the same in an update", {"new.jar: own", "new.jar.disabled: old < LanternL"}, "new.jar: new < new.jar",
            {"new (2).jar.disabled: new < LanternL", "new.jar: own"});
        // files() does not show folders, so the " (2)" is the sign that the folder was respected.
        row("a folder", {"1.20.zip/inside: a"}, "1.20.zip: b", {"1.20 (2).zip: b < LanternL"});

        // Equal content is enough to recognize a file, with or without a record.
        row("the same file by hand", {"new.jar.disabled: new"}, "new.jar: new", installed);
        row("the same file from the other platform", {"new.jar: new < 900101"}, "new.jar: new", installed);
        row("the same under another name", {"its.jar: new < 900101"}, "new.jar: new", installed);
        // Here the content differs and there is no record of the project, so the mod id inside the
        // archive has to tell that it is the same mod.
        row("the same mod by hand", {"new.jar: mod 1"}, "new.jar: mod 2", {"new.jar: mod 2 < LanternL"});
        row("the same mod from the other platform", {"its.jar: mod 1 < 900101"}, "new.jar: mod 2",
            {"new.jar: mod 2 < LanternL"});
        const QStringList updated{"new.jar: mod 2 < LanternL"};
        row("the same under its own title", {"its.jar: mod 1 < 900101 < Lantern"}, "new.jar: mod 2", updated);
        row("the same by hand under another name", {"its.jar: mod 1"}, "new.jar: mod 2", updated);
        row("the same, disabled", {"its.jar.disabled: mod 1"}, "new.jar: mod 2", updated);
        // The disabled version has a record and was kept. The enabled copy with the same mod id
        // would clash with the new file, so that one goes.
        row("the same beside a disabled version", {"a.jar.disabled: mod 1 < LanternL", "its.jar: mod 1"},
            "new.jar: mod 2", {"a.jar.disabled: mod 1 < LanternL", "new.jar: mod 2 < LanternL"});
        row("the same beside an enabled version", {"new.jar: mod 1", "old.jar: mod 1 < LanternL"}, "new.jar: mod 2",
            updated);
        row("several mods", {"its.jar: bundle 1"}, "new.jar: bundle 2", {"new.jar: bundle 2 < LanternL"});
        // The bundle also has a mod that the download lacks. Removing it would lose that mod, so
        // both stay.
        row("one of several mods", {"its.jar: bundle 1"}, "new.jar: mod 2", QStringList("its.jar: bundle 1") + updated);
        row("one of several mods in a file of its name", {"new.jar: bundle 1"}, "new.jar: mod 2",
            {"new (2).jar: mod 2 < LanternL", "new.jar: bundle 1"});
        // Two files with the id of the template are not the same mod.
        row("other mods without an id", {"its.jar: template 1"}, "new.jar: template 2",
            {"its.jar: template 1", "new.jar: template 2 < LanternL"});
        // The record points to a file that is gone, while its.jar has the same mod id. The update
        // has to replace the renamed file and drop the old record.
        row("update of a file that was renamed", {"its.jar: mod 1", "old.jar: gone < LanternL"},
            "new.jar: mod 2 < old.jar", updated);
        // The title is equal, but not the project, the content or a mod id. A title alone must not
        // cost a file.
        row("something else of its title", {"its.jar: old < 900101"}, "new.jar: new",
            {"its.jar: old < 900101", "new.jar: new < LanternL"});
    }
    void takesThePlaceOfWhatIsTheSame()
    {
        QFETCH(const QStringList, before);
        QFETCH(const QString, download);
        install(before);
        const QStringList parts = partsOf(download);
        offer(contentNamed(parts[1]));
        // Without a third part this is an empty string, which makes the task a plain download.
        const auto task = createTask(parts[0], true, parts.value(2));
        runToEnd(*task);
        QVERIFY2(task->wasSuccessful(), qPrintable(task->failReason()));
        QTEST(files(), "after");
    }

    /// Hidden files can be important, such as the folder with the metadata.
    void removesNothingHidden()
    {
        install({".old: old < LanternL"});
        runToEnd(*createTask("new.jar"));
        // The record of .old has been replaced, but files() does not show hidden files, so the
        // content is checked on its own.
        QCOMPARE(files(), QStringList("new.jar: new < LanternL"));
        QCOMPARE(contentOf("mods/.old"), "old");
    }

    /// The launcher cannot download the player's own files again. The official pack would not start without its own.
    void keepsWhatCannotBeDownloadedAgain()
    {
        install({"own.jar: mod 1"});
        offer(contentNamed("mod 2"));
        settle(*m_list);
        runToEnd(*createTask("new.jar"));
        // The file had no record, so it was moved to the trash instead of being deleted.
        QCOMPARE(FS::read(QDir::homePath() + "/.local/share/Trash/files/own.jar"), contentNamed("mod 1"));

        FakeGame game(m_data->path());
        // Names pack.jar as a file that the pack itself brought along.
        FS::write("packwiz.json", R"({"cachedFiles": {"a": {"cachedLocation": "mods/pack.jar"}}})");
        QVERIFY(QFile::remove("mods/new.jar"));
        install({"pack.jar: mod 1"});
        // Makes this instance the one of the official pack. The list has to be made again to know
        // its instance.
        m_app.settings()->set("TarnwickInstanceId", game.id());
        m_list = makeList(&game);
        settle(*m_list);
        runToEnd(*createTask("new.jar"));
        // Reset before anything is checked, as a failed check leaves the function and later tests
        // would find the setting.
        m_app.settings()->reset("TarnwickInstanceId");
        const QStringList left = files();
        // The list knows the local instance by its address, so it has to go before the function
        // ends. files() needs the list and is therefore called before.
        m_list.reset();
        QCOMPARE(left, QStringList({"new.jar: mod 2 < LanternL", "pack.jar: mod 1"}));
    }

    void keepsEditedFilesInTheTrash_data()
    {
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("update"); ///< the file to update; empty for a download
        QTest::addColumn<QString>("result");
        QTest::newRow("update") << "old.jar" << "old.jar" << "new.jar";
        QTest::newRow("update of a disabled file") << "old.jar.disabled" << "old.jar" << "new.jar.disabled";
        QTest::newRow("update under the same name") << "new.jar" << "new.jar" << "new.jar";
        QTest::newRow("download") << "old.jar" << "" << "new.jar";
        QTest::newRow("download of this name") << "new.jar" << "" << "new.jar";
    }
    void keepsEditedFilesInTheTrash()
    {
        QFETCH(const QString, file);
        QFETCH(const QString, update);
        QFETCH(const QString, result);
        install({file + ": old < LanternL"});
        // The record keeps the digest of "old", so the file no longer matches it. This is how an
        // edit shows.
        FS::write("mods/" + file, "edited");
        const QStringList before = files();
        // Puts the trash into the temporary data, where the test can break it and look into it.
        qputenv("XDG_DATA_HOME", m_data->path("home").toUtf8());
        const auto restore = qScopeGuard([] { qunsetenv("XDG_DATA_HOME"); });

        makeFiles(".", {"home"}); // no folder, so there is no trash
        const auto failing = createTask("new.jar", true, update);
        runToEnd(*failing);
        QCOMPARE(failing->failReason(), "Could not move " + m_data->path("mods/" + file) +
                                            " to the trash. Move or delete it yourself, and try again.");
        // The first attempt must end without any change: the edited file and its record are still
        // there, and no new file lies beside them.
        QCOMPARE(files(), before);
        // "file" is the id from install(); the task would have written "new version".
        QCOMPARE(ResourceRecords(m_list->indexDir()).find(QString(file).remove(".disabled")).fileId, "file");

        // With the file out of the way, the folder for the trash can be created, so the same
        // download works now.
        QVERIFY(QFile::remove("home"));
        runToEnd(*createTask("new.jar", true, update));
        QCOMPARE(files(), QStringList(result + ": new < LanternL"));
        QCOMPARE(contentOf("home/Trash/files/" + file), "edited");
    }

    void replacesOneFileByTwoAtOnce()
    {
        offer(contentNamed("mod 2"));
        for (int i = 0; i < 10; ++i) { // often, both find the old file
            QVERIFY(QDir("mods").removeRecursively());
            FS::write("mods/own.jar", contentNamed("mod 1"));
            const auto one = createTask("a.jar", false);
            const auto other = createTask("b.jar", false);
            // Both are started before the event loop runs again, so neither has finished when the
            // other looks for files to replace.
            one->start();
            other->start();
            QTRY_VERIFY(one->isFinished() && other->isFinished());
            // The task that comes second must not fail because the old file is already gone.
            QCOMPARE(one->failReason() + other->failReason(), "");
            QVERIFY(!QFile::exists("mods/own.jar"));
        }
    }

    /// Half of the downloads have the same file name.
    void installsManyAtOnceIntoANewInstance()
    {
        QList<ResourceDownloadTask::Ptr> tasks;
        QStringList expected;
        // Numbers with two digits keep the expected list in alphabetical order, which the
        // comparison needs after sorting.
        for (int number = 10; number < 26; ++number) {
            m_project = "project" + QString::number(number);
            // Set before createTask(), which takes the digest from it.
            m_newFile = "content of " + m_project.toUtf8();
            m_server->on("/new?" + m_project.toUtf8(), Answer(m_newFile));
            tasks.append(createTask(number % 2 ? "1.20.zip" : m_project + ".jar"));
            expected.append(m_newFile + " < " + m_project);
        }
        for (const auto& task : std::as_const(tasks))
            task->start();
        for (const auto& task : std::as_const(tasks)) {
            QTRY_VERIFY(task->isFinished());
            QVERIFY2(task->wasSuccessful(), qPrintable(task->failReason()));
        }
        QStringList contents = files();
        // Which project gets which number in its file name depends on the order of arrival, so the
        // names are cut off: "1.20 (3).zip: content of project13 < project13" leaves "content of
        // project13 < project13".
        contents.replaceInStrings(QRegularExpression("^.*: "), "");
        contents.sort();
        QCOMPARE(contents, expected);
        // The eight odd numbers share one name: 1.20.zip and then (2) to (8).
        QVERIFY(QFile::exists("mods/1.20 (8).zip"));
    }

    void leavesItsPlaceWhileItWaitsForTheDisk()
    {
        QThreadPool* const threads = QThreadPool::globalInstance();
        QSemaphore disk;
        // Occupies every thread of the pool, so work on files that is handed to it has to wait, as
        // with a slow disk.
        for (int i = 0; i < threads->maxThreadCount(); ++i)
            threads->start([&disk] { disk.acquire(); });
        ConcurrentTask downloads("one at a time", 1);
        for (const QString name : {"a.jar", "b.jar", "c.jar"})
            downloads.addTask(createTask(name, false));
        downloads.start();
        // Just one download may run at a time, yet all three requests arrive while nothing can be
        // saved. Each task must have left its place to the next while it waited.
        const bool haveAllArrived = QTest::qWaitFor([this] { return m_server->hits("/new") == 3; });
        // Released before the check, as a failure would otherwise return with threads still
        // waiting for a semaphore that no longer exists. waitForDone() keeps it alive until they
        // have let go of it.
        disk.release(threads->maxThreadCount());
        threads->waitForDone();
        QVERIFY(haveAllArrived);
        QTRY_VERIFY(downloads.isFinished());
        QCOMPARE(files(), QStringList({"a.jar: new", "b.jar: new", "c.jar: new"}));
    }

    void leavesWhatIsInstalledWhenItFails_data()
    {
        QTest::addColumn<QString>("fileName");
        QTest::addColumn<Answer>("answer");
        // "-" lets the task run to its end, an empty text aborts right after the start, "/new"
        // waits for the request first, and "list" waits for it and then destroys the list.
        QTest::addColumn<QString>("abortAt"); ///< what has been received when the test aborts
        QTest::addColumn<QString>("reason");
        const auto row = [](const char* name, const QString& fileName, const Answer& answer, const QString& abortAt,
                            const QString& reason) { QTest::newRow(name) << fileName << answer << abortAt << reason; };
        const Answer good("new");
        row("wrong digest", "new.jar", Answer("other"), "-", "Arrived damaged: new");
        row("not there", "new.jar", Answer(404), "-", "/new");
        row("aborted while the record is written", "new.jar", good, "", "Aborted");
        row("aborted during the download", "new.jar", Answer::never(), "/new", "Aborted");
        row("the list goes", "new.jar", Answer::never(), "list", "Aborted");
        // Just the last part of the name is used, and ".." would mean the folder above.
        row("no file name", "mods/..", good, "-", "\"..\" cannot be the name of a file.");
        row("of another system", "..\\new.jar", good, "-", "cannot be the name of a file.");
    }
    void leavesWhatIsInstalledWhenItFails()
    {
        QFETCH(const QString, fileName);
        QFETCH(const Answer, answer);
        QFETCH(const QString, abortAt);
        install({"old.jar: old < LanternL"});
        const QString record = "mods/.index/record old.jar.pw.toml";
        // Includes the names of everything in the temporary data, so files left by the task would
        // show up. The content of the record is compared separately, since a listing cannot tell
        // it.
        const QStringList before = listingOf(".");
        const QString recordBefore = contentOf(record);
        m_server->on("/new", answer);

        const auto task = createTask(fileName);
        QSignalSpy ends(task.get(), &Task::finished);
        task->start();
        if (abortAt.startsWith('/') || abortAt == "list") {
            QTRY_COMPARE(m_server->hits("/new"), 1);
            QCOMPARE(listingOf("."), before); // nothing has changed yet, so the launcher may be killed
            QCOMPARE(contentOf(record), recordBefore);
        }
        // The task works for the list, so it must end by itself when the list is destroyed.
        if (abortAt == "list")
            m_list.reset();
        else if (abortAt != "-")
            QVERIFY(task->abort());
        // The signal must come after an abort and after a failure too, or whoever waits for the
        // task would wait forever.
        QTRY_COMPARE(ends.count(), 1);
        QVERIFY(!task->wasSuccessful());
        QCOMPARE(task->wasAborted(), abortAt != "-");
        QFETCH(const QString, reason);
        QVERIFY2(task->failReason().contains(reason), qPrintable(task->failReason()));
        QCOMPARE(listingOf("."), before);
        QCOMPARE(contentOf(record), recordBefore);
    }

    void leavesBlockedFilesToThePlayer()
    {
        const auto project = std::make_shared<ModPlatform::IndexedPack>();
        project->name = "Deep Mining";
        project->websiteUrl = "https://example.org/deep-mining";
        // The version gets no download address, which is how a blocked file is recognized. The
        // page for the player is put together from the website and the file id 7.
        ModPlatform::IndexedVersion version;
        version.fileId = 7;
        version.fileName = "deep.jar";
        ResourceDownloadTask task(project, version, m_list.get(), true, "dependency");
        runToEnd(task);
        QCOMPARE(task.failReason(), "The author of Deep Mining has blocked third-party launchers. You can download it "
                                    "yourself:\nhttps://example.org/deep-mining/download/7");
        QCOMPARE(listingOf("mods"), QStringList());
    }

    void tellsWhatDoesNotFitOnTheDisk_data()
    {
        QTest::addColumn<QByteArray>("file");
        QTest::addColumn<QString>("reason");
        // The 12 bytes of this content are more than FullDisk lets through.
        QTest::newRow("the file") << QByteArray("a large file") << "/mods/new.jar: File too large";
        // These 3 bytes fit, so the error comes from the record, which is longer. The file must
        // not stay without it.
        QTest::newRow("its record") << QByteArray("new") << "/mods/.index: File too large";
    }
    void tellsWhatDoesNotFitOnTheDisk()
    {
        QFETCH(const QByteArray, file);
        install({"old.jar: old < LanternL"});
        const QStringList before = files();
        offer(file);
        const auto task = createTask("new.jar");
        // Starts after the test has written its own files, which would fail as well, and lasts to
        // the end of the function.
        const FullDisk disk;
        runToEnd(*task);
        QFETCH(const QString, reason);
        QVERIFY2(task->failReason().endsWith(reason), qPrintable(task->failReason()));
        QCOMPARE(files(), before);
    }

    /// The folder can be a pack that the player has unpacked there.
    void doesNotReplaceAFolder()
    {
        install({"new.jar: old < LanternL", "old.jar: old < LanternL"});
        // The record says that new.jar belongs to the project, but a folder now has that name. The
        // project alone would allow the task to replace it.
        QFile::remove("mods/new.jar");
        makeFiles("mods", {"new.jar/inside"});
        FS::write("mods/old.jar", "edited");
        const QStringList before = files();
        const auto task = createTask("new.jar", true, "old.jar");
        runToEnd(*task);
        QVERIFY2(task->failReason().contains("/mods/new.jar: "), qPrintable(task->failReason()));
        // The edited old.jar is still in its place, so the task has not moved it to the trash
        // before it failed.
        QCOMPARE(files(), before);
        QCOMPARE(ResourceRecords(m_list->indexDir()).find("new.jar").fileId, "file");
    }

    /// The link may lead to a file of another instance.
    void doesNotWriteIntoALinkedFile()
    {
        install({"new.jar: old < LanternL"});
        // The target of the link is relative to the folder of the link, so it starts with "..".
        QVERIFY(QFile::rename("mods/new.jar", "theirs.jar") && QFile::link("../theirs.jar", "mods/new.jar"));
        runToEnd(*createTask("new.jar"));
        // The link was replaced by a file. Writing through it would have changed this content.
        QCOMPARE(contentOf("theirs.jar"), "old");
        QCOMPARE(contentOf("mods/new.jar"), "new");
    }

    void isNoFinishedFileUntilItsEnd()
    {
        // Announces 3 bytes but sends 2, so the download stays unfinished for as long as the test
        // needs.
        m_server->on("/new", Answer("ne").announcing(3));
        const auto task = createTask("new.jar");
        task->start();
        // The record is written before the file is complete. If the launcher ended now, it would
        // still be known what was meant to be here.
        QTRY_COMPARE(files(), QStringList("new.jar: < LanternL"));
        const auto list = makeList();
        settle(*list); // drops metadata of missing files
        // The second list sees the record without its file. It must show it as not installed, and
        // not take what has arrived so far for a mod.
        QCOMPARE(list->size(), 1);
        QCOMPARE(list->at(0).status(), ResourceStatus::NOT_INSTALLED);
        QCOMPARE(list->at(0).internalId(), "new.jar");
        task->abort();
        QCOMPARE(files(), QStringList("new.jar: < LanternL"));
    }

    /// Listeners read the folder when the task ends, and ignore files that are still being saved.
    void leavesNothingToBeSavedAtItsEnd()
    {
        const auto task = createTask("new.jar");
        // Starts as true, so the test also fails if the signal does not come.
        bool isBeingSaved = true;
        connect(task.get(), &Task::succeeded, this,
                [&] { isBeingSaved = m_app.checkQSavePath(m_data->path("mods/new.jar.disabled")); });
        runToEnd(*task);
        QVERIFY(!isBeingSaved);
    }

    void keepsTheOldVersionWithoutRecords()
    {
        install({"old.jar: old < LanternL"});
        // Without a record, the new file is not known as a version of the project, so the old one
        // stays beside it.
        runToEnd(*createTask("new.jar", false));
        QCOMPARE(files(), QStringList({"new.jar: new", "old.jar: old < LanternL"}));
        runToEnd(*createTask("old.jar", false)); // the old metadata would no longer be true
        QCOMPARE(files(), QStringList({"new.jar: new", "old.jar: new"}));

        // Unlike old.jar, this file has the same mod id as the download. The list has to read it
        // before the task can compare the ids.
        FS::write("mods/own.jar", contentNamed("mod 1"));
        settle(*m_list);
        offer(contentNamed("mod 2"));
        runToEnd(*createTask("newest.jar", false)); // the game would not start with both
        QCOMPARE(files(), QStringList({"new.jar: new", "newest.jar: mod 2", "old.jar: new"}));
    }

    void takesTheSettingsOfAShaderPackAlong()
    {
        // Shader packs have their records beside them instead of in a folder of their own, so the
        // listings below include the record.
        m_list = std::make_unique<ShaderPackFolderModel>(QDir("mods"), nullptr, true, true);
        install({"old.zip: old < LanternL"});
        FS::write("mods/old.zip.txt", "settings");
        runToEnd(*createTask("new.zip"));
        const QString record = "LanternL.pw.toml";
        // The settings belong to a pack by name, so old.zip.txt had to become new.zip.txt together
        // with the file.
        QCOMPARE(listingOf("mods"), QStringList({record, "new.zip", "new.zip.txt"}));
        QCOMPARE(contentOf("mods/new.zip.txt"), "settings");

        // Settings for the new name are already there. They must win, and the ones of the old
        // version stay under their old name.
        FS::write("mods/newer.zip.txt", "other settings");
        runToEnd(*createTask("newer.zip"));
        QCOMPARE(listingOf("mods"), QStringList({record, "new.zip.txt", "newer.zip", "newer.zip.txt"}));
        QCOMPARE(contentOf("mods/newer.zip.txt"), "other settings");
    }

    void tellsModrinthWhatForItIs()
    {
        // Without an instance there is nothing to tell, so this request has no such header.
        runToEnd(*createTask("new.jar"));
        FakeGame game(m_data->path());
        game.m_version = "1.20.1";
        // The header has room for one loader, and the first of the list is named.
        game.m_loaders = {ModPlatform::Quilt, ModPlatform::Fabric};
        m_list = makeList(&game);
        runToEnd(*createTask("new.jar"));
        // The list knows the local instance by its address. It goes before the checks, as a failed
        // one would leave the function and destroy the instance first.
        m_list.reset();
        const QList<HttpRequest> requests = m_server->requests("/new");
        QCOMPARE(requests.size(), 2);
        QCOMPARE(requests[0].header("modrinth-download-meta"), "");
        QCOMPARE(requests[1].header("modrinth-download-meta"),
                 R"({"game_version":"1.20.1","loader":"quilt","reason":"standalone"})");
    }
};

QTEST_GUILESS_MAIN(tst_ResourceDownloadTask)
#include "tst_ResourceDownloadTask.moc"
