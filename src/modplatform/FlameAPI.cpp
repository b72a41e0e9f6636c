// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/FlameAPI.h"

#include "core/BuildConfig.h"
#include "core/Json.h"
#include "modplatform/FlameMod.h"

#include <QUrl>

#include <algorithm>
#include <bit>

using ModPlatform::IndexedVersion;
using ModPlatform::ModLoaderType;
using ModPlatform::ModLoaderTypes;
using Net::JsonRequest;

namespace {

// Builds the requests to CurseForge and passes most of its answers on to the readers in
// `FlameMod`. Some methods return a request made by `get` or `post`, while the URL methods only
// return an address. Addresses of a single project start with this function, which escapes the id,
// and the small helpers below append filters as query parameters. A helper that returns an empty
// text leaves its filter out. The class declares no fields of its own, so calls do not depend on
// each other.
QString flameProjectUrl(const QString& id)
{
    return BuildConfig.flameAPIBaseURL + "/mods/" + QUrl::toPercentEncoding(id);
}

// Looks the type up in `FlameMod::classIds`. A type without an entry gets the id of the first
// entry, 6, so the order of that table matters.
int flameClassId(ModPlatform::ResourceType type)
{
    const auto* const found =
        std::ranges::find(FlameMod::classIds, type, &std::pair<ModPlatform::ResourceType, int>::first);
    return found == std::end(FlameMod::classIds) ? FlameMod::classIds[0].second : found->second;
}

// Compares the whole set of flags, not single bits: Fabric alone gives 4, but Fabric together with
// Quilt matches no case and gives 0. Callers therefore pass one loader at a time.
int flameLoaderNumber(ModLoaderTypes loader)
{
    switch (int(loader)) {
    case ModPlatform::Forge:
        return 1;
    case ModPlatform::Cauldron:
        return 2;
    case ModPlatform::LiteLoader:
        return 3;
    case ModPlatform::Fabric:
        return 4;
    case ModPlatform::Quilt:
        return 5;
    case ModPlatform::NeoForge:
        return 6;
    default:
        return 0;
    }
}

/// The numbers of the loaders that a search can filter by.
QString flameLoaderList(ModLoaderTypes loaders)
{
    QStringList numbers;
    // The numbers follow the order of this list, so Fabric with NeoForge gives [6,4]. A loader
    // that is not listed here adds nothing.
    for (const ModLoaderType loader :
         {ModPlatform::NeoForge, ModPlatform::Forge, ModPlatform::Fabric, ModPlatform::Quilt}) {
        if (loaders.testFlag(loader))
            numbers += QString::number(flameLoaderNumber(loader));
    }
    return '[' + numbers.join(',') + ']';
}

/// The filter for lists of files. Empty for several loaders, as the service accepts only one.
QString flameLoaderFilter(ModLoaderTypes loaders)
{
    // Each loader is one bit, so the count of set bits is the number of loaders. An empty set has
    // none and also gets no filter, while Fabric alone gives "&modLoaderType=4".
    if (std::popcount(loaders.toInt()) != 1)
        return {};
    return "&modLoaderType=" + QString::number(flameLoaderNumber(loaders));
}

/// Returns "asc" for sorting by name or author, and "desc" for everything else, such as downloads.
QString flameSortDirection(const std::optional<ResourceAPI::SortingMethod>& sorting)
{
    // Without a chosen sorting, the result is "desc" as well.
    return sorting && (sorting->name == "Name" || sorting->name == "Author") ? "asc" : "desc";
}

QString flameVersionFilter(const Version& version)
{
    // The encoding keeps a space or "&" in a version from breaking the query.
    return "&gameVersion=" + QUrl::toPercentEncoding(version.toString());
}

/// Logs the ids when the request fails, as its address does not contain them.
JsonRequest::Ptr logIdsOnFailure(const JsonRequest::Ptr& request, const QStringList& ids)
{
    // The lambda holds its own copy of the ids, because the caller's list may be gone by the time
    // the request fails. With the request as context, the connection ends together with it.
    QObject::connect(request.get(), &Task::failed, request.get(),
                     [ids] { qDebug() << "CurseForge was asked for" << ids; });
    return request;
}

} // namespace

JsonRequest::Ptr FlameAPI::matchFingerprints(const QList<uint>& fingerprints)
{
    // The fingerprints are sent as decimal strings, not as JSON numbers.
    QJsonArray texts;
    for (const uint fingerprint : fingerprints)
        texts.append(QString::number(fingerprint));
    return post("Flame::MatchFingerprints", BuildConfig.flameAPIBaseURL + "/fingerprints", {{"fingerprints", texts}});
}

JsonRequest::Ptr FlameAPI::getProjects(const QStringList& ids) const
{
    const QJsonObject body{{"modIds", QJsonArray::fromStringList(ids)}};
    return logIdsOnFailure(post("Flame::GetProjects", BuildConfig.flameAPIBaseURL + "/mods", body), ids);
}

JsonRequest::Ptr FlameAPI::getFiles(const QStringList& fileIds)
{
    // The body names no project, so one request can cover files of several projects.
    const QJsonObject body{{"fileIds", QJsonArray::fromStringList(fileIds)}};
    return logIdsOnFailure(post("Flame::GetFiles", BuildConfig.flameAPIBaseURL + "/mods/files", body), fileIds);
}

JsonRequest::Ptr FlameAPI::getFile(const QString& projectId, const QString& fileId)
{
    return get("Flame::GetFile", flameProjectUrl(projectId) + "/files/" + QUrl::toPercentEncoding(fileId));
}

JsonRequest::Ptr FlameAPI::requestModFileChangelog(int projectId, int fileId)
{
    return get("Flame::FileChangelog",
               flameProjectUrl(QString::number(projectId)) + QString("/files/%1/changelog").arg(fileId));
}

JsonRequest::Ptr FlameAPI::getCategories(ModPlatform::ResourceType type)
{
    return get("Flame::GetCategories",
               BuildConfig.flameAPIBaseURL + "/categories?gameId=432&classId=" + QString::number(flameClassId(type)));
}

JsonRequest::Ptr FlameAPI::getModCategories()
{
    return getCategories(ModPlatform::ResourceType::Mod);
}

QList<ModPlatform::Category> FlameAPI::loadModCategories(const QJsonDocument& answer)
{
    QList<ModPlatform::Category> categories;
    // The `try` surrounds the whole loop, so the categories read before an exception are still
    // returned. If "data" is missing, the list is empty.
    try {
        for (const QJsonValue& value : Json::requireIsType<QJsonArray>(Json::requireObject(answer), "data")) {
            const auto category = Json::requireIsType<QJsonObject>(value);
            const int id = Json::requireIsType<int>(category, "id");
            // The id is checked as a number but stored as text, the form in which `getSearchURL`
            // joins category ids.
            categories.append({Json::requireIsType<QString>(category, "name"), QString::number(id)});
        }
    } catch (const Json::JsonException& e) {
        qCritical() << "Error while reading the categories of CurseForge:" << e.what();
        qDebug() << answer;
    }
    return categories;
}

QList<ResourceAPI::SortingMethod> FlameAPI::getSortingMethods() const
{
    // `getSearchURL` sends the number as the sort field, and `flameSortDirection` compares the
    // untranslated name. Changing "Name" or "Author" here alone would turn their order to
    // descending.
    return {{1, "Featured", QObject::tr("Sort by Featured")},
            {2, "Popularity", QObject::tr("Sort by Popularity")},
            {3, "LastUpdated", QObject::tr("Sort by Last Updated")},
            {4, "Name", QObject::tr("Sort by Name")},
            {5, "Author", QObject::tr("Sort by Author")},
            {6, "TotalDownloads", QObject::tr("Sort by Downloads")},
            {7, "Category", QObject::tr("Sort by Category")},
            {8, "GameVersion", QObject::tr("Sort by Game Version")}};
}

bool FlameAPI::canBeId(const QString& text) const
{
    // Compares with the ASCII digits, as `QChar::isDigit` would also accept digits of other
    // scripts. "123" can be an id, but "-1", "12a" and an empty text can't.
    const auto isDigit = [](QChar character) { return character >= '0' && character <= '9'; };
    return !text.isEmpty() && std::ranges::all_of(text, isDigit);
}

// Each filter is added only when its argument is present, and the result always holds an address.
std::optional<QString> FlameAPI::getSearchURL(const SearchArgs& args) const
{
    QString address = BuildConfig.flameAPIBaseURL + "/mods/search?gameId=432";
    // The index counts results, not pages: with 25 results per page, the third page starts at
    // offset 50.
    address += QString("&classId=%1&index=%2&pageSize=25").arg(flameClassId(args.type)).arg(args.offset);
    if (args.search)
        address += "&searchFilter=" + QUrl::toPercentEncoding(*args.search);
    if (args.sorting)
        address += "&sortField=" + QString::number(args.sorting->index);
    address += "&sortOrder=" + flameSortDirection(args.sorting);
    // The data pack flag is removed first, as `flameLoaderList` has no number for it. Fabric with
    // DataPack gives [4], and DataPack alone gives no loader filter at all.
    if (const ModLoaderTypes loaders = args.loaders.value_or(ModLoaderTypes()) & ~ModLoaderTypes(ModPlatform::DataPack))
        address += "&modLoaderTypes=" + flameLoaderList(loaders);
    if (args.categoryIds && !args.categoryIds->isEmpty())
        address += "&categoryIds=[" + args.categoryIds->join(',') + ']';
    // Only the first version is sent, and any others are ignored.
    if (args.versions && !args.versions->isEmpty())
        address += flameVersionFilter(args.versions->first());
    return address;
}

QString FlameAPI::getInfoURL(const QString& id) const
{
    return flameProjectUrl(id);
}

QString FlameAPI::getExtraDataURL(const QString& id) const
{
    return flameProjectUrl(id) + "/description";
}

QString FlameAPI::getVersionsURL(const VersionSearchArgs& args) const
{
    // The large page size asks for the files in one request, as no further pages are requested
    // here.
    QString address = flameProjectUrl(args.pack->projectId.toString()) + "/files?pageSize=10000";
    if (args.mcVersions && !args.mcVersions->isEmpty())
        address += flameVersionFilter(args.mcVersions->first());
    // This excludes only DataPack on its own. DataPack with Fabric passes the test, but as two
    // flags it gets an empty text from `flameLoaderFilter`, so all files are listed then, too.
    if (args.loaders && *args.loaders != ModPlatform::DataPack)
        address += flameLoaderFilter(*args.loaders);
    return address;
}

QString FlameAPI::getDependencyURL(const DependencySearchArgs& args) const
{
    // The version filter is always present, but the loader filter disappears unless the list comes
    // down to exactly one loader.
    return flameProjectUrl(args.dependency.projectId.toString()) + "/files?pageSize=10000" +
           flameVersionFilter(args.mcVersion) + flameLoaderFilter(modLoaderTypesFromList(args.loaders));
}

void FlameAPI::loadIndexedPack(ModPlatform::IndexedPack& pack, const QJsonObject& project) const
{
    FlameMod::loadIndexedPack(pack, project);
}

IndexedVersion FlameAPI::loadIndexedPackVersion(const QJsonObject& version, ModPlatform::ResourceType type,
                                                const QList<ModLoaderType>&) const
{
    IndexedVersion record = FlameMod::loadIndexedPackVersion(version);
    if (type != ModPlatform::ResourceType::TexturePack)
        return record;
    // CurseForge lists texture packs as resource packs. Only files for old game versions are texture packs.
    const bool isOld = std::ranges::any_of(
        record.gameVersions, [](const QString& gameVersion) { return Version(gameVersion) <= Version("1.6"); });
    // One old version is enough: a file for 1.5.2 and 1.7.10 is kept. A file without any game
    // version is rejected, and the default record tells the caller so.
    return isOld ? record : IndexedVersion();
}

QJsonArray FlameAPI::documentToArray(const QJsonDocument& answer) const
{
    // If "data" is missing or no array, the result is an empty array, not an exception.
    return answer["data"].toArray();
}

void FlameAPI::loadExtraPackData(ModPlatform::IndexedPack& pack, const QJsonObject& answer) const
{
    FlameMod::loadBody(pack, answer);
}
