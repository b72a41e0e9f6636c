// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "java/JavaChecker.h"

#include <QPointer>
#include <QWidget>

class QCheckBox;

/// Functions for all forms with Java settings.
namespace JavaCommon {

/// Unchecks `downloads` when the player unchecks `detects`, but not when settings are loaded.
void bindDownloadToDetection(QCheckBox* detects, QCheckBox* downloads);

/// How the memory limits compare to the machine's memory.
enum class MemoryFit { Good, ExceedsMachine, NearMachine, BelowMinimum };
/// Sizes are in MiB.
MemoryFit checkMemory(int minMem, int maxMem, quint64 installed);

/// Escapes the output of a program, which may contain "Thread.<init>".
QString outputAsHtml(const QString& output);

/// Returns whether the JVM arguments are allowed. If not, tells the player why.
bool checkJVMArgs(const QString& args, QWidget* parent);

// These show the result of a test, and return at once.
void javaWasOk(QWidget* parent, const JavaChecker::Result& result);
void javaArgsWereBad(QWidget* parent, const JavaChecker::Result& result);
void javaBinaryWasBad(QWidget* parent, const JavaChecker::Result& result);
void javaCheckNotFound(QWidget* parent);

/// Tests a `java` first without and then with the player's options, to tell the player which of them causes an error.
/// Can only run once.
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
    /// Emitted when the player was told the result.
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
