// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMessageBox>

#include <functional>

/// Answers dialogs in place of the player: presses the expected button in each dialog whose title is expected, in any
/// order. An unexpected message box is closed and fails the test; so does an expected dialog that never opened. Other
/// unexpected dialogs are left alone.
class MessageBoxAnswerer : public QObject
{
public:
    MessageBoxAnswerer();
    ~MessageBoxAnswerer() override;

    /// To be called once for each dialog with this title.
    void expect(const QString& title, QMessageBox::StandardButton button);
    void expect(const QString& title, const QString& buttonText);
    /// Types this into a `QInputDialog`.
    void expectInput(const QString& title, const QString& text);
    /// Chooses this file or folder. Cancels when `path` is empty.
    void expectFileDialog(const QString& title, const QString& path);
    /// `answer` must end the dialog, for example by `accept()`.
    void expectDialog(const QString& title, std::function<void(QDialog&)> answer);

    /// Texts of the message boxes that have opened, in order.
    QStringList texts();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Expectation
    {
        QString title;
        std::function<void(QDialog&)> answer;
    };

    void answer(QDialog& dialog);

    QList<Expectation> m_expected;
    QStringList m_texts;
};
