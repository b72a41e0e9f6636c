// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/MacPlatformUpdater.h"

// Passes calls on to the update framework and hears from it through two callbacks, which are set
// before it starts.
MacPlatformUpdater::MacPlatformUpdater(std::unique_ptr<UpdateFramework> framework) : m_framework(std::move(framework))
{
    m_framework->canCheckChanged = [this](bool canCheck) { emit canCheckForUpdatesChanged(canCheck); };
    // Reads the set at each call, so the framework gets the channels allowed at that moment.
    m_framework->allowedChannels = [this] { return m_allowedChannels; };
    m_framework->start();
    if (m_framework->automaticallyChecks())
        m_framework->checkInBackground();
}

void MacPlatformUpdater::setAllowedChannel(const QString& channel)
{
    clearAllowedChannels();
    if (!channel.isEmpty())
        m_allowedChannels.insert(channel);
}
