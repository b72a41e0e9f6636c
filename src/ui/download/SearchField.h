// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QLineEdit>
#include <QTimer>

/// The search field for a mod platform. Emits `searchWanted` when the player pauses typing or presses Return.
class SearchField : public QLineEdit
{
    Q_OBJECT

public:
    explicit SearchField(QWidget* parent = nullptr);

signals:
    /// Also emitted when the text has not changed.
    void searchWanted();

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    QTimer m_pause;
};
