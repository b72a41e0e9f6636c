// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QString>

/// The optional mods of an official pack that the player has disabled. The pack's installer would take them for missing
/// and fetch them anew, so they go by their plain names while it runs.
class DisabledMods
{
public:
    DisabledMods() = default;
    /// Reads the mods, so this takes a while. Any thread may do that.
    explicit DisabledMods(const QString& gameRoot);

    /// The location of one that is not as it was installed. None may be touched then.
    const QString& modified() const { return m_modified; }

    /// False when one keeps its name.
    bool enable();
    /// Under the names that they have by now. False when one stays enabled.
    bool disableAgain();

private:
    struct Mod
    {
        QString key; ///< in the notes of the pack's installer
        QString location;
    };

    QString m_gameRoot;
    QList<Mod> m_found;
    QList<Mod> m_enabled;
    QString m_modified;
};
