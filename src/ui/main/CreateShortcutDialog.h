// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

#include <QPointer>

#include <memory>

class BaseInstance;
class MinecraftInstance;

namespace Ui {
class CreateShortcutDialog;
}

/// Asks for the options of a shortcut to an instance. Call `createShortcut` after the dialog was accepted.
class CreateShortcutDialog : public Dialog
{
    Q_OBJECT

public:
    explicit CreateShortcutDialog(BaseInstance* instance, QWidget* parent = nullptr);
    ~CreateShortcutDialog() override;

    /// Creates the shortcut, and shows the result.
    void createShortcut();

private:
    void on_iconButton_clicked();
    void on_overrideAccountCheckbox_stateChanged(bool checked);
    void on_targetCheckbox_stateChanged(bool checked);
    void on_worldTarget_toggled(bool checked);
    void on_serverTarget_toggled(bool checked);

    void setUpPlaces();
    void setUpAccounts();
    void setUpWorlds(MinecraftInstance& game);
    void updateVisibleTargets();
    void connectControls();

    bool joinsWorld() const;
    bool joinsServer() const;
    void stateChanged();
    void selectIcon(const QString& key);

    const std::unique_ptr<Ui::CreateShortcutDialog> m_ui;
    const QPointer<BaseInstance> m_instance;
    QString m_iconKey;
};
