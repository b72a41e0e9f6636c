// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ManagedFiles.h"

#include "core/AppServices.h"
#include "core/DisabledName.h"
#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "core/SettingsObject.h"
#include "formats/FileHash.h"
#include "instances/BaseInstance.h"

#include <QDirIterator>
#include <QJsonDocument>

#include <algorithm>

namespace {

// Answers which files in a game folder belong to the installer, based on the state it keeps in
// "packwiz.json". The constructor reads that state once, so later changes need a new object.
// `pathOf()` turns recorded locations into absolute paths by text alone, and `isManaged()` looks
// files up among these. `resolveManagedPath()` also follows links on disk. A missing or damaged
// state file results in an object that manages nothing.
QJsonObject readInstallerState(const QString& gameRoot)
{
    const QString path = gameRoot + "/packwiz.json";
    if (!QFile::exists(path))
        return {};
    try {
        return Json::requireDocument(path).object();
    } catch (const Exception&) {
        return {}; // the file may be damaged, or come with an imported instance
    }
}

/// Resolves all links in a path, whose last parts need not exist.
QString resolveLinks(const QString& path)
{
    // With an error code, a failure gives an empty path instead of an exception.
    std::error_code error;
    return FS::decodeName(std::filesystem::weakly_canonical(FS::toFilesystemPath(path), error));
}

} // namespace

ManagedFiles::ManagedFiles(const QString& gameRoot) : m_gameRoot(QDir(gameRoot).absolutePath())
{
    const QJsonObject state = readInstallerState(m_gameRoot);
    m_manifestHash = state["packFileHash"].toObject();
    m_side = state["cachedSide"].toString();
    const QJsonObject files = state["cachedFiles"].toObject();
    for (auto it = files.begin(); it != files.end(); ++it) {
        const QJsonObject file = it.value().toObject();
        m_files.append({
            .key = it.key(),
            .location = file["cachedLocation"].toString(),
            .isOptional = file["isOptional"].toBool(),
            .isChosen = file["optionValue"].toBool(),
            .linkedHash = file["linkedFileHash"].toObject(),
            .ownHash = file["hash"].toObject(),
        });
        // Other entries can still be found with `file()`, but `isManaged()` does not cover them.
        if (m_files.last().shouldExist())
            m_installedPaths.insert(pathOf(m_files.last().location));
    }
}

std::optional<ManagedFiles> ManagedFiles::ofOfficialPack(const BaseInstance& instance)
{
    const QString id = AppServices::instance()->settings()->get("TarnwickInstanceId").toString();
    // For other instances, the state file is not even read.
    return id == instance.id() ? std::optional<ManagedFiles>(instance.gameRoot()) : std::nullopt;
}

ManagedFiles::File ManagedFiles::file(const QString& key) const
{
    const auto file = std::ranges::find(m_files, key, &File::key);
    // An unknown key gives a default `File`, so the caller needs no separate check for existence.
    return file == m_files.end() ? File() : *file;
}

bool ManagedFiles::matchesManifest(const QByteArray& manifestHash) const
{
    // A missing value reads as empty text, which must not pass as equal to an empty
    // `manifestHash`. The state must also come from a client installation.
    return !manifestHash.isEmpty() && m_manifestHash["type"] == "sha256" &&
           m_manifestHash["value"].toString().toLatin1() == manifestHash && m_side == "client";
}

bool ManagedFiles::isManaged(const QString& path) const
{
    // Relative paths start at the game's folder, while absolute ones are kept. Cleaning gives both
    // the form stored in `m_installedPaths`.
    const QString file = QDir::cleanPath(QDir(m_gameRoot).absoluteFilePath(path));
    // A managed file that the user has disabled has another name on disk, but is still managed.
    return m_installedPaths.contains(file) || m_installedPaths.contains(enabledName(file));
}

QStringList ManagedFiles::unmanagedMods() const
{
    QStringList names;
    // Each pattern is doubled to find disabled mods too.
    for (const QString name : {"*.jar", "*.zip", "*.litemod", "*.nilmod"})
        names << name << disabledName(name);
    const QDir game(m_gameRoot);
    QStringList mods;
    for (const char* folder : {"mods", "coremods", "nilmods"}) {
        QDirIterator files(game.filePath(folder), names, QDir::Files | QDir::Hidden,
                           QDirIterator::Subdirectories | QDirIterator::FollowSymlinks);
        while (files.hasNext()) {
            if (const QString file = files.next(); !isManaged(file))
                mods += game.relativeFilePath(file);
        }
    }
    // The order in which a folder is listed is not fixed, so sorting makes the result repeatable.
    mods.sort();
    return mods;
}

QString ManagedFiles::resolveManagedPath(const QString& location) const
{
    const QString path = pathOf(location);
    // Links are resolved on both sides. If the game's folder is itself reached through a link,
    // resolving only the file would place it outside. The path returned still has its links.
    return !path.isEmpty() && FS::isInside(resolveLinks(m_gameRoot), resolveLinks(path)) ? path : QString();
}

bool ManagedFiles::fileMatchesHash(const QString& path, const QJsonObject& hash)
{
    const QString type = hash["type"].toString();
    if (type != "sha256" && type != "sha512")
        return false;
    const QByteArray digest = FileHash::of(path, type == "sha256" ? FileHash::Sha256 : FileHash::Sha512);
    // An unreadable file gives an empty digest, which would equal a missing value without the
    // first check.
    return !digest.isEmpty() && digest == hash["value"].toString().toLatin1();
}

/// The absolute path of a location, without resolving links. Empty when it leads out of the game's folder.
QString ManagedFiles::pathOf(const QString& location) const
{
    // Cleaning comes first, so that hidden steps upwards show at the start: "mods/../../a.txt"
    // becomes "../a.txt" and is refused, while "mods/../config/a.txt" becomes "config/a.txt" and
    // is accepted.
    const QString relative = QDir::cleanPath(location);
    const bool leadsOut = QDir::isAbsolutePath(location) || relative.startsWith("../");
    return !leadsOut && FS::isInside(m_gameRoot, relative) ? m_gameRoot + '/' + relative : QString();
}
