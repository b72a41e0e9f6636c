// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

#include <memory>

class PlayerNameValidator;

namespace Ui {
class ChooseOfflineNameDialog;
}

/// Asks under which name to play offline.
class ChooseOfflineNameDialog : public Dialog
{
    Q_OBJECT

public:
    explicit ChooseOfflineNameDialog(const QString& message, QWidget* parent = nullptr);
    ~ChooseOfflineNameDialog() override;

    QString getUsername() const;
    /// Also shows an invalid name, which the player then has to change.
    void setUsername(const QString& name);

private slots:
    void updateAcceptAllowed();
    void allowInvalidNames(bool allow);

private:
    std::unique_ptr<Ui::ChooseOfflineNameDialog> m_ui;
    PlayerNameValidator* const m_validator;
};
