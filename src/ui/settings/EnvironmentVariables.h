// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QVariantMap>
#include <QWidget>

#include <memory>

namespace Ui {
class EnvironmentVariables;
}

/// Edits the environment variables of the game as a table. The page that shows this widget loads and stores them.
class EnvironmentVariables : public QWidget
{
    Q_OBJECT

public:
    explicit EnvironmentVariables(QWidget* parent = nullptr);
    ~EnvironmentVariables() override;

    /// `checked` tells whether an instance has its own variables. The launcher's are always `checked`, not `checkable`.
    void initialize(bool checkable, bool checked, const QMap<QString, QVariant>& variables);
    bool override() const;
    /// Ends the editing, and includes the text that was being typed.
    QMap<QString, QVariant> value() const;
    void retranslate();

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void add();
    void remove();
    void endEditing() const;

    const std::unique_ptr<Ui::EnvironmentVariables> m_ui;
};
