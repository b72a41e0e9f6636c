// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/PackExportTask.h"
#include "modplatform/PlatformRecords.h"

namespace Packwiz::V1 {
struct Mod;
}

/// Exports a Modrinth pack. Its index lists files whose URL is in their metadata files, or is known to Modrinth.
class ModrinthPackExportTask : public PackExportTask
{
    Q_OBJECT

public:
    /// With `optionalFiles`, disabled files are optional in the pack.
    ModrinthPackExportTask(const QString& name, const QString& version, const QString& summary, bool optionalFiles,
                           MinecraftInstance* instance, const QString& output, FileFilter filter);

protected:
    void executeTask() override;
    void collectHashes(const QStringList& paths, const QHash<QString, const Mod*>& mods) override;
    void makeApiRequest() override;

private:
    struct IndexedFile
    {
        QString sha1;
        QString sha512;
        qint64 size = 0;
        QString url = {}; ///< empty until it is known
        ModPlatform::Side side = ModPlatform::Side::NoSide;
    };

    Task::Ptr createHasher(const QString& path, const std::shared_ptr<const Packwiz::V1::Mod>& record);
    void parseApiResponse(const QJsonObject& versions);
    void writePackArchive();
    QByteArray generateIndex() const;
    QJsonObject describe(const QString& path, const IndexedFile& file) const;

    const QString m_name;
    const QString m_version;
    const QString m_summary;
    const bool m_optionalFiles;
    QMap<QString, IndexedFile> m_indexedFiles; ///< by their paths
};
