// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/CheckUpdateTask.h"
#include "ui/download/ReviewMessageBox.h"

class MinecraftInstance;

/// Finds newer versions of what is installed, and lets the player choose which of them to download.
class ResourceUpdateDialog : public ReviewMessageBox
{
    Q_OBJECT

public:
    using ResourcePtr = shared_qobject_ptr<Resource>;

    enum class Outcome {
        Found,    ///< there is something to choose from
        UpToDate, ///< all were checked, and none has a newer version
        Aborted,  ///< by the player
        Told,     ///< there is nothing to choose from, and the player has been told why
    };

    /// The candidates are from the folder. The best loader comes first.
    ResourceUpdateDialog(QWidget* page, MinecraftInstance* instance, ResourceFolderModel* folder,
                         const QList<ResourcePtr>& candidates, bool includeDependencies,
                         const QList<ModPlatform::ModLoaderType>& loaders);

    /// Once, before the dialog is shown. The player waits and is asked what is not clear, so the page and the instance
    /// may be gone afterwards.
    Outcome checkCandidates();
    /// The downloads that have a check. None was started yet.
    QList<ResourceDownloadTask::Ptr> getTasks() const;

private:
    /// A file that has no metadata, and where it may come from.
    struct Lookup
    {
        ResourcePtr resource;
        ModPlatform::ResourceProvider provider;
        bool triesOther = false;
        QString failure = {}; ///< why a platform did not answer
    };
    struct FailedCheck
    {
        const Resource* resource; ///< a candidate, so it stays
        QString reason;
        QUrl address;
    };

    // The stages. False when it ends there.
    bool ensureMetadata();
    bool checkForUpdates();
    bool confirmGaps();
    bool findDependencies();

    QList<Lookup> chooseProviders();
    bool lookUp(QList<Lookup>& lookups);
    QString describeUnknown() const;
    QString describeFailedChecks() const;
    void disableFailed();
    bool fetchChangelogs(const QList<PackDependency::Ptr>& dependencies);
    Outcome tellWhatWasChecked();

    /// The player wants no more, or the page, the folder or the instance is gone.
    bool isOver() const;
    bool isThere(const Resource& resource) const;
    QList<ResourcePtr> candidatesFrom(ModPlatform::ResourceProvider provider) const;
    bool run(Task& task, const QString& title);
    bool runAndTell(Task& task, const QString& title);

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
    bool m_hasAsked = false; ///< the player knows that some are not checked
    qsizetype m_askedCount = 0;
    QList<Lookup> m_unknown;
    QList<FailedCheck> m_failedChecks;
    QList<PackDependency::Ptr> m_newest; ///< of the candidates
    QHash<const QTreeWidgetItem*, CheckUpdateTask::Update> m_updates;
};
