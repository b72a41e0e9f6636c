// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/ModpackTask.h"

namespace BWRZip {
class ArchiveReader;
}
class PackProfile;

namespace Technic {

/// Makes an instance from a pack that lies in the staging folder. Such a pack is a mere game folder: only its folder
/// "bin" tells for which game and loader it is. Subclasses fetch the pack first.
class PackTask : public ModpackTask
{
    Q_DECLARE_TR_FUNCTIONS(Technic::TechnicPackProcessor) // as translations call it

public:
    /// The version of the game counts where the pack names none.
    explicit PackTask(QString minecraftVersion = {}) : m_minecraftVersion(std::move(minecraftVersion)) {}

protected:
    std::unique_ptr<MinecraftInstance> createInstance() override;

    /// Puts the pack into the game folder.
    virtual bool fetchPack() { return true; }

    QString m_minecraftVersion;

private:
    // These throw an `Exception` that tells the player why they cannot.
    void addComponents(PackProfile& components) const;
    void readJar(const QString& path, PackProfile& components) const;
    void readVersionFile(const QByteArray& text, const QString& otherGameVersion, PackProfile& components) const;
    void installLegacyJar(BWRZip::ArchiveReader& jar, PackProfile& components) const;
};

} // namespace Technic
