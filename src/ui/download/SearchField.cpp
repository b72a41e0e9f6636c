// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/SearchField.h"

#include <QKeyEvent>

using namespace std::chrono_literals;

SearchField::SearchField(QWidget* parent) : QLineEdit(parent)
{
    m_pause.setSingleShot(true);
    m_pause.setInterval(350ms);
    connect(&m_pause, &QTimer::timeout, this, &SearchField::searchWanted);
    connect(this, &QLineEdit::textEdited, this, [this] { m_pause.start(); }); // also emitted for text pasted by mouse
}

/// Keeps Return and Enter from the dialog, where they would press the default button.
void SearchField::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Return) {
        emit returnPressed();
        emit searchWanted();
        return;
    }
    m_pause.start();
    QLineEdit::keyPressEvent(event);
    if (event->key() == Qt::Key_Enter)
        event->accept();
}
