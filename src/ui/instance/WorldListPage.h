// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/LoggedProcess.h"
#include "tasks/SharedQObjectPtr.h"
#include "ui/instance/ToolBarPage.h"

#include <QDateTime>

#include <memory>

class MinecraftInstance;
class QAbstractProxyModel;
class WorldList;
namespace Ui {
class WorldListPage;
}

/// The worlds in an instance's saves folder, and what can be done with them. The game and others change that folder at
/// any time, so the rows may be others after every question.
class WorldListPage : public ToolBarPage
{
    Q_OBJECT

public:
    WorldListPage(MinecraftInstance* instance, WorldList* worlds, QWidget* parent = nullptr);
    ~WorldListPage() override;

    QString id() const override { return "worlds"; }
    QString displayName() const override { return tr("Worlds"); }
    QIcon icon() const override { return QIcon::fromTheme("worlds"); }
    QString helpPage() const override { return "Worlds"; }

    void openedImpl() override;
    void closedImpl() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void on_actionAdd_triggered();
    void on_actionJoin_triggered();
    void on_actionRename_triggered();
    void on_actionCopy_triggered();
    void on_actionRemove_triggered();
    void on_actionMCEdit_triggered();
    void on_actionData_Packs_triggered();
    void on_actionReset_Icon_triggered();
    void on_actionCopy_Seed_triggered();
    void on_actionRefresh_triggered();
    void on_actionView_Folder_triggered();

    /// A world that the player has chosen. Another one can take its folder's name.
    struct ChosenWorld
    {
        QString folder; ///< empty when there is none
        QString name;
        QDateTime birth; ///< of the folder; invalid where the file system does not know it
    };

    void setUpView();
    void connectActions();
    /// Another world is current, or more is known of it now.
    void worldChanged();

    /// In the view. Only a selected row counts: one that just has the focus does not stand out.
    QModelIndex currentWorld() const;
    ChosenWorld chosenWorld() const;
    /// In the list of worlds; -1 when it is gone.
    int rowOf(const ChosenWorld& world) const;
    void keepChoice();
    /// Of the list of worlds; -1 for none.
    void choose(int row);
    void chooseRenamed(const ChosenWorld& before, const QString& name);
    bool canJoinWorlds() const;

    /// Whether to go on. While the game runs, the player is asked. False also when the world or this page is gone.
    bool worldSafetyNagQuestion(const QString& title, const ChosenWorld& world);
    /// Empty when the player wants none after all, and when the world or this page is gone.
    QString askForName(const QString& label, const ChosenWorld& world);
    void install(const QFileInfoList& worlds, const QString& newName = {});
    void mceditState(LoggedProcess::State state);
    void mceditError();

    const std::unique_ptr<Ui::WorldListPage> m_ui;
    MinecraftInstance* const m_instance;
    WorldList* const m_worlds;
    QAbstractProxyModel* m_sortedWorlds = nullptr;
    shared_qobject_ptr<LoggedProcess> m_mcedit; ///< the latest one
    bool m_mceditIsStarting = false;
};
