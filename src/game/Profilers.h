// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/ExternalTools.h"

/// Prepares the game for JProfiler, whose window connects to a port.
class JProfiler : public BaseProfiler
{
    Q_OBJECT

public:
    using BaseProfiler::BaseProfiler;

protected:
    void beginProfilingImpl(LaunchTask* launch) override;

protected slots:
    void profilerStarted() override;

private:
    // Set by beginProfilingImpl() and shown by profilerStarted(); 0 before that.
    int m_listeningPort = 0;
};

// Opens VisualVM on the game's process id. Needs no port, so it keeps no state between start and
// report.
class JVisualVM : public BaseProfiler
{
    Q_OBJECT

public:
    using BaseProfiler::BaseProfiler;

protected:
    void beginProfilingImpl(LaunchTask* launch) override;

protected slots:
    void profilerStarted() override;
};

/// Tells the player the game's process id, for a tool of their own.
class GenericProfiler : public BaseProfiler
{
    Q_OBJECT

public:
    using BaseProfiler::BaseProfiler;

protected:
    // Reports readiness itself, as no program is started.
    void beginProfilingImpl(LaunchTask* launch) override;
};

// Creates and checks JProfiler tools. Call registerSettings() before createTool() or the check
// without a path, which both use the stored settings.
class JProfilerFactory : public BaseProfilerFactory
{
public:
    QString name() const override { return "JProfiler"; }
    void registerSettings(SettingsObject* globalSettings) override;
    BaseExternalTool* createTool(BaseInstance* instance, QObject* parent = nullptr) override;
    // Checks the path in the settings by passing it to the overload below.
    bool check(QString* error) override;
    // Checks a path that need not be saved yet. `error` is written only on failure and must not be
    // null.
    bool check(const QString& path, QString* error) override;
};

class JVisualVMFactory : public BaseProfilerFactory
{
public:
    QString name() const override { return "VisualVM"; }
    void registerSettings(SettingsObject* globalSettings) override;
    BaseExternalTool* createTool(BaseInstance* instance, QObject* parent = nullptr) override;
    bool check(QString* error) override;
    bool check(const QString& path, QString* error) override;
};

class GenericProfilerFactory : public BaseProfilerFactory
{
public:
    QString name() const override { return "Generic"; }
    // There is no program to locate, so there is nothing to store.
    void registerSettings(SettingsObject*) override {}
    BaseExternalTool* createTool(BaseInstance* instance, QObject* parent = nullptr) override;
    // Cannot fail, and leaves the error string untouched.
    bool check(QString*) override { return true; }
    bool check(const QString&, QString*) override { return true; }
};
