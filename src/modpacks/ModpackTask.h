// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/InstanceCreationTask.h"

#include <QPointer>
#include <QWidget>

class PackProfile;
struct BlockedMod;

/// Installs a modpack. `createInstance` goes straight through the installation: `runPart` waits there for its parts and
/// `ask` for the player, while events are handled. When one of them returns false or nothing, the installation is over
/// and this task may be deleted: return at once, and touch no member.
///
/// Translations have the texts here under the names of the installers: each its own, or only some of them.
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

    /// Shows the part as a step of this task, which fails when the part does.
    bool runPart(const Task::Ptr& part, bool isAbortable = true);
    /// For a part that the installation can do without: returns false only when the installation is over. The caller
    /// sees how the part ended.
    bool tryToRun(const Task::Ptr& part, bool isAbortable = true);
    /// For a job of many parts: shows their steps, and how many are done. Of a single one, only the step is shown.
    bool runJob(const Task::Ptr& job, bool isAbortable = true);
    /// Asks a service what the pack is made of. `read` takes the answer, and may throw an `Exception`.
    bool fetchAnswer(const QString& name, const QUrl& url, const std::function<void(const QJsonObject& answer)>& read);

    /// `question` returns a bool, a pointer or an optional. When that is false or empty, the installation is over: this
    /// task fails with `error`, or counts as aborted when there is none.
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

    /// The icon that the player has chosen, else that of the pack.
    QString iconKeyOr(const QString& packIcon) const;

    /// Puts the files of a folder into the game's own jar, and deletes the folder. A file that fails is only a warning.
    void installJarMods(PackProfile& components, const QString& folder);

    const QPointer<QWidget> m_parent;   ///< for questions
    QString m_gameFolder = "minecraft"; ///< its name in the staging folder

private:
    bool wait(const Task::Ptr& part, bool isAbortable);
    bool hasSucceeded(const Task& part);

    Task::Ptr m_part; ///< while it runs
};
