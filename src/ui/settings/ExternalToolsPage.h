// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"
#include "ui/settings/SettingsForm.h"

#include <QWidget>

#include <memory>

class QLineEdit;

namespace Ui {
class ExternalToolsPage;
}

/// The page with the locations of external programs that the launcher can start.
class ExternalToolsPage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    explicit ExternalToolsPage(QWidget* parent = nullptr);
    ~ExternalToolsPage() override;

    QString id() const override { return "external-tools"; }
    QString displayName() const override { return tr("Tools"); }
    QIcon icon() const override { return QIcon::fromTheme("externaltools", QIcon::fromTheme("loadermods")); }
    QString helpPage() const override { return "Tools"; }
    bool apply() override;
    void retranslate() override;

private:
    /// A program whose location can be checked.
    struct Tool
    {
        QString name;
        QString caption; ///< of the file dialog
        bool isFolder;
        QLineEdit* pathEdit;
        std::function<bool(const QString& path, QString& reason)> check;
        QString fault; ///< %1 is the reason
        QString approval;
    };

    Tool jprofiler() const;
    Tool jvisualvm() const;
    Tool mcedit() const;

    void bindSettings();
    void connectButtons();
    void showLinks();
    void loadSettings();
    void applySettings();

    /// Asks for the location until `check` accepts it or the player cancels.
    void browse(const Tool& tool);
    void check(const Tool& tool);
    void on_jprofilerPathBtn_clicked() { browse(jprofiler()); }
    void on_jprofilerCheckBtn_clicked() { check(jprofiler()); }
    void on_jvisualvmPathBtn_clicked() { browse(jvisualvm()); }
    void on_jvisualvmCheckBtn_clicked() { check(jvisualvm()); }
    void on_mceditPathBtn_clicked() { browse(mcedit()); }
    void on_mceditCheckBtn_clicked() { check(mcedit()); }
    void on_jsonEditorBrowseBtn_clicked();

    std::unique_ptr<Ui::ExternalToolsPage> m_ui;
    SettingsForm m_form;
};
