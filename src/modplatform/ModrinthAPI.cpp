// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/ModrinthAPI.h"

#include "core/BuildConfig.h"
#include "core/Json.h"
#include "modplatform/Modrinth.h"

#include <QUrl>

using ModPlatform::ModLoaderType;
using ModPlatform::ModLoaderTypes;
using Net::JsonRequest;

namespace {

/// The names of the loaders, without Cauldron, for which Modrinth has no mods.
QStringList modrinthLoaderKeys(ModLoaderTypes loaders)
{
    // `loaders` is a copy, so the caller's set keeps its flag. A set of just Cauldron gives an
    // empty list, which `supportsModLoaders` reports as unsupported.
    return modLoaderNames(loaders.setFlag(ModPlatform::Cauldron, false));
}

QStringList modrinthVersionNames(const QList<Version>& versions)
{
    QStringList names;
    for (const Version& version : versions)
        names += ModrinthAPI::mapMCVersionToModrinth(version);
    return names;
}

QString modrinthProjectType(ModPlatform::ResourceType type)
{
    switch (type) {
    case ModPlatform::ResourceType::Mod:
        return "mod";
    case ModPlatform::ResourceType::ResourcePack:
        return "resourcepack";
    case ModPlatform::ResourceType::ShaderPack:
        return "shader";
    case ModPlatform::ResourceType::Modpack:
        return "modpack";
    case ModPlatform::ResourceType::DataPack:
        return "datapack";
    default:
        qWarning() << "Invalid resource type for Modrinth API!";
        return {};
    }
}

/// Encodes a list for a URL.
QString encodeModrinthList(const QJsonArray& list)
{
    // The excluded characters are JSON punctuation that stays readable, while quotes are encoded:
    // `["fabric"]` becomes `[%22fabric%22]`.
    return QUrl::toPercentEncoding(QJsonDocument(list).toJson(QJsonDocument::Compact), "[],:");
}

/// Encodes the names for a filter. Without names, the filter matches nothing, as Modrinth would ignore an empty one.
QString encodeModrinthFilter(const QStringList& names)
{
    return encodeModrinthList(QJsonArray::fromStringList(names.isEmpty() ? QStringList("") : names));
}

// Builds one group of alternatives: "categories" with "fabric" and "quilt" gives
// "categories:fabric" and "categories:quilt", of which a project needs just one. Terms that must
// hold together belong in separate facets.
QJsonArray modrinthFacet(const QString& name, const QStringList& values)
{
    QJsonArray facet;
    for (const QString& value : values)
        facet.append(name + ':' + value);
    return facet;
}

/// A project has to match one term of each facet.
QJsonArray modrinthFacets(const ResourceAPI::SearchArgs& args)
{
    const QStringList runs{"required", "optional"};
    const QStringList notRequired{"optional", "unsupported"};

    QJsonArray facets;
    // An empty set of loaders adds no facet and so doesn't restrict the search. `+=` appends the
    // facet as a nested array, which keeps its terms apart from those of other facets. Fabric mods
    // without other limits give `[["categories:fabric"],["project_type:mod"]]`.
    if (args.loaders && *args.loaders)
        facets += modrinthFacet("categories", modrinthLoaderKeys(*args.loaders));
    if (args.versions && !args.versions->isEmpty())
        facets += modrinthFacet("versions", modrinthVersionNames(*args.versions));
    switch (args.side.value_or(ModPlatform::Side::NoSide)) {
    // Leaves out projects that the other side requires as well: client "required" with server
    // "optional" matches, but with server "required" it doesn't.
    case ModPlatform::Side::Client:
        facets += modrinthFacet("client_side", runs);
        facets += modrinthFacet("server_side", notRequired);
        break;
    case ModPlatform::Side::Server:
        facets += modrinthFacet("server_side", runs);
        facets += modrinthFacet("client_side", notRequired);
        break;
    case ModPlatform::Side::Both:
        facets += modrinthFacet("client_side", {"required"});
        facets += modrinthFacet("server_side", {"required"});
        break;
    case ModPlatform::Side::NoSide:
        break;
    }
    // This is a second facet on "categories", so a project must match one of the loaders and also
    // one of the chosen categories.
    if (args.categoryIds && !args.categoryIds->isEmpty())
        facets += modrinthFacet("categories", *args.categoryIds);
    if (args.openSource)
        facets += modrinthFacet("open_source", {"true"});
    facets += modrinthFacet("project_type", {modrinthProjectType(args.type)});
    return facets;
}

QString modrinthProjectApiUrl(const QString& id)
{
    // `canBeId` accepts any text that isn't empty, so the encoding keeps a "/" or "?" in it inside
    // one path segment.
    return BuildConfig.modrinthProductionURL + "/project/" + QUrl::toPercentEncoding(id);
}

QString modrinthChangelogPart(bool isIncluded)
{
    return isIncluded ? "include_changelog=true" : "include_changelog=false";
}

QJsonObject modrinthUpdateFilter(const std::optional<QList<Version>>& mcVersions, std::optional<ModLoaderTypes> loaders)
{
    // An absent argument leaves its member out and so puts no limit on the answer.
    // `latestVersions` adds the hashes to this object to complete the request body.
    QJsonObject filter;
    if (loaders)
        Json::writeStringList(filter, "loaders", modrinthLoaderKeys(*loaders));
    if (mcVersions)
        Json::writeStringList(filter, "game_versions", modrinthVersionNames(*mcVersions));
    return filter;
}

} // namespace

bool ModrinthAPI::supportsModLoaders(ModLoaderTypes loaders)
{
    return !modrinthLoaderKeys(loaders).isEmpty();
}

QString ModrinthAPI::mapMCVersionToModrinth(const Version& version)
{
    QString name = version.toString();
    // The pre-release part goes first, as replacing the spaces earlier would break up the text it
    // looks for. "1.14 Pre-Release 1" becomes "1.14-pre1"; other spaces turn into dashes.
    return name.replace(" Pre-Release ", "-pre").replace(' ', '-');
}

JsonRequest::Ptr ModrinthAPI::currentVersions(const QStringList& hashes, const QString& algorithm)
{
    QJsonObject body;
    Json::writeStringList(body, "hashes", hashes);
    Json::writeString(body, "algorithm", algorithm);
    const JsonRequest::Ptr request =
        post("Modrinth::GetCurrentVersions", BuildConfig.modrinthProductionURL + "/version_files", body);
    request->setAskRetry(false);
    return request;
}

// While `currentVersions` asks for the versions that contain the files, this asks for the newest
// ones of their projects within the limits. `algorithm` has to be the one that produced `hashes`.
JsonRequest::Ptr ModrinthAPI::latestVersions(const QStringList& hashes, const QString& algorithm,
                                             const std::optional<QList<Version>>& mcVersions,
                                             std::optional<ModLoaderTypes> loaders)
{
    QJsonObject body = modrinthUpdateFilter(mcVersions, loaders);
    Json::writeStringList(body, "hashes", hashes);
    Json::writeString(body, "algorithm", algorithm);
    return post("Modrinth::GetLatestVersions", BuildConfig.modrinthProductionURL + "/version_files/update", body);
}

JsonRequest::Ptr ModrinthAPI::getProjects(const QStringList& ids) const
{
    return get("Modrinth::GetProjects",
               BuildConfig.modrinthProductionURL + "/projects?ids=" + encodeModrinthFilter(ids));
}

JsonRequest::Ptr ModrinthAPI::getModCategories()
{
    return get("Modrinth::GetCategories", BuildConfig.modrinthProductionURL + "/tag/category");
}

QList<ModPlatform::Category> ModrinthAPI::loadCategories(const QJsonDocument& answer, const QString& projectType)
{
    QList<ModPlatform::Category> categories;
    // One block spans the whole loop, so the first invalid entry ends the reading, and the
    // categories collected before it are still returned. The name is checked before the project
    // type, so an entry of another type can end it too.
    try {
        for (const QJsonValue& value : Json::requireArray(answer)) {
            const auto category = Json::requireIsType<QJsonObject>(value);
            const auto name = Json::requireIsType<QString>(category, "name");
            if (category["project_type"].toString() == projectType)
                categories.append({name, name});
        }
    } catch (const Json::JsonException& e) {
        qCritical() << "Error while reading the categories of Modrinth:" << e.what();
        qDebug() << answer;
    }
    return categories;
}

QList<ModPlatform::Category> ModrinthAPI::loadModCategories(const QJsonDocument& answer)
{
    return loadCategories(answer, "mod");
}

QList<ResourceAPI::SortingMethod> ModrinthAPI::getSortingMethods() const
{
    // `getSearchURL` puts the untranslated name into the `index` parameter, so it must be a value
    // that Modrinth knows.
    return {{1, "relevance", QObject::tr("Sort by Relevance")},
            {2, "downloads", QObject::tr("Sort by Downloads")},
            {3, "follows", QObject::tr("Sort by Follows")},
            {4, "newest", QObject::tr("Sort by Newest")},
            {5, "updated", QObject::tr("Sort by Last Updated")}};
}

/// Modrinth also accepts the project's slug as an id.
bool ModrinthAPI::canBeId(const QString& text) const
{
    return !text.isEmpty();
}

std::optional<QString> ModrinthAPI::getSearchURL(const SearchArgs& args) const
{
    // A set that isn't empty but has no usable name, such as just Cauldron, stops here, because
    // its facet would have no term. An empty set passes and means no limit.
    if (args.loaders && *args.loaders && !supportsModLoaders(*args.loaders)) {
        qWarning() << "Modrinth - or our interface - does not support any the provided mod loaders!";
        return {};
    }
    QString address =
        BuildConfig.modrinthProductionURL + "/search?offset=" + QString::number(args.offset) + "&limit=25";
    // Encoded so that "&" or "#" in the text doesn't end the parameter.
    if (args.search)
        address += "&query=" + QUrl::toPercentEncoding(*args.search);
    if (args.sorting)
        address += "&index=" + args.sorting->name;
    return address + "&facets=" + encodeModrinthList(modrinthFacets(args));
}

QString ModrinthAPI::getInfoURL(const QString& id) const
{
    return modrinthProjectApiUrl(id);
}

QString ModrinthAPI::getExtraDataURL(const QString& id) const
{
    return modrinthProjectApiUrl(id);
}

QString ModrinthAPI::getVersionsURL(const VersionSearchArgs& args) const
{
    // `args.pack` is dereferenced without a check and must be set. Each filter ends with "&", and
    // the changelog part, which is added in both cases, completes the address.
    QString address = modrinthProjectApiUrl(args.pack->projectId.toString()) + "/version?";
    if (args.mcVersions) {
        const QStringList versions = modrinthVersionNames(*args.mcVersions);
        address += "game_versions=" + encodeModrinthList(QJsonArray::fromStringList(versions)) + '&';
    }
    if (args.loaders)
        address += "loaders=" + encodeModrinthFilter(modrinthLoaderKeys(*args.loaders)) + '&';
    return address + modrinthChangelogPart(args.includeChangelog);
}

QString ModrinthAPI::getDependencyURL(const DependencySearchArgs& args) const
{
    const ModPlatform::Dependency& dependency = args.dependency;
    // A fixed version is fetched by its id, so game version and loaders don't limit it, and the
    // answer is a single version instead of a list.
    if (!dependency.version.isEmpty())
        return BuildConfig.modrinthProductionURL + "/version/" + QUrl::toPercentEncoding(dependency.version);
    // The list of loaders becomes a set and then names, so its order of preference is lost here.
    // It matters later, when `loadIndexedPackVersion` chooses a file.
    return modrinthProjectApiUrl(dependency.projectId.toString()) +
           "/version?game_versions=" + encodeModrinthFilter(modrinthVersionNames({args.mcVersion})) +
           "&loaders=" + encodeModrinthFilter(modrinthLoaderKeys(modLoaderTypesFromList(args.loaders))) + '&' +
           modrinthChangelogPart(args.includeChangelog);
}

void ModrinthAPI::loadIndexedPack(ModPlatform::IndexedPack& pack, const QJsonObject& project) const
{
    Modrinth::loadIndexedPack(pack, project);
}

ModPlatform::IndexedVersion ModrinthAPI::loadIndexedPackVersion(const QJsonObject& version,
                                                                ModPlatform::ResourceType type,
                                                                const QList<ModLoaderType>& loaders) const
{
    ModPlatform::IndexedVersion record = Modrinth::loadIndexedPackVersion(version, "sha512", loaders);
    // Keeps the platform's own names when no loader of a mod was recognised, as the flags can't
    // express them.
    if (type == ModPlatform::ResourceType::Mod && !record.loaders)
        record.unsupportedLoaders = version["loaders"].toVariant().toStringList();
    return record;
}

QJsonObject ModrinthAPI::withInstalledVariant(const QJsonObject& version, const ModPlatform::IndexedVersion& installed,
                                              const QList<ModLoaderType>& loaders) const
{
    return Modrinth::withInstalledVariant(version, installed, loaders);
}

QJsonArray ModrinthAPI::documentToArray(const QJsonDocument& answer) const
{
    // A search answer wraps its results in "hits"; without that member the array is empty.
    return answer["hits"].toArray();
}

void ModrinthAPI::loadExtraPackData(ModPlatform::IndexedPack& pack, const QJsonObject& project) const
{
    Modrinth::loadExtraPackData(pack, project);
}
