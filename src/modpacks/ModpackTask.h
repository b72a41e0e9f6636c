// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/InstanceCreationTask.h"

#include <QPointer>
#include <QWidget>

class PackProfile;
struct BlockedMod;

/// Installs a modpack. `createInstance` goes straight through the installation: `run` waits there for its parts and
/// `ask` for the player, while events are handled. When one of them comes back empty-handed, the installation is over
/// and this task may be gone: return at once, and touch nothing.
class ModpackTask : public InstanceCreationTask
{
    Q_OBJECT

public:
    explicit ModpackTask(QWidget* parent = nullptr) : m_parent(parent) {}
    ~ModpackTask() override;

public slots:
    bool abort() override;

protected:
    QString describeFailure() const override { return m_errorMessage; }

    /// Shows the part as a step of this task. A failure of it is one of this task.
    bool run(const Task::Ptr& part, bool isAbortable = true);
    /// For a part that the installation can do without: false only when that is over. The caller sees how the part
    /// ended.
    bool tryToRun(const Task::Ptr& part, bool isAbortable = true);
    /// For a job of many parts: shows their steps, and how many are done.
    bool runJob(const Task::Ptr& job, bool isAbortable = true);
    /// Asks a service what the pack is made of. `read` takes the answer, and may throw an `Exception`.
    bool fetchAnswer(const QString& name, const QUrl& url, const std::function<void(const QJsonObject& answer)>& read,
                     bool isAbortable = true);

    /// `question` returns what tells by itself whether the installation goes on: a bool, a pointer or an optional. If
    /// not, this task was aborted, or has failed when there is an error for that.
    template <typename Question>
    auto ask(Question question, const QString& error = {})
    {
        const QPointer<ModpackTask> alive(this);
        auto answer = question();
        if (!alive || m_abortRequested || !isRunning())
            return decltype(answer)();
        if (!answer) {
            m_errorMessage = error;
            m_abortRequested = error.isEmpty();
        }
        return answer;
    }

    /// Below the folder in which the game is played.
    QString gamePath(const QString& path = {}) const;
    /// For each path from a pack. False, with an error message, when it leads out of the game folder.
    bool isInGame(const QString& path);

    /// Puts what the player has supplied into the game folder. A copy that fails is only a warning.
    bool copyBlockedMods(const QList<BlockedMod>& mods);

    /// Puts all of an archive into a folder. If there are several, `name` tells the player which one has failed.
    bool extract(const QString& archive, const QString& folder, const QString& name = {});

    /// The one that the player has chosen, else this one.
    QString iconKeyOr(const QString& packIcon) const;

    /// Has the game's own jar get the files of a folder, which is deleted. One that fails is only a warning.
    void installJarMods(PackProfile& components, const QString& folder);

    const QPointer<QWidget> m_parent;   ///< for questions
    QString m_gameFolder = "minecraft"; ///< its name in the staging folder

private:
    bool wait(const Task::Ptr& part, bool isAbortable);
    bool hasSucceeded(const Task& part);

    Task::Ptr m_part; ///< while it runs
};
