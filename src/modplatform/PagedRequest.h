// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/JsonRequest.h"

class ConcurrentTask;

/// A list that the service may give in pages, as CurseForge does with 50 files at a time. Where "pagination" tells of
/// more than came, it asks for them as well, and then answers as if all had come at once. One lost page is a failure.
class PagedRequest : public Net::JsonRequest
{
    Q_OBJECT

public:
    static Ptr get(const QString& name, const QUrl& url);

protected slots:
    /// Called when the first page has come.
    void emitSucceeded() override;

protected:
    void cancelJob() override;

private:
    PagedRequest(const QString& name, const QUrl& url);

    void requestRest(int pageSize, int total);
    Ptr createPage(int index, int size) const;
    void failWith(const JsonRequest& page);
    void joinPages();

    const QUrl m_url;
    QList<Ptr> m_pages; ///< all but the first
    shared_qobject_ptr<ConcurrentTask> m_rest;
};
