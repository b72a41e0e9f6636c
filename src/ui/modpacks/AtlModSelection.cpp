// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/AtlModSelection.h"

#include <algorithm>
#include <utility>

// Works out which optional mods can be chosen together. The constructor maps each row to the first
// row with its name, and keeps groups, needs and the chosen flag only in that row's entry. It
// links needs in both directions before it applies the pack's defaults, since choose() follows the
// needs forward and deselectWithDependents() follows them back.
AtlModSelection::AtlModSelection(const QList<ATLauncher::VersionMod>& mods) : m_mods(mods.size())
{
    QHash<QString, int> rows;
    for (const ATLauncher::VersionMod& record : mods) {
        // The names A, B, A give the rows 0, 1, 0.
        const int row = rows.value(record.name, int(m_firstRows.size()));
        rows.insert(record.name, row);
        m_firstRows += row;
        m_mods[row].isHidden = record.isHiddenOrLibrary();
        if (!record.group.isEmpty() && !m_mods[row].groups.contains(record.group)) {
            m_mods[row].groups += record.group;
            m_groups[record.group] += row;
        }
    }
    // This takes a second pass, as a mod may need one that is listed later.
    for (qsizetype i = 0; i < mods.size(); ++i) {
        const int row = m_firstRows[i];
        for (const QString& name : mods[i].depends) {
            const int needed = rows.value(name, row); // mods that are not optional are always installed
            if (needed == row)
                continue;
            m_mods[row].needs += needed;
            m_mods[needed].neededBy += row;
        }
    }
    for (int row = 0; row < mods.size(); ++row) {
        // An earlier default may have chosen this mod already. Of two defaults that share a group,
        // the later one replaces the earlier.
        if (mods[row].selected && !isChosen(row))
            choose(row);
    }
}

bool AtlModSelection::choose(int row)
{
    // Serves as a queue, and `isAmongChosen` stops it from looping when mods need each other.
    QList<int> chosen = {m_firstRows[row]};
    QList<bool> isAmongChosen(m_mods.size());
    isAmongChosen[chosen.first()] = true;
    for (qsizetype i = 0; i < chosen.size(); ++i) { // `chosen` grows meanwhile
        for (const int needed : std::as_const(m_mods[chosen[i]].needs)) {
            if (!std::exchange(isAmongChosen[needed], true))
                chosen += needed;
        }
    }

    QList<int> excluded;
    for (const int mod : std::as_const(chosen)) {
        for (const QString& group : std::as_const(m_mods[mod].groups)) {
            for (const int other : m_groups.value(group)) {
                if (other == mod)
                    continue;
                // Nothing has been changed up to here, so a failure leaves the selection as it
                // was.
                if (isAmongChosen[other])
                    return false;
                excluded += other;
            }
        }
    }

    deselectWithDependents(excluded); // first, as this may deselect hidden mods that are needed here
    for (const int mod : std::as_const(chosen))
        m_mods[mod].isChosen = true;
    return true;
}

void AtlModSelection::deselectWithDependents(QList<int> mods)
{
    const auto isChosen = [this](int mod) { return m_mods[mod].isChosen; };
    while (!mods.isEmpty()) {
        Mod& mod = m_mods[mods.takeLast()];
        // Skipping mods that are already off also ends cycles.
        if (!std::exchange(mod.isChosen, false))
            continue;
        mods += mod.neededBy;
        for (const int needed : std::as_const(mod.needs)) {
            // The flag of `mod` is cleared already, so it does not count as a user of the hidden
            // mod.
            if (m_mods[needed].isHidden && std::ranges::none_of(m_mods[needed].neededBy, isChosen))
                mods += needed;
        }
    }
}
