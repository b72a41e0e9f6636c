// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QVariantMap>
#include <QWidget>

#include <memory>

namespace Ui {
class EnvironmentVariables;
}

/// Edits the environment variables of the game as a table. The page that shows this reads and stores them.
class EnvironmentVariables : public QWidget
{
    Q_OBJECT

public:
    explicit EnvironmentVariables(QWidget* parent = nullptr);
    ~EnvironmentVariables() override;

    /// `checked` says whether an instance has variables of its own; the launcher is not `checkable`, and has them.
    void initialize(bool checkable, bool checked, const QMap<QString, QVariant>& variables);
    bool override() const;
    /// With what is being typed, which ends the editing.
    QMap<QString, QVariant> value() const;
    void retranslate();

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void add();
    void remove();
    void endEditing() const;

    const std::unique_ptr<Ui::EnvironmentVariables> m_ui;
};
