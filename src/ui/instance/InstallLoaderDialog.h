// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePageProvider.h"
#include "ui/common/Dialog.h"

#include <QPointer>

class InstallLoaderPage;
class PackProfile;
class PageContainer;
class QDialogButtonBox;

/// Adds a mod loader to an instance's components, or changes its version. Other loaders stay: the components tell which
/// of them do not go together.
class InstallLoaderDialog : public Dialog, public BasePageProvider
{
    Q_OBJECT

public:
    /// `uid` is the loader to show first, or empty.
    InstallLoaderDialog(PackProfile* profile, const QString& uid = {}, QWidget* parent = nullptr);

    QList<BasePage*> getPages() override;
    QString dialogTitle() override;

public slots:
    void done(int result) override;

private:
    void createWidgets(const QString& uid);
    InstallLoaderPage* selectedPage() const;
    void validate(BasePage* page);

    const QPointer<PackProfile> m_profile;
    PageContainer* m_container;
    QDialogButtonBox* m_buttons;
};
