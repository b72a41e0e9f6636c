// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QToolButton>

class QLabel;

/// A tool button with a text that wraps, or with a large icon instead.
class LabeledToolButton : public QToolButton
{
    Q_OBJECT

public:
    explicit LabeledToolButton(QWidget* parent = nullptr);

    QString text() const;
    void setText(const QString& text);
    void setIcon(const QIcon& icon);
    QSize sizeHint() const override;

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void updateMinimumHeight();
    void resetIcon();

    QLabel* m_label;
    QIcon m_icon;
};
