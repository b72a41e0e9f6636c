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

/// Loads the version data of an instance's components, does what they have pending, and settles what they need of each
/// other: it adds and removes components, changes their versions, and tells each component its problems.
///
/// It goes round and round: what is missing is loaded first, all at once; the rest happens without a pause, so that the
/// list of components can change only between two rounds. The list owns the task.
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
    void goOn();

    /// Whether all that the next steps look at is there. Else it is being loaded, or the task has failed.
    bool loadComponents();
    bool loadComponent(Component& component);
    void askForList(const QString& uid);
    bool ask(const Meta::BaseEntity& document, const Task::Ptr& load);
    bool waitForAnswers();
    static QString describeMissing(const Component& component);
    static QString describeUnreadable(const Component& component);
    void failWithout(const QStringList& missing);

    /// Whether any was done.
    bool performUpdateActions();
    bool performEach();
    // False when there is nothing to do, or it has to wait until the service tells which versions there are.
    bool perform(const ComponentPtr&, std::monostate) { return false; }
    bool perform(const ComponentPtr& component, const UpdateActionChangeVersion& action);
    bool perform(const ComponentPtr& component, const UpdateActionLatestRecommendedCompatible& action);
    bool perform(const ComponentPtr& component, const UpdateActionRemove& action);
    bool perform(const ComponentPtr& component, const UpdateActionImportantChanged& action);
    QList<ComponentPtr> collectTreeLinked(const QString& uid) const;

    // ComponentResolution.cpp
    /// Whether the list was changed, so that there is more to load. Else the task has ended.
    bool resolveDependencies();
    bool failToResolve(const QString& reason);
    void finalizeComponents();
    bool wasLikeThisBefore();

    const Mode m_mode;
    const Net::Mode m_netMode;
    PackProfile* const m_profile;
    QSet<QString> m_asked; ///< the documents that the service was asked for
    QList<Task::Ptr> m_toLoad;
    shared_qobject_ptr<ConcurrentTask> m_loads; ///< of the current round
    QSet<QStringList> m_pastLists;              ///< the components and versions that were resolved
};
