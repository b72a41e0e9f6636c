// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/AtlPackVersion.h"

#include <QHash>

/// The chosen optional mods of a pack. Choosing a mod also chooses the mods that it needs, and deselects the other mods
/// in its groups. Rows with the same name are one mod, as mods are installed by name.
class AtlModSelection
{
public:
    /// Starts with the pack's default choice.
    explicit AtlModSelection(const QList<ATLauncher::VersionMod>& mods);

    bool isChosen(int row) const { return mod(row).isChosen; }

    /// Returns false, and changes nothing, when the mods that this one needs exclude each other.
    bool choose(int row);
    /// Also deselects mods that need this one, and hidden mods that are not needed any more.
    void deselect(int row) { deselectWithDependents({m_firstRows[row]}); }
    /// Changes no other mod.
    void set(int row, bool isChosen) { m_mods[m_firstRows[row]].isChosen = isChosen; }

private:
    struct Mod
    {
        bool isChosen = false;
        bool isHidden = false;
        QStringList groups;
        QList<int> needs;
        QList<int> neededBy;
    };

    const Mod& mod(int row) const { return m_mods[m_firstRows[row]]; }
    void deselectWithDependents(QList<int> mods);

    QList<Mod> m_mods;      ///< by row
    QList<int> m_firstRows; ///< for each row, the first row with the same name
    QHash<QString, QList<int>> m_groups;
};
