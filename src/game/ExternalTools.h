// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/ProcessGroup.h"

class BaseInstance;
class LaunchTask;
class SettingsObject;

/// An external program that works on an instance.
class BaseExternalTool : public QObject
{
    Q_OBJECT

public:
    BaseExternalTool(SettingsObject* settings, BaseInstance* instance, QObject* parent = nullptr)
        : QObject(parent), m_instance(instance), m_globalSettings(settings)
    {
    }

protected:
    BaseInstance* const m_instance;
    SettingsObject* const m_globalSettings;
};

/// Profiles the game of a launch. The launch waits for `readyToLaunch` or `abortLaunch`.
class BaseProfiler : public BaseExternalTool
{
    Q_OBJECT

public:
    using BaseExternalTool::BaseExternalTool;
    ~BaseProfiler() override;

public slots:
    void beginProfiling(LaunchTask* launch) { beginProfilingImpl(launch); }
    void abortProfiling() { abortProfilingImpl(); }

signals:
    void readyToLaunch(const QString& message);
    void abortLaunch(const QString& message);

protected:
    virtual void beginProfilingImpl(LaunchTask* launch) = 0;
    virtual void abortProfilingImpl();

    /// Starts the program, and connects it to the slots below.
    void startProfiler(const QString& program, const QStringList& arguments);

protected slots:
    virtual void profilerStarted() {}
    void profilerFinished(int exitCode, QProcess::ExitStatus status);

private slots:
    void onProfilerError(QProcess::ProcessError error);

private:
    ProcessGroup* takeProcess();
    void deleteProcess();

    ProcessGroup* m_profilerProcess = nullptr; ///< null when none runs
};

/// Creates one kind of tool, and checks whether the player has configured it.
class BaseExternalToolFactory
{
public:
    virtual ~BaseExternalToolFactory() = default;

    virtual QString name() const = 0;
    virtual void registerSettings(SettingsObject* globalSettings) = 0;
    /// The parent owns the tool.
    virtual BaseExternalTool* createTool(BaseInstance* instance, QObject* parent = nullptr) = 0;

    // Return whether the tool is usable, and otherwise set the error text.
    virtual bool check(QString* error) = 0;
    virtual bool check(const QString& path, QString* error) = 0;

protected:
    SettingsObject* m_globalSettings = nullptr;
};

class BaseProfilerFactory : public BaseExternalToolFactory
{
public:
    BaseProfiler* createProfiler(BaseInstance* instance, QObject* parent = nullptr)
    {
        return qobject_cast<BaseProfiler*>(createTool(instance, parent));
    }
};
