// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QDir>
#include <QHash>
#include <QPointer>

class MinecraftInstance;
class Mod;
struct PackLoader;

/// Exports an instance as a modpack for one mod platform. The archive only lists the files that the platform has, and
/// contains all others of the game folder in "overrides". The subclass finds out which files the platform has.
///
/// All paths are relative to the game folder.
class PackExportTask : public Task
{
    Q_OBJECT

public:
    /// Returns true for files to leave out.
    using FileFilter = std::function<bool(const QFileInfo&)>;

    PackExportTask(MinecraftInstance* instance, const QString& output, FileFilter filter);

public slots:
    bool abort() override;

protected:
    void executeTask() override;

    /// Called with all files to export. The mods are only valid during this call.
    virtual void collectHashes(const QStringList& paths, const QHash<QString, const Mod*>& mods) = 0;
    /// Called when all tasks of `hash` have succeeded.
    virtual void makeApiRequest() = 0;

    /// Runs the tasks in parallel.
    void hash(const QList<Task::Ptr>& hashers);

    /// Starts a step, and calls `next` when it has succeeded. Without `onFailure`, a failed step ends the export.
    void runStep(const Task::Ptr& step, const std::function<void()>& next, const std::function<void()>& onFailure = {});

    /// Writes the archive without `listedPaths`, and ends the export. `lists` has additional files by their names.
    void buildZip(const QMap<QString, QByteArray>& lists, const QStringList& listedPaths);

    const QDir m_gameFolder;

    // Empty when the instance has no such component.
    QString m_gameVersion;
    QList<std::pair<const PackLoader*, QString>> m_loaders; ///< with their versions

private:
    void readComponents();
    void collectFiles();
    void updateMods();
    void startHashing();

    const QPointer<MinecraftInstance> m_instance;
    const QFileInfo m_output;
    const FileFilter m_filter;
    QList<QFileInfo> m_files;
    Task::Ptr m_step; ///< the running one, or null
};
