// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/VersionChoice.h"

#include <QTest>

using namespace ModPlatform;

namespace {

/// A version whose date and id are one letter: "c" is newer than "b".
IndexedVersion version(const QString& date, ModLoaderTypes loaders = {}, const QStringList& games = {"1.20.1"},
                       IndexedVersionType type = IndexedVersionType::Release)
{
    IndexedVersion version;
    version.fileId = date;
    version.date = date;
    // The hash follows from the date, so two versions made with the same letter share id and hash
    // unless a test changes one of them.
    version.hash = "hash of " + date;
    version.loaders = loaders;
    version.gameVersions = games;
    version.versionType = type;
    return version;
}

/// The same version with a numeric id, as on CurseForge.
IndexedVersion numbered(int id, IndexedVersion version)
{
    // The id now holds a number instead of text; the results are compared as text, so 8 is
    // expected as "8".
    version.fileId = id;
    return version;
}

// Sets the file name, from which the rows below expect loaders, sizes and variants to be told.
IndexedVersion named(const QString& fileName, IndexedVersion version)
{
    version.fileName = fileName;
    return version;
}

/// The version as its record describes it: without a date.
IndexedVersion withoutDate(IndexedVersion version)
{
    // Id and hash stay, so the version can still be recognised in a list that has its date.
    version.date.clear();
    return version;
}

} // namespace

// Checks chooseVersion with one table, in which each row gives the versions on offer, the criteria
// and the id of the expected choice, and checks isSameVersion separately. The rows go from plain
// filters to rules about an installed version, where a step back is avoided unless the game or the
// loader has changed.
class tst_VersionChoice : public QObject
{
    Q_OBJECT

private slots:
    void choosesTheVersion_data()
    {
        QTest::addColumn<QList<IndexedVersion>>("versions");
        QTest::addColumn<VersionCriteria>("criteria");
        QTest::addColumn<QString>("chosen");
        // The last value is the id of the chosen version. Empty text stands for no choice at all.
        const auto row = [](const char* name, const QList<IndexedVersion>& versions, const VersionCriteria& criteria,
                            const QString& chosen) { QTest::newRow(name) << versions << criteria << chosen; };
        // The order of the loaders matters: the instance's own comes first, then a relative whose
        // files it can use as well.
        const VersionCriteria fabric{.games = {"1.20.1"}, .loaders = {Fabric}};
        const VersionCriteria quilt{.games = {"1.20.1"}, .loaders = {Quilt, Fabric}};
        const VersionCriteria neoForge{.games = {"1.20.1"}, .loaders = {NeoForge, Forge}};
        // The criteria are copied, so the shared ones above stay without an installed version.
        const auto installed = [](VersionCriteria criteria, const IndexedVersion& version) {
            criteria.installed = version;
            return criteria;
        };

        // Makes a version newer than "a" that lists no known loader, but names one in
        // unsupportedLoaders and in its file name.
        const auto forOther = [](const QString& loader) {
            IndexedVersion other = named("x-" + loader + "-2.jar", version("b"));
            other.unsupportedLoaders = QStringList(loader);
            return other;
        };
        const VersionCriteria forge{.games = {"1.20.1"}, .loaders = {Forge}};

        row("nothing", {}, fabric, "");
        // The list is not sorted by date, so the choice cannot simply be its first or last entry.
        row("the newest", {version("b"), version("c"), version("a")}, {}, "c");
        row("for the game", {version("a"), version("b", {}, {"1.21.4"})}, {.games = {"1.20.1"}}, "a");
        row("for the snapshot", {version("a", {}, {"24w14a", "1.20.5"}), version("b")}, {.games = {"24w14a"}}, "a");
        row("for a pre-release, as its platform calls it", {version("a", {}, {"1.20 Pre-Release 1", "1.20-pre1"})},
            {.games = {"1.20-pre1"}}, "a");
        row("never for another game", {version("b", Fabric, {"1.21.4"})}, fabric, "");
        // An empty game matches a version for any game.
        row("for an unknown game", {version("a", Fabric)}, {.games = {""}}, "a");
        row("of the type", {version("a"), version("b", {}, {"1.20.1"}, IndexedVersionType::Beta)},
            {.types = {IndexedVersionType::Release}}, "a");

        row("never for another loader", {version("b", Forge)}, fabric, "");
        // The own loader outweighs the date: "a" for Quilt is older than "b" for Fabric and still
        // wins.
        row("its own loader before a relative", {version("a", Quilt), version("b", Fabric)}, quilt, "a");
        row("a relative where there is none", {version("b", Fabric), version("c", Forge)}, quilt, "b");
        row("the same for NeoForge", {version("a", NeoForge | Forge), version("b", Forge)}, neoForge, "a");
        // As the project has files for both Fabric and Forge, "b" without a loader may be for
        // either and ranks behind "a". In the next row Fabric is the only loader named, so "b"
        // counts as fitting and wins by its date.
        row("no loader comes last", {version("a", Fabric), version("b"), version("c", Forge)}, fabric, "a");
        row("unless the project has only one", {version("a", Fabric), version("b")}, fabric, "b");
        // The Forge file is for another game and does not count, which again leaves Fabric as the
        // only loader.
        row("or only one for this game", {version("a", Fabric), version("b"), version("c", Forge, {"1.21.4"})}, fabric,
            "b");
        row("only without a loader", {version("a", Forge), version("b")}, fabric, "b");
        // The word "forge" in the file name marks "b" as made for another loader. In the next row
        // "reforged" merely contains it, and the date decides.
        row("not called after another", {version("a", Fabric), named("x-forge-2.jar", version("b"))}, fabric, "a");
        row("but any other word is fine", {version("a", Fabric), named("reforged-2.jar", version("b"))}, fabric, "b");
        // Even without a wanted loader, a version that names an unsupported one is passed over.
        row("never what is no mod", {version("a"), forOther("paper")}, {}, "a");
        row("nor for a variety of the loader", {version("a", Fabric), forOther("legacy-fabric")}, fabric, "a");
        row("unless that is wanted", {version("a", Fabric), forOther("legacy-fabric")}, {.loaders = {LegacyFabric}},
            "b");
        const QList<ModLoaderType> all = modLoaderTypesToList(ModLoaderTypes::fromInt(0xfff));
        // For each loader there is one version per loader. Only the matching one is "a" and all
        // others are the newer "b", so confusing any two loaders would show as "b".
        for (const ModLoaderType loader : all) {
            QList<IndexedVersion> versions;
            for (const ModLoaderType other : all)
                versions.append(version(other == loader ? "a" : "b", other));
            row(qPrintable("of all loaders " + getModLoaderAsString(loader)), versions, {.loaders = {loader}}, "a");
        }

        row("update", {version("a", Fabric), version("b", Fabric)}, installed(fabric, version("a", Fabric)), "b");
        // The installed version has no date of its own, but its entry in the list has one. This
        // shows that "a", though for the own loader, would be a step back.
        row("no step back to its own loader", {version("a", Quilt), version("b", Fabric)},
            installed(quilt, withoutDate(version("b", Fabric))), "b");
        row("the newest that fits", {version("a", Quilt), version("b", Fabric), version("c", Fabric)},
            installed(quilt, version("b", Fabric)), "c");
        // "d" is the newest but names no loader, so the labelled "c" is preferred to it.
        row("no loader comes last there, too", {version("a", Quilt), version("c", Fabric), version("d")},
            installed(quilt, version("b", Fabric)), "c");
        // The only labelled versions are the installed one and an older one, so "c" without a
        // loader is taken rather than no update.
        row("unless all others are older", {version("a", Quilt), version("b", Fabric), version("c")},
            installed(quilt, version("b", Fabric)), "c");
        // The first file is installed, and the last one is the newest.
        const auto update = [&](const char* name, const QStringList& files, const QString& chosen) {
            // Dates are given by position: the first file gets "a", the second "b" and so on,
            // which makes every later file newer than the installed one.
            QList<IndexedVersion> versions;
            for (const QString& file : files)
                versions.append(named(file, version(QChar(char('a' + versions.size())))));
            row(name, versions, installed({}, withoutDate(versions.first())), chosen);
        };
        // The two files differ only in the size, 16 against 32, written in various ways. The newer
        // upload is the same release in another size, so the installed one stays. In the last form
        // both places are filled, as in 16x16.
        for (const char* size : {"%1x", "x%1", "%1px", "%1K", "%1xHD", "%1x%1"}) {
            const QString name = "Pack " + QString(size) + " 1.0.zip";
            update(qPrintable("no other size: " + name), {name.arg(16), name.arg(32)}, "a");
        }
        update("no size at all", {"Pack 1.0.zip", "Pack 1.0 32x.zip"}, "a");
        update("no longer name", {"Pack 1.0 32x.zip", "Pack 1.0.zip"}, "a");
        // "c" is the newest, but "b" has the installed size and is the next release of it.
        update("the next one in its size", {"Pack-16x-1.0.zip", "Pack-16x-1.1.zip", "Pack-32x-1.1.zip"}, "b");
        update("the next one in its colour", {"Red 1.0 (1.20).zip", "Red 1.1 (1.21).zip", "Blue 1.1 (1.21).zip"}, "b");
        // The size differs here as well, but so does the version number, and no file of the old
        // size has the new number. The other size is then accepted.
        update("another size of a newer version", {"Pack-16x-1.0.zip", "Pack-32x-1.1.zip"}, "b");
        // These endings mark later releases and not variants, so all of them count as updates of
        // beta1. The last name shares nothing with the installed one and is accepted too.
        for (const char* next : {"x-1.0-beta2.jar", "x-1.0-rc1.jar", "x-1.0.jar", "x-1.0-beta1-fixed.jar",
                                 "x-1.0-beta1-hotfix.jar", "y-2.jar"})
            update(qPrintable(QString("no other variant: ") + next), {"x-1.0-beta1.jar", next}, "b");
        update("no size either", {"Pack-hotfix1.zip", "Pack-hotfix2.zip"}, "b");
        update("no number to tell by", {"Winter.zip", "Summer.zip"}, "b");
        // The own loader wins over the newest date once it has a version newer than the installed
        // one.
        row("over to its own loader", {version("b", Fabric), version("c", Quilt), version("d", Fabric)},
            installed(quilt, version("b", Fabric)), "c");
        // The installed version is missing from the list and newer than all in it. It is chosen
        // itself, so the result need not come from the list.
        row("installed, and gone from the platform", {version("a", Fabric)}, installed(fabric, version("b", Fabric)),
            "b");
        row("installed, gone, and without a date", {numbered(7, version("a", Fabric))},
            installed(fabric, numbered(8, withoutDate(version("b", Fabric)))), "8");
        // Both versions have the same date and hash, so only the id can tell which of them is
        // installed.
        row("not the other one of the same time", {numbered(7, version("a")), numbered(8, version("a"))},
            installed({}, numbered(8, withoutDate({}))), "8");
        row("no step back to the wanted type",
            {version("a", Fabric), version("b", Fabric, {"1.20.1"}, IndexedVersionType::Beta)},
            installed({.types = {IndexedVersionType::Release}}, version("b", Fabric)), "b");
        // The installed version does not fit the game any more, so going back from "b" to "a" is
        // allowed.
        row("older after a change of the game", {version("a", Fabric)},
            installed(fabric, version("b", Fabric, {"1.21.4"})), "a");
        // The installed file supports Forge, the instance's loader, so it gives no reason to
        // accept one for Fabric alone.
        row("for both, without a file for its own", {version("b", Fabric)},
            installed(forge, version("a", Forge | Fabric)), "");
        // The installed file is for Fabric only, although the instance has Forge. Its updates are
        // then looked for under Fabric, and the newer NeoForge file is passed over.
        row("for a loader that the instance lacks", {version("b", Fabric), version("c", NeoForge)},
            installed(forge, version("a", Fabric)), "b");
        row("the newest for any of its loaders", {version("b", Quilt), version("c", Fabric)},
            installed(forge, version("a", Fabric | Quilt)), "c");
        // No version lists a loader, so the file names have to tell. "b" is for the instance's own
        // loader and wins over the newer "c".
        row("the same by the names of the files",
            {named("x-forge-1.jar", version("b")), named("x-fabric-1.jar", version("c"))},
            installed(forge, named("x-fabric-0.jar", version("a"))), "b");
        row("no step back there", {version("a", Fabric)}, installed(forge, version("b", Fabric)), "b");
        // Once there is a file for the instance's own loader it is taken, even though it is older
        // than the installed one. Without such a file, as in the row before, the installed version
        // stays.
        row("older after a change of the loader", {version("a", Forge), version("c", Fabric)},
            installed(forge, version("b", Fabric)), "a");
    }
    void choosesTheVersion()
    {
        QFETCH(const QList<IndexedVersion>, versions);
        QFETCH(const VersionCriteria, criteria);
        // No choice becomes a default version, whose empty id matches the empty text in the table.
        QTEST(chooseVersion(versions, criteria).value_or(IndexedVersion()).fileId.toString(), "chosen");
    }

    void knowsAVersionByAnyOfItsFiles()
    {
        // One matching value is enough: the variant shares only the id with the first version, and
        // the second upload shares only the hash.
        IndexedVersion variant = version("a");
        variant.hash = "of the other colour";
        QVERIFY(isSameVersion(version("a"), variant));

        IndexedVersion uploadedTwice = version("a");
        uploadedTwice.fileId = "b";
        QVERIFY(isSameVersion(version("a"), uploadedTwice));
        // Both equal the first version but not each other, so sameness cannot be passed on from
        // one version to the next.
        QVERIFY(!isSameVersion(variant, uploadedTwice));
        // Empty ids and hashes are no match.
        QVERIFY(!isSameVersion({}, {}));
    }
};

QTEST_GUILESS_MAIN(tst_VersionChoice)
#include "tst_VersionChoice.moc"
