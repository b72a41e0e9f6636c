// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"
#include "ui/settings/SettingsForm.h"

#include <QWidget>

#include <memory>

class QLineEdit;

namespace Ui {
class APIPage;
}

/// The page with the addresses and keys of the services that the launcher uses.
class APIPage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    explicit APIPage(QWidget* parent = nullptr);
    ~APIPage() override;

    QString id() const override { return "apis"; }
    QString displayName() const override { return tr("Services"); }
    QIcon icon() const override { return QIcon::fromTheme("worlds"); }
    QString helpPage() const override { return "APIs"; }
    bool apply() override;
    void retranslate() override;

private:
    void setUpFields();
    void bindSettings();
    void bindServer(QLineEdit* field, const QString& id);
    void showDefaults();
    void showTokenHelp();
    void showPasteType(int type);
    void loadSettings();
    void applySettings();

    void updateBaseURLPlaceholder(int index);
    void updateBaseURLNote(int index);
    void resetBaseURLNote();

    std::unique_ptr<Ui::APIPage> m_ui;
    SettingsForm m_form;
    int m_baseURLIndex = 0; ///< the paste service to which the address in the field belongs
};
