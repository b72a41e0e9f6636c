// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/INISettingsObject.h"
#include "instances/ModTarget.h"
#include "instances/NullInstance.h"
#include "modplatform/Packwiz.h"

/// An instance in which mods can have problems.
class FakeGame : public NullInstance, public ModTarget
{
public:
    // The settings are kept in instance.cfg below the root, so games with different roots do not
    // share them.
    explicit FakeGame(const QString& root)
        : NullInstance(nullptr, std::make_unique<INISettingsObject>(root + "/instance.cfg"), root)
    {
    }

    std::optional<QString> gameVersion() const override { return m_version; }
    QList<ModPlatform::ModLoaderType> modLoaders() const override { return m_loaders; }
    // Tests set this and the loaders directly, and the overrides return the current values. It
    // starts without a version.
    std::optional<QString> m_version;
    QList<ModPlatform::ModLoaderType> m_loaders;
};

// Records differ by name and file: for "a" and "a.jar" the address ends in "a.jar" and the project
// is "id-of-a", while the file id is the same for all. The hash is too short for SHA-512, so it
// matches no file.
inline Packwiz::V1::Mod recordNamed(const QString& name, const QString& fileName = {})
{
    Packwiz::V1::Mod record;
    record.slug = name;
    record.name = name;
    record.filename = fileName;
    record.mode = "url";
    record.url = QUrl("https://example.org/" + fileName);
    record.hashFormat = "sha512";
    record.hash = "00";
    record.fileId = "file";
    record.projectId = "id-of-" + name;
    return record;
}
