// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "formats/ArchiveWriter.h"

namespace BWRZip {

/// Puts what lies below one path of an archive into a folder on the disk.
///
/// Nothing is written outside of that folder, or through a link. A link is taken when it leads to a place in that
/// folder as well: who moves it on looks at it again, as from another place it can lead elsewhere. There are no devices
/// and no pipes, all files and folders belong to the player, who can change them, and only the right to run a program
/// comes from the archive.
class Extraction
{
public:
    enum class Names { AsTheyAre, WithoutInvalidChars };

    /// The prefix is plain text, which need not end where a folder's name ends. Makes the target.
    Extraction(const QString& prefix, const QString& target, Names names);

    struct Place
    {
        QString entry;    ///< the entry's name behind the prefix
        QString fileName; ///< the last part of it
        QString path;     ///< below the target as it was given, unless the name leads out of there
    };

    /// None when the entry does not begin with the prefix.
    std::optional<Place> placeOf(const QString& entryName) const;

    bool isInTarget(const Place& place) const { return place.path.startsWith(m_target + '/'); }

    /// `place` has to be in the target.
    bool write(ArchiveReader::File* file, const Place& place);

    /// The paths so far; those of folders end in "/".
    QStringList written() const { return m_written; }

private:
    QString m_prefix;
    QString m_target;
    QString m_realTarget; ///< the same without links, which the disk writer refuses; empty when it cannot be made
    QString m_lastFolder; ///< where the last entry went, if that was a file
    Names m_names;
    ArchiveWriter::DiskWriter m_disk = ArchiveWriter::createDiskWriter();
    QStringList m_written;
};

} // namespace BWRZip
