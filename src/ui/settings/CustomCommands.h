// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QWidget>

#include <memory>

namespace Ui {
class CustomCommands;
}

/// Edits the custom commands of a launch. The page that shows this widget loads and stores them.
class CustomCommands : public QWidget
{
    Q_OBJECT

public:
    explicit CustomCommands(QWidget* parent = nullptr);
    ~CustomCommands() override;

    /// `checked` tells whether an instance has its own commands. Ignored if not `checkable`.
    void initialize(bool checkable, bool checked, const QString& prelaunch, const QString& wrapper,
                    const QString& postexit);
    bool checked() const;
    QString prelaunchCommand() const;
    QString wrapperCommand() const;
    QString postexitCommand() const;
    void retranslate();

private:
    const std::unique_ptr<Ui::CustomCommands> m_ui;
};
