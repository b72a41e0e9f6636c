// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/Packwiz.h"

#include <QDir>

/// The records of one folder of resources, which tell where its files came from.
///
/// A record belongs to one file: it is found, replaced and deleted by the name of that file, with or without
/// ".disabled". Its own name is only a name, and gives way to that of another file's record. Works on any thread, also
/// for several at once.
class ResourceRecords
{
public:
    using Record = Packwiz::V1::Mod;

    explicit ResourceRecords(const QDir& indexFolder);

    /// All that can be read.
    QList<Record> all() const;
    /// Invalid when the file has none.
    Record find(const QString& fileName) const;
    /// Players may have several versions of one project.
    QList<Record> findProject(ModPlatform::ResourceProvider provider, const QVariant& projectId) const;

    /// Writes the record of a file in place of the one that the file has, and of that of `oldFileName`, which it
    /// replaces. The record gets the name that it has then. Returns why it could not be written: then all is as it was.
    QString write(Record& record, const QString& oldFileName = {}) const;
    /// Nothing when the file has none.
    void remove(const QString& fileName) const;

private:
    QString freeName(const Record& record, const QStringList& replaced) const;

    const QDir m_folder;
};
