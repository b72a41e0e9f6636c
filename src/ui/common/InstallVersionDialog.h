// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/BaseVersionList.h"
#include "ui/common/BasePageProvider.h"
#include "ui/common/Dialog.h"

class PageContainer;
class QDialogButtonBox;
class VersionSelectWidget;

/// The base class of dialogs that install a version from one of several vendors. Each vendor has a page.
class InstallVersionDialog : public Dialog, public BasePageProvider
{
    Q_OBJECT

protected:
    using Dialog::Dialog;

    /// Called by the constructor of the derived class, which supplies the pages. `option` is put beside the buttons.
    void createWidgets(const QString& pageId, const QString& okText, QWidget* option = nullptr);

    /// The widget of the page in which the player selects the version.
    virtual VersionSelectWidget* versionSelector(BasePage* page) const = 0;
    /// Reloads the versions of the selected page.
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
