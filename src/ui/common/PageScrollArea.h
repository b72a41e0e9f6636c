// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QScrollArea>

/// Scrolls a page that is higher than its window. Never scrolls sideways, as it is at least as wide as its contents.
/// Scrolls to the widget that gets the keyboard focus.
class PageScrollArea : public QScrollArea
{
    Q_OBJECT

public:
    explicit PageScrollArea(QWidget* parent = nullptr);
    ~PageScrollArea() override;

    /// Moves the layout of `page` into a new scroll area that fills the page. Returns the widget inside the area.
    static QWidget* wrapContents(QWidget& page);

    QSize minimumSizeHint() const override;

protected:
    void showEvent(QShowEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void scrollToFocus(const QWidget* before, const QWidget* now);
};
