// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/Modrinth.h"

#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "modplatform/RecordReading.h"
#include "modplatform/VersionChoice.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QUrl>

#include <optional>

namespace Modrinth {

using namespace ModPlatform;

namespace {

/// The game's own name for its version: the reverse of `ModrinthAPI::mapMCVersionToModrinth`.
QString mapMCVersionFromModrinth(QString version)
{
    // Tested before the replacements, which remove "-pre". "1.14-pre1" becomes "1.14 Pre-Release
    // 1", then "1.14 Pre Release 1" once the dashes are spaces, and the last step puts that dash
    // back.
    const bool isPreRelease = version.contains("-pre");
    version.replace("-pre", " Pre-Release ").replace('-', ' ');
    return isPreRelease ? version.replace(" Pre Release ", " Pre-Release ") : version;
}

DependencyType dependencyType(const QString& name)
{
    if (name == "required")
        return DependencyType::REQUIRED;
    if (name == "optional")
        return DependencyType::OPTIONAL;
    if (name == "incompatible")
        return DependencyType::INCOMPATIBLE;
    if (name == "embedded")
        return DependencyType::EMBEDDED;
    return DependencyType::UNKNOWN;
}

/// Returns the primary file, or the first one when none is marked as primary.
QJsonObject mainFile(const QJsonArray& files)
{
    for (const QJsonValue& file : files) {
        if (file["primary"].toBool())
            return file.toObject();
    }
    // `first` needs an element, so callers must rule out an empty array, as
    // `loadIndexedPackVersion` and `withInstalledVariant` do.
    return files.first().toObject();
}

/// Modrinth lists data packs as mods with the loader "datapack". A project can have both.
QList<ResourceType> projectTypes(const QJsonObject& project)
{
    const QString type = project["project_type"].toString();
    const QJsonArray loaders = project["loaders"].toArray(); // missing in search results
    // Without loaders, a mod can't be told from a data pack, so no type is reported.
    if (loaders.isEmpty())
        return {};
    static const QHash<QString, ResourceType> names = {{"mod", ResourceType::Mod},
                                                       {"modpack", ResourceType::Modpack},
                                                       {"resourcepack", ResourceType::ResourcePack},
                                                       {"shader", ResourceType::ShaderPack}};
    QList<ResourceType> types{names.value(type, ResourceType::Unknown)};
    if (loaders.contains("datapack"))
        types.append(ResourceType::DataPack);
    // For the type "mod", the loaders "fabric" and "datapack" give both Mod and DataPack, whereas
    // "datapack" alone leaves just DataPack.
    if (loaders == QJsonArray{"datapack"})
        types.removeOne(ResourceType::Mod);
    return types;
}

bool isNamedFor(ModLoaderType loader, QString fileName)
{
    const QString name = getModLoaderAsString(loader);
    for (const char* longer : {"neo", "legacy-", "bta-"}) // "neoforge" is another loader than "forge"
        fileName.remove(longer + name, Qt::CaseInsensitive);
    return fileName.contains(name, Qt::CaseInsensitive);
}

/// Returns the file that has a loader in its name, preferring the first loader.
std::optional<QJsonObject> fileForLoader(const QJsonArray& files, const QList<ModLoaderType>& loaders)
{
    QJsonArray candidates = files;
    candidates.prepend(mainFile(files)); // preferred, as other files may contain source code
    // The loaders form the outer loop, so a secondary file named for the first loader beats a
    // primary file named for the second.
    for (const ModLoaderType loader : loaders) {
        for (const QJsonValue& file : candidates) {
            if (isNamedFor(loader, file["filename"].toString()))
                return file.toObject();
        }
    }
    return {};
}

/// Returns the file name without version numbers. It identifies a variant across the versions of a project.
QString variantName(QString fileName, const QString& versionNumber)
{
    // Escaped because a version number can contain characters such as "." or "+" that have a
    // meaning in a pattern. It comes first in the alternation, so that "1.2.0-beta" goes as a
    // whole and not just its "1.2.0".
    const QString number = versionNumber.isEmpty() ? QString() : QRegularExpression::escape(versionNumber) + '|';
    // "Pack-16x-1.2.0.jar" becomes "Pack-16x-.jar": the 16 has no dot and stays. The checks for
    // neighbouring digits keep a version number "6" from cutting into "16".
    return fileName.remove(QRegularExpression("(?<!\\d)(" + number + "\\d+(\\.\\d+)+)(?!\\d)"));
}

/// The index of the file that is the same variant as the installed one. -1 when there is none, or several.
qsizetype findVariant(const QJsonArray& files, const IndexedVersion& installed, const QString& versionNumber)
{
    // The name to expect if just the version number changed: from 1.0 to 1.1, "Pack-Red-1.0.jar"
    // gives "Pack-Red-1.1.jar". A file with exactly this name wins at once.
    QString name = installed.fileName;
    if (!installed.versionNumber.isEmpty())
        name.replace(installed.versionNumber, versionNumber);
    const QString variant = variantName(installed.fileName, installed.versionNumber);
    QList<qsizetype> alike;
    QList<qsizetype> similar; // may differ in numbers without a dot, which can be sizes
    for (qsizetype i = 0; i < files.size(); ++i) {
        const QString other = files[i]["filename"].toString();
        if (other == name)
            return i;
        if (variantName(other, versionNumber) == variant)
            alike.append(i);
        if (isSameVariant(other, installed.fileName))
            similar.append(i);
    }
    // The looser matches count just when no file is alike. Two alike files are ambiguous and give
    // -1, without falling back to `similar`.
    const QList<qsizetype>& found = alike.isEmpty() ? similar : alike;
    return found.size() == 1 ? found.first() : -1;
}

// Takes the first digest present, trying the preferred type before the platform's own list. When
// none is present, `hash` and `hashType` keep their values; a digest that isn't text throws.
void readHash(IndexedVersion& version, const QJsonObject& hashes, const QString& preferredType)
{
    for (const QString& type :
         QStringList(preferredType) + ProviderCapabilities::hashType(ResourceProvider::Modrinth)) {
        if (hashes.contains(type)) {
            version.hash = Json::requireIsType<QString>(hashes, type);
            version.hashType = type;
            return;
        }
    }
}

// A missing version id becomes an empty string, by which `ModrinthAPI::getDependencyURL` tells
// that no version is fixed. A missing dependency type throws and so rejects the entire version.
void readDependencies(IndexedVersion& version, const QJsonArray& dependencies)
{
    for (const QJsonValue& value : dependencies) {
        const QJsonObject dependency = value.toObject();
        version.dependencies.append(
            {.projectId = dependency["project_id"].toString(),
             .type = dependencyType(Json::requireIsType<QString>(dependency, "dependency_type")),
             .version = dependency["version_id"].toString()});
    }
}

} // namespace

void loadIndexedPack(IndexedPack& pack, const QJsonObject& project)
{
    const QString id = project["project_id"].toString();
    pack.projectId = id.isEmpty() ? Json::requireIsType<QString>(project, "id") : id;
    pack.provider = ResourceProvider::Modrinth;
    pack.name = Json::requireIsType<QString>(project, "title");
    pack.slug = project["slug"].toString();
    pack.websiteUrl = pack.slug.isEmpty() ? QString() : getMetaURL(ResourceProvider::Modrinth, pack.slug);
    pack.description = project["description"].toString();
    pack.logoUrl = project["icon_url"].toString();
    pack.logoName = pack.slug + '.' + QFileInfo(QUrl(pack.logoUrl).fileName()).suffix();
    if (project.contains("author")) {
        const QString name = project["author"].toString();
        pack.authors = {{name, BuildConfig.modrinthSiteBaseURL + "/user/" + name}};
    }

    // Each side contributes one flag, so a mod that is optional on both gets both. When neither
    // value asks for the file, `pack.side` stays as it was.
    const int sides = (shouldDownloadOnSide(project["client_side"].toString()) ? int(Side::Client) : 0) |
                      (shouldDownloadOnSide(project["server_side"].toString()) ? int(Side::Server) : 0);
    if (sides != 0)
        pack.side = Side(sides);
    pack.types = projectTypes(project);
    pack.extraDataLoaded = false;
}

void loadExtraPackData(IndexedPack& pack, const QJsonObject& project)
{
    ExtraPackData& data = pack.extraData;
    data.issuesUrl = readUrl(project, "issues_url");
    data.sourceUrl = readUrl(project, "source_url");
    data.wikiUrl = readUrl(project, "wiki_url");
    data.discordUrl = readUrl(project, "discord_url");
    for (const QJsonValue& value : project["donation_urls"].toArray()) {
        const auto link = Json::requireIsType<QJsonObject>(value);
        data.donationLinks.append({link["id"].toString(), link["platform"].toString(), link["url"].toString()});
    }
    data.status = project["status"].toString();
    data.body = project["body"].toString().remove("<br>");
    // Set last: a donation link that isn't an object throws above and leaves the flag unchanged.
    pack.extraDataLoaded = true;
}

IndexedVersion loadIndexedPackVersion(const QJsonObject& object, const QString& preferredHashType,
                                      const QList<ModLoaderType>& loaders)
{
    IndexedVersion version;
    version.projectId = Json::requireIsType<QString>(object, "project_id");
    version.fileId = Json::requireIsType<QString>(object, "id");
    version.date = Json::requireIsType<QString>(object, "date_published");
    // Both spellings are stored, so a comparison with either finds the version: "1.14-pre1" adds
    // "1.14 Pre-Release 1" and "1.14-pre1". A plain "1.14" is therefore listed twice.
    for (const QJsonValue& value : Json::requireIsType<QJsonArray>(object, "game_versions"))
        version.gameVersions << mapMCVersionFromModrinth(value.toString()) << value.toString();
    // Returns a fresh record instead of `version`, whose `fileId` is already set, because an empty
    // `fileId` marks an unusable version.
    if (version.gameVersions.isEmpty())
        return {};

    for (const QJsonValue& loader : Json::requireIsType<QJsonArray>(object, "loaders"))
        version.loaders |= supportedLoaderFromName(loader.toString());
    version.versionName = Json::requireIsType<QString>(object, "name");
    version.versionNumber = Json::requireIsType<QString>(object, "version_number");
    version.versionType = IndexedVersionType::fromString(Json::requireIsType<QString>(object, "version_type"));
    version.changelog = object["changelog"].toString();
    readDependencies(version, object["dependencies"].toArray());

    const auto files = Json::requireIsType<QJsonArray>(object, "files");
    if (files.isEmpty()) {
        qWarning() << "Modrinth returned an unexpected empty list of files:" << object;
        return {};
    }
    // `mainFile` is evaluated even when a file for the loaders is found, so the check for an empty
    // list has to come first.
    const QJsonObject file = fileForLoader(files, loaders).value_or(mainFile(files));
    if (!file.contains("url"))
        return {};
    version.downloadUrl = Json::requireIsType<QString>(file, "url");
    version.fileName = FS::RemoveInvalidFilenameChars(Json::requireIsType<QString>(file, "filename"));
    readHash(version, Json::requireIsType<QJsonObject>(file, "hashes"), preferredHashType);
    return version;
}

QJsonObject withFileOfHash(QJsonObject version, const QString& hashType, const QString& hash)
{
    for (const QJsonValue& file : version["files"].toArray()) {
        // The loop runs over a copy of the array, so replacing the member doesn't disturb it. If
        // several files share the hash, the last one remains.
        if (file["hashes"][hashType] == hash)
            version["files"] = QJsonArray{file};
    }
    return version;
}

QJsonObject withInstalledVariant(QJsonObject version, const IndexedVersion& installed,
                                 const QList<ModLoaderType>& loaders)
{
    QJsonArray files = version["files"].toArray();
    if (files.size() < 2)
        return version;
    const QJsonObject same = withFileOfHash(version, installed.hashType, installed.hash);
    // `withFileOfHash` also returns a version when nothing matches, so the hash of its first file
    // tells the two cases apart.
    const bool isThere = same["files"][0]["hashes"][installed.hashType] == installed.hash;
    // With Quilt wanted, an installed "mod-fabric.jar" is passed over when "mod-quilt.jar" is
    // there too, but kept when no file names Quilt.
    if (isThere && (fileForLoader(same["files"].toArray(), loaders) || !fileForLoader(files, loaders)))
        return same;

    const qsizetype variant = findVariant(files, installed, version["version_number"].toString());
    if (variant < 0)
        return version;
    // Every file gets its mark rewritten, since `mainFile` takes the first one marked and an old
    // mark could win over the variant.
    for (qsizetype i = 0; i < files.size(); ++i) {
        QJsonObject file = files[i].toObject();
        file["primary"] = i == variant;
        files[i] = file;
    }
    version["files"] = files;
    return version;
}

} // namespace Modrinth

bool shouldDownloadOnSide(const QString& side)
{
    // Anything else counts as not needed, including the empty string that a missing member gives.
    return side == "required" || side == "optional";
}
