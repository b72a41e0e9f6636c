// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/ExternalUpdater.h"
#include "core/UpdateFramework.h"

/// Updates the launcher through an `UpdateFramework`.
class MacPlatformUpdater : public ExternalUpdater
{
    Q_OBJECT

public:
    /// Starts the framework, which must not be null.
    explicit MacPlatformUpdater(std::unique_ptr<UpdateFramework> framework);

    void checkForUpdates() override { m_framework->checkForUpdates(); }

    bool getAutomaticallyChecksForUpdates() const override { return m_framework->automaticallyChecks(); }
    double getUpdateCheckInterval() const override { return m_framework->checkInterval(); }
    bool getBetaAllowed() const override { return m_allowedChannels.contains("beta"); }

    void setAutomaticallyChecksForUpdates(bool check) override { m_framework->setAutomaticallyChecks(check); }
    void setUpdateCheckInterval(double seconds) override { m_framework->setCheckInterval(seconds); }
    void setBetaAllowed(bool allowed) override { setAllowedChannel(allowed ? "beta" : ""); }

    void clearAllowedChannels() { m_allowedChannels.clear(); }
    /// Allows only this channel, or none if it is empty.
    void setAllowedChannel(const QString& channel);

private:
    QSet<QString> m_allowedChannels;
    std::unique_ptr<UpdateFramework> m_framework;
};
