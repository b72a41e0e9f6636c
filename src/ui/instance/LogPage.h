// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"
#include "ui/common/BasePage.h"

#include <QWidget>

class LogDisplay;
class LogModel;
namespace Ui {
class LogPage;
}

/// Shows the log of an instance's latest launch, while the game is running and afterwards.
class LogPage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    explicit LogPage(BaseInstance* instance, QWidget* parent = nullptr);
    ~LogPage() override;

    QString id() const override { return "console"; }
    QString displayName() const override { return tr("Minecraft Log"); }
    QIcon icon() const override { return QIcon::fromTheme("log"); }
    QString helpPage() const override { return "Minecraft-Logs"; }
    void retranslate() override;

private:
    void onInstanceLaunchTaskChanged(LaunchTask* task);
    void setInstanceLaunchTaskChanged(LaunchTask* task, bool initial);
    void on_btnCopy_clicked();
    void on_btnPaste_clicked();
    void on_btnClear_clicked();
    void on_btnOtherLogs_clicked();

    const std::unique_ptr<Ui::LogPage> m_ui;
    LogDisplay* m_display;
    shared_qobject_ptr<LogModel> m_model; ///< kept alive, as the launch may be deleted first
    QString m_savedFile;                  ///< the file to which the log was moved, if any
};
