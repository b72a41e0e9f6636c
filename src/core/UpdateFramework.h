// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QSet>
#include <QString>

#include <functional>
#include <memory>

/// A system's framework for applications that update themselves.
class UpdateFramework
{
public:
    virtual ~UpdateFramework() = default;

    /// The framework of this system, which does nothing before its `start`. Null where there is none.
    static std::unique_ptr<UpdateFramework> system();

    virtual void start() = 0;
    virtual void checkForUpdates() = 0; ///< always shows the player a result
    virtual void checkInBackground() = 0;

    virtual bool automaticallyChecks() const = 0;
    virtual void setAutomaticallyChecks(bool check) = 0;
    virtual double checkInterval() const = 0; ///< in seconds
    virtual void setCheckInterval(double seconds) = 0;

    // Callbacks on the GUI thread, to be set before `start`.
    std::function<void(bool canCheck)> canCheckChanged;
    std::function<QSet<QString>()> allowedChannels; ///< besides the channel of stable releases
};
