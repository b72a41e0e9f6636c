// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/TechnicPackTask.h"

#include <QUrl>

namespace Technic {

/// Installs a pack that comes as one archive.
class SingleZipPackInstallTask : public PackTask
{
    Q_OBJECT

public:
    SingleZipPackInstallTask(QUrl sourceUrl, const QString& minecraftVersion)
        : PackTask(minecraftVersion), m_sourceUrl(std::move(sourceUrl))
    {
    }

protected:
    bool downloadAndExtract() override;

private:
    const QUrl m_sourceUrl;
};

} // namespace Technic
