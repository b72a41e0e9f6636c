// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMainWindow>

class QLabel;

/// The launcher's main window. It deletes itself when it is closed.
class MainWindow : public QMainWindow
{
    Q_OBJECT

public:
    MainWindow();

    /// Files and links that the player opened with the launcher.
    void processURLs(const QList<QUrl>& urls);

signals:
    void isClosing();

protected:
    void changeEvent(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void retranslateUi();

    QLabel* const m_version;
};
