// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/NewsChecker.h"

#include "core/AppServices.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"

#include <QDomDocument>
#include <QFile>

#include <utility>

namespace {

QString textOfFirst(const QDomElement& item, const QString& tag, const QString& otherwise)
{
    const QDomNodeList found = item.elementsByTagName(tag);
    return found.isEmpty() ? otherwise : found.at(0).toElement().text();
}

} // namespace

NewsEntry::NewsEntry(QObject* parent) : NewsEntry(tr("Untitled"), tr("No content."), {}, parent) {}

NewsEntry::NewsEntry(QString title, QString content, QString link, QObject* parent)
    : QObject(parent), title(std::move(title)), content(std::move(content)), link(std::move(link))
{
}

bool NewsEntry::fromXmlElement(const QDomElement& element, NewsEntry* entry, QString* /*errorMessage*/)
{
    const NewsEntry blank;
    entry->title = textOfFirst(element, "title", blank.title);
    entry->content = textOfFirst(element, "content", blank.content);
    entry->link = textOfFirst(element, "id", blank.link); // an Atom feed, where the id of an item is its address
    return true;
}

NewsChecker::NewsChecker(QNetworkAccessManager* network, QString feedUrl, QObject* parent)
    : QObject(parent), m_network(network), m_feedUrl(std::move(feedUrl))
{
}

void NewsChecker::reloadNews()
{
    if (m_feedUrl.isEmpty())
        return;
    if (isLoadingNews()) {
        qDebug() << "Ignored request to reload news. Currently reloading already.";
        return;
    }

    m_cacheEntry = AppServices::instance()->metacache()->entryOfLink("feed", QUrl(m_feedUrl));
    qDebug() << "Reloading news.";
    m_job = makeShared<NetJob>("News RSS Feed", m_network);
    m_job->addNetAction(Net::Download::makeCached(QUrl(m_feedUrl), m_cacheEntry, Net::NetRequest::AcceptLocalFiles));
    m_job->setAskRetry(false);
    connect(m_job.get(), &Task::succeeded, this, &NewsChecker::rssDownloadFinished);
    connect(m_job.get(), &Task::failed, this, &NewsChecker::rssDownloadFailed);
    m_job->start();
}

void NewsChecker::rssDownloadFinished()
{
    qDebug() << "Finished loading RSS feed.";
    QDomDocument feed;
    QFile file(m_cacheEntry->getFullPath());
    if (file.open(QIODevice::ReadOnly | QIODevice::Text)) {
        QString error = "Unknown error.";
        int line = -1;
        int column = -1;
        if (!feed.setContent(file.readAll(), false, &error, &line, &column)) {
            fail(QString("Error parsing RSS feed XML. %1 at %2:%3.")
                     .arg(error, QString::number(line), QString::number(column)));
            return;
        }
    }

    m_entries.clear();
    const QDomNodeList items = feed.elementsByTagName("entry");
    for (int i = 0; i < items.size(); ++i) {
        const auto entry = std::make_shared<NewsEntry>();
        NewsEntry::fromXmlElement(items.at(i).toElement(), entry.get());
        qDebug() << "Loaded news entry" << entry->title;
        m_entries.append(entry);
    }
    succeed();
}

void NewsChecker::rssDownloadFailed(const QString& reason)
{
    fail(tr("Failed to load news RSS feed:\n%1").arg(reason));
}

void NewsChecker::succeed()
{
    m_lastError.clear();
    qDebug() << "News loading succeeded.";
    m_job.reset();
    emit newsLoaded();
}

void NewsChecker::fail(const QString& reason)
{
    m_lastError = reason;
    qDebug() << "Failed to load news:" << reason;
    m_job.reset();
    emit newsLoadingFailed(reason);
}
