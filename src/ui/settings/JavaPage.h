// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"

#include <QWidget>

#include <memory>

// Combines the form for the launcher's Java settings with a list of managed runtimes that can be
// downloaded, removed and reloaded. The actions on the list end in loadList, which also runs when
// the folder setting changes.
class JavaInstallList;
class JavaSettingsWidget;

namespace Ui {
class JavaPage;
}

/// The page with the launcher's Java settings, and the Java runtimes that the launcher has installed.
class JavaPage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    explicit JavaPage(QWidget* parent = nullptr);
    // Defined in the source file, where Ui::JavaPage is complete, as unique_ptr needs that to
    // delete it.
    ~JavaPage() override;

    QString id() const override { return "java-settings"; }
    QString displayName() const override { return tr("Java"); }
    QIcon icon() const override { return QIcon::fromTheme("java"); }
    QString helpPage() const override { return "Java-settings"; }
    bool apply() override;
    void retranslate() override;

private:
    void on_downloadJavaButton_clicked();
    void on_removeJavaButton_clicked();
    void on_refreshJavaButton_clicked() { loadList(); }
    void loadList();

    const std::unique_ptr<Ui::JavaPage> m_ui;
    // Owned by the scroll area that shows it.
    JavaSettingsWidget* m_settings;
    JavaInstallList* const m_runtimes;
};
