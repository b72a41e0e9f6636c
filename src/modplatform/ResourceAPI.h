// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Version.h"
#include "modplatform/PlatformRecords.h"
#include "net/JsonRequest.h"

#include <functional>
#include <optional>

/// The requests that both mod platforms support. Those of only one platform are static functions of its client.
///
/// Each function returns a request that the caller starts, and keeps until it has ended. A request with a `Callback`
/// calls exactly one of its functions, unless the caller releases it earlier. For the others, the caller reads
/// `answer()`.
class ResourceAPI
{
public:
    /// Each function may be empty.
    template <typename T>
    struct Callback
    {
        std::function<void(T&)> onSucceed = {};
        /// `reason` is a text for the player. `code` is the HTTP status of an error, or else -1.
        std::function<void(const QString& reason, int code)> onFail = {};
        std::function<void()> onAbort = {};
    };

    struct SortingMethod
    {
        int index = 0;
        QString name;
        QString readableName;
    };

    /// Filters without a value accept everything.
    struct SearchArgs
    {
        ModPlatform::ResourceType type = ModPlatform::ResourceType::Mod;
        int offset = 0; ///< of the first result; an answer has at most 25
        std::optional<QString> search = {};
        std::optional<SortingMethod> sorting = {};
        std::optional<ModPlatform::ModLoaderTypes> loaders = {};
        std::optional<QList<Version>> versions = {}; ///< of the game
        std::optional<ModPlatform::Side> side = {};
        std::optional<QStringList> categoryIds = {};
        bool openSource = false;
    };

    struct VersionSearchArgs
    {
        ModPlatform::IndexedPack::Ptr pack;
        std::optional<QList<Version>> mcVersions = {};
        std::optional<ModPlatform::ModLoaderTypes> loaders = {};
        ModPlatform::ResourceType resourceType = ModPlatform::ResourceType::Mod;
        bool includeChangelog = false;
        /// The loaders of the instance. If a version has a file for each loader, one for these is used.
        ModPlatform::ModLoaderTypes instanceLoaders = {};
        /// The installed version of the project. If a version has variants, such as two colours, the same one is used.
        std::optional<ModPlatform::IndexedVersion> installed = {};
    };

    struct ProjectInfoArgs
    {
        ModPlatform::IndexedPack::Ptr pack; ///< receives the data
    };

    struct DependencySearchArgs
    {
        ModPlatform::Dependency dependency;
        Version mcVersion = {};
        QList<ModPlatform::ModLoaderType> loaders = {}; ///< as in `ModPlatform::VersionCriteria`
        bool includeChangelog = false;
    };

    /// Returns the client of the platform, which exists until the program ends.
    static const ResourceAPI& of(ModPlatform::ResourceProvider provider);
    /// Returns the projects or versions in a successful answer, which can be a list or a single object.
    static QJsonArray entriesOf(const QJsonDocument& answer);

    virtual ~ResourceAPI() = default;

    virtual QList<SortingMethod> getSortingMethods() const = 0;
    /// Whether the text has the form of a project id.
    virtual bool canBeId(const QString& text) const = 0;

    /// Passes the readable results to `onSucceed`, in the platform's order. If the platform does not support the
    /// search, calls `onFail` at once and returns null.
    Net::JsonRequest::Ptr searchProjects(const SearchArgs& args,
                                         const Callback<QList<ModPlatform::IndexedPack::Ptr>>& callback) const;
    Net::JsonRequest::Ptr getProject(const QString& id, bool askRetry) const;
    virtual Net::JsonRequest::Ptr getProjects(const QStringList& ids) const = 0;
    /// Loads the same data as a search into the pack, as far as the answer is readable, and passes the pack on.
    Net::JsonRequest::Ptr getProjectInfo(const ProjectInfoArgs& args,
                                         const Callback<ModPlatform::IndexedPack::Ptr>& callback, bool askRetry) const;
    /// Does the same for the extra data, such as the description, which search results lack.
    Net::JsonRequest::Ptr getExtraData(const ProjectInfoArgs& args,
                                       const Callback<ModPlatform::IndexedPack::Ptr>& callback) const;
    /// The answer also contains versions that cannot be downloaded.
    Net::JsonRequest::Ptr getVersions(const VersionSearchArgs& args) const;
    /// Passes on the versions that can be downloaded, the newest first. If `filtersVersionsByLoader()` is false,
    /// versions for other loaders are included. Does not change the pack.
    Net::JsonRequest::Ptr getProjectVersions(const VersionSearchArgs& args,
                                             const Callback<QList<ModPlatform::IndexedVersion>>& callback) const;
    /// Passes on the result of `chooseVersion`, or a version without a `fileId`. If the dependency names a version, no
    /// other one is considered.
    Net::JsonRequest::Ptr getDependencyVersion(const DependencySearchArgs& args,
                                               const Callback<ModPlatform::IndexedVersion>& callback) const;

    // The differences between the platforms. Only `getSearchURL` can return nothing. The functions that read answers
    // throw a `Json::JsonException`.
    virtual std::optional<QString> getSearchURL(const SearchArgs& args) const = 0;
    /// Whether versions can be requested by loader. If some versions do not name theirs, the answer would lack them.
    virtual bool filtersVersionsByLoader() const = 0;
    virtual QString getInfoURL(const QString& id) const = 0;
    virtual QString getExtraDataURL(const QString& id) const = 0;
    virtual QString getVersionsURL(const VersionSearchArgs& args) const = 0;
    virtual QString getDependencyURL(const DependencySearchArgs& args) const = 0;
    virtual void loadIndexedPack(ModPlatform::IndexedPack& pack, const QJsonObject& project) const = 0;
    /// If the version has a file for each loader, uses the file for the first of `loaders` that has one.
    virtual ModPlatform::IndexedVersion
    loadIndexedPackVersion(const QJsonObject& version, ModPlatform::ResourceType type,
                           const QList<ModPlatform::ModLoaderType>& loaders) const = 0;
    /// Returns the version with the file of the installed variant as its primary file.
    virtual QJsonObject withInstalledVariant(const QJsonObject& version, const ModPlatform::IndexedVersion& installed,
                                             const QList<ModPlatform::ModLoaderType>& loaders) const = 0;
    /// Returns the projects in the answer to a search.
    virtual QJsonArray documentToArray(const QJsonDocument& answer) const = 0;
    virtual void loadExtraPackData(ModPlatform::IndexedPack& pack, const QJsonObject& answer) const = 0;

protected:
    /// Creates a request with the platform's credentials. If it fails, the player is asked to try again.
    static Net::JsonRequest::Ptr get(const QString& name, const QString& address);
    /// The same for a list that may have several pages. The answer contains all of them.
    static Net::JsonRequest::Ptr getList(const QString& name, const QString& address);
    static Net::JsonRequest::Ptr post(const QString& name, const QString& address, const QJsonObject& body);

private:
    static Net::JsonRequest::Ptr prepared(const Net::JsonRequest::Ptr& request);
};
