// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickNewsPage.h"

#include "ui/community/TarnwickFeed.h"

#include <QVBoxLayout>

// Shows the "news" feed as a page, passes its link requests on, and reloads it when the page opens
// or its language changes while open.
TarnwickNewsPage::TarnwickNewsPage(QWidget* parent) : QWidget(parent), m_feed(new TarnwickFeed("news", this))
{
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_feed);
    connect(m_feed, &TarnwickFeed::linkRequested, this, &TarnwickNewsPage::linkRequested);
}

void TarnwickNewsPage::openedImpl()
{
    m_feed->reload();
}

void TarnwickNewsPage::setFrench(bool french)
{
    // Compared before setFrench(), after which both would be equal. A closed page needs no reload,
    // as opening it does that.
    const bool changes = french != m_feed->isFrench();
    m_feed->setFrench(french);
    if (changes && isOpen)
        m_feed->reload(); // in the new language
}
