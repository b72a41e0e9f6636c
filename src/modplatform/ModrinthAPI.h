// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ResourceAPI.h"

/// The client of Modrinth.
class ModrinthAPI : public ResourceAPI
{
public:
    /// Whether Modrinth has files for any of the loaders.
    static bool supportsModLoaders(ModPlatform::ModLoaderTypes loaders);
    /// Modrinth's name for a version of the game: "1.14 Pre-Release 2" is "1.14-pre2" there.
    static QString mapMCVersionToModrinth(const Version& version);

    /// Requests the versions that contain files with these hashes, by hash. `algorithm` is one of
    /// `ProviderCapabilities::hashType`. Fails without asking the player to retry.
    static Net::JsonRequest::Ptr currentVersions(const QStringList& hashes, const QString& algorithm);

    /// Requests the newest versions of the projects that files with these hashes belong to, by hash.
    static Net::JsonRequest::Ptr latestVersions(const QStringList& hashes, const QString& algorithm,
                                                const std::optional<QList<Version>>& mcVersions,
                                                std::optional<ModPlatform::ModLoaderTypes> loaders);

    /// Requests the categories for all types of projects.
    static Net::JsonRequest::Ptr getModCategories();
    /// Reads the categories for one type ("mod", "modpack"...) from that answer, up to the first invalid category.
    static QList<ModPlatform::Category> loadCategories(const QJsonDocument& answer, const QString& projectType);
    static QList<ModPlatform::Category> loadModCategories(const QJsonDocument& answer);

    QList<SortingMethod> getSortingMethods() const override;
    bool canBeId(const QString& text) const override;
    Net::JsonRequest::Ptr getProjects(const QStringList& ids) const override;

    std::optional<QString> getSearchURL(const SearchArgs& args) const override;
    bool filtersVersionsByLoader() const override { return true; }
    QString getInfoURL(const QString& id) const override;
    QString getExtraDataURL(const QString& id) const override;
    QString getVersionsURL(const VersionSearchArgs& args) const override;
    QString getDependencyURL(const DependencySearchArgs& args) const override;
    void loadIndexedPack(ModPlatform::IndexedPack& pack, const QJsonObject& project) const override;
    ModPlatform::IndexedVersion loadIndexedPackVersion(const QJsonObject& version, ModPlatform::ResourceType type,
                                                       const QList<ModPlatform::ModLoaderType>& loaders) const override;
    QJsonObject withInstalledVariant(const QJsonObject& version, const ModPlatform::IndexedVersion& installed,
                                     const QList<ModPlatform::ModLoaderType>& loaders) const override;
    QJsonArray documentToArray(const QJsonDocument& answer) const override;
    void loadExtraPackData(ModPlatform::IndexedPack& pack, const QJsonObject& project) const override;

private:
    friend class ResourceAPI; // creates the only instance
    ModrinthAPI() = default;
};
