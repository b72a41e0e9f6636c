// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/INISettingsObject.h"
#include "instances/NullInstance.h"
#include "kit/TemporaryData.h"

#include <QDir>

/// A data folder with an empty "instances" in it, and the global settings that instances build on.
class InstanceFolders
{
public:
    InstanceFolders()
    {
        QDir().mkdir("instances");
        m_settings.registerSetting({"PreLaunchCommand", "PreLaunchCmd"}, "global command");
        m_settings.registerSetting({"PostExitCommand", "PostExitCmd"}, "");
        for (const char* id : {"ShowGameTime", "RecordGameTime", "AutomaticJavaSwitch", "ConsoleOverflowStop"})
            m_settings.registerSetting(id, true);
        m_settings.registerSetting("ConsoleMaxLines", 100000);
    }

    QString path(const QString& name = {}) const { return QDir::cleanPath(m_data.path("instances/" + name)); }
    SettingsObject* settings() { return &m_settings; }

    /// Makes the folder with lines for its settings file.
    void add(const QString& id, const QString& config = {})
    {
        QDir().mkpath(path(id));
        QFile file(path(id + "/instance.cfg"));
        const QString text = "[General]\nConfigVersion=1.3\nname=" + id + '\n' + config;
        if (!file.open(QIODevice::WriteOnly) || file.write(text.toUtf8()) < 0)
            qFatal("Cannot write %s", qUtf8Printable(file.fileName()));
    }

    /// An instance over a folder, which is made when it is not there.
    std::unique_ptr<NullInstance> open(const QString& id)
    {
        QDir().mkpath(path(id));
        return std::make_unique<NullInstance>(
            &m_settings, std::make_unique<INISettingsObject>(path(id + "/instance.cfg")), path(id));
    }

private:
    TemporaryData m_data;
    INISettingsObject m_settings{m_data.path("settings.cfg")};
};
