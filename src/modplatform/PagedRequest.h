// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/JsonRequest.h"

class ConcurrentTask;

/// Requests a list that the service may split into pages, as CurseForge does with 50 files each. Uses "pagination" to
/// request the other pages, and joins them into one answer. Fails when any page fails.
class PagedRequest : public Net::JsonRequest
{
    Q_OBJECT

public:
    static Ptr get(const QString& name, const QUrl& url);

protected slots:
    /// Called when the first page has arrived. Requests the others, if any.
    void emitSucceeded() override;

protected:
    void cancelJob() override;

private:
    PagedRequest(const QString& name, const QUrl& url);

    void requestRemainingPages(int pageSize, int total);
    Ptr createPage(int index, int size) const;
    void failWith(const JsonRequest& page);
    void joinPages();

    const QUrl m_url;
    QList<Ptr> m_pages; ///< all pages but the first
    shared_qobject_ptr<ConcurrentTask> m_remainingPages;
};
