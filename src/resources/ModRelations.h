// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QSet>

class Mod;

/// Which mods of a folder need which others of it, by what their files and their records say. It holds plain pointers:
/// make it anew each time.
class ModRelations
{
public:
    /// From the `mod_id()` of a mod to others.
    using Map = QHash<QString, QSet<Mod*>>;

    explicit ModRelations(QList<Mod*> mods);

    const Map& requiresMap() const { return m_requiresMap; }
    const Map& requiredByMap() const { return m_requiredByMap; }

private:
    void add(Mod* mod, Mod* required);

    Map m_requiresMap;
    Map m_requiredByMap;
};

/// The mods that `relation` leads to from `mods`, over any number of steps, and that are not yet enabled or disabled as
/// they should be. Passes over the ids in `seen`, and adds those that it comes to.
QSet<Mod*> collectMods(QSet<Mod*> mods, const ModRelations::Map& relation, QSet<QString>& seen, bool shouldBeEnabled);
