// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/InstanceCreationTask.h"

#include <QPointer>
#include <QWidget>

class PackProfile;
struct BlockedMod;

/// Base class of the modpack installers. `createInstance` contains the whole installation: `runPart` waits for a part
/// and `ask` for the player, both in an event loop. When one of them returns false or nothing, the installation has
/// ended, and this task may be deleted: return at once without accessing members.
///
/// Translations list the texts of this class under the names of its subclasses (see `inheritedText`).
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

    /// Runs a part as a step of this task. Returns false when the installation has to end: after a failure, whose error
    /// message is kept, or an abort. This task may be deleted then.
    bool runPart(const Task::Ptr& part, bool isAbortable = true);
    /// Like `runPart`, but a failed part does not end the installation. The caller checks its result.
    bool runPartAllowingFailure(const Task::Ptr& part, bool isAbortable = true);
    /// Like `runPart`, for a job with several steps: shows each of them, and how many are done.
    bool runJob(const Task::Ptr& job, bool isAbortable = true);
    /// Requests the description of the pack, and passes it to `read`, which may throw an `Exception`.
    bool fetchJsonAndWait(const QString& name, const QUrl& url,
                          const std::function<void(const QJsonObject& answer)>& read);

    /// `question` returns a bool, a pointer or an optional. If the result is false or empty, the installation ends: it
    /// fails with the message `error`, or counts as aborted when that is empty.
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

    /// Returns a path in the game folder of the new instance.
    QString gamePath(const QString& path = {}) const;
    /// Whether a path from the pack stays in the game folder. If not, sets the error message.
    bool checkGamePath(const QString& path);

    /// Copies the files that the player has supplied into the game folder. Only warns of those that cannot be copied.
    bool copyBlockedMods(const QList<BlockedMod>& mods);

    /// Extracts an archive into a folder. If the pack has several, `name` identifies it in the error message.
    bool extract(const QString& archive, const QString& folder, const QString& name = {});

    /// Returns the key of the icon that the player has chosen, or else `packIcon`.
    QString iconKeyOr(const QString& packIcon) const;

    /// Adds the files of a folder to the components as jar mods, and deletes the folder. Only warns of failures.
    void installJarMods(PackProfile& components, const QString& folder);

    const QPointer<QWidget> m_parent;   ///< for questions
    QString m_gameFolder = "minecraft"; ///< its name in the staging folder

private:
    bool wait(const Task::Ptr& part, bool isAbortable);
    bool checkResult(const Task& part);

    Task::Ptr m_part; ///< the running one, or null
};
