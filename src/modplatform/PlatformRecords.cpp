// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/PlatformRecords.h"

#include "core/BuildConfig.h"

#include <QCoreApplication>

#include <iterator>

namespace ModPlatform {

namespace {

// Converts the enums of the platform records to text and partly back, and builds URLs and display
// texts from the records. The functions keep no state, and text that matches nothing gives a
// fallback value. The names in this array are looked up by the numeric value of DependencyType, so
// both must have the same order, with UNKNOWN at the end.
constexpr const char* dependencyTypeNames[] = {"REQUIRED", "OPTIONAL", "INCOMPATIBLE", "EMBEDDED",
                                               "TOOL",     "INCLUDE",  "UNKNOWN"};

// Provides tr() with the translation context "ResourceType". Under another context name, existing
// translations would no longer be found.
struct ResourceTypeNames
{
    Q_DECLARE_TR_FUNCTIONS(ResourceType)
};

} // namespace

IndexedVersionType IndexedVersionType::fromString(const QString& text)
{
    // Compares with toString(), so each name is spelled in one place. Unknown needs no try, since
    // it is the result for everything else.
    for (const Type type : {Release, Beta, Alpha}) {
        if (text == IndexedVersionType(type).toString())
            return type;
    }
    return Unknown;
}

QString IndexedVersionType::toString() const
{
    switch (m_type) {
    case Release:
        return "release";
    case Beta:
        return "beta";
    case Alpha:
        return "alpha";
    case Unknown:
        break;
    }
    return "unknown";
}

// Packwiz writes these names as keys and looks for the same words when it reads. A changed name
// would make the origin in existing metadata files unrecognizable.
const char* ProviderCapabilities::name(ResourceProvider provider)
{
    switch (provider) {
    case ResourceProvider::Modrinth:
        return "modrinth";
    case ResourceProvider::CurseForge:
        return "curseforge";
    }
    return nullptr;
}

QString ProviderCapabilities::readableName(ResourceProvider provider)
{
    switch (provider) {
    case ResourceProvider::Modrinth:
        return "Modrinth";
    case ResourceProvider::CurseForge:
        return "CurseForge";
    }
    return {};
}

QStringList ProviderCapabilities::hashType(ResourceProvider provider)
{
    switch (provider) {
    case ResourceProvider::Modrinth:
        return {"sha512", "sha1"};
    case ResourceProvider::CurseForge:
        return {"sha1", "md5", "murmur2"};
    }
    return {};
}

QString SideUtils::toString(Side side)
{
    switch (side) {
    case Side::Client:
        return "client";
    case Side::Server:
        return "server";
    case Side::Both:
        return "both";
    case Side::NoSide:
        break;
    }
    return {};
}

Side SideUtils::fromString(const QString& text)
{
    if (text == "client")
        return Side::Client;
    if (text == "server")
        return Side::Server;
    // This doesn't reverse toString() for NoSide: its empty text comes back as Both.
    return Side::Both;
}

QString DependencyTypeUtils::toString(DependencyType type)
{
    // A value beyond the array is limited to the last index: 9 becomes 6, which is "UNKNOWN".
    const size_t index = qMin(size_t(type), std::size(dependencyTypeNames) - 1);
    return dependencyTypeNames[index];
}

DependencyType DependencyTypeUtils::fromString(const QString& text)
{
    for (size_t i = 0; i < std::size(dependencyTypeNames); i++) {
        // The index is the enum's value: "embedded" matches the name at index 3, and 3 is
        // EMBEDDED.
        if (text.compare(QLatin1String(dependencyTypeNames[i]), Qt::CaseInsensitive) == 0)
            return DependencyType(i);
    }
    return DependencyType::UNKNOWN;
}

QString ResourceTypeUtils::getName(ResourceType type)
{
    switch (type) {
    case ResourceType::Mod:
        return ResourceTypeNames::tr("mod");
    case ResourceType::ResourcePack:
        return ResourceTypeNames::tr("resource pack");
    case ResourceType::ShaderPack:
        return ResourceTypeNames::tr("shader pack");
    case ResourceType::DataPack:
        return ResourceTypeNames::tr("data pack");
    case ResourceType::WorldSave:
        return ResourceTypeNames::tr("world save");
    case ResourceType::TexturePack:
        return ResourceTypeNames::tr("texture pack");
    case ResourceType::Unknown:
        return ResourceTypeNames::tr("unknown");
    case ResourceType::Modpack:
        break;
    }
    return {};
}

QString getMetaURL(ResourceProvider provider, const QVariant& projectId)
{
    // The path is the same for all types of projects, so "/mod/" is also used for a resource pack
    // on Modrinth.
    const QString base = provider == ResourceProvider::CurseForge ? BuildConfig.flameSiteBaseURL + "/projects/"
                                                                  : BuildConfig.modrinthSiteBaseURL + "/mod/";
    return base + projectId.toString();
}

QString versionDisplayText(const IndexedVersion& version)
{
    const QString& name = version.versionName;
    const QStringList& games = version.gameVersions;
    // A match with any of the game versions is enough, although only the first would be added.
    // Parts of a longer number match, too: a name with "1.20.1" also contains "1.20".
    const bool namesGame =
        std::any_of(games.begin(), games.end(), [&name](const QString& game) { return name.contains(game); });
    const QString game = games.isEmpty() || namesGame ? QString() : QObject::tr(" for %1").arg(games.first());
    // Every text contains the empty one, so a version without a number gets no dangling dash.
    const QString number =
        name.contains(version.versionNumber) ? QString() : QString::fromUtf8(" — ") + version.versionNumber;
    const QString type = version.versionType == IndexedVersionType::Unknown
                             ? QString()
                             : QString(" [%1]").arg(version.versionType.toString());
    return name + game + number + type;
}

QString versionNumberOrName(const IndexedVersion& version)
{
    return version.versionNumber.isEmpty() ? version.versionName : version.versionNumber;
}

} // namespace ModPlatform
