// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

#include <memory>

class QTreeWidgetItem;
class Resource;
namespace Ui {
class ReviewMessageBox;
}

/// Lists what is about to be downloaded, and lets the player leave some of it out, but not all.
class ReviewMessageBox : public Dialog
{
    Q_OBJECT

public:
    struct res_info
    {
        QString name;
        QString fileName;
        QString provider;
        QStringList requirers; ///< the chosen resources that need it
        QString releaseTypeText;
        bool enabled = true;                ///< off for what nobody has chosen, and may be installed already
        const Resource* replaced = nullptr; ///< the installed version that makes way
        const Resource* similar = nullptr;  ///< a file that does if it turns out to be the same
    };

    explicit ReviewMessageBox(QWidget* parent, const QString& title = {});
    ~ReviewMessageBox() override;

    /// What the resources are, such as "mods".
    void retranslateUi(const QString& kind);
    void appendResource(const res_info& info);
    /// The names that have no check.
    QStringList deselectedResources() const;

protected:
    /// A row with a check, and a tool tip that says why it has none.
    QTreeWidgetItem* appendRow(const QString& name, bool isChecked);
    /// A row below it. Copying gives the `value`, without what explains it.
    static QTreeWidgetItem* appendDetail(QTreeWidgetItem* row, const QString& text, const QString& value);
    /// Nothing when nobody requires it. Such rows can be checked and unchecked together.
    void appendRequirers(QTreeWidgetItem* row, const QStringList& requirers);
    static QString describe(const Resource& installed);

    const std::unique_ptr<Ui::ReviewMessageBox> m_ui;

private:
    void updateOkButton();
    void toggleDependencies();
    void copyCurrent();

    QList<QTreeWidgetItem*> m_dependencies;
    bool m_areDependenciesChecked = true;
};
