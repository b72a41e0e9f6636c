// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/GenericPageProvider.h"

// Stores page creators and runs them only when the pages are requested, so a provider can be
// filled before its pages exist.
GenericPageProvider::GenericPageProvider(const QString& dialogTitle) : m_dialogTitle(dialogTitle) {}

void GenericPageProvider::addPageCreator(PageCreator creator)
{
    m_creators.append(std::move(creator));
}

QList<BasePage*> GenericPageProvider::getPages()
{
    QList<BasePage*> pages;
    for (const PageCreator& create : m_creators)
        pages.append(create());
    return pages;
}
