// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"
#include "ui/settings/SettingsForm.h"

#include <QWidget>

#include <memory>

class QLineEdit;

namespace Ui {
class LauncherPage;
}

/// The page with the general settings of the launcher. An empty folder field stands for the default folder.
class LauncherPage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    explicit LauncherPage(QWidget* parent = nullptr);
    ~LauncherPage() override;

    QString id() const override { return "launcher-settings"; }
    QString displayName() const override { return tr("General"); }
    QIcon icon() const override { return QIcon::fromTheme("settings"); }
    QString helpPage() const override { return "Launcher-settings"; }
    bool apply() override;
    void retranslate() override;

    void loadSettings();
    void applySettings();

private:
    void bindSettings();
    void bindFolder(QLineEdit* field, const QString& id);
    void connectButtons();
    /// Locks the instances folder while a game runs, as changing it closes the windows that can stop the game.
    void updateAllowedChanged(bool isAllowed);

    QString askForFolder(const QLineEdit* field, const QString& caption);
    void browse(QLineEdit* field, const QString& caption);
    void on_instDirBrowseBtn_clicked();
    void on_modsDirBrowseBtn_clicked();
    void on_iconsDirBrowseBtn_clicked();
    void on_downloadsDirBrowseBtn_clicked();
    void on_javaDirBrowseBtn_clicked();
    void on_skinsDirBrowseBtn_clicked();

    std::unique_ptr<Ui::LauncherPage> m_ui;
    SettingsForm m_form;
};
