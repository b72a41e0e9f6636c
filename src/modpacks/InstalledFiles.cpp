// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/InstalledFiles.h"

#include "core/DisabledName.h"
#include "core/FileSystem.h"

#include <algorithm>

namespace {

// Keeps a record of the files that a pack's installed version put into the game folder, and fits
// the next version to the player's changes. add() stores files under the path where they lie now,
// so it has to run before the other methods. Questions about a single path go through find().
// adjustStagedOverrides() has to precede obsoleteFiles(), which compares exact paths and would
// list a file whose staged twin is not renamed yet.
QString fileNameOf(const QString& path)
{
    return path.section('/', -1);
}

qsizetype commonPrefixLength(const QString& a, const QString& b)
{
    return std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin();
}

bool fileExists(const QDir& folder, const QString& path)
{
    const QFileInfo file(folder.filePath(path));
    // isFile() follows links, so a link whose target is gone counts as existing only through the
    // second test.
    return file.isFile() || file.isSymLink();
}

} // namespace

bool InstalledFiles::add(const QString& path, const QString& project, Next next)
{
    // The path comes from a list in the instance, which anybody may have changed.
    if (path.isEmpty() || !FS::isInside(m_game.absolutePath(), path))
        return false;
    const QString placed = QDir::cleanPath(path);
    // If the pack has "mods/a.jar" and the disk only "mods/a.jar.disabled", the second round
    // stores the latter as toggled. If both exist, the name in the pack wins.
    for (const QString& place : {placed, toggledName(placed)}) {
        if (!fileExists(m_game, place))
            continue;
        if (!m_files.contains(place))
            m_files.insert(place, {project, place != placed, next});
        return true;
    }
    // The entry makes adjustStagedOverrides() drop the staged copy, so that the file stays
    // deleted.
    if (next == Next::Unchanged) // the player has deleted it
        m_files.insert(placed, {project, false, next});
    return false;
}

InstalledFiles::Files::const_iterator InstalledFiles::find(const QString& path, const QString& project) const
{
    for (const QString& place : {path, toggledName(path)}) {
        if (const auto file = m_files.find(place); file != m_files.end())
            return file;
    }
    auto found = m_files.end();
    // Otherwise all files stored without a project would count as belonging together.
    if (project.isEmpty())
        return found;
    // A pack can have several files of one project. The one with the most similar name is the predecessor.
    qsizetype longest = -1;
    for (auto file = m_files.begin(); file != m_files.end(); ++file) {
        if (file->project != project || file->next == Next::Unchanged)
            continue;
        // For a new "foo-api-2.jar", the old "foo-api-1.jar" shares 8 characters and
        // "foo-core-1.jar" only 4, so the former is chosen. On a tie, the first in the order of
        // the map stays.
        if (const qsizetype length = commonPrefixLength(fileNameOf(path), fileNameOf(file.key())); length > longest) {
            longest = length;
            found = file;
        }
    }
    return found;
}

QString InstalledFiles::installPathFor(const QString& path, const QString& project) const
{
    const auto file = find(path, project);
    // If the player has disabled "a-1.jar", the new "a-2.jar" becomes "a-2.jar.disabled". Without
    // such a change the name in the pack stands, even if the next version itself ships the file
    // disabled.
    const bool isOther = file != m_files.end() && file->isToggled && isDisabledName(file.key()) != isDisabledName(path);
    return isOther ? toggledName(path) : path;
}

bool InstalledFiles::isEnabled(const QString& path, const QString& project) const
{
    const auto file = find(path, project);
    return file != m_files.end() && !isDisabledName(file.key());
}

void InstalledFiles::adjustStagedOverrides(const QDir& staged) const
{
    for (auto file = m_files.begin(); file != m_files.end(); ++file) {
        const QString twin = toggledName(file.key());
        if (file->next == Next::Unchanged) {
            QFile::remove(staged.filePath(file.key()));
            QFile::remove(staged.filePath(twin));
        } else if (file->isToggled && fileExists(staged, twin)) {
            QFile::rename(staged.filePath(twin), staged.filePath(file.key()));
        }
    }
}

QStringList InstalledFiles::obsoleteFiles(const QDir& staged) const
{
    QStringList obsolete;
    for (auto file = m_files.begin(); file != m_files.end(); ++file) {
        // A world that the next version has, too, is kept or replaced as a whole.
        const bool isInWorld = file.key().startsWith("saves/") && staged.exists(file.key().section('/', 0, 1));
        // For "saves/World/level.dat", the world test looks for "saves/World" in the staged
        // folder.
        if (file->next != Next::Unchanged && !isInWorld && !fileExists(staged, file.key()))
            obsolete += file.key();
    }
    return obsolete;
}
