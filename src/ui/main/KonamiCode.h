// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

/// Emits `triggered` when the player types a certain sequence of keys.
class KonamiCode : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    void input(QEvent* event);

signals:
    void triggered();

private:
    int m_progress = 0;
};
