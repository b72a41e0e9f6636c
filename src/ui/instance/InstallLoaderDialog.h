// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/InstallVersionDialog.h"

#include <QPointer>

class PackProfile;

/// Adds a mod loader to an instance's components, or changes its version. Other loaders stay, and the list of
/// components shows which ones conflict.
class InstallLoaderDialog : public InstallVersionDialog
{
    Q_OBJECT

public:
    /// `uid` is the loader to show first, or empty.
    InstallLoaderDialog(PackProfile* profile, const QString& uid = {}, QWidget* parent = nullptr);

    QList<BasePage*> getPages() override;
    QString dialogTitle() override;

public slots:
    void done(int result) override;

protected:
    VersionSelectWidget* versionSelector(BasePage* page) const override;

private:
    const QPointer<PackProfile> m_profile;
};
