// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/PagedRequest.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "net/Download.h"
#include "tasks/ConcurrentTask.h"

#include <QJsonArray>
#include <QSet>
#include <QUrlQuery>

namespace {

// Fetches a list in pages and presents it as one answer. When the first page has arrived,
// emitSucceeded() compares its size with the total; if entries are left, a ConcurrentTask runs one
// request for each further page, and joinPages() merges them into m_answer before the base class
// reports success. A page that fails ends the whole request through failWith().
constexpr qint64 maxEntries = 10'000; // the service refuses requests beyond this

} // namespace

PagedRequest::Ptr PagedRequest::get(const QString& name, const QUrl& url)
{
    return Ptr(new PagedRequest(name, url));
}

PagedRequest::PagedRequest(const QString& name, const QUrl& url)
    : JsonRequest(name, Net::Download::makeByteArray(url)), m_url(url)
{
}

void PagedRequest::emitSucceeded()
{
    const int count = int(m_answer["data"].toArray().size());
    const int total = int(std::min(m_answer["pagination"]["totalCount"].toInteger(), maxEntries));
    // The size of the first page becomes the step of the loop that requests the others, so it must
    // not be 0. With 50 of 120 entries, the requests start at 50 and 100, and the last asks for
    // 20.
    if (count > 0 && count < total)
        requestRemainingPages(count, total);
    else
        JsonRequest::emitSucceeded();
}

void PagedRequest::requestRemainingPages(int pageSize, int total)
{
    // Each page may ask the player to retry, so only one runs at a time.
    const int width = m_asksRetry ? 1 : AppServices::instance()->settings()->get("NumberOfConcurrentDownloads").toInt();
    m_remainingPages = makeShared<ConcurrentTask>(objectName(), width);
    for (int index = pageSize; index < total; index += pageSize) {
        const Ptr page = createPage(index, std::min(pageSize, total - index));
        connect(page.get(), &Task::failed, this, [this, page = page.get()] { failWith(*page); });
        connect(page.get(), &Task::succeeded, this, [this, page = page.get()] {
            const QJsonValue first = page->answer()["data"][0];
            if (first.isUndefined() || first == m_answer["data"][0]) // the list is shorter than the service says
                m_remainingPages->clear();
        });
        m_pages.append(page);
        m_remainingPages->addTask(page);
    }
    connect(m_remainingPages.get(), &Task::progress, this, &Task::setProgress);
    connect(m_remainingPages.get(), &Task::succeeded, this, &PagedRequest::joinPages);
    m_remainingPages->start();
}

PagedRequest::Ptr PagedRequest::createPage(int index, int size) const
{
    QUrlQuery query(m_url);
    // addQueryItem() doesn't replace an existing item, so the old size has to go first.
    query.removeQueryItem("pageSize");
    query.addQueryItem("pageSize", QString::number(size));
    query.addQueryItem("index", QString::number(index));
    QUrl url = m_url;
    url.setQuery(query);
    // This is a plain JsonRequest, so a page doesn't start requests for further pages itself.
    const Ptr page = JsonRequest::get(objectName(), url);
    page->addHeaders(std::make_unique<Net::ApiHeaderProxy>());
    page->setAskRetry(m_asksRetry);
    return page;
}

void PagedRequest::failWith(const JsonRequest& page)
{
    // Status and reason are copied before cancelJob(), which clears m_pages and may destroy the
    // page.
    m_statusCode = page.statusCode();
    const QString reason = page.failReason();
    cancelJob();
    emitFailed(reason);
}

void PagedRequest::cancelJob()
{
    if (m_remainingPages) {
        // Disconnected before the abort, so that signals sent by the stopping task no longer reach
        // this request.
        m_remainingPages->disconnect(this);
        m_remainingPages->abort();
        m_remainingPages.reset();
        m_pages.clear();
    }
    JsonRequest::cancelJob();
}

/// Joins the pages without duplicates: a file published meanwhile moves others to the next page.
void PagedRequest::joinPages()
{
    QJsonArray all;
    QSet<qint64> ids;
    const auto add = [&all, &ids](const QJsonDocument& page) {
        for (const QJsonValue& entry : page["data"].toArray()) {
            const qint64 id = entry["id"].toInteger();
            if (!ids.contains(id))
                all.append(entry);
            ids.insert(id);
        }
    };
    // Pages are added by index, not in the order of their arrival. Of entries with the same id,
    // the first one stays.
    add(m_answer);
    for (const Ptr& page : std::as_const(m_pages))
        add(page->answer());
    m_pages.clear();
    m_remainingPages.reset();
    // Only "data" is kept, so users of the joined answer find no "pagination" in it.
    m_answer = QJsonDocument(QJsonObject{{"data", all}});
    JsonRequest::emitSucceeded();
}
