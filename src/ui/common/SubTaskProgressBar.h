// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QWidget>

#include <memory>

namespace Ui {
class SubTaskProgressBar;
}

/// One running step in the progress dialog.
class SubTaskProgressBar : public QWidget
{
    Q_OBJECT

public:
    explicit SubTaskProgressBar(QWidget* parent = nullptr);
    ~SubTaskProgressBar() override;

    // With 0 for both, Qt shows a busy indicator instead of a share.
    void setRange(int minimum, int maximum);
    void setValue(int value);
    void setStatus(const QString& status);
    void setDetails(const QString& details);

private:
    // Owns only the form object; the widgets it points to are children of this one.
    std::unique_ptr<Ui::SubTaskProgressBar> m_ui;
};
