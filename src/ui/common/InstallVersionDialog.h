// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/BaseVersionList.h"
#include "ui/common/BasePageProvider.h"
#include "ui/common/Dialog.h"

class PageContainer;
class QDialogButtonBox;
class VersionSelectWidget;

/// The frame around the versions of several vendors, each on a page of its own, so that all such windows work alike.
class InstallVersionDialog : public Dialog, public BasePageProvider
{
    Q_OBJECT

protected:
    using Dialog::Dialog;

    /// For the constructor of the derived class, which supplies the pages. `option` stands beside the buttons.
    void createWidgets(const QString& pageId, const QString& okText, QWidget* option = nullptr);

    /// Where the player picks on that page what gets installed.
    virtual VersionSelectWidget* versionsOf(BasePage* page) const = 0;
    /// Asks the service again for what is shown.
    virtual void refresh();

    BasePage* selectedPage() const;
    /// Null when none is selected.
    BaseVersion::Ptr selectedVersion() const;

private:
    void createButtons(const QString& okText, QWidget* option);
    void validate(BasePage* page);

    PageContainer* m_container = nullptr;
    QDialogButtonBox* m_buttons = nullptr;
};
