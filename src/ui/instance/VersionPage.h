// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/Component.h"
#include "ui/instance/ToolBarPage.h"

#include <QPointer>

class MinecraftInstance;
class QModelIndex;
class QSortFilterProxyModel;
class Task;
namespace Ui {
class VersionPage;
}

/// The components of an instance: the game, its mod loaders, and what players add to them.
///
/// Other pages depend on the components, so they are loaded and resolved as soon as this page is created. While the
/// instance is running, they are not reloaded, as its launch uses them. They are reloaded when the game ends, because
/// an aborted launch leaves them unresolved.
class VersionPage : public ToolBarPage
{
    Q_OBJECT

public:
    explicit VersionPage(MinecraftInstance* instance, QWidget* parent = nullptr);
    ~VersionPage() override;

    QString id() const override { return "version"; }
    QString displayName() const override { return tr("Version"); }
    QIcon icon() const override;
    QString helpPage() const override { return "Instance-Version"; }

private:
    // VersionPageActions.cpp
    void connectActions();
    void on_actionChange_version_triggered();
    void on_actionMove_up_triggered();
    void on_actionMove_down_triggered();
    void on_actionRemove_triggered();
    void on_actionCustomize_triggered();
    void on_actionEdit_triggered();
    void on_actionRevert_triggered();
    void on_actionInstall_Loader_triggered();
    void on_actionAdd_to_Minecraft_jar_triggered();
    void on_actionReplace_Minecraft_jar_triggered();
    void on_actionAdd_Agents_triggered();
    void on_actionAdd_Empty_triggered();
    void on_actionImport_Components_triggered();
    void on_actionDownload_All_triggered();

    void setUpList();
    void connectProfile();
    void reloadPackProfile();
    void refreshContainer();
    void updateButtons();
    /// Shows the problems of the current component.
    void updateFrame();
    void toggle(const QModelIndex& index);

    // Rows are those of `m_profile`, whatever the filter shows.
    QModelIndex indexInView(int row) const;
    int rowOf(const QModelIndex& indexInView) const;
    int rowOf(const QString& uid) const;
    int currentRow() const; ///< the selected one, or -1
    ComponentPtr current() const;
    /// Whether the player has selected a component. False while the page itself has selected the first one, so that a
    /// careless click cannot remove it.
    bool isComponentSelected() const;
    void selectFirstComponent();
    void restoreSelection();

    void showFailure(const QString& reason);
    void reloadAfterAddingFiles(bool isComplete);
    void onGameUpdateError(const QString& reason);

    std::unique_ptr<Ui::VersionPage> m_ui;
    MinecraftInstance* const m_instance;
    PackProfile* const m_profile;
    QSortFilterProxyModel* m_filterModel;
    QString m_selectedUid; ///< the selected component while the list is reloaded
    QPointer<Task> m_download;
};
