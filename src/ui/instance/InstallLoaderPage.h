// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ModLoader.h"
#include "ui/common/BasePage.h"
#include "ui/common/VersionSelectWidget.h"

#include <QCoreApplication>

class PackProfile;

/// Lists the versions of one mod loader that fit an instance's game version.
class InstallLoaderPage : public VersionSelectWidget, public BasePage
{
    Q_OBJECT

public:
    InstallLoaderPage(const ModPlatform::ModLoader& loader, const PackProfile& profile);

    QString id() const override { return m_loader.uid; }
    QString displayName() const override { return QCoreApplication::translate("InstallLoaderDialog", m_loader.title); }
    QIcon icon() const override { return QIcon::fromTheme(m_loader.icon); }
    void openedImpl() override;

private:
    const ModPlatform::ModLoader& m_loader;
    bool m_loaded = false;
};
