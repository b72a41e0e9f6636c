// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ModRelations.h"

#include "resources/Mod.h"

// Builds the dependencies between mods as two maps, one for each direction, which `collectMods`
// can then walk. The three passes depend on their order: first come the mods' own ids and
// projects, then the further ids from their files, and last the relations, which can be resolved
// only when all ids are known.
ModRelations::ModRelations(const QList<Mod*>& mods)
{
    QHash<QString, Mod*> byId;
    QMap<std::pair<ModPlatform::ResourceProvider, QString>, Mod*> byProject;
    // Of several mods with one id, the first enabled one counts.
    const auto note = [](auto& known, const auto& key, Mod* mod) {
        Mod*& chosen = known[key];
        if (!chosen || (mod->enabled() && !chosen->enabled()))
            chosen = mod;
    };
    for (Mod* mod : mods) {
        note(byId, mod->mod_id(), mod);
        if (const auto record = mod->metadata())
            note(byProject, std::pair(record->provider, record->projectId.toString()), mod);
    }
    // A mod with the id as its own takes precedence over one that merely contains or provides it,
    // unless only the latter is enabled.
    for (Mod* mod : mods) {
        for (const QString& id : mod->details().other_ids + mod->details().provided_ids)
            note(byId, id, mod);
    }
    for (Mod* mod : mods) {
        for (const QString& id : mod->dependencies()) {
            Mod* const required = byId.value(id);
            if (required != mod || id == mod->mod_id()) // mods in one file can need each other
                add(mod, required);
        }
        const auto record = mod->metadata();
        if (!record)
            continue;
        for (const auto& dependency : record->dependencies) {
            if (dependency.type == ModPlatform::DependencyType::REQUIRED)
                add(mod, byProject.value({record->provider, dependency.projectId.toString()}));
        }
    }
}

void ModRelations::add(Mod* mod, Mod* required)
{
    // No mod in the folder offers this dependency, which may be the game itself.
    if (!required)
        return;
    m_requiresMap[mod->mod_id()].insert(required);
    m_requiredByMap[required->mod_id()].insert(mod);
}

QSet<Mod*> collectMods(QSet<Mod*> mods, const ModRelations::Map& relation, QSet<QString>& seen, bool shouldBeEnabled)
{
    QSet<Mod*> found;
    while (!mods.isEmpty()) {
        QSet<QString> ids;
        for (const Mod* mod : std::as_const(mods))
            ids.insert(mod->mod_id());
        // Ends the walk in a cycle: if A and B need each other, A is skipped when B leads back to
        // it. It also keeps the starting mods out of the result.
        ids.subtract(seen);
        seen.unite(ids);
        mods.clear();
        for (const QString& id : std::as_const(ids)) {
            for (Mod* related : relation.value(id)) {
                if (seen.contains(related->mod_id()))
                    continue;
                // The walk also continues through mods that are already as wanted. If A needs an
                // enabled B, which needs a disabled C, enabling A must still find C.
                mods.insert(related);
                if (related->enabled() != shouldBeEnabled)
                    found.insert(related);
            }
        }
    }
    return found;
}
