// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "formats/ArchiveWriter.h"

namespace BWRZip {

/// Extracts the entries below one path of an archive into a folder.
///
/// Nothing is written outside of that folder, or through a link. Links are extracted if their target is in the folder,
/// too; callers that move a link have to check it again. Devices and pipes are refused. Of the permissions in the
/// archive, only the one to execute is kept.
class Extraction
{
public:
    enum class Names { AsTheyAre, WithoutInvalidChars };

    /// Extracts entries whose names begin with `prefix`, which need not end with a "/". Creates the target.
    Extraction(const QString& prefix, const QString& target, Names names);

    struct Place
    {
        QString entry;    ///< the entry's name without the prefix
        QString fileName; ///< the last part of `entry`
        QString path;     ///< below the target, unless the name leads out of there
    };

    /// Returns nullopt when the name does not begin with the prefix.
    std::optional<Place> placeOf(const QString& entryName) const;

    bool isInTarget(const Place& place) const { return place.path.startsWith(m_target + '/'); }

    /// `place` has to be in the target.
    bool write(ArchiveReader::File* file, const Place& place);

    /// The paths written so far; those of folders end in "/".
    QStringList written() const { return m_written; }

private:
    QString m_prefix;
    QString m_target;
    QString m_realTarget; ///< canonical, as the disk writer refuses links; empty if the target cannot be created
    QString m_lastFolder; ///< of the last entry, if that was a file
    Names m_names;
    ArchiveWriter::DiskWriter m_disk = ArchiveWriter::createDiskWriter();
    QStringList m_written;
};

} // namespace BWRZip
