// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/MessageBoxAnswerer.h"

#include "kit/Widgets.h"

#include <QApplication>
#include <QFileDialog>
#include <QInputDialog>
#include <QPointer>
#include <QTest>

namespace {

// Closes dialogs from inside their own event loops. An event filter on the application notices a
// dialog being shown and queues a call, which finds the first expectation with the dialog's title,
// removes it and runs its answer. The queued calls are addressed to the answerer, so `texts()` and
// the destructor can flush them before they look at the results. Expectations left at the end fail
// the test.
void failTest(const QString& reason)
{
    QTest::qFail(qPrintable(reason), __FILE__, __LINE__);
}

// A missing button fails the test, yet the dialog is still ended: its event loop would otherwise
// keep the test waiting.
void press(QDialog& dialog, QAbstractButton* button)
{
    if (button) {
        button->click();
        return;
    }
    failTest("The dialog \"" + dialog.windowTitle() + "\" lacks the expected button");
    dialog.done(QDialog::Rejected);
}

} // namespace

MessageBoxAnswerer::MessageBoxAnswerer()
{
    qApp->installEventFilter(this);
}

MessageBoxAnswerer::~MessageBoxAnswerer()
{
    QCoreApplication::sendPostedEvents(this); // answers a dialog that has just opened
    for (const Expectation& expectation : m_expected)
        failTest("The dialog \"" + expectation.title + "\" did not come");
}

void MessageBoxAnswerer::expect(const QString& title, QMessageBox::StandardButton button)
{
    expectDialog(title, [button](QDialog& dialog) {
        // A dialog of another class and a box without this button both give a null button, which
        // `press()` reports.
        const auto* box = qobject_cast<QMessageBox*>(&dialog);
        press(dialog, box ? box->button(button) : nullptr);
    });
}

void MessageBoxAnswerer::expect(const QString& title, const QString& buttonText)
{
    expectDialog(title, [buttonText](QDialog& dialog) { press(dialog, findButton(dialog, buttonText)); });
}

void MessageBoxAnswerer::expectInput(const QString& title, const QString& text)
{
    expectDialog(title, [text](QDialog& dialog) {
        dynamic_cast<QInputDialog&>(dialog).setTextValue(text);
        dialog.accept();
    });
}

void MessageBoxAnswerer::expectFileDialog(const QString& title, const QString& path)
{
    expectDialog(title, [path](QDialog& dialog) {
        dynamic_cast<QFileDialog&>(dialog).selectFile(path);
        path.isEmpty() ? dialog.reject() : dialog.accept();
    });
}

void MessageBoxAnswerer::expectDialog(const QString& title, std::function<void(QDialog&)> answer)
{
    m_expected.append({title, std::move(answer)});
}

QStringList MessageBoxAnswerer::texts()
{
    QCoreApplication::sendPostedEvents(this); // records message boxes that have just opened
    return m_texts;
}

bool MessageBoxAnswerer::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Show) {
        // Answered from the dialog's own event loop, which starts after this event.
        if (auto* dialog = qobject_cast<QDialog*>(watched))
            QMetaObject::invokeMethod(
                this,
                [this, dialog = QPointer(dialog)] {
                    // The dialog may have been closed or deleted since the call was queued. After
                    // deletion the `QPointer` is null.
                    if (dialog && dialog->isVisible())
                        answer(*dialog);
                },
                Qt::QueuedConnection);
    }
    return false;
}

void MessageBoxAnswerer::answer(QDialog& dialog)
{
    const auto* box = qobject_cast<QMessageBox*>(&dialog);
    if (box)
        m_texts.append(box->text());

    // Two expectations with the same title answer two dialogs, in the order in which they were
    // added.
    const auto expected = std::find_if(m_expected.begin(), m_expected.end(), [&dialog](const Expectation& expectation) {
        return expectation.title == dialog.windowTitle();
    });
    if (expected != m_expected.end()) {
        // Taken out of the list before it runs, because an answer may open another dialog, whose
        // event loop enters this method again and changes the list.
        const auto answer = std::move(expected->answer);
        m_expected.erase(expected);
        answer(dialog);
    } else if (box) {
        failTest("Unexpected message box \"" + box->windowTitle() + "\": " + box->text());
        dialog.done(QDialog::Rejected);
    }
}
