// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/NewsChecker.h"

#include "core/AppServices.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/NetJob.h"
#include "net/Sinks.h"
#include "tasks/WorkerTask.h"

#include <QDomDocument>
#include <QFile>
#include <QXmlStreamReader>

#include <utility>

namespace {

// Fetches the news feed into the metacache and reads it on a worker, as two jobs that follow each
// other in m_job. reloadNews starts the download, rssDownloadFinished puts the reading task in its
// place, and succeed or fail clears m_job and emits the result. m_job is therefore set during the
// whole process, which is how a second reload is turned away. The worker hands over plain values,
// from which the checker creates its entries in its own thread.
QString textOfFirst(const QDomElement& item, const QString& tag, const QString& otherwise)
{
    const QDomNodeList found = item.elementsByTagName(tag);
    return found.isEmpty() ? otherwise : found.at(0).toElement().text();
}

// Applies twice: as the limit of the download and as the most that is read from the cached file.
constexpr qint64 maxFeedSize = 8 * 1024 * 1024;
constexpr int maxArticles = 1000;    // more than anybody reads
constexpr int maxNestingDepth = 100; ///< reading takes longer with each level of nesting

// Carries an entry between threads as plain strings, since a NewsEntry is a QObject and bound to
// the thread that created it.
struct Article
{
    QString title;
    QString content;
    QString link;
};

// The result of readFeed. An empty error means success, even if there are no articles.
struct Feed
{
    QList<Article> articles;
    QString error;
};

/// Checks the XML, and raises an error for elements that are nested too deeply.
void validateXml(QXmlStreamReader& reader)
{
    int depth = 0;
    while (!reader.atEnd()) {
        const QXmlStreamReader::TokenType token = reader.readNext();
        // For "<a><b/></a>" the depth runs 1, 2, 1, 0, as an empty element also yields a start and
        // an end.
        depth += token == QXmlStreamReader::StartElement ? 1 : token == QXmlStreamReader::EndElement ? -1 : 0;
        // The error makes atEnd true and so ends the loop. readFeed sees it through hasError.
        if (depth > maxNestingDepth)
            reader.raiseError("Too many elements in each other.");
    }
}

/// Can be called on any thread. A missing file counts as a feed without articles.
Feed readFeed(const QString& path)
{
    QFile file(path);
    // The replacement is a valid document without entries. An empty text would be reported as an
    // XML error instead.
    const QByteArray text = file.open(QIODevice::ReadOnly | QIODevice::Text) ? file.read(maxFeedSize) : "<feed/>";
    QXmlStreamReader reader(text);
    reader.setNamespaceProcessing(false);
    validateXml(reader);
    Feed feed;
    QDomDocument document;
    // The reader is asked first, so the document tree is built only from text that passed
    // validateXml, including its limit on nesting.
    if (reader.hasError() || !document.setContent(text)) {
        feed.error = QString("Error parsing RSS feed XML. %1 at %2:%3.")
                         .arg(reader.errorString(), QString::number(reader.lineNumber()),
                              QString::number(reader.columnNumber()));
        return feed;
    }

    const QDomNodeList items = document.elementsByTagName("entry");
    // A feed with 1200 entries yields its first 1000, in the order of the document.
    for (int i = 0; i < std::min(items.size(), maxArticles); ++i) {
        NewsEntry entry;
        NewsEntry::fromXmlElement(items.at(i).toElement(), &entry);
        feed.articles.append({entry.title, entry.content, entry.link});
    }
    return feed;
}

} // namespace

NewsEntry::NewsEntry(QObject* parent) : NewsEntry(tr("Untitled"), tr("No content."), {}, parent) {}

NewsEntry::NewsEntry(QString title, QString content, QString link, QObject* parent)
    : QObject(parent), title(std::move(title)), content(std::move(content)), link(std::move(link))
{
}

bool NewsEntry::fromXmlElement(const QDomElement& element, NewsEntry* entry, QString* /*errorMessage*/)
{
    // Supplies the default texts. They replace missing elements only; an element that is there but
    // empty gives an empty text.
    const NewsEntry blank;
    entry->title = textOfFirst(element, "title", blank.title);
    entry->content = textOfFirst(element, "content", blank.content);
    entry->link = textOfFirst(element, "id", blank.link); // in an Atom feed, the id of an entry is its URL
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
    const auto request = Net::Download::makeCached(QUrl(m_feedUrl), m_cacheEntry, Net::NetRequest::AcceptLocalFiles);
    request->addValidator(new Net::SizeLimit(maxFeedSize));
    const auto job = makeShared<NetJob>("News RSS Feed", m_network);
    job->addNetAction(request);
    job->setAskRetry(false);
    // Connected before the start, as a result that arrives at once would otherwise be missed.
    connect(job.get(), &Task::succeeded, this, &NewsChecker::rssDownloadFinished);
    connect(job.get(), &Task::failed, this, &NewsChecker::rssDownloadFailed);
    m_job = job;
    m_job->start();
}

void NewsChecker::rssDownloadFinished()
{
    qDebug() << "Finished loading RSS feed.";
    const auto reading = makeShared<WorkerTask<Feed>>([path = m_cacheEntry->getFullPath()] { return readFeed(path); });
    // Captures a plain pointer, because a shared one inside the task's own connection would keep
    // the task alive. With the checker as context, the lambda runs in the checker's thread.
    connect(reading.get(), &Task::succeeded, this, [this, reading = reading.get()] {
        const Feed& feed = reading->result();
        if (!feed.error.isEmpty()) {
            fail(feed.error);
            return;
        }
        // Reached only with a readable feed, so the former entries survive a failed reload.
        m_entries.clear();
        for (const Article& article : feed.articles) {
            qDebug() << "Loaded news entry" << article.title;
            m_entries.append(std::make_shared<NewsEntry>(article.title, article.content, article.link));
        }
        succeed();
    });
    m_job = reading;
    m_job->start();
}

void NewsChecker::rssDownloadFailed(const QString& reason)
{
    fail(tr("Failed to load news RSS feed:\n%1").arg(reason));
}

void NewsChecker::succeed()
{
    m_lastError.clear();
    qDebug() << "News loading succeeded.";
    // Cleared before the signal, so that receivers find isLoadingNews false and may start a new
    // reload.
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
