// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/Component.h"
#include "net/Mode.h"
#include "tasks/Task.h"

#include <QPointer>
#include <QSet>

#include <functional>

class PackProfile;

Q_DECLARE_LOGGING_CATEGORY(instanceResolveC)

/// Loads the version data of an instance's components, does what they have pending, and settles what they need of each
/// other: it adds and removes components, changes their versions, and tells each component its problems.
///
/// Some of its steps handle events while they wait. Then the list of components may change, and another task may take
/// this one's place; what returns false after such a step says that this task has ended, or is no more.
class ComponentUpdateTask : public Task
{
    Q_OBJECT

public:
    enum class Mode {
        CheckOnly, ///< adds nothing and changes no version
        Resolve
    };

    ComponentUpdateTask(Mode mode, Net::Mode netMode, PackProfile* profile);

    Net::Mode netMode() const { return m_netMode; }
    bool canAbort() const override;

public slots:
    /// Stops the loads, which then have failed. Without any it changes nothing.
    bool abort() override;

protected:
    void executeTask() override;

private:
    enum class ComponentLoadResult { LoadedLocally, NeedsRemote, Failed };
    struct ComponentLoadRecord
    {
        ComponentPtr component;
        QString version;
        Task::Ptr task;
        bool finished = false;
        bool succeeded = false;
    };

    void loadAndSettle();
    bool mayGoOn();
    bool waitFor(const std::function<void()>& wait);

    ComponentLoadResult loadComponents();
    ComponentLoadResult loadComponent(const ComponentPtr& component);
    ComponentLoadResult loadMetadata(const ComponentPtr& component);
    void remoteLoadSucceeded(size_t index);
    void remoteLoadFailed(size_t index, const QString& reason);
    /// Null for a result that is none of this pass.
    ComponentLoadRecord* takeResult(size_t index);
    bool isInList(const ComponentPtr& component) const;
    void checkIfAllFinished();

    bool performUpdateActions();
    bool perform(const ComponentPtr&, std::monostate) { return true; }
    bool perform(const ComponentPtr& component, const UpdateActionChangeVersion& action);
    bool perform(const ComponentPtr& component, const UpdateActionLatestRecommendedCompatible& action);
    bool perform(const ComponentPtr& component, const UpdateActionRemove& action);
    bool perform(const ComponentPtr& component, const UpdateActionImportantChanged& action);
    QList<ComponentPtr> collectTreeLinked(const QString& uid) const;

    // ComponentResolution.cpp
    /// Whether the list was changed, so that there is more to load. Else the task has ended.
    bool resolveDependencies();
    void finalizeComponents();
    bool wasLikeThisBefore();

    const Mode m_mode;
    const Net::Mode m_netMode;
    const QPointer<PackProfile> m_profile;
    QList<ComponentLoadRecord> m_loadRecords; ///< of the current pass
    QSet<QStringList> m_pastLists;            ///< the components and versions that were resolved
};
