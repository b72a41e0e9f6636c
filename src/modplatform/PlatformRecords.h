// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ModLoader.h"

#include <QList>
#include <QSet>
#include <QString>
#include <QStringList>
#include <QVariant>

#include <memory>

/// What CurseForge and Modrinth tell of projects and their files, in one vocabulary. The values of the enumerations are
/// stored and compared as numbers. A text that is not known becomes the neutral value; nothing here fails.
namespace ModPlatform {

enum class ResourceProvider : quint8 { Modrinth, CurseForge };

enum class Side : quint8 { NoSide, Client, Server, Both };

enum class DependencyType : quint8 { REQUIRED, OPTIONAL, INCOMPATIBLE, EMBEDDED, TOOL, INCLUDE, UNKNOWN };

/// What a project or a file is. Not to be confused with `::ResourceType`, the shape of a file.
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

    /// Only "release", "beta" and "alpha" are known, in this case.
    static IndexedVersionType fromString(const QString& text);
    QString toString() const;

    constexpr operator Type() const { return m_type; }

private:
    Type m_type;
};

namespace ProviderCapabilities {
/// The key of the provider in metadata files. Null for any other value.
const char* name(ResourceProvider provider);
QString readableName(ResourceProvider provider);
/// The digests by which the provider knows its files, the best one first.
QStringList hashType(ResourceProvider provider);
} // namespace ProviderCapabilities

namespace SideUtils {
QString toString(Side side);
/// Whatever names no single side is for both.
Side fromString(const QString& text);
} // namespace SideUtils

namespace DependencyTypeUtils {
QString toString(DependencyType type);
/// In any case.
DependencyType fromString(const QString& text);
} // namespace DependencyTypeUtils

namespace ResourceTypeUtils {
/// For the player. Modpacks have none.
QString getName(ResourceType type);
/// The types as which a file that the player opens can be put into an instance.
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

/// What only a request for the single project tells.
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

/// Ids of projects and files are numbers on CurseForge and texts on Modrinth. The id of a dependency that was read from
/// a metadata file is always a text.
struct Dependency
{
    QVariant projectId = {};
    DependencyType type = DependencyType::REQUIRED;
    QString version = {}; ///< the id of the one version that will do; empty when any will

    bool operator==(const Dependency&) const = default;
};

/// One file of a project.
struct IndexedVersion
{
    QVariant projectId;
    QVariant fileId; ///< null for what is no version at all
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

    bool isCurrentlySelected = false; ///< for download
};

/// How lists name a version: "Lantern Trails 1.1 for 1.20.1 — 1.1.0 [release]", without what its name says already.
QString versionDisplayText(const IndexedVersion& version);
/// Beside the name of its project. CurseForge has no numbers.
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
    QString logoName; ///< under which the picture is cached
    QString logoUrl;
    QString websiteUrl;
    QList<ResourceType> types; ///< as which it is offered; empty when the platform does not tell
    Side side = Side::NoSide;

    bool versionsLoaded = false;
    QList<IndexedVersion> versions; ///< the newest first

    bool extraDataLoaded = true;
    ExtraPackData extraData;
};

} // namespace ModPlatform

Q_DECLARE_METATYPE(ModPlatform::IndexedPack::Ptr)
Q_DECLARE_METATYPE(ModPlatform::ResourceProvider)
