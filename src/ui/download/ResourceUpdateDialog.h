// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/CheckUpdateTask.h"
#include "ui/download/ReviewMessageBox.h"

class MinecraftInstance;

/// Finds newer versions of installed resources, and lets the player choose which to download.
class ResourceUpdateDialog : public ReviewMessageBox
{
    Q_OBJECT

public:
    using ResourcePtr = shared_qobject_ptr<Resource>;

    enum class Outcome {
        Found,    ///< there is something to choose from
        UpToDate, ///< all were checked, and none has a newer version
        Aborted,  ///< by the player
        Reported, ///< there is nothing to choose from, and the player has been told why
    };

    /// `candidates` are resources of `folder`. `loaders` is in order of preference.
    ResourceUpdateDialog(QWidget* page, MinecraftInstance* instance, ResourceFolderModel* folder,
                         const QList<ResourcePtr>& candidates, bool includeDependencies,
                         const QList<ModPlatform::ModLoaderType>& loaders);

    /// Call this once, before the dialog is shown. Shows progress and questions meanwhile, so the page and the instance
    /// may be deleted when it returns.
    Outcome checkCandidates();
    /// Returns the checked downloads, not started yet.
    QList<ResourceDownloadTask::Ptr> getTasks() const;

private:
    /// A file without metadata, and the platform on which to look it up.
    struct Lookup
    {
        ResourcePtr resource;
        ModPlatform::ResourceProvider provider;
        bool triesOtherProvider = false;
        QString failure = {}; ///< the error message of the platform, if any
    };
    struct FailedCheck
    {
        const Resource* resource; ///< owned by `m_candidates`
        QString reason;
        QUrl address;
    };

    // The stages of `checkCandidates`. They return false to end it.
    bool ensureMetadata();
    bool checkForUpdates();
    bool confirmSkippedResources();
    bool findDependencies();

    QList<Lookup> chooseProviders();
    bool generateMetadata(QList<Lookup>& lookups);
    QString describeUnknown() const;
    QString describeFailedChecks() const;
    void disableFailedInFolder();
    bool fetchChangelogs(const QList<PackDependency::Ptr>& dependencies);
    Outcome reportOutcome();

    /// Whether the player has aborted, or the page, the folder or the instance was deleted.
    bool shouldStop() const;
    bool isInFolder(const Resource& resource) const;
    QList<ResourcePtr> candidatesFrom(ModPlatform::ResourceProvider provider) const;
    bool run(Task& task, const QString& title);
    bool runAndReport(Task& task, const QString& title);

    void appendUpdate(const CheckUpdateTask::Update& update, const QStringList& requirers = {});
    void sortRows();
    void showChangelog(QTreeWidgetItem* item);

    const QPointer<QWidget> m_page;
    const QPointer<MinecraftInstance> m_instance;
    const QPointer<ResourceFolderModel> m_folder;
    const QList<ResourcePtr> m_candidates;
    const bool m_includesDependencies;
    const QList<ModPlatform::ModLoaderType> m_loaders;

    bool m_isAborted = false;
    bool m_hasAsked = false; ///< the player knows that some resources are not checked
    qsizetype m_askedCount = 0;
    QList<Lookup> m_unknown;
    QList<FailedCheck> m_failedChecks;
    QList<PackDependency::Ptr> m_newest; ///< the newest version of each candidate
    QHash<const QTreeWidgetItem*, CheckUpdateTask::Update> m_updates;
};
