// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/ModpackTask.h"

#include <QCoreApplication>

namespace BWRZip {
class ArchiveReader;
}
class PackProfile;

namespace Technic {

/// Creates an instance from a pack in the staging folder. The pack is only a game folder: its folder "bin" tells the
/// versions of the game and the loader. Subclasses download the pack first.
class PackTask : public ModpackTask
{
    Q_DECLARE_TR_FUNCTIONS(Technic::TechnicPackProcessor) // its context in the translations

public:
    /// `minecraftVersion` is only used if the pack names no version of the game.
    explicit PackTask(QString minecraftVersion = {}) : m_minecraftVersion(std::move(minecraftVersion)) {}

protected:
    std::unique_ptr<MinecraftInstance> createInstance() override;

    /// Puts the pack into the game folder.
    virtual bool downloadAndExtract() { return true; }

    QString m_minecraftVersion;

private:
    // These throw an `Exception` with an error message for the player.
    void addComponents(PackProfile& components) const;
    void readJar(const QString& path, PackProfile& components) const;
    void readVersionFile(const QByteArray& text, const QString& otherGameVersion, PackProfile& components) const;
    void installLegacyJar(BWRZip::ArchiveReader& jar, PackProfile& components) const;
};

} // namespace Technic
