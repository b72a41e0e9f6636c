// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/ExternalUpdater.h"

/// Stores the settings, and never looks for updates.
class FakeUpdater : public ExternalUpdater
{
public:
    void checkForUpdates() override {}
    bool getAutomaticallyChecksForUpdates() const override { return m_isAutomatic; }
    double getUpdateCheckInterval() const override { return m_seconds; }
    bool getBetaAllowed() const override { return false; }
    void setAutomaticallyChecksForUpdates(bool check) override { m_isAutomatic = check; }
    void setUpdateCheckInterval(double seconds) override { m_seconds = seconds; }
    void setBetaAllowed(bool) override {}

    bool m_isAutomatic = false;
    double m_seconds = 0;
};
