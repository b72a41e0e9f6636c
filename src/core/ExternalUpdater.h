// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

/// How the launcher updates itself: somebody outside checks for new releases, asks the player and installs them, and
/// also keeps the settings for it.
class ExternalUpdater : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    /// For a player who asks.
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
