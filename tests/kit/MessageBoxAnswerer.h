// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMessageBox>

#include <functional>

/// The player in front of the dialogs: presses the named buttons of those whose titles are expected, in any order.
/// A message box that nobody expects is closed and fails the test, and so does an expected dialog that never came.
/// Other dialogs without an expectation are left alone.
class MessageBoxAnswerer : public QObject
{
public:
    MessageBoxAnswerer();
    ~MessageBoxAnswerer() override;

    /// Once for each time that the title shall appear.
    void expect(const QString& title, QMessageBox::StandardButton button);
    void expect(const QString& title, const QString& buttonText);
    /// Types this into a `QInputDialog`.
    void expectInput(const QString& title, const QString& text);
    /// Chooses this file or folder, or nothing when it is empty.
    void expectFileDialog(const QString& title, const QString& path);
    /// `answer` must end the dialog, for example by `accept()`.
    void expectDialog(const QString& title, std::function<void(QDialog&)> answer);

    /// Texts of the message boxes that came, in order.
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
