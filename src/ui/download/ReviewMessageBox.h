// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

#include <memory>

class QTreeWidgetItem;
namespace Ui {
class ReviewMessageBox;
}

/// Lists what is about to be downloaded, and lets the player leave some of it out.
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
        bool enabled = true; ///< off for what may be installed already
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

    const std::unique_ptr<Ui::ReviewMessageBox> m_ui;

private:
    void toggleDependencies();
    void copyCurrent();

    QList<QTreeWidgetItem*> m_dependencies;
    bool m_areDependenciesChecked = true;
};
