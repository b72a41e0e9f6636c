// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Version.h"
#include "modplatform/PlatformRecords.h"
#include "net/JsonRequest.h"

#include <functional>
#include <optional>

/// What both mod platforms can be asked for. What only one of them has are static functions of its own client.
///
/// Every request is handed out before it runs: the caller starts it, and keeps it until it has ended. Those without
/// handlers are read by the caller, from `answer()`. Those with handlers call exactly one of them, unless the caller
/// lets go before.
class ResourceAPI
{
public:
    /// A handler may be empty.
    template <typename T>
    struct Callback
    {
        std::function<void(T&)> onSucceed = {};
        /// With a reason for the player, and the HTTP status when that was an error, else -1.
        std::function<void(const QString& reason, int code)> onFail = {};
        std::function<void()> onAbort = {};
    };

    struct SortingMethod
    {
        int index = 0;
        QString name;
        QString readableName;
    };

    /// Filters without a value let everything pass.
    struct SearchArgs
    {
        ModPlatform::ResourceType type = ModPlatform::ResourceType::Mod;
        int offset = 0; ///< of the first result; an answer has 25 at most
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
        /// The instance's own. Where a version has a file for each loader, one for these counts.
        ModPlatform::ModLoaderTypes instanceLoaders = {};
        /// Of the same project. Where a version has variants, such as in two colours, the one like this counts.
        std::optional<ModPlatform::IndexedVersion> installed = {};
    };

    struct ProjectInfoArgs
    {
        ModPlatform::IndexedPack::Ptr pack; ///< is filled
    };

    struct DependencySearchArgs
    {
        ModPlatform::Dependency dependency;
        Version mcVersion = {};
        QList<ModPlatform::ModLoaderType> loaders = {}; ///< as in `ModPlatform::VersionWish`
        bool includeChangelog = false;
    };

    /// The client of the platform. It lives as long as the program.
    static const ResourceAPI& of(ModPlatform::ResourceProvider provider);
    /// The projects or versions of a successful answer, also when one was asked for and comes without a list.
    static QJsonArray entriesOf(const QJsonDocument& answer);

    virtual ~ResourceAPI() = default;

    virtual QList<SortingMethod> getSortingMethods() const = 0;
    /// Whether a project could have this id.
    virtual bool canBeId(const QString& text) const = 0;

    /// Gives what it can read, in the platform's order. Where the platform cannot search for this, it fails at once,
    /// and there is no request.
    Net::JsonRequest::Ptr searchProjects(const SearchArgs& args,
                                         const Callback<QList<ModPlatform::IndexedPack::Ptr>>& callback) const;
    Net::JsonRequest::Ptr getProject(const QString& id, bool askRetry) const;
    virtual Net::JsonRequest::Ptr getProjects(const QStringList& ids) const = 0;
    /// Fills the pack with what a search tells of it, as far as the answer can be read, and gives it back.
    Net::JsonRequest::Ptr getProjectInfo(const ProjectInfoArgs& args,
                                         const Callback<ModPlatform::IndexedPack::Ptr>& callback, bool askRetry) const;
    /// The same with what a search leaves out: the extra data with the description.
    Net::JsonRequest::Ptr getExtraData(const ProjectInfoArgs& args,
                                       const Callback<ModPlatform::IndexedPack::Ptr>& callback) const;
    /// Its answer also has versions that cannot be downloaded.
    Net::JsonRequest::Ptr getVersions(const VersionSearchArgs& args) const;
    /// Gives the versions that can be downloaded, the newest first. Where the platform does not name all loaders, those
    /// for others than the wanted ones are among them. The pack stays as it is.
    Net::JsonRequest::Ptr getProjectVersions(const VersionSearchArgs& args,
                                             const Callback<QList<ModPlatform::IndexedVersion>>& callback) const;
    /// Gives the version that `chooseVersion` chooses, or one without a `fileId`. Where the dependency names a version,
    /// it is that one, unless it is for other loaders.
    Net::JsonRequest::Ptr getDependencyVersion(const DependencySearchArgs& args,
                                               const Callback<ModPlatform::IndexedVersion>& callback) const;

    // What the platforms differ in. Only for a search there may be no address. The readers throw a
    // `Json::JsonException`.
    virtual std::optional<QString> getSearchURL(const SearchArgs& args) const = 0;
    /// Whether every version names its loaders. One that does not may fit, but is missing where a loader is asked for.
    virtual bool namesAllLoaders() const = 0;
    virtual QString getInfoURL(const QString& id) const = 0;
    virtual QString getExtraDataURL(const QString& id) const = 0;
    virtual QString getVersionsURL(const VersionSearchArgs& args) const = 0;
    virtual QString getDependencyURL(const DependencySearchArgs& args) const = 0;
    virtual void loadIndexedPack(ModPlatform::IndexedPack& pack, const QJsonObject& project) const = 0;
    /// Where a version has a file for each loader, it takes the one for the first of `loaders` that it finds.
    virtual ModPlatform::IndexedVersion
    loadIndexedPackVersion(const QJsonObject& version, ModPlatform::ResourceType type,
                           const QList<ModPlatform::ModLoaderType>& loaders) const = 0;
    /// The same version, in which the variant that is like `installed` counts as the main file.
    virtual QJsonObject withVariant(const QJsonObject& version, const ModPlatform::IndexedVersion& installed,
                                    const QList<ModPlatform::ModLoaderType>& loaders) const = 0;
    /// The projects of a search's answer.
    virtual QJsonArray documentToArray(const QJsonDocument& answer) const = 0;
    virtual void loadExtraPackData(ModPlatform::IndexedPack& pack, const QJsonObject& answer) const = 0;

protected:
    /// Requests with the platforms' credentials. When they fail, the player is asked to try again.
    static Net::JsonRequest::Ptr get(const QString& name, const QString& address);
    /// The same for a list that may have several pages: the answer has all of them.
    static Net::JsonRequest::Ptr getList(const QString& name, const QString& address);
    static Net::JsonRequest::Ptr post(const QString& name, const QString& address, const QJsonObject& body);

private:
    static Net::JsonRequest::Ptr prepared(const Net::JsonRequest::Ptr& request);
};
