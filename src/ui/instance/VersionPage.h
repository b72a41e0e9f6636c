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

/// The components of a game instance: the game, its loaders, and what players add to them.
///
/// What other pages show depends on the components, so they are read and resolved as soon as the page is made. While
/// the instance runs they are left alone, because its launch builds on what it has read. An aborted launch leaves them
/// unresolved, so its end is the time to read them again.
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
    void followComponents();
    void reloadPackProfile();
    void refreshContainer();
    void updateButtons();
    /// Tells what is wrong with the current component.
    void updateFrame();
    void toggle(const QModelIndex& index);

    // Rows are those of the component list, whatever the filter shows.
    QModelIndex indexInView(int row) const;
    int rowOf(const QModelIndex& indexInView) const;
    int rowOf(const QString& uid) const;
    int currentRow() const; ///< the selected one, or -1
    ComponentPtr current() const;
    /// Whether the player picked what is selected. A new page selects the first component, which is not to be removed
    /// by one careless click.
    bool isChosen() const;
    void selectFirst();
    void selectAgain();

    void showFailure(const QString& reason);
    void filesWereAdded(bool isComplete);
    void onGameUpdateError(const QString& reason);

    std::unique_ptr<Ui::VersionPage> m_ui;
    MinecraftInstance* const m_instance;
    PackProfile* const m_profile;
    QSortFilterProxyModel* m_filterModel;
    QString m_chosenUid; ///< while the list is read anew
    QPointer<Task> m_download;
};
