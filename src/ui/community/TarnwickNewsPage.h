// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"

#include <QWidget>

// Declares a page that wraps a single feed and forwards its links, so that its owner decides how
// to open them.
class TarnwickFeed;

/// The public news of the community's site.
class TarnwickNewsPage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    explicit TarnwickNewsPage(QWidget* parent = nullptr);

    QString id() const override { return "news"; }
    QString displayName() const override { return "Actualités"; }
    QIcon icon() const override { return QIcon(":/tarnwick/icon.png"); }
    void openedImpl() override;

    void setFrench(bool french);

signals:
    void linkRequested(const QUrl& url);

private:
    // Has the page as its Qt parent and is deleted with it.
    TarnwickFeed* const m_feed;
};
