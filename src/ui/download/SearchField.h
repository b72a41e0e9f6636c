// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QLineEdit>
#include <QTimer>

/// Where players type what they look for on a mod platform. It asks for a search when they pause, and at once for
/// Return.
class SearchField : public QLineEdit
{
    Q_OBJECT

public:
    explicit SearchField(QWidget* parent = nullptr);

signals:
    /// The text may be the same as before.
    void searchWanted();

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    QTimer m_pause;
};
