// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QSet>

class Mod;

/// The dependencies between the mods in a folder, from their files and metadata. Contains raw pointers, so create a new
/// object each time.
class ModRelations
{
public:
    /// The related mods for each `mod_id()`.
    using Map = QHash<QString, QSet<Mod*>>;

    explicit ModRelations(const QList<Mod*>& mods);

    const Map& requiresMap() const { return m_requiresMap; }
    const Map& requiredByMap() const { return m_requiredByMap; }

private:
    void add(Mod* mod, Mod* required);

    Map m_requiresMap;
    Map m_requiredByMap;
};

/// Returns the mods that are directly or indirectly related to `mods`, and not yet enabled or disabled as wanted. Skips
/// the ids in `seen`, and adds those that it visits.
QSet<Mod*> collectMods(QSet<Mod*> mods, const ModRelations::Map& relation, QSet<QString>& seen, bool shouldBeEnabled);
