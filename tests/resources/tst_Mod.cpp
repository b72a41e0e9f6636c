// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/PixmapCache.h"
#include "core/FileSystem.h"
#include "kit/LogCapture.h"
#include "kit/TestArchive.h"
#include "resources/Mod.h"

#include <QBuffer>
#include <QTemporaryDir>
#include <QTest>

using namespace ModPlatform;

namespace {

// Tests single Mod objects without a list around them: their names, state, sorting, filtering and
// pictures. Some get their details directly through modWith(), others are made from files in a
// temporary folder and resolved by finishResolvingWithDetails(). The expectations show the order
// in which sources count: the file's name first, then a platform's record, then the details from
// the mod itself. Pictures go through a PixmapCache, so tests that show them keep one alive.
QByteArray picture()
{
    QBuffer file;
    QImage image(128, 128, QImage::Format_RGB32);
    image.fill(Qt::red);
    image.save(&file, "PNG");
    return file.data();
}

// The file need not exist, because the details are set directly and nothing is read from it.
std::unique_ptr<Mod> modWith(const ModDetails& details)
{
    auto mod = std::make_unique<Mod>(QFileInfo("file.jar"));
    mod->setDetails(details);
    return mod;
}

} // namespace

class tst_Mod : public QObject
{
    Q_OBJECT

private:
    // Shared by all tests of the class, so files stay between them; each test writes the ones it
    // uses, such as "a.jar", again.
    QTemporaryDir m_folder;

    QString pathOf(const QString& name) const { return m_folder.filePath(name); }

private slots:
    void isNamedByItsFileUntilItWasRead()
    {
        FS::write(pathOf("file.jar"), "x");
        Mod mod{QFileInfo(pathOf("file.jar"))};
        QCOMPARE(mod.name(), "file");
        QCOMPARE(mod.mod_id(), "file");
        QVERIFY(!mod.valid());

        Packwiz::V1::Mod record;
        record.name = "Record";
        mod.setMetadata(record);
        // The record's name replaces the file's name as id, until the details below bring the
        // mod's own id.
        QCOMPARE(mod.mod_id(), "Record");

        mod.finishResolvingWithDetails({.mod_id = "id", .name = "Name"});
        QCOMPARE(mod.name(), "Name");
        QCOMPARE(mod.mod_id(), "id");
        QVERIFY(mod.valid() && mod.isResolved());
    }

    void isDisabledByItsSuffixAlsoAsAFolder()
    {
        for (const QString name : {"a.jar.disabled", "a.jar.DISABLED"})
            FS::write(pathOf(name), "x");
        QDir(m_folder.path()).mkdir("b.disabled");
        QVERIFY(!Mod(QFileInfo(pathOf("a.jar.disabled"))).enabled());
        // The suffix is matched by case, so this file counts as enabled.
        QVERIFY(Mod(QFileInfo(pathOf("a.jar.DISABLED"))).enabled());
        Mod folder{QFileInfo(pathOf("b.disabled"))};
        QVERIFY(!folder.enabled());
        // A folder with the suffix is shown as disabled, but enabling it is refused.
        QVERIFY(!folder.enable(EnableAction::ENABLE));
    }

    void tellsWhatThePlatformSays()
    {
        const auto mod = modWith({.homepage = "own"});
        const auto texts = [&mod] {
            return QStringList{mod->side(), mod->mcVersions(), mod->loaders(), mod->releaseType(), mod->homepage()};
        };
        // Without a record there are defaults for the platform's values, and the homepage comes
        // from the mod's details.
        QCOMPARE(texts(), QStringList({"both", "", "", "unknown", "own"}));

        Packwiz::V1::Mod record;
        record.side = Side::Client;
        record.mcVersions = {"1.20", "1.20.1"};
        record.loaders = Fabric | Quilt;
        record.releaseType = IndexedVersionType::Beta;
        record.projectId = "abc";
        mod->setMetadata(record);
        // The loaders are listed in a fixed order and not as they were combined above. The
        // project's page on the platform now replaces the mod's own homepage.
        QCOMPARE(texts(), QStringList({"client", "1.20, 1.20.1", "quilt, fabric", "beta",
                                       getMetaURL(ResourceProvider::Modrinth, "abc")}));

        // The mod with a record sorts after the one without, except by release type, where beta
        // comes before unknown.
        const auto unknown = modWith({});
        for (const SortType type : {SortType::SIDE, SortType::GAME_VERSIONS, SortType::LOADERS})
            QVERIFY(mod->compare(*unknown, type) > 0);
        QVERIFY(mod->compare(*unknown, SortType::RELEASE_TYPE) < 0);
    }

    void sortsAndFilters()
    {
        // As text "1.10.0" would come before "1.9.2", because "1" is less than "9". The versions
        // have to be compared by number, where 10 is more than 9.
        const auto older = modWith({.name = "Quarry", .version = "1.9.2", .authors = {"Alice", "Bob"}});
        const auto newer = modWith({.name = "Axe", .version = "1.10.0", .description = "Cuts."});
        QCOMPARE(newer->compare(*older, SortType::VERSION), 1);
        QCOMPARE(older->compare(*newer, SortType::VERSION), -1);
        QVERIFY(newer->compare(*older, SortType::NAME) < 0);
        // A plain resource has no version to compare with, so the two rank as equal.
        QCOMPARE(older->compare(Resource(QFileInfo("other")), SortType::VERSION), 0);
        older->setRequiresCount(5);
        newer->setRequiredByCount(2);
        QCOMPARE(older->compare(*newer, SortType::REQUIRES), 1);
        QCOMPARE(older->compare(*newer, SortType::REQUIRED_BY), -1);

        const auto matches = [](const Mod& mod, const QString& text) {
            return mod.applyFilter(QRegularExpression(text));
        };
        // "ob" is found in the author "Bob", "Qua" in the name and "uts" in the description.
        QVERIFY(matches(*older, "ob") && matches(*older, "Qua") && matches(*newer, "uts"));
        // Both mods are made from "file.jar", but the filter does not look at that name once the
        // mod has its own.
        QVERIFY(!matches(*older, "file"));
    }

    void showsItsPicture_data()
    {
        QTest::addColumn<QString>("mod");
        QTest::addColumn<QString>("icon");
        QTest::addColumn<QString>("complaint");
        QTest::newRow("archive") << "a.jar"
                                 << "/icon.png"
                                 << "";
        // A leading slash is accepted in an archive, but "./" is not resolved and so names no
        // entry.
        QTest::newRow("not in the archive") << "a.jar"
                                            << "./icon.png"
                                            << "Failed to set './icon.png' as current file in zip archive";
        QTest::newRow("no picture") << "a.jar"
                                    << "text"
                                    << "invalid png image";
        QTest::newRow("drawing, which could show other files") << "a.jar"
                                                               << "drawing"
                                                               << "invalid png image";
        // The leading slash means the mod's folder here, not the root of the file system.
        QTest::newRow("folder") << "folder"
                                << "/in/icon.png"
                                << "";
        QTest::newRow("not in the folder") << "folder"
                                           << "../outside.png"
                                           << "does not exists or is not a file";
        QTest::newRow("the folder itself") << "folder"
                                           << "in"
                                           << "does not exists or is not a file";
    }
    void showsItsPicture()
    {
        QFETCH(const QString, mod);
        QFETCH(const QString, icon);
        QFETCH(const QString, complaint);
        const QByteArray drawing = R"(<svg width="8" height="8"/>)";
        writeArchive(pathOf("a.jar"), {{"text", "text"}, {"drawing", drawing}, {"icon.png", picture()}});
        FS::write(pathOf("folder/in/icon.png"), picture());
        // This picture exists and is valid, so the row for it fails only because it lies outside
        // the mod's folder.
        FS::write(pathOf("outside.png"), picture());

        PixmapCache cache;
        const LogCapture log;
        Mod shown{QFileInfo(pathOf(mod))};
        // No icon is known before the details are there. This must not log a warning, or the count
        // below would be too high.
        QVERIFY(shown.icon({}, Qt::KeepAspectRatio).isNull());
        shown.finishResolvingWithDetails({.icon_file = icon});
        // The second round has to give the same result without reading a broken icon again, so
        // only one warning may appear.
        for (int i = 0; i < 2; i++)
            QCOMPARE(shown.icon({}, Qt::KeepAspectRatio).isNull(), !complaint.isEmpty());
        const QStringList warnings = log.texts(QtWarningMsg).filter("does not have a valid icon:");
        QCOMPARE(warnings.size(), complaint.isEmpty() ? 0 : 1); // the broken icon is read only once
        // first() is reached only with a complaint, and then the line above has made sure that
        // there is one warning.
        QVERIFY(complaint.isEmpty() || warnings.first().endsWith(complaint));

        // With the cache emptied the picture must be loaded again, while a broken one stays empty.
        cache._clear();
        QCOMPARE(shown.icon({}, Qt::KeepAspectRatio).isNull(), !complaint.isEmpty());
    }

    void changesItsPictureWithItsDetails()
    {
        writeArchive(pathOf("a.jar"), {{"text", "text"}, {"icon.png", picture()}});
        const PixmapCache cache;
        Mod mod{QFileInfo(pathOf("a.jar"))};
        // The same object goes from a broken icon to a good one to none, so neither the failure
        // nor the picture of earlier details may stick.
        for (const QString icon : {"text", "icon.png", ""}) {
            mod.finishResolvingWithDetails({.icon_file = icon});
            QCOMPARE(mod.icon({}, Qt::KeepAspectRatio).isNull(), icon != "icon.png");
        }
    }
};

// Pixmaps need a QGuiApplication at least, so the variant without a GUI would not do.
QTEST_MAIN(tst_Mod)
#include "tst_Mod.moc"
