// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QWidget>

#include <memory>

namespace Ui {
class CustomCommands;
}

/// Edits the commands around a launch. The page that shows this reads and stores them.
class CustomCommands : public QWidget
{
    Q_OBJECT

public:
    explicit CustomCommands(QWidget* parent = nullptr);
    ~CustomCommands() override;

    /// `checked` says whether an instance has commands of its own, and counts only when it is `checkable`.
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
