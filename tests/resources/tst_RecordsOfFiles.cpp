// SPDX-License-Identifier: GPL-3.0-or-later
// Runs random actions on a folder of mods. Each file must keep its own metadata, whatever players do, in any order.
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/HttpServer.h"
#include "kit/ModPlatforms.h"
#include "kit/Settle.h"
#include "kit/TemporaryData.h"
#include "modplatform/ResourceRecords.h"
#include "resources/EnsureMetadataTask.h"
#include "resources/Mod.h"
#include "resources/ModFolderModel.h"
#include "resources/ResourceDownloadTask.h"
#include "tasks/RunToEnd.h"

#include <QCryptographicHash>
#include <QRandomGenerator>

using ModPlatform::ResourceProvider;

// Plays random actions on a mods folder and checks after each that the list, the files and the
// records on the disk still agree. A seed determines the actions: doSomething() picks one, runs it
// and lets the list settle, then findFault() compares the three. Randomness comes from m_random
// alone, so adding, removing or reordering a draw changes what every seed does. m_story collects
// the actions for the failure message. At the end, lookups on both platforms must give each file
// they offer its metadata.
class tst_RecordsOfFiles : public QObject
{
    Q_OBJECT

    TestServices m_app;
    // Declared before m_platforms, which takes a reference to it when it is constructed.
    HttpServer m_server;
    ModPlatforms m_platforms{m_server};
    QRandomGenerator m_random;
    QString m_story; ///< the actions so far, printed on failure

    // The list must not be empty, as there is no number to draw below 0.
    template <typename List>
    auto oneOf(const List& list)
    {
        return list.at(m_random.bounded(int(list.size())));
    }

    struct File
    {
        QString project;
        QString name; ///< in the folder; several files have the same name
        QByteArray content;
    };

    File anyFile()
    {
        // Two of the names are versions of one project, so that versions can replace each other.
        const QString file = oneOf(QStringList{"copper-lanterns-1.4.0+fabric.jar", "copper-lanterns-2.0.0+fabric.jar",
                                               "torch-rain-0.3.jar", "deep-mining-5.0.jar", "own.jar"});
        // Half of the files are called mod.jar, which makes different projects compete for one
        // name.
        const QString name = m_random.bounded(2) ? file : "mod.jar";
        m_story += ' ' + file + " as " + name;
        // The project is the first two parts between hyphens: "copper-lanterns-2.0.0+fabric.jar"
        // gives "copper-lanterns", and "own.jar" stays whole. A file that the platforms do not
        // have gets a text starting with "Nobody", by which the end of the test recognizes it.
        return {file.section('-', 0, 1), name, m_platforms.files().value(file, "Nobody else has this.")};
    }

    void copyByHand()
    {
        const File file = anyFile();
        // bounded(4) is 0 in one of four cases, and then the file arrives disabled.
        const QString path = "mods/" + file.name + (m_random.bounded(4) ? "" : ".disabled");
        if (!QFile::exists(path)) // the launcher cannot notice a replaced file
            FS::write(path, file.content);
    }

    void add(ModFolderModel& list)
    {
        const File file = anyFile();
        FS::write("new/" + file.name, file.content);
        runToEnd(*list.createInstallTask({"new/" + file.name}));
    }

    /// Each platform has its own names for the projects.
    void download(ModFolderModel& list, ResourceProvider provider)
    {
        const File file = anyFile();
        const bool isFromModrinth = provider == ResourceProvider::Modrinth;
        const auto pack = std::make_shared<ModPlatform::IndexedPack>();
        pack->provider = provider;
        // CurseForge's ids are numbers. This gives one from 1 to 1000, the same for each version
        // of a project.
        pack->projectId = isFromModrinth ? QVariant(file.project) : QVariant(int(qHash(file.project) % 1000 + 1));
        pack->name = file.project;
        // On CurseForge all projects here share the slug "mod", so nothing may rely on slugs to
        // tell them apart.
        pack->slug = isFromModrinth ? file.project : "mod";
        ModPlatform::IndexedVersion version;
        version.projectId = pack->projectId;
        version.fileId = isFromModrinth ? QVariant("version") : QVariant(7);
        version.fileName = file.name;
        version.downloadUrl = "https://" + BuildConfig.modrinthCDNHost + "/any";
        version.hashType = "sha512";
        version.hash = QCryptographicHash::hash(file.content, QCryptographicHash::Sha512).toHex();
        // Replaces the previous answer at this address. It must have the content whose digest is
        // in the version, or the download would fail.
        m_server.on("/any", Answer(file.content));
        ResourceDownloadTask task(pack, version, &list, true, "standalone");
        runToEnd(task);
        QVERIFY2(task.wasSuccessful(), qPrintable(task.failReason()));
    }

    void lookUp(ModFolderModel& list, ResourceProvider provider)
    {
        QList<Resource*> unknown = list.allResources();
        // Works on a copy of the list of pointers, so the model keeps its mods.
        unknown.removeIf([](const Resource* mod) { return mod->metadata() != nullptr; });
        EnsureMetadataTask task(unknown, list.indexDir(), provider);
        // The hashes must be there before the lookup starts, as it asks for files by them.
        runToEnd(*task.getHashingTask());
        runToEnd(task);
    }

    void doSomething(ModFolderModel& list)
    {
        const ResourceProvider provider =
            m_random.bounded(2) ? ResourceProvider::Modrinth : ResourceProvider::CurseForge;
        const QString platform = ModPlatform::ProviderCapabilities::name(provider);
        // An empty list has no row to draw. Row 0 then gives no id, so the name below stays empty.
        const QModelIndexList rows = {list.index(list.size() > 0 ? m_random.bounded(list.size()) : 0)};
        const QString row = list.idsOf(rows).value(0);
        struct Deed
        {
            QString name;
            bool mayCostOthers; ///< whether it may remove files of other mods
            std::function<void()> run;
        };
        // The order matters: the first five need no row and are the ones drawn from when the list
        // is empty. New deeds that use the row belong at the end.
        const Deed deeds[] = {
            {"copy", false, [&] { copyByHand(); }},
            {"copy, and before it is listed", true, [&] { copyByHand(), doSomething(list); }},
            {"add", true, [&] { add(list); }},
            {"download from " + platform, false, [&] { download(list, provider); }},
            {"ask " + platform, false, [&] { lookUp(list, provider); }},
            {"delete " + row, true, [&] { list.deleteResources(rows); }},
            {"forget " + row, false, [&] { list.deleteMetadata(rows); }},
            {"toggle " + row, false, [&] { list.setResourceEnabled(rows, EnableAction::TOGGLE); }},
        };
        const Deed& deed = deeds[m_random.bounded(row.isEmpty() ? 5 : int(std::size(deeds)))];
        // Taken before the deed. Afterwards each of these ids must still be there, unless the deed
        // may cost others.
        const QSet<QString> before = modsIn(list);
        m_story += '\n' + deed.name;
        deed.run();
        settle(list);
        settle(list); // a changed folder is read twice
        QVERIFY2(deed.mayCostOthers || modsIn(list).contains(before),
                 qPrintable("A mod is lost after" + m_story.right(700)));
    }

    /// The ids by which the game knows the mods.
    static QSet<QString> modsIn(const ModFolderModel& list)
    {
        // Versions of one mod share an id, so replacing one by another does not count as a loss.
        QSet<QString> ids;
        for (const Resource* mod : list.allResources())
            ids.insert(static_cast<const Mod*>(mod)->details().mod_id);
        return ids;
    }

    /// Describes a mistake in the list; empty if there is none.
    static QString findFault(const ModFolderModel& list)
    {
        const QStringList files = QDir("mods").entryList(QDir::Files);
        QStringList listed;
        for (const Resource* mod : list.allResources()) {
            listed += mod->internalId();
            const auto record = mod->metadata();
            // A record left behind by a replaced file is noticed by its hash, even if the file
            // name fits.
            if (record && !ResourceRecords::hasRecordedHash(*record, mod->fileInfo().filePath()))
                return mod->internalId() + " has the record of another file";
            // What the list holds in memory must match the disk in both directions: no record that
            // has been deleted, and none that was overlooked.
            if (bool(record) != ResourceRecords(list.indexDir()).find(mod->internalId()).isValid())
                return mod->internalId() + " is not listed with its record";
        }
        listed.sort();
        // This also finds entries without a file, files without an entry, and entries that are
        // there twice.
        if (listed != files)
            return "listed are " + listed.join(", ") + "; there are " + files.join(", ");
        const auto records = ResourceRecords(list.indexDir()).all();
        for (const ResourceRecords::Record& record : records) {
            // Equal answers are the mistake. With just mod.jar.disabled they are false and true,
            // which is right; both files or neither would leave the record ambiguous or orphaned.
            if (QFile::exists("mods/" + record.filename) == QFile::exists("mods/" + record.filename + ".disabled"))
                return record.filename + " has a record, but it is there twice or not at all";
        }
        // Files that cannot be read as records, or were left by an interrupted write, make this
        // count larger than that of the records.
        const QStringList recordFiles = list.indexDir().entryList(QDir::Files | QDir::Hidden);
        return recordFiles.size() == records.size() ? QString() : "left over: " + recordFiles.join(", ");
    }

private slots:
    void initTestCase()
    {
        m_app.settings()->set("NumberOfConcurrentTasks", 4);
        m_platforms.serve(m_app);
    }

    void stayWithThemInAnyOrder_data()
    {
        QTest::addColumn<int>("seed");
        // Without the variable this is 0, so seeds 0 to 3 run. To repeat a failure of seed 17, set
        // it to 17; the first row is then the same run.
        const int first = qEnvironmentVariableIntValue("FIRST_SEED");
        for (int seed = first; seed < first + 4; ++seed)
            QTest::addRow("%d", seed) << seed;
    }
    void stayWithThemInAnyOrder()
    {
        QFETCH(const int, seed);
        // Seeded for each row, so a row does the same alone as after others.
        m_random.seed(quint32(seed));
        m_story.clear();
        // Declared before the list, so that the folder outlives it.
        const TemporaryData data;
        ModFolderModel list(QDir("mods"), nullptr, true, true);
        for (int step = 0; step < 40; ++step) {
            doSomething(list);
            const QString fault = findFault(list);
            QVERIFY2(fault.isEmpty(), qPrintable(fault + " after" + m_story.right(700)));
        }
        // The lookup handles only one of several equal files at a time.
        for (int i = 0; i < 10; ++i)
            lookUp(list, i % 2 ? ResourceProvider::CurseForge : ResourceProvider::Modrinth);
        // Only files with the content that no platform offers may still be without metadata.
        for (const Resource* mod : list.allResources()) {
            const bool isOffered = !FS::read(mod->fileInfo().filePath()).startsWith("Nobody");
            QVERIFY2(mod->metadata() || !isOffered,
                     qPrintable(mod->internalId() + " is unknown after" + m_story.right(700)));
        }
        QCOMPARE(findFault(list), "");
    }
};

QTEST_GUILESS_MAIN(tst_RecordsOfFiles)
#include "tst_RecordsOfFiles.moc"
