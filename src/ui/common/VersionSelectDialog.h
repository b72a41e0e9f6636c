// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/BaseVersionList.h"
#include "ui/common/Dialog.h"

#include <QPointer>

class VersionSelectWidget;

/// Lets the player choose one version of any list.
class VersionSelectDialog : public Dialog
{
    Q_OBJECT

public:
    /// The list is not owned. With `cancelable` off there is no Cancel button to press.
    VersionSelectDialog(BaseVersionList* list, const QString& title, QWidget* parent = nullptr, bool cancelable = true);

    /// What the player reads above the list.
    void setQuestion(const QString& text);
    /// The text of the version that is in use, which gets marked.
    void setCurrentVersion(const QString& version);
    /// The text of the version that is selected at first.
    void setPreferredVersion(const QString& version);
    void setEmptyString(const QString& text);
    void setEmptyErrorString(const QString& text);
    /// The column that takes the space that others leave.
    void setResizeOn(int column) { m_resizeOn = column; }
    void setExactFilter(BaseVersionList::ModelRoles role, const QString& filter);
    void setExactIfPresentFilter(BaseVersionList::ModelRoles role, const QString& filter);

    /// Loads the list again, too.
    int exec() override;
    /// Null when none is selected.
    BaseVersion::Ptr selectedVersion() const;

private slots:
    void on_refreshButton_clicked();

private:
    VersionSelectWidget* m_versions;
    QPointer<BaseVersionList> m_list;
    int m_resizeOn = -1;
};
