// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QMap>
#include <QString>
#include <QUrl>

#include <optional>

/// What the command line asks for.
struct StartOptions
{
    /// Ends the process after help, version or a line that cannot be understood.
    static StartOptions parse(const QStringList& arguments);
    /// Help and version are for terminals without a display too, where no `QApplication` can be made.
    static void answerWithoutDisplay(int argc, char** argv);

    /// Whether there are options for a launch, but no instance to launch.
    bool lacksLaunch() const;
    /// The same for the running copy of the launcher, as arguments of the message "launch".
    QMap<QString, QString> launchArguments() const;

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
