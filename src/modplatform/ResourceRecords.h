// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/Packwiz.h"

#include <memory>

/// The records of one folder of resources, which tell where its files came from.
///
/// A record belongs to one file: it is found, replaced and deleted by the name of that file, with or without
/// ".disabled". Its own name is only a name, and gives way to that of another file's record. Works on any thread, also
/// for several at once. All objects for a folder share what they have read of it, and look for changes by others.
class ResourceRecords
{
public:
    using Record = Packwiz::V1::Mod;

    explicit ResourceRecords(const QDir& indexFolder);

    /// All that can be read: one for each file, the newest where there are several.
    QList<Record> all() const;
    /// Invalid when the file has none.
    Record find(const QString& fileName) const;
    /// Players may have several versions of one project.
    QList<Record> findProject(ModPlatform::ResourceProvider provider, const QVariant& projectId) const;

    /// Writes the record of a file in place of the one that the file has, and of that of `oldFileName`, which it
    /// replaces. The record gets the name that it has then. Returns why it could not be written: then all is as it was.
    /// Makes the folder, but not those above it: without them, the instance was deleted.
    QString write(Record& record, const QString& oldFileName = {}) const;
    /// Nothing when the file has none.
    void remove(const QString& fileName) const;

    /// The same for names that mean one file, as some disks make no difference between "A" and "a".
    QString key(const QString& fileName) const;
    /// Whether the file is the one that the platform has, by its content.
    static bool isAbout(const Record& record, const QString& path);

private:
    class Folder;

    const std::shared_ptr<Folder> m_folder;
};
