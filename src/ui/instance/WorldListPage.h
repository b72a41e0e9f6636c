// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/LoggedProcess.h"
#include "tasks/SharedQObjectPtr.h"
#include "ui/instance/ToolBarPage.h"

#include <QDateTime>
#include <QFileInfo>

#include <memory>

class MinecraftInstance;
class QAbstractProxyModel;
class WorldList;
namespace Ui {
class WorldListPage;
}

/// The worlds in an instance's saves folder. The game and other programs can change the folder at any time, so rows may
/// be outdated after every question.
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

    /// Identifies a world that the player has chosen, as another world can get the same folder name.
    struct ChosenWorld
    {
        QString folder; ///< empty when there is none
        QString name;
        QDateTime birth; ///< of the folder; invalid where the file system does not know it
    };

    void setUpView();
    void connectActions();
    /// Updates the actions for the selected world.
    void worldChanged();

    /// Returns the selected row of the view. A row that only has the focus doesn't count, as it is not highlighted.
    QModelIndex selectedWorldIndex() const;
    ChosenWorld chosenWorld() const;
    /// Returns the row in `m_worlds`, or -1 if the world was deleted.
    int rowOf(const ChosenWorld& world) const;
    void preserveSelection();
    /// Selects a row of `m_worlds`, or none for -1.
    void choose(int row);
    void selectRenamedWorld(const ChosenWorld& before, const QString& name);
    bool canJoinWorlds() const;

    /// Asks for confirmation if the game is running. Returns false if the player refuses, or the world or page is gone.
    bool worldSafetyNagQuestion(const QString& title, const ChosenWorld& world);
    /// Returns an empty string if the player cancels, or if the world or this page was deleted.
    QString askForName(const QString& label, const ChosenWorld& world);
    void install(const QFileInfoList& worlds, const QString& newName = {});
    void mceditState(LoggedProcess::State state);
    void mceditError();

    const std::unique_ptr<Ui::WorldListPage> m_ui;
    MinecraftInstance* const m_instance;
    WorldList* const m_worlds;
    QAbstractProxyModel* m_sortedWorlds = nullptr;
    shared_qobject_ptr<LoggedProcess> m_mcedit; ///< the process that was started last
    bool m_mceditIsStarting = false;
};
