// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/MCEditTool.h"

#include "core/SettingsObject.h"

#include <QCoreApplication>
#include <QDir>
#include <QProcess>

namespace {

/// The path of the first of these entries that exists in the folder; empty when there is none.
QString firstExistingPath(const QDir& folder, std::initializer_list<const char*> names)
{
    for (const char* name : names) {
        if (folder.exists(name))
            return folder.absoluteFilePath(name);
    }
    return {};
}

} // namespace

MCEditTool::MCEditTool(SettingsObject* settings) : m_settings(settings)
{
    settings->registerSetting("MCEditPath", {});
}

QString MCEditTool::path() const
{
    return m_settings->get("MCEditPath").toString();
}

bool MCEditTool::check(const QString& toolPath, QString& error)
{
    const QDir folder(toolPath);
    if (toolPath.isEmpty())
        error = QCoreApplication::translate("MCEditTool", "Path is empty");
    else if (!folder.exists())
        error = QCoreApplication::translate("MCEditTool", "Path does not exist");
    else if (firstExistingPath(folder, {"mcedit.sh", "mcedit.py", "mcedit.exe", "Contents", "mcedit2.exe"}).isEmpty())
        error = QCoreApplication::translate("MCEditTool", "Path does not seem to be a MCEdit path");
    else
        return true;
    return false;
}

void MCEditTool::startApplication(QProcess& process, const QString& path, const QStringList& arguments,
                                  const QString& workingDirectory)
{
    const QString script = firstExistingPath(QDir(path), {"mcedit.sh", "mcedit.py"});
    process.setWorkingDirectory(workingDirectory);
    process.start(script.isEmpty() ? path : script, arguments);
}
