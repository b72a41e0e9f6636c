// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMainWindow>

class OtherLogsPage;

/// The window for the launcher's own logs. Opens itself, and is deleted when it is closed.
class ViewLogWindow : public QMainWindow
{
    Q_OBJECT

public:
    explicit ViewLogWindow(QWidget* parent = nullptr);

signals:
    void isClosing();

protected:
    void changeEvent(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    OtherLogsPage* m_page;
};
