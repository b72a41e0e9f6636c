// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/Extraction.h"

#include "core/FileSystem.h"

#include <QDebug>

namespace BWRZip {

// Maps names in an archive to paths below a target folder, and writes the entries there through a
// single disk writer. A name goes through `placeOf`, then `isInTarget`, and only then to `write`,
// which does not repeat that check for the entry itself. Places use the target as it was given,
// while `write` swaps that part for the canonical path.
Extraction::Extraction(const QString& prefix, const QString& target, Names names)
    : m_prefix(prefix), m_target(QDir(target).absolutePath()), m_names(names)
{
    if (QDir().mkpath(m_target))
        m_realTarget = QFileInfo(m_target).canonicalFilePath();
}

std::optional<Extraction::Place> Extraction::placeOf(const QString& entryName) const
{
    if (!entryName.startsWith(m_prefix))
        return {};
    Place place;
    place.entry = entryName.mid(m_prefix.size());
    if (m_names == Names::WithoutInvalidChars)
        place.entry = FS::RemoveInvalidPathChars(place.entry);

    // With the prefix "data", the entry "data/a/b.txt" leaves "/a/b.txt", which must not count as
    // an absolute path.
    const QString relative = place.entry.startsWith('/') ? place.entry.mid(1) : place.entry;
    const bool isFolder = relative.isEmpty() || relative.endsWith('/');
    place.fileName = isFolder ? relative : relative.section('/', -1);
    // This resolves "..", so `isInTarget` sees where a name really leads: below "/t", the name
    // "a/../../b" becomes "/b". It also drops a final "/", which folders get back.
    place.path = QDir::cleanPath(m_target + '/' + relative);
    if (isFolder)
        place.path += '/';
    return place;
}

bool Extraction::write(ArchiveReader::File* file, const Place& place)
{
    if (m_realTarget.isEmpty())
        return false;
    const auto realPath = [this](const Place& place) { return m_realTarget + place.path.mid(m_target.size()); };

    // A hard link refers to another entry, which also has a new path now.
    const QString hardLink = file->hardLink();
    const auto linked = hardLink.isEmpty() ? std::nullopt : placeOf(hardLink);
    if (linked && isInTarget(*linked))
        file->setHardLink(realPath(*linked));

    // If the last file is in the same folder, no entry can have replaced that folder by a link since.
    const QString path = realPath(place);
    const QString folder = file->isFile() && hardLink.isEmpty() ? path.left(path.lastIndexOf('/')) : QString();
    // Folders and hard links leave `folder` empty, so links are searched for with them and again
    // with the next file.
    ArchiveWriter::setSkipLinkCheck(m_disk.get(), !folder.isEmpty() && folder == m_lastFolder);
    m_lastFolder = folder;
    if (!file->writeFile(m_disk.get(), path, QDir(m_realTarget), false))
        return false;
    m_written.append(place.path);
    qDebug() << "Extracted file" << place.fileName << "to" << place.path;
    return true;
}

} // namespace BWRZip
