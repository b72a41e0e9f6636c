// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePageProvider.h"

#include <functional>

/// Creates the pages that were added, in the same order.
class GenericPageProvider : public BasePageProvider
{
public:
    using PageCreator = std::function<BasePage*()>;

    explicit GenericPageProvider(const QString& dialogTitle);

    template <typename Page>
    void addPage()
    {
        // The lambda default-constructs the page, so Page must be usable without arguments; a page
        // that needs some goes through addPageCreator.
        addPageCreator([] { return new Page(); });
    }
    void addPageCreator(PageCreator creator);

    // Runs the creators on each call, so pages added with addPage are new objects every time.
    QList<BasePage*> getPages() override;
    QString dialogTitle() override { return m_dialogTitle; }

private:
    QString m_dialogTitle;
    QList<PageCreator> m_creators;
};
