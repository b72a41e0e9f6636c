// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QMap>
#include <QString>
#include <QUrl>

#include <optional>

/// The options of the command line.
struct StartOptions
{
    /// Ends the process after "--help", "--version" or an invalid command line.
    static StartOptions parse(const QStringList& arguments);
    /// Prints the help or the version, even without a display, for which `QApplication` would fail.
    static void printHelpOrVersion(int argc, char** argv);

    /// Whether there are options for a launch, but no instance to launch.
    bool lacksInstance() const;
    /// The options of the launch, as arguments of the message "launch" to a running copy of the launcher.
    QMap<QString, QString> launchMessageArguments() const;

    std::optional<QString> dataFolder; ///< as it was typed
    QString instanceToLaunch;
    QString serverToJoin;
    QString worldToJoin;
    QString profileToUse;
    bool offline = false;
    QString offlineName;
    bool liveCheck = false;
    QList<QUrl> urlsToImport; ///< absolute, so the working directory may change
    QString instanceToShow;
    bool showMainWindow = false;
};
