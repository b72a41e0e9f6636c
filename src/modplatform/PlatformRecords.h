// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ModLoader.h"

#include <QList>
#include <QSet>
#include <QString>
#include <QStringList>
#include <QVariant>

#include <memory>

/// Common types for the projects and files of CurseForge and Modrinth. Unknown strings are read as the neutral value,
/// without an error.
namespace ModPlatform {

enum class ResourceProvider : quint8 { Modrinth, CurseForge };

enum class Side : quint8 { NoSide, Client, Server, Both };

enum class DependencyType : quint8 { REQUIRED, OPTIONAL, INCOMPATIBLE, EMBEDDED, TOOL, INCLUDE, UNKNOWN };

/// The type of a project or a file. Not to be confused with `::ResourceType`, such as a ZIP file or a folder.
enum class ResourceType : quint32 {
    Mod = 0,
    ResourcePack = 1,
    ShaderPack = 2,
    Modpack = 3,
    DataPack = 4,
    WorldSave = 5,
    TexturePack = 7,
    Unknown = 8,
};

class IndexedVersionType
{
public:
    enum Type : quint8 { Unknown, Release, Beta, Alpha };

    constexpr IndexedVersionType(Type type = Unknown) : m_type(type) {}

    /// Only accepts "release", "beta" and "alpha" in lower case. Anything else is `Unknown`.
    static IndexedVersionType fromString(const QString& text);
    QString toString() const;

    constexpr operator Type() const { return m_type; }

private:
    Type m_type;
};

namespace ProviderCapabilities {
/// The provider's key in metadata files. Null for an invalid value.
const char* name(ResourceProvider provider);
QString readableName(ResourceProvider provider);
/// The names of the digests that the provider identifies files by, the best one first.
QStringList hashType(ResourceProvider provider);
} // namespace ProviderCapabilities

namespace SideUtils {
QString toString(Side side);
/// Returns `Both` for anything but "client" and "server".
Side fromString(const QString& text);
} // namespace SideUtils

namespace DependencyTypeUtils {
QString toString(DependencyType type);
/// Case-insensitive.
DependencyType fromString(const QString& text);
} // namespace DependencyTypeUtils

namespace ResourceTypeUtils {
/// The name shown to players. Empty for modpacks.
QString getName(ResourceType type);
/// The types of files that players can import into an instance.
inline const QSet<ResourceType> importableTypes = {ResourceType::DataPack,    ResourceType::ResourcePack,
                                                   ResourceType::TexturePack, ResourceType::ShaderPack,
                                                   ResourceType::WorldSave,   ResourceType::Mod};
} // namespace ResourceTypeUtils

/// The project's page on the provider's web site.
QString getMetaURL(ResourceProvider provider, const QVariant& projectId);

struct ProjectAuthor
{
    QString name;
    QString url;
};

struct DonationLink
{
    QString id;
    QString platform;
    QString url;
};

/// Details that search results lack, so that they need a request for the single project.
struct ExtraPackData
{
    QList<DonationLink> donationLinks;
    QString issuesUrl;
    QString sourceUrl;
    QString wikiUrl;
    QString discordUrl;
    QString status;
    QString body; ///< HTML or Markdown
};

/// A search category.
struct Category
{
    QString name;
    QString id;
};

/// Ids of projects and files are numbers on CurseForge and strings on Modrinth. The id of a dependency that was read
/// from a metadata file is always a string.
struct Dependency
{
    QVariant projectId = {};
    DependencyType type = DependencyType::REQUIRED;
    QString version = {}; ///< the id of the required version; empty when any will do

    bool operator==(const Dependency&) const = default;
};

/// One file of a project.
struct IndexedVersion
{
    QVariant projectId;
    QVariant fileId; ///< null when no version was found
    QString versionName;
    QString versionNumber;
    IndexedVersionType versionType;
    QStringList gameVersions;
    QString downloadUrl;
    QString date; ///< ISO 8601, as the platform sends it; versions are sorted by it
    QString fileName;
    ModLoaderTypes loaders;
    QString hashType; ///< one of `ProviderCapabilities::hashType`
    QString hash;
    QString changelog;
    QList<Dependency> dependencies;
    Side side = Side::NoSide;
    /// The platform's loader names for a mod version without `loaders`: "babric", or "paper" for a server plugin.
    QStringList unsupportedLoaders;

    bool isCurrentlySelected = false; ///< by the player, for download
};

/// The version's text in lists: "Lantern Trails 1.1 for 1.20.1 — 1.1.0 [release]". Leaves out what the name contains.
QString versionDisplayText(const IndexedVersion& version);
/// Returns the version number, or the version's name on CurseForge, which has no numbers.
QString versionNumberOrName(const IndexedVersion& version);

struct IndexedPack
{
    using Ptr = std::shared_ptr<IndexedPack>;

    QVariant projectId;
    ResourceProvider provider = ResourceProvider::Modrinth;
    QString name;
    QString slug;
    QString description;
    QList<ProjectAuthor> authors;
    QString logoName; ///< the name of the cached picture
    QString logoUrl;
    QString websiteUrl;
    QList<ResourceType> types; ///< empty when the platform did not send them
    Side side = Side::NoSide;

    bool versionsLoaded = false;
    QList<IndexedVersion> versions; ///< the newest first

    bool extraDataLoaded = true;
    ExtraPackData extraData;
};

} // namespace ModPlatform

Q_DECLARE_METATYPE(ModPlatform::IndexedPack::Ptr)
Q_DECLARE_METATYPE(ModPlatform::ResourceProvider)
