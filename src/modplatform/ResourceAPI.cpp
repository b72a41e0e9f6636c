// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/ResourceAPI.h"

#include "core/Json.h"
#include "modplatform/FlameAPI.h"
#include "modplatform/ModrinthAPI.h"
#include "modplatform/PagedRequest.h"
#include "modplatform/RecordReading.h"
#include "modplatform/VersionChoice.h"
#include "net/Download.h"

using ModPlatform::IndexedPack;
using ModPlatform::IndexedVersion;
using Net::JsonRequest;

namespace {

/// Calls one of the callback's functions when the request has ended. `read` converts the answer to the result.
template <typename T, typename Read>
JsonRequest::Ptr withHandlers(const JsonRequest::Ptr& request, const ResourceAPI::Callback<T>& callback, Read read)
{
    // The handlers hold a plain pointer, as the request stores them itself. A shared pointer in
    // them would keep it alive forever.
    const JsonRequest* asked = request.get();
    // The request is also the context object, so the connections end with it. A request that its
    // owner has released calls nothing.
    QObject::connect(asked, &Task::succeeded, asked, [asked, read, onSucceed = callback.onSucceed] {
        T result = read(asked->answer());
        // The answer has been read even if `onSucceed` is empty, so `getProjectInfo` fills the
        // pack in any case.
        if (onSucceed)
            onSucceed(result);
    });
    QObject::connect(asked, &Task::failed, asked, [asked, onFail = callback.onFail](const QString& reason) {
        // For example, 404 is passed on, which `ProjectSearch::lookUp` needs to recognise an
        // unknown id, while 200 becomes -1.
        if (onFail)
            onFail(reason, asked->statusCode() >= 400 ? asked->statusCode() : -1);
    });
    QObject::connect(asked, &Task::aborted, asked, [onAbort = callback.onAbort] {
        if (onAbort)
            onAbort();
    });
    return request;
}

/// Returns a function that loads an answer into the pack and returns the pack. Logs when the answer is unreadable.
template <typename Load>
auto makePackFiller(const IndexedPack::Ptr& pack, Load load)
{
    return [pack, load](const QJsonDocument& answer) {
        try {
            // What was loaded before an exception stays in the pack. The request still counts as a
            // success, so the caller must check the pack itself.
            load(*pack, answer);
        } catch (const Json::JsonException& e) {
            qDebug() << answer;
            qWarning() << "Error while reading External resource API resource info:" << e.what();
        }
        return pack;
    };
}

} // namespace

const ResourceAPI& ResourceAPI::of(ModPlatform::ResourceProvider provider)
{
    // Both clients are created by the first call, whichever platform it asks for. C++ makes this
    // initialisation thread-safe.
    static const FlameAPI flame;
    static const ModrinthAPI modrinth;
    if (provider == ModPlatform::ResourceProvider::CurseForge)
        return flame;
    return modrinth;
}

QJsonArray ResourceAPI::entriesOf(const QJsonDocument& answer)
{
    if (answer.isArray())
        return answer.array();
    const QJsonObject object = answer.object();
    // For example, {"data": [a, b]} gives a and b, {"data": a} gives a, and an object without
    // "data" becomes the only entry itself.
    const QJsonValue entries = object.contains("data") ? object["data"] : object; // CurseForge wraps all its answers
    return entries.isArray() ? entries.toArray() : QJsonArray{entries};
}

JsonRequest::Ptr ResourceAPI::get(const QString& name, const QString& address)
{
    return prepared(JsonRequest::get(name, QUrl(address)));
}

JsonRequest::Ptr ResourceAPI::getList(const QString& name, const QString& address)
{
    return prepared(PagedRequest::get(name, QUrl(address)));
}

JsonRequest::Ptr ResourceAPI::post(const QString& name, const QString& address, const QJsonObject& body)
{
    return prepared(JsonRequest::post(name, QUrl(address), body));
}

// Applies the settings that `get`, `getList` and `post` share. They can be changed until the
// request starts, as `getProject` does with the question about a retry.
JsonRequest::Ptr ResourceAPI::prepared(const JsonRequest::Ptr& request)
{
    request->addHeaders(std::make_unique<Net::ApiHeaderProxy>());
    request->setAskRetry(true);
    request->markBodyAsPublic(); // at most the ids of files and projects
    return request;
}

JsonRequest::Ptr ResourceAPI::searchProjects(const SearchArgs& args,
                                             const Callback<QList<IndexedPack::Ptr>>& callback) const
{
    const auto address = getSearchURL(args);
    if (!address) {
        // Runs before the caller has received a return value, so `onFail` must not expect a stored
        // request. `ProjectSearch::start` then ignores the null.
        if (callback.onFail)
            callback.onFail(QObject::tr("Failed to create search URL"), -1);
        return {};
    }
    return withHandlers(get("External resource API::Search", *address), callback, [this](const QJsonDocument& answer) {
        QList<IndexedPack::Ptr> packs;
        for (const QJsonValue& project : documentToArray(answer)) {
            // Catches inside the loop, so an unreadable project is left out without losing the
            // others.
            try {
                const auto pack = std::make_shared<IndexedPack>();
                loadIndexedPack(*pack, project.toObject());
                packs.append(pack);
            } catch (const Json::JsonException& e) {
                qWarning() << "Error while loading resource from External resource API:" << e.what();
            }
        }
        return packs;
    });
}

JsonRequest::Ptr ResourceAPI::getProject(const QString& id, bool askRetry) const
{
    const JsonRequest::Ptr request = get(id + "::GetProject", getInfoURL(id));
    // Replaces the value that `prepared` has set.
    request->setAskRetry(askRetry);
    return request;
}

JsonRequest::Ptr ResourceAPI::getProjectInfo(const ProjectInfoArgs& args, const Callback<IndexedPack::Ptr>& callback,
                                             bool askRetry) const
{
    return withHandlers(getProject(args.pack->projectId.toString(), askRetry), callback,
                        makePackFiller(args.pack, [this](IndexedPack& pack, const QJsonDocument& answer) {
                            // If the list is empty, `at(0)` is undefined and becomes an empty
                            // object, which `loadIndexedPack` then has to handle.
                            loadIndexedPack(pack, entriesOf(answer).at(0).toObject());
                        }));
}

JsonRequest::Ptr ResourceAPI::getExtraData(const ProjectInfoArgs& args,
                                           const Callback<IndexedPack::Ptr>& callback) const
{
    const QString id = args.pack->projectId.toString();
    return withHandlers(get(id + "::GetExtraData", getExtraDataURL(id)), callback,
                        makePackFiller(args.pack, [this](IndexedPack& pack, const QJsonDocument& answer) {
                            // Unlike `getProjectInfo`, passes on the whole answer, so an enclosing
                            // "data" object is still present.
                            loadExtraPackData(pack, Json::requireObject(answer));
                        }));
}

JsonRequest::Ptr ResourceAPI::getVersions(const VersionSearchArgs& args) const
{
    // Changes a copy, so the loaders are only missing from the URL. `getProjectVersions` still
    // uses them to choose files.
    VersionSearchArgs requestArgs = args;
    if (!filtersVersionsByLoader())
        requestArgs.loaders.reset();
    return getList(args.pack->name + "::Versions", getVersionsURL(requestArgs));
}

JsonRequest::Ptr ResourceAPI::getProjectVersions(const VersionSearchArgs& args,
                                                 const Callback<QList<IndexedVersion>>& callback) const
{
    const ModPlatform::ModLoaderTypes loaders = args.loaders.value_or(args.instanceLoaders);
    // The instance's loaders come first. If Forge and Fabric are wanted and the instance has
    // Fabric, the list starts with Fabric, and then contains both. The repetition is harmless, as
    // the first loader with a file is used.
    auto order = modLoaderTypesToList(loaders & args.instanceLoaders) + modLoaderTypesToList(loaders);
    if (loaders.testFlag(ModPlatform::DataPack))
        order.append(ModPlatform::DataPack);
    // Runs when the answer has arrived, when the caller's `args` may be gone, so it captures
    // copies.
    const auto read = [this, order, type = args.resourceType, installed = args.installed](const QJsonDocument& answer) {
        QList<IndexedVersion> versions;
        for (const QJsonValue& value : entriesOf(answer)) {
            try {
                const QJsonObject object = value.toObject();
                // The installed variant must become the primary file before the version is loaded,
                // as the loaded version no longer contains the JSON to choose from.
                const IndexedVersion version = loadIndexedPackVersion(
                    installed ? withInstalledVariant(object, *installed, order) : object, type, order);
                // Versions without an id or a URL cannot be downloaded. They are dropped here, as
                // `getVersions` leaves them in the answer.
                if (!version.fileId.isNull() && !version.downloadUrl.isEmpty())
                    versions.append(version);
            } catch (const Json::JsonException& e) {
                qDebug() << value;
                qWarning() << "Error while reading External resource API resource version:" << e.what();
            }
        }
        // Sorts after all pages are read, so the result does not rely on the order in the answer.
        ModPlatform::sortNewestFirst(versions);
        return versions;
    };
    return withHandlers(getVersions(args), callback, read);
}

JsonRequest::Ptr ResourceAPI::getDependencyVersion(const DependencySearchArgs& args,
                                                   const Callback<IndexedVersion>& callback) const
{
    ModPlatform::VersionCriteria criteria{.loaders = args.loaders};
    // The game's version is only a criterion when the dependency leaves the choice open. A version
    // that it names is not compared with the game.
    if (args.dependency.version.isEmpty())
        criteria.games.append(args.mcVersion.toString());
    const auto read = [this, criteria](const QJsonDocument& answer) {
        QList<IndexedVersion> versions;
        for (const QJsonValue& value : entriesOf(answer)) {
            try {
                const IndexedVersion version =
                    loadIndexedPackVersion(value.toObject(), ModPlatform::ResourceType::Mod, criteria.loaders);
                // Unlike `getProjectVersions`, this keeps versions without a download URL, so the
                // chosen one may lack it.
                if (!version.fileId.isNull())
                    versions.append(version);
            } catch (const Json::JsonException& e) {
                qWarning() << "Error while reading External resource API dependency version:" << e.what();
            }
        }
        // Finding no suitable version is a success, too: `onSucceed` receives an empty version,
        // not `onFail` an error.
        return chooseVersion(versions, criteria).value_or(IndexedVersion());
    };
    DependencySearchArgs requestArgs = args;
    // Only widens the request. `criteria` has its own copy of the loaders, so `chooseVersion`
    // still takes them into account.
    if (!filtersVersionsByLoader())
        requestArgs.loaders.clear();
    const QString name = args.dependency.projectId.toString() + "::Dependency";
    return withHandlers(getList(name, getDependencyURL(requestArgs)), callback, read);
}
