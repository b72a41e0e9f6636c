// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "java/JavaChecker.h"

#include <QPointer>
#include <QWidget>

class QCheckBox;

/// Shared by the forms in which players set up Java.
namespace JavaCommon {

/// A player who switches the detection off also switches the download off. Stored values may differ.
void bindDownloadToDetection(QCheckBox* detects, QCheckBox* downloads);

/// How memory limits fit the machine.
enum class MemoryFit { Good, ExceedsMachine, NearMachine, BelowMinimum };
/// Sizes are in MiB.
MemoryFit judgeMemory(int minMem, int maxMem, quint64 installed);

/// What a program wrote, such as "Thread.<init>", is no markup.
QString outputAsHtml(const QString& output);

/// Whether the extra arguments may be used. Tells the player why not.
bool checkJVMArgs(const QString& args, QWidget* parent);

// The outcomes of a test. None waits for the player.
void javaWasOk(QWidget* parent, const JavaChecker::Result& result);
void javaArgsWereBad(QWidget* parent, const JavaChecker::Result& result);
void javaBinaryWasBad(QWidget* parent, const JavaChecker::Result& result);
void javaCheckNotFound(QWidget* parent);

/// Tries a `java` by itself first and then with the player's options, so that the player learns which of them is at
/// fault. It runs once.
class TestCheck : public QObject
{
    Q_OBJECT

public:
    /// Sizes are in MiB.
    TestCheck(QWidget* parent, const QString& path, const QString& args, int minMem, int maxMem, int permGen)
        : m_parent(parent), m_path(path), m_args(args), m_minMem(minMem), m_maxMem(maxMem), m_permGen(permGen)
    {
    }

    void run();

signals:
    /// The player has been told the outcome.
    void finished();

private slots:
    void checkFinished(const JavaChecker::Result& result);
    void checkFinishedWithArgs(const JavaChecker::Result& result);

private:
    shared_qobject_ptr<JavaChecker> m_checker;
    const QPointer<QWidget> m_parent;
    const QString m_path;
    const QString m_args;
    const int m_minMem;
    const int m_maxMem;
    const int m_permGen;
};

} // namespace JavaCommon
