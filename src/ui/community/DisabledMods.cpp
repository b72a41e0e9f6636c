// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/DisabledMods.h"

#include "core/DisabledName.h"
#include "core/FileSystem.h"
#include "resources/ManagedFiles.h"

#include <QDebug>
#include <QJsonDocument>

#include <algorithm>
#include <utility>

namespace {

// Finds disabled files of the pack, gives them their normal names for an update, and disables them
// again afterwards. The constructor compares the managed files with those on disk; `enable` writes
// the result to a journal and then renames; `disableAgain` looks up where each file is now,
// renames it back and deletes the journal. After a crash, `fromJournal` supplies the list for
// `disableAgain`. `m_locations` links these steps by the installer's keys, which still identify a
// file after its path has changed.
QString journalPath(const QString& gameRoot)
{
    return gameRoot + "/enabled-for-update.json";
}

} // namespace

DisabledMods::DisabledMods(const QString& gameRoot) : m_gameRoot(gameRoot)
{
    const ManagedFiles managed(gameRoot);
    for (const ManagedFiles::File& file : managed.files()) {
        const QString path = managed.resolveManagedPath(file.location);
        // A file counts as disabled only if its normal name is absent and its disabled name
        // exists.
        if (path.isEmpty() || QFileInfo::exists(path) || !QFileInfo::exists(disabledName(path)))
            continue;
        if (ManagedFiles::fileMatchesHash(disabledName(path), file.hash())) {
            m_locations.insert(file.key, file.location);
        } else if (file.isOptional) {
            // Stops at the first changed optional mod. The list may be incomplete then, so
            // `modified` has to be checked before `enable` is called. A changed file that is
            // required is merely left out.
            m_modified = file.location;
            return;
        }
    }
}

DisabledMods DisabledMods::fromJournal(const QString& gameRoot)
{
    DisabledMods mods;
    mods.m_gameRoot = gameRoot;
    QFile file(journalPath(gameRoot));
    // A journal that is absent or not valid JSON gives an empty list, with which `enable` and
    // `disableAgain` do nothing and succeed.
    if (file.open(QIODevice::ReadOnly))
        mods.m_locations = QJsonDocument::fromJson(file.readAll()).object();
    return mods;
}

bool DisabledMods::enable()
{
    if (m_locations.isEmpty())
        return true;
    try {
        // Written before the first rename, so that there is no moment when a mod is enabled
        // without being listed.
        FS::writeReplacingLink(journalPath(m_gameRoot), QJsonDocument(m_locations).toJson());
    } catch (const FS::FileSystemException&) { // already logged
        return false;
    }
    const ManagedFiles managed(m_gameRoot);
    // Stops at the first failure; `QFile::rename` also fails if the target exists. Files renamed
    // so far stay enabled, and `disableAgain` can still undo them, as the list is kept.
    return std::ranges::all_of(std::as_const(m_locations), [&managed](const QJsonValue& location) {
        const QString path = managed.resolveManagedPath(location.toString());
        return !path.isEmpty() && QFile::rename(disabledName(path), path);
    });
}

bool DisabledMods::disableAgain()
{
    if (m_locations.isEmpty())
        return true;
    const ManagedFiles managed(m_gameRoot);
    bool areDisabled = true;
    const QJsonObject locations = std::exchange(m_locations, {});
    for (auto mod = locations.begin(); mod != locations.end(); ++mod) {
        // If an update moved a key from "mods/a-1.jar" to "mods/a-2.jar", the second path is
        // disabled. If the pack no longer has the key, the recorded path is used.
        const QString newLocation = managed.file(mod.key()).location;
        const QString location = newLocation.isEmpty() ? mod.value().toString() : newLocation;
        const auto isRequiredThere = [&location](const ManagedFiles::File& file) {
            return !file.isOptional && file.location == location;
        };
        // Compares paths rather than keys, so a file that is now required at this path stays
        // enabled whichever key it has.
        if (std::ranges::any_of(managed.files(), isRequiredThere))
            continue;
        const QString path = managed.resolveManagedPath(location);
        const bool isEnabled = !path.isEmpty() && QFileInfo::exists(path);
        if (isEnabled && !QFile::rename(path, disabledName(path)))
            areDisabled = false;
        else if (!isEnabled && !QFileInfo::exists(disabledName(path)))
            qInfo().noquote() << "Official pack:" << mod.key() << "was disabled, and is no longer there";
    }
    // Deleted last, so that a launcher killed during the loop finds the list again.
    QFile::remove(journalPath(m_gameRoot));
    return areDisabled;
}
