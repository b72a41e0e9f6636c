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
    /// The list is not owned. Without `cancelable`, the Cancel button is disabled.
    VersionSelectDialog(BaseVersionList* list, const QString& title, QWidget* parent = nullptr, bool cancelable = true);

    /// Shows a text above the list.
    void setQuestion(const QString& text);
    /// The name of the version in use, which is marked as installed.
    void setCurrentVersion(const QString& version);
    /// The name of the version that is selected at first.
    void setPreferredVersion(const QString& version);
    void setEmptyString(const QString& text);
    void setEmptyErrorString(const QString& text);
    /// The column that takes the remaining width.
    void setResizeOn(int column) { m_resizeOn = column; }
    void setExactFilter(BaseVersionList::ModelRoles role, const QString& filter);
    void setExactIfPresentFilter(BaseVersionList::ModelRoles role, const QString& filter);

    /// Also loads the list again.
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
