// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QDir>
#include <QHash>
#include <QPointer>

class MinecraftInstance;
class Mod;
struct PackLoader;

/// Packs an instance as a modpack of one platform. The archive only lists the files that the platform knows, and has
/// all others of the game folder under "overrides". Here is what both platforms share: the subclass names the files
/// that it can list, and goes on from there.
///
/// All paths are relative to the game folder.
class PackExportTask : public Task
{
    Q_OBJECT

public:
    /// Whether a file is left out.
    using FileFilter = std::function<bool(const QFileInfo&)>;

    PackExportTask(MinecraftInstance* instance, const QString& output, FileFilter filter);

public slots:
    bool abort() override;

protected:
    void executeTask() override;

    /// The files are found. The mods are only there during this call.
    virtual void collectHashes(const QStringList& paths, const QHash<QString, const Mod*>& mods) = 0;
    /// All hashers have succeeded.
    virtual void makeApiRequest() = 0;

    /// Side by side.
    void hash(const QList<Task::Ptr>& hashers);

    /// Goes on with `next` when the step has succeeded. Without an `onFailure`, the export fails as the step does.
    void runStep(const Task::Ptr& step, const std::function<void()>& next, const std::function<void()>& onFailure = {});

    /// Ends the export. `lists` are files of their own, by their names.
    void buildZip(const QMap<QString, QByteArray>& lists, const QStringList& listedPaths);

    const QDir m_gameFolder;

    // What the pack is for. Empty without a game, and without a loader.
    QString m_gameVersion;
    QList<std::pair<const PackLoader*, QString>> m_loaders; ///< with their versions

private:
    void readComponents();
    void collectFiles();
    void updateMods();
    void sortFiles();

    const QPointer<MinecraftInstance> m_instance;
    const QFileInfo m_output;
    const FileFilter m_filter;
    QList<QFileInfo> m_files;
    Task::Ptr m_step; ///< while it runs
};
