// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

class QProcess;
class SettingsObject;

/// The world editor that the player has installed.
class MCEditTool
{
public:
    explicit MCEditTool(SettingsObject* settings);

    /// The folder of the editor; empty while none is set up.
    QString path() const;
    QString getProgramPath() const { return path(); }
    /// Returns whether the folder contains an editor, and otherwise sets the error text.
    static bool check(const QString& toolPath, QString& error);

    /// Starts the program at `path`. If that is a folder, starts the editor's script in it.
    static void startApplication(QProcess& process, const QString& path, const QStringList& arguments,
                                 const QString& workingDirectory);

private:
    SettingsObject* const m_settings;
};
