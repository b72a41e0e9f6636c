// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QString>

/// The optional mods of an official pack that the player has disabled. The pack's installer would take them for missing
/// and fetch them anew, so they go by their plain names while it runs. Until they are disabled again, a file in the
/// game's folder names them, for the case that the launcher is killed.
class DisabledMods
{
public:
    DisabledMods() = default;
    /// Reads the mods, so this takes a while. Any thread may do that.
    explicit DisabledMods(const QString& gameRoot);
    /// The mods that a killed launcher has left enabled.
    static DisabledMods leftEnabled(const QString& gameRoot);

    /// The location of a mod that is not as it was installed. No mod may be touched then.
    const QString& modified() const { return m_modified; }

    /// False when that fails.
    bool enable();
    /// An update may have renamed the files. False when a mod stays enabled.
    bool disableAgain();

private:
    QString m_gameRoot;
    QJsonObject m_locations; ///< by their keys in the notes of the pack's installer
    QString m_modified;
};
