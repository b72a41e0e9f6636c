// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QScrollArea>

/// For a page that may be higher than its window. It is never narrower than what it shows, so nobody has to scroll
/// sideways. What the keyboard leads to comes into view.
class PageScrollArea : public QScrollArea
{
    Q_OBJECT

public:
    explicit PageScrollArea(QWidget* parent = nullptr);
    ~PageScrollArea() override;

    /// Puts all that `page` has laid out into an area of its own, which fills it. Returns the new contents.
    static QWidget* putAround(QWidget& page);

    QSize minimumSizeHint() const override;

protected:
    void showEvent(QShowEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void showFocus(const QWidget* before, const QWidget* now);
};
