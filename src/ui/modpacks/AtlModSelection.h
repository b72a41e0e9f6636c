// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/AtlPackVersion.h"

#include <QHash>

/// Which of a pack's optional mods are chosen. Each brings what it needs and keeps out the others of its group, however
/// the pack has tied them together. Rows of one name are one mod, as mods are installed by name.
class AtlModSelection
{
public:
    /// Begins with the pack's own choice.
    explicit AtlModSelection(const QList<ATLauncher::VersionMod>& mods);

    bool isChosen(int row) const { return mod(row).isChosen; }

    /// False, and nothing changes, when mods that it needs exclude each other.
    bool choose(int row);
    /// Also drops mods that need this one, and hidden ones that no other needs.
    void drop(int row) { dropAll({m_firstRows[row]}); }
    /// Leaves all others as they are.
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
    void dropAll(QList<int> mods);

    QList<Mod> m_mods;      ///< by row
    QList<int> m_firstRows; ///< for each row the first one of its name, which stands for all of them
    QHash<QString, QList<int>> m_groups;
};
