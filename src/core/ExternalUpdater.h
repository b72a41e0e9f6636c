// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

/// Interface to an external updater, which checks for new releases, asks the player, installs them, and keeps its own
/// settings.
class ExternalUpdater : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    /// Called when the player asks for updates.
    virtual void checkForUpdates() = 0;

    virtual bool getAutomaticallyChecksForUpdates() const = 0;
    virtual double getUpdateCheckInterval() const = 0; ///< in seconds
    virtual bool getBetaAllowed() const = 0;

    virtual void setAutomaticallyChecksForUpdates(bool check) = 0;
    virtual void setUpdateCheckInterval(double seconds) = 0;
    virtual void setBetaAllowed(bool allowed) = 0;

signals:
    void canCheckForUpdatesChanged(bool canCheck);
};
