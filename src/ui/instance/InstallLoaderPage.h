// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"
#include "ui/common/VersionSelectWidget.h"

class PackProfile;

/// The versions of one mod loader that go with an instance's game.
class InstallLoaderPage : public VersionSelectWidget, public BasePage
{
    Q_OBJECT

public:
    struct Loader
    {
        QString uid;
        QString iconName;
        QString name;
        QString firstGame = {}; ///< for a loader whose versions name no game, because they go with all from this one on
    };

    InstallLoaderPage(const Loader& loader, const PackProfile& profile);

    QString id() const override { return m_loader.uid; }
    QString displayName() const override { return m_loader.name; }
    QIcon icon() const override { return QIcon::fromTheme(m_loader.iconName); }
    void openedImpl() override;

private:
    const Loader m_loader;
    bool m_loaded = false;
};
