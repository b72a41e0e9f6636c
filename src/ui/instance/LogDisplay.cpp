// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/LogDisplay.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "launch/LogModel.h"
#include "ui/instance/LogFormatProxyModel.h"
#include "ui/instance/LogView.h"

#include <QCheckBox>
#include <QGuiApplication>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>

namespace {

// Connects the widgets of a log page to a log model. The view gets the model only through the
// formatting proxy, while the switches and the two state methods work on the model itself. A click
// on a switch changes the view where needed and the model if there is one, and `modelStateToUI`
// and `UIToModelState` copy the same three settings in one direction each. All ways to search end
// in the view's `findNext`.
QFont consoleFont()
{
    SettingsObject* settings = AppServices::instance()->settings();
    bool isNumber = false;
    // A setting that is not a number clears `isNumber`, so "14" gives size 14 and "abc" gives 11.
    const int size = settings->get("ConsoleFontSize").toInt(&isNumber);
    return QFont(settings->get("ConsoleFont").toString(), isNumber ? size : 11, QFont::Normal);
}

} // namespace

LogDisplay::LogDisplay(const Widgets& widgets, QWidget* page)
    : QObject(page), m_widgets(widgets), m_proxy(new LogFormatProxyModel(this))
{
    m_proxy->setFont(consoleFont());
    m_widgets.view->document()->setDefaultFont(m_proxy->font());
    connectSwitches();
    connectSearch(page);
}

void LogDisplay::connectSwitches()
{
    // Uses `clicked`, as `modelStateToUI` also toggles the boxes, with values that are already in the model.
    connect(m_widgets.track, &QCheckBox::clicked, this, [this](bool checked) {
        // The box and the model have opposite senses: a checked box means `suspend(false)`.
        if (m_model)
            m_model->suspend(!checked);
    });
    connect(m_widgets.wrap, &QCheckBox::clicked, this, [this](bool checked) {
        // The view changes even without a model, as it may be showing a plain text.
        m_widgets.view->setWordWrap(checked);
        if (m_model)
            m_model->setLineWrap(checked);
    });
    connect(m_widgets.color, &QCheckBox::clicked, this, [this](bool checked) {
        m_widgets.view->setColorLines(checked);
        if (m_model)
            m_model->setColorLines(checked);
    });
}

void LogDisplay::connectSearch(QWidget* page)
{
    const auto onKey = [&](QKeySequence::StandardKey key, auto slot) {
        // The page owns the shortcuts, which by default work wherever the focus is in its window.
        connect(new QShortcut(key, page), &QShortcut::activated, this, slot);
    };
    onKey(QKeySequence::Find, &LogDisplay::findActivated);
    onKey(QKeySequence::FindNext, &LogDisplay::findNextActivated);
    onKey(QKeySequence::FindPrevious, &LogDisplay::findPreviousActivated);
    connect(m_widgets.searchField, &QLineEdit::returnPressed, this, &LogDisplay::on_findButton_clicked);
    connect(m_widgets.findButton, &QPushButton::clicked, this, &LogDisplay::on_findButton_clicked);
    connect(m_widgets.bottomButton, &QPushButton::clicked, m_widgets.view, &LogView::scrollToBottom);
}

void LogDisplay::setModel(LogModel* model)
{
    m_widgets.view->setModel(nullptr); // so that the view is only filled once
    m_model = model;
    m_proxy->setSourceModel(model);
    // Without a model the view stays detached and empty.
    if (model)
        m_widgets.view->setModel(m_proxy);
}

void LogDisplay::showText(const QString& text)
{
    // Must come first: detaching the model clears the view, and would also clear a text that was
    // already set.
    setModel(nullptr);
    m_widgets.view->setPlainText(text);
}

void LogDisplay::modelStateToUI(const LogModel& model)
{
    // `setChecked` does not emit `clicked`, so the view has to be set here along with the boxes.
    m_widgets.view->setWordWrap(model.wrapLines());
    m_widgets.wrap->setChecked(model.wrapLines());
    m_widgets.view->setColorLines(model.colorLines());
    m_widgets.color->setChecked(model.colorLines());
    m_widgets.track->setChecked(!model.suspended());
}

void LogDisplay::UIToModelState(LogModel& model) const
{
    model.setLineWrap(m_widgets.wrap->isChecked());
    model.setColorLines(m_widgets.color->isChecked());
    model.suspend(!m_widgets.track->isChecked());
}

void LogDisplay::findActivated()
{
    // Keeps the cursor and selection of a player who is already typing in the field.
    if (m_widgets.searchField->hasFocus())
        return;
    m_widgets.searchField->setFocus();
    m_widgets.searchField->selectAll();
}

void LogDisplay::findNextActivated()
{
    m_widgets.view->findNext(m_widgets.searchField->text(), false);
}

void LogDisplay::findPreviousActivated()
{
    m_widgets.view->findNext(m_widgets.searchField->text(), true);
}

void LogDisplay::on_findButton_clicked()
{
    // Serves the button and the return key, so both Shift+click and Shift+Return search backwards.
    const bool reverse = QGuiApplication::keyboardModifiers() & Qt::ShiftModifier;
    m_widgets.view->findNext(m_widgets.searchField->text(), reverse);
}
