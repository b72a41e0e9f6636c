// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/Packwiz.h"

#include <QDir>

#include <memory>

/// The metadata files ("records") of a folder of resources, which tell from which project each file comes.
///
/// A record belongs to one file: it is found, replaced and deleted by the name of that file, with or without
/// ".disabled". The record's own name has no meaning, and is changed if another file's record has it. Thread-safe. All
/// objects for a folder share one cache, and check the folder for changes on each call.
class ResourceRecords
{
public:
    using Record = Packwiz::V1::Mod;

    explicit ResourceRecords(const QDir& indexFolder);

    /// Returns one record for each file, the newest if there are several. Leaves out unreadable ones.
    QList<Record> all() const;
    /// Returns an invalid record when the file has none.
    Record find(const QString& fileName) const;
    /// Can return several records, as players may have several versions of a project.
    QList<Record> recordsOfProject(ModPlatform::ResourceProvider provider, const QVariant& projectId) const;

    /// Writes the record of a file, which replaces its current one and that of `oldFileName`. Sets the name of
    /// `record`. On failure, changes nothing and returns an error message. Creates the folder, but not its parent: if
    /// that is missing, the instance was deleted.
    QString write(Record& record, const QString& oldFileName = {}) const;
    /// Does nothing when the file has no record.
    void remove(const QString& fileName) const;

    /// Returns the same key for all names of one file, as some file systems ignore case.
    QString key(const QString& fileName) const;
    /// Whether the file has the hash that the record contains.
    static bool hasRecordedHash(const Record& record, const QString& path);

private:
    class Folder;

    const std::shared_ptr<Folder> m_folder;
};
