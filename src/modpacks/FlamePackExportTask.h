// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/PackExportTask.h"

struct FlamePackExportOptions
{
    QString name;
    QString version;
    QString author;
    bool optionalFiles = false; ///< whether disabled files are optional in the pack
    MinecraftInstance* instance = nullptr;
    QString output; ///< the archive
    PackExportTask::FileFilter filter = {};
    int recommendedRam = 0; ///< in MiB; 0 for none
};

/// Exports a CurseForge modpack. Its manifest lists the mods and resource packs that CurseForge has. Their ids are in
/// the metadata files of the mods, or are found by the fingerprints of the files.
class FlamePackExportTask : public PackExportTask
{
    Q_OBJECT

public:
    explicit FlamePackExportTask(FlamePackExportOptions&& options);

protected:
    void executeTask() override;
    void collectHashes(const QStringList& paths, const QHash<QString, const Mod*>& mods) override;
    void makeApiRequest() override;

private:
    struct PendingFile
    {
        QString path;
        QString name; ///< shown to the player
        bool isEnabled;
        bool isMod;
    };

    struct ProjectFile
    {
        int projectId;
        int fileId;
        bool isEnabled;
        bool isMod;
        // These describe the project, and are empty until loaded.
        QString name = {};
        QString slug = {};
        QString authors = {};
    };

    Task::Ptr createHasher(const PendingFile& file);
    void readMatches(const QJsonDocument& answer);
    void getProjectsInfo();
    void readProjects(const QJsonArray& projects);
    void writePackArchive();
    QByteArray generateIndex() const;
    QJsonArray generateLoaders() const;
    QByteArray generateHTML() const;

    const FlamePackExportOptions m_options;
    QMap<QString, PendingFile> m_pendingFiles; ///< by their fingerprints
    QMap<QString, ProjectFile> m_projectFiles; ///< by their paths
};
