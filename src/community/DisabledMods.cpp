// SPDX-License-Identifier: GPL-3.0-or-later
#include "community/DisabledMods.h"

#include "resources/ManagedFiles.h"

#include <QDebug>
#include <QFileInfo>

#include <utility>

namespace {
// Finds optional mods that exist only under their name plus ".disabled", gives them their plain
// names, and later adds the ending again. The constructor fills `m_found`, `enable()` moves each
// renamed mod to `m_enabled`, and `disableAgain()` works through that list, so it also undoes an
// `enable()` that stopped halfway.
const QString disabledEnding = QStringLiteral(".disabled");
}

DisabledMods::DisabledMods(const QString& gameRoot) : m_gameRoot(gameRoot)
{
    const ManagedFiles managed(gameRoot);
    for (const ManagedFiles::File& file : managed.files()) {
        const QString path = file.isOptional ? managed.resolveManagedPath(file.location) : QString();
        // A mod that is present under both names counts as enabled and is left alone.
        if (path.isEmpty() || QFileInfo::exists(path) || !QFileInfo::exists(path + disabledEnding))
            continue;
        if (!ManagedFiles::fileMatchesHash(path + disabledEnding, file.linkedHash)) {
            m_modified = file.location;
            return;
        }
        m_found.append({file.key, file.location});
    }
}

bool DisabledMods::enable()
{
    const ManagedFiles managed(m_gameRoot);
    for (const Mod& mod : std::exchange(m_found, {})) {
        const QString path = managed.resolveManagedPath(mod.location);
        if (path.isEmpty() || !QFile::rename(path + disabledEnding, path))
            return false;
        m_enabled.append(mod);
    }
    return true;
}

bool DisabledMods::disableAgain()
{
    if (m_enabled.isEmpty())
        return true;
    const ManagedFiles managed(m_gameRoot);
    for (const Mod& mod : std::exchange(m_enabled, {})) {
        // The file may have a new name by now: if the notes list "mods/a-2.jar" for a key found as
        // "mods/a-1.jar", the former is renamed.
        const QString location = managed.file(mod.key).location;
        const QString path = managed.resolveManagedPath(location.isEmpty() ? mod.location : location);
        if (path.isEmpty() || !QFileInfo::exists(path))
            qInfo().noquote() << "Official pack:" << mod.key << "was disabled, and is no longer there";
        else if (!QFile::rename(path, path + disabledEnding))
            m_enabled.append(mod);
    }
    return m_enabled.isEmpty();
}
