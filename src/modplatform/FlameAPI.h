// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ResourceAPI.h"

/// The client of CurseForge.
class FlameAPI : public ResourceAPI
{
public:
    /// Requests the files that have these fingerprints. `FlameMod::readMatches` reads the answer.
    static Net::JsonRequest::Ptr matchFingerprints(const QList<uint>& fingerprints);
    static Net::JsonRequest::Ptr getFiles(const QStringList& fileIds);
    static Net::JsonRequest::Ptr getFile(const QString& projectId, const QString& fileId);

    /// The answer has the changelog as HTML in "data".
    static Net::JsonRequest::Ptr requestModFileChangelog(int projectId, int fileId);

    static Net::JsonRequest::Ptr getCategories(ModPlatform::ResourceType type);
    static Net::JsonRequest::Ptr getModCategories();
    /// Reads the answer to `getModCategories`, up to the first invalid category.
    static QList<ModPlatform::Category> loadModCategories(const QJsonDocument& answer);

    QList<SortingMethod> getSortingMethods() const override;
    bool canBeId(const QString& text) const override;
    Net::JsonRequest::Ptr getProjects(const QStringList& ids) const override;

    std::optional<QString> getSearchURL(const SearchArgs& args) const override;
    bool filtersVersionsByLoader() const override { return false; }
    QString getInfoURL(const QString& id) const override;
    QString getExtraDataURL(const QString& id) const override;
    QString getVersionsURL(const VersionSearchArgs& args) const override;
    QString getDependencyURL(const DependencySearchArgs& args) const override;
    void loadIndexedPack(ModPlatform::IndexedPack& pack, const QJsonObject& project) const override;
    ModPlatform::IndexedVersion loadIndexedPackVersion(const QJsonObject& version, ModPlatform::ResourceType type,
                                                       const QList<ModPlatform::ModLoaderType>& loaders) const override;
    /// Returns the version unchanged: on CurseForge, each file is a version of its own.
    QJsonObject withInstalledVariant(const QJsonObject& version, const ModPlatform::IndexedVersion&,
                                     const QList<ModPlatform::ModLoaderType>&) const override
    {
        return version;
    }
    QJsonArray documentToArray(const QJsonDocument& answer) const override;
    void loadExtraPackData(ModPlatform::IndexedPack& pack, const QJsonObject& answer) const override;

private:
    friend class ResourceAPI; // creates the only instance
    FlameAPI() = default;
};
