// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/Component.h"
#include "net/Mode.h"
#include "tasks/Task.h"

#include <QSet>

class ConcurrentTask;
class PackProfile;
namespace Meta {
class BaseEntity;
}

Q_DECLARE_LOGGING_CATEGORY(instanceResolveC)

/// Loads the version files of an instance's components, performs their pending actions, and resolves their
/// dependencies: adds and removes components, changes their versions, and sets the problems of each component.
///
/// Works in rounds: first loads all missing files in parallel, and then does the rest synchronously, so that the list
/// of components can only be changed by others between two rounds. The list owns the task.
class ComponentUpdateTask : public Task
{
    Q_OBJECT

public:
    enum class Mode {
        CheckOnly, ///< adds nothing and changes no version
        Resolve
    };

    ComponentUpdateTask(Mode mode, Net::Mode netMode, PackProfile* profile);

    bool canAbort() const override { return true; }

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private:
    void continueUpdate();

    /// Returns whether all version files are loaded. Otherwise they are being loaded, or the task has failed.
    bool loadComponents();
    bool loadComponent(Component& component);
    void requestVersionList(const QString& uid);
    bool ask(const Meta::BaseEntity& document, const Task::Ptr& load);
    bool startPendingLoads();
    static QString describeMissingMetadata(const Component& component);
    static QString describeUnreadable(const Component& component);
    void failWithout(const QStringList& missing);

    /// Returns whether any action was performed.
    bool performUpdateActions();
    bool performPendingActions();
    // Return false when there is nothing to do, or when the service has not sent the list of versions yet.
    bool perform(const ComponentPtr&, std::monostate) { return false; }
    bool perform(const ComponentPtr& component, const UpdateActionChangeVersion& action);
    bool perform(const ComponentPtr& component, const UpdateActionLatestRecommendedCompatible& action);
    bool perform(const ComponentPtr& component, const UpdateActionRemove& action);
    bool perform(const ComponentPtr& component, const UpdateActionImportantChanged& action);
    QList<ComponentPtr> collectTreeLinked(const QString& uid) const;

    // ComponentUpdateTaskResolution.cpp
    /// Returns whether the list was changed, so that there is more to load. Otherwise the task has ended.
    bool resolveDependencies();
    bool failToResolve(const QString& reason);
    void finalizeComponents();
    bool detectRepeatedState();

    const Mode m_mode;
    const Net::Mode m_netMode;
    PackProfile* const m_profile;
    QSet<QString> m_asked; ///< the documents that were requested from the service
    QList<Task::Ptr> m_toLoad;
    shared_qobject_ptr<ConcurrentTask> m_loads; ///< the downloads of the current round
    QSet<QStringList> m_seenStates;             ///< earlier lists of components and versions, to detect loops
};
