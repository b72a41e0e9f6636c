// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"
#include "ui/instance/ToolBarPage.h"

#include <QPointer>

class ServersModel;
namespace Ui {
class ServersPage;
}

/// The servers in the game's list. They are read-only while the game is running.
class ServersPage : public ToolBarPage
{
    Q_OBJECT

public:
    explicit ServersPage(BaseInstance* instance, QWidget* parent = nullptr);
    ~ServersPage() override;

    QString id() const override { return "servers"; }
    QString displayName() const override { return tr("Servers"); }
    QIcon icon() const override { return QIcon::fromTheme("server"); }
    QString helpPage() const override { return "Servers-management"; }
    bool apply() override;
    void openedImpl() override;
    void closedImpl() override;

private:
    void on_actionAdd_triggered();
    void on_actionRemove_triggered();
    void on_actionMove_Up_triggered();
    void on_actionMove_Down_triggered();
    void on_actionJoin_triggered();

    void setUpList();
    void connectFields();
    void connectActions();
    void save();
    void runningStateChanged();
    /// Updates fields and actions for the selected server, and for whether the game is running.
    void updateState();
    /// -1 when no server is selected.
    int currentRow() const;

    const QPointer<BaseInstance> m_instance;
    const std::unique_ptr<Ui::ServersPage> m_ui;
    ServersModel* const m_model;
};
