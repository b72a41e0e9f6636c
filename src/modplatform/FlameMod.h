// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

#include <functional>
#include <utility>

class QJsonArray;
class QJsonDocument;
class QJsonObject;

/// Reads the answers of CurseForge. Throws a `Json::JsonException` when a required member is missing or invalid.
namespace FlameMod {

/// The class id that the platform has for each type of project.
inline constexpr std::pair<ModPlatform::ResourceType, int> classIds[] = {
    {ModPlatform::ResourceType::Mod, 6},           {ModPlatform::ResourceType::ResourcePack, 12},
    {ModPlatform::ResourceType::ShaderPack, 6552}, {ModPlatform::ResourceType::Modpack, 4471},
    {ModPlatform::ResourceType::DataPack, 6945},
};

/// Reads a project, except for its long description, which `loadBody` adds.
void loadIndexedPack(ModPlatform::IndexedPack& pack, const QJsonObject& project);
void loadURLs(ModPlatform::IndexedPack& pack, const QJsonObject& project);
/// Reads the answer to a request for the long description.
void loadBody(ModPlatform::IndexedPack& pack, const QJsonObject& description);

/// Reads a file, which is a version on CurseForge.
ModPlatform::IndexedVersion loadIndexedPackVersion(const QJsonObject& file);
/// Reads all valid files, and sorts them by date, newest first.
void loadIndexedPackVersions(ModPlatform::IndexedPack& pack, const QJsonArray& files);

/// Reads the answer to `FlameAPI::matchFingerprints`. Calls `take` with each file. `take` returns whether the
/// fingerprint was requested. If it throws a `Json::JsonException`, the file is skipped.
void readMatches(const QJsonDocument& answer,
                 const std::function<bool(const QString& fingerprint, const QJsonObject& file)>& take);

} // namespace FlameMod
