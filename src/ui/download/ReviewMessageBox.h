// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

#include <memory>

class QTreeWidgetItem;
class Resource;
namespace Ui {
class ReviewMessageBox;
}

/// Lists the downloads for confirmation. The player can uncheck some of them, but not all.
class ReviewMessageBox : public Dialog
{
    Q_OBJECT

public:
    struct res_info
    {
        QString name;
        QString fileName;
        QString provider;
        QStringList requirers; ///< the chosen resources that depend on this one
        QString releaseTypeText;
        bool enabled = true;                ///< false for a dependency that may be installed already
        bool isChosen = false;              ///< by the player, even if others depend on it
        const Resource* replaced = nullptr; ///< the installed version that the download replaces
        const Resource* similar = nullptr;  ///< an installed file that the download may replace
    };

    explicit ReviewMessageBox(QWidget* parent, const QString& title = {});
    ~ReviewMessageBox() override;

    /// `kind` is the plural name of the resources, such as "mods".
    void retranslateUi(const QString& kind);
    void appendResource(const res_info& info);
    /// Returns the names of the unchecked resources.
    QStringList deselectedResources() const;

protected:
    /// Adds a row with a check box. An unchecked row has a tool tip with the reason.
    QTreeWidgetItem* appendRow(const QString& name, bool isChecked);
    /// Adds a row below `row`. It shows `text`, but copying it copies only `value`.
    static QTreeWidgetItem* appendDetail(QTreeWidgetItem* row, const QString& text, const QString& value);
    /// Lists the requirers, if any, below the row. A button checks and unchecks all rows with requirers, except for
    /// those that the player has chosen.
    void appendRequirers(QTreeWidgetItem* row, const QStringList& requirers, bool isChosen = false);
    static QString describe(const Resource& installed);

    const std::unique_ptr<Ui::ReviewMessageBox> m_ui;

private:
    void updateOkButton();
    void toggleAllDependencies();
    void copyCurrent();

    QList<QTreeWidgetItem*> m_dependencies;
    bool m_areDependenciesChecked = true;
};
