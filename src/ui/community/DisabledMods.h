// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QString>

/// The mods of the official pack that the player has disabled. The pack's installer would download them again, as it
/// does not find their files. So `enable` renames the files before the installer runs, and `disableAgain` renames those
/// of optional mods back. Meanwhile, a file in the game's folder lists the mods, in case the launcher is killed.
class DisabledMods
{
public:
    DisabledMods() = default;
    /// Finds the mods. Slow, as it reads their files. Can be called on any thread.
    explicit DisabledMods(const QString& gameRoot);
    /// Returns the mods that a killed launcher has left enabled.
    static DisabledMods fromJournal(const QString& gameRoot);

    /// The optional mod that was changed after its installation, if there is one. Then no mod may be renamed.
    const QString& modified() const { return m_modified; }

    /// Returns false on errors.
    bool enable();
    /// Disables the mods again, even those that an update has renamed. Skips required mods. Returns false on errors.
    bool disableAgain();

private:
    QString m_gameRoot;
    QJsonObject m_locations; ///< paths by the keys that the pack's installer uses
    QString m_modified;
};
