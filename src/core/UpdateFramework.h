// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QSet>
#include <QString>

#include <functional>
#include <memory>

/// What a system offers for applications that update themselves.
class UpdateFramework
{
public:
    virtual ~UpdateFramework() = default;

    /// The framework of this system, which does nothing before its `start`. Null where there is none.
    static std::unique_ptr<UpdateFramework> system();

    virtual void start() = 0;
    virtual void checkForUpdates() = 0; ///< tells the player the result in any case
    virtual void checkInBackground() = 0;

    virtual bool automaticallyChecks() const = 0;
    virtual void setAutomaticallyChecks(bool check) = 0;
    virtual double checkInterval() const = 0; ///< in seconds
    virtual void setCheckInterval(double seconds) = 0;

    // Called on the GUI thread; whoever starts the framework sets both.
    std::function<void(bool canCheck)> canCheckChanged;
    std::function<QSet<QString>()> allowedChannels; ///< besides the channel of plain releases
};
