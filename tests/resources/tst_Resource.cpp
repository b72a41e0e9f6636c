// SPDX-License-Identifier: GPL-3.0-or-later
#include "FakeGame.h"
#include "core/FileSystem.h"
#include "modplatform/ResourceRecords.h"
#include "resources/Resource.h"

#include <QCryptographicHash>
#include <QTemporaryDir>
#include <QTest>

// Checks single resources on real files in a temporary folder, without a list around them: what
// the file name tells, how toggling and deleting treat neighbouring files and records, and how
// resources are sorted and warned about. Each test starts with an empty folder from init(). In
// several tests the order of the steps is the point, as one step creates the file or record that
// the next must not damage.
class tst_Resource : public QObject
{
    Q_OBJECT

private:
    std::unique_ptr<QTemporaryDir> m_folder;

    QString pathOf(const QString& name) const { return m_folder->filePath(name); }

    QFileInfo makeFile(const QString& name, const QByteArray& data = "x") const
    {
        FS::write(pathOf(name), data);
        return QFileInfo(pathOf(name));
    }

private slots:
    // Nothing can be created below /dev/null, as it is no folder. The variable stays set for all
    // tests of this program, so none of them can fill a real trash.
    void initTestCase() { qputenv("XDG_DATA_HOME", "/dev/null/x"); } // makes moving to the trash fail
    void init() { m_folder = std::make_unique<QTemporaryDir>(); }

    void tellsKindsByTheirNames_data()
    {
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("name");
        QTest::addColumn<int>("type");
        QTest::addColumn<bool>("enabled");
        QTest::newRow("disabled") << "example.jar.disabled"
                                  << "example" << int(ResourceType::ZIPFILE) << false;
        // Endings count in lower case only. "example.JAR" is therefore a plain file, and its
        // ending stays in the name.
        QTest::newRow("in capitals") << "example.JAR"
                                     << "example.JAR" << int(ResourceType::SINGLEFILE) << true;
        QTest::newRow("liteloader") << "old.litemod"
                                    << "old" << int(ResourceType::LITEMOD) << true;
        QTest::newRow("nil") << "x.nilmod"
                             << "x" << int(ResourceType::ZIPFILE) << true;
        QTest::newRow("text") << "notes.txt"
                              << "notes.txt" << int(ResourceType::SINGLEFILE) << true;
    }

    void tellsKindsByTheirNames()
    {
        QFETCH(const QString, file);
        const Resource resource(makeFile(file));
        // The id is the whole file name, with ".disabled", unlike the name that is shown.
        QCOMPARE(resource.internalId(), file);
        QTEST(resource.name(), "name");
        QTEST(int(resource.type()), "type");
        QTEST(resource.enabled(), "enabled");
    }

    void countsWhatIsInFolders()
    {
        // For a folder the ending ".disabled" means nothing: it counts as enabled and cannot be
        // toggled.
        QDir(m_folder->path()).mkpath("pack.disabled/folder");
        Resource folder(QFileInfo(pathOf("pack.disabled")));
        QCOMPARE(folder.type(), ResourceType::FOLDER);
        QCOMPARE(folder.sizeText(), "1 item");
        QVERIFY(folder.enabled());
        QVERIFY(!folder.enable(EnableAction::TOGGLE));
        QVERIFY(!folder.isMoreThanOneHardLink());
        makeFile("pack.disabled/file");
        // Files and folders inside count alike: one folder and one file are 2 items.
        QCOMPARE(Resource(QFileInfo(pathOf("pack.disabled"))).sizeText(), "2 items");
    }

    void neverOverwritesWhenItIsToggled()
    {
        Resource mod(makeFile("example.jar", "new"));
        QVERIFY(mod.enable(EnableAction::DISABLE));
        // Refused, as there is nothing to change.
        QVERIFY(!mod.enable(EnableAction::DISABLE));
        QVERIFY(!mod.enabled());
        QCOMPARE(mod.internalId(), "example.jar.disabled");

        // A second file now has the name that the disabled one would need.
        Resource other(makeFile("example.jar", "other"));
        // Enabling fails when the name is taken. Disabling, as in the next lines, chooses a free
        // name instead, so example.jar becomes "example (2).jar.disabled" and the content of the
        // first file stays.
        QVERIFY(!mod.enable(EnableAction::ENABLE));
        QVERIFY(other.enable(EnableAction::TOGGLE));
        QCOMPARE(other.internalId(), "example (2).jar.disabled");
        QVERIFY(!other.enabled());
        QCOMPARE(FS::read(pathOf("example.jar.disabled")), "new");

        // Works now, since disabling the other file has freed the name example.jar.
        QVERIFY(mod.enable(EnableAction::TOGGLE));
        QVERIFY(mod.enabled());
    }

    void losesItsMetadataWithItsFile()
    {
        const QDir index(pathOf(".index"));
        const ResourceRecords records(index);
        QDir().mkdir(index.path());
        // All three records carry the digest of "known", which decides below to which file they
        // belong.
        for (const char* name : {"status", "example.jar", "example-2.jar"}) {
            auto record = recordNamed("example", name);
            record.hash = QCryptographicHash::hash("known", QCryptographicHash::Sha512).toHex();
            QCOMPARE(records.write(record), "");
        }
        Resource stays(QFileInfo("/proc/self/status")); // this file cannot be deleted
        // When the file cannot be deleted, the resource stays valid and its record stays too.
        QVERIFY(!stays.destroy(index));
        QVERIFY(stays.valid());
        QVERIFY(records.find("status").isValid());

        Resource disabled(makeFile("example.jar.disabled"));
        Resource mod(makeFile("example.jar", "known"));
        // The record of example.jar fits the enabled and the disabled file by name. Its digest is
        // that of the enabled one, so deleting the disabled file with the content "x" must leave
        // it.
        QVERIFY(disabled.destroy(index));
        QVERIFY(records.find("example.jar").isValid()); // it now describes the other file

        mod.setMetadata(records.find("example-2.jar")); // the old metadata, as if another program had updated the file
        QVERIFY(mod.destroy(index));
        QVERIFY(!mod.valid());
        QVERIFY(!mod.metadata());
        // The record goes by the name of the deleted file, not by the metadata that the resource
        // held, so example-2.jar keeps its own.
        QVERIFY(!records.find("example.jar").isValid());
        QVERIFY(records.find("example-2.jar").isValid());
    }

    void losesItsMetadata()
    {
        const ResourceRecords records{QDir(pathOf(""))};
        Resource mod(makeFile("example.jar.disabled"));
        mod.setStatus(ResourceStatus::NO_METADATA);
        // The record has another title than the file and names it without ".disabled". Both must
        // not keep it from being found and deleted.
        auto record = recordNamed("called otherwise", "example.jar");
        QCOMPARE(records.write(record), "");
        mod.setMetadata(record);
        mod.destroyMetadata(QDir(pathOf("")));
        QVERIFY(records.all().isEmpty());
        QVERIFY(!mod.metadata());
        QCOMPARE(mod.status(), ResourceStatus::NO_METADATA); // allows another lookup
    }

    void sortsByNameWithoutArticles()
    {
        const auto named = [](const QString& name) {
            auto resource = std::make_unique<Resource>();
            resource->setMetadata(recordNamed(name));
            return resource;
        };
        // Articles go together with the spaces behind them, and the common slip "teh" counts as
        // one.
        QCOMPARE(named("The  Quarry")->compare(*named("quarry"), SortType::NAME), 0);
        QCOMPARE(named("teh quarry")->compare(*named("quarry"), SortType::NAME), 0);
        // "Theory" only begins like an article. If "The" were cut off, "ory" would come before
        // "quarry"; whole, it comes after.
        QVERIFY(named("Theory")->compare(*named("quarry"), SortType::NAME) > 0);

        QDir(m_folder->path()).mkpath("folder");
        const Resource folder(QFileInfo(pathOf("folder")));
        const Resource file(makeFile("empty", ""));
        // Both are empty, so the numbers cannot decide. The folder comes first, whichever side
        // asks.
        QVERIFY(folder.compare(file, SortType::SIZE) < 0);
        QVERIFY(file.compare(folder, SortType::SIZE) > 0);
    }

    void warnsOfOtherGameVersions()
    {
        FakeGame game(m_folder->path());
        Resource mod;
        auto record = recordNamed("example");
        mod.setMetadata(record);
        game.m_version = "1.20";
        mod.updateIssues(&game);
        QCOMPARE(mod.issues(), QStringList());

        record.mcVersions = {"1.20", "1.20.1"};
        mod.setMetadata(record);
        // An instance without a version gives no warning, as there is nothing to compare. An empty
        // version is one that the record does not list, so it warns like 1.21.
        const std::pair<std::optional<QString>, int> cases[] = {{{}, 0}, {"1.20", 0}, {"1.21", 1}, {"", 1}};
        for (const auto& [version, issues] : cases) {
            game.m_version = version;
            mod.updateIssues(&game);
            QCOMPARE(mod.issues().size(), issues);
        }
        // The last case left a warning. Without an instance it must disappear and not just stay as
        // it was.
        mod.updateIssues(nullptr);
        QCOMPARE(mod.issues(), QStringList());
    }

    void findsLinksOnlyBelowTheInstance()
    {
        makeFile("real/instance/mods/own.jar");
        makeFile("real/instance/mods/twice.jar");
        makeFile("elsewhere/foreign.jar");
        // The instance itself is reached through a link. Links above it do not count, so own.jar
        // is no linked file.
        QVERIFY(QFile::link(pathOf("real"), pathOf("data")));
        const QString instance = pathOf("data/instance");
        QVERIFY(QFile::link(pathOf("elsewhere"), instance + "/linked"));
        QVERIFY(QFile::link(pathOf("elsewhere/foreign.jar"), instance + "/mods/foreign.jar"));

        QVERIFY(!Resource(QFileInfo(instance + "/mods/own.jar")).isSymLinkUnder(instance));
        QVERIFY(Resource(QFileInfo(instance + "/mods/foreign.jar")).isSymLinkUnder(instance));
        // The file is no link itself, but a folder between it and the instance is.
        QVERIFY(Resource(QFileInfo(instance + "/linked/foreign.jar")).isSymLinkUnder(instance));
    }
};

QTEST_GUILESS_MAIN(tst_Resource)
#include "tst_Resource.moc"
