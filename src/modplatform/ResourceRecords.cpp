// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/ResourceRecords.h"

#include "core/FileSystem.h"

#include <QCoreApplication>

#include <algorithm>

namespace V1 = Packwiz::V1;

namespace {

QString withoutDisabled(const QString& fileName)
{
    const QString suffix = ".disabled";
    return fileName.endsWith(suffix) ? fileName.chopped(suffix.size()) : fileName;
}

} // namespace

ResourceRecords::ResourceRecords(const QDir& indexFolder) : m_folder(indexFolder.absolutePath()) {}

QList<ResourceRecords::Record> ResourceRecords::all() const
{
    return V1::getIndex(m_folder);
}

ResourceRecords::Record ResourceRecords::find(const QString& fileName) const
{
    for (const Record& record : all()) {
        if (record.filename == withoutDisabled(fileName))
            return record;
    }
    return {};
}

QList<ResourceRecords::Record> ResourceRecords::findProject(ModPlatform::ResourceProvider provider,
                                                            const QVariant& projectId) const
{
    QList<Record> records = all();
    records.removeIf([provider, &projectId](const Record& record) {
        return record.provider != provider || record.projectId != projectId;
    });
    return records;
}

QString ResourceRecords::write(Record& record, const QString& oldFileName) const
{
    QStringList replaced;
    for (const Record& other : all()) {
        if (other.filename == record.filename ||
            (!oldFileName.isEmpty() && other.filename == withoutDisabled(oldFileName)))
            replaced.append(other.slug);
    }
    record.slug = freeName(record, replaced);
    if (!V1::updateModIndex(m_folder, record)) {
        const QString reason = FS::whyNotWritable(m_folder.path());
        return reason.isEmpty() ? QCoreApplication::translate("LocalResourceUpdateTask", "Invalid metadata") : reason;
    }
    for (const QString& name : std::as_const(replaced)) {
        if (!V1::isSameRecord(name, record.slug))
            V1::deleteModIndex(m_folder, name);
    }
    return {};
}

/// Two platforms may call different projects the same.
QString ResourceRecords::freeName(const Record& record, const QStringList& replaced) const
{
    const auto isFree = [this, &replaced](const QString& name) {
        const auto isIt = [&name](const QString& other) { return V1::isSameRecord(name, other); };
        return std::ranges::any_of(replaced, isIt) || !V1::getIndexForMod(m_folder, name).isValid();
    };
    const QString wanted = record.slug.isEmpty() && !replaced.isEmpty() ? replaced.first() : record.slug;
    if (wanted.isEmpty() || isFree(wanted))
        return wanted;
    const QString ofPlatform = wanted + '-' + ModPlatform::ProviderCapabilities::name(record.provider);
    QString name = ofPlatform;
    for (int number = 2; !isFree(name); ++number)
        name = ofPlatform + '-' + QString::number(number);
    return name;
}

void ResourceRecords::remove(const QString& fileName) const
{
    for (const Record& record : all()) {
        if (record.filename == withoutDisabled(fileName))
            V1::deleteModIndex(m_folder, record.slug);
    }
}
