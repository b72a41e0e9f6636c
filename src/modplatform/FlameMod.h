// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

#include <functional>
#include <utility>

class QJsonArray;
class QJsonDocument;
class QJsonObject;

/// Reads what CurseForge answers. A missing or unfit member throws a `Json::JsonException`.
namespace FlameMod {

/// Under which number the platform has each type of project.
inline constexpr std::pair<ModPlatform::ResourceType, int> classIds[] = {
    {ModPlatform::ResourceType::Mod, 6},           {ModPlatform::ResourceType::ResourcePack, 12},
    {ModPlatform::ResourceType::ShaderPack, 6552}, {ModPlatform::ResourceType::Modpack, 4471},
    {ModPlatform::ResourceType::DataPack, 6945},
};

/// From a project. The extra data still lacks its body then.
void loadIndexedPack(ModPlatform::IndexedPack& pack, const QJsonObject& project);
void loadURLs(ModPlatform::IndexedPack& pack, const QJsonObject& project);
/// From the description, which completes the extra data.
void loadBody(ModPlatform::IndexedPack& pack, const QJsonObject& description);

/// From a file.
ModPlatform::IndexedVersion loadIndexedPackVersion(const QJsonObject& file);
/// The newest first, without those that cannot be read.
void loadIndexedPackVersions(ModPlatform::IndexedPack& pack, const QJsonArray& files);

/// From the answer to `FlameAPI::matchFingerprints`. `take` gets each file with its fingerprint, tells whether that was
/// asked for, and may throw as well: such a file is left out.
void readMatches(const QJsonDocument& answer,
                 const std::function<bool(const QString& fingerprint, const QJsonObject& file)>& take);

} // namespace FlameMod
