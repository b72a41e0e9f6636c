// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QObject>

#include <memory>

class QDomElement;
class QNetworkAccessManager;
struct MetaEntry;

/// One item of the news.
class NewsEntry : public QObject
{
    Q_OBJECT

public:
    explicit NewsEntry(QObject* parent = nullptr);
    NewsEntry(QString title, QString content, QString link, QObject* parent = nullptr);

    /// Reads an entry of the feed. Always succeeds, as missing elements get default texts.
    static bool fromXmlElement(const QDomElement& element, NewsEntry* entry, QString* errorMessage = nullptr);

    QString title;
    QString content; ///< HTML or plain text
    QString link;    ///< may be empty
};

/// Downloads the news feed. Does nothing if `feedUrl` is empty.
class NewsChecker : public QObject
{
    Q_OBJECT

public:
    NewsChecker(QNetworkAccessManager* network, QString feedUrl, QObject* parent = nullptr);

    void reloadNews();
    bool isLoadingNews() const { return bool(m_job); }
    /// Returns the entries of the last feed that could be read.
    QList<std::shared_ptr<NewsEntry>> getNewsEntries() const { return m_entries; }
    /// Empty after a success.
    QString getLastLoadErrorMsg() const { return m_lastError; }

signals:
    void newsLoaded();
    void newsLoadingFailed(QString reason);

private slots:
    void rssDownloadFinished();
    void rssDownloadFailed(const QString& reason);

private:
    void succeed();
    void fail(const QString& reason);

    QNetworkAccessManager* const m_network;
    const QString m_feedUrl;
    std::shared_ptr<MetaEntry> m_cacheEntry;
    QList<std::shared_ptr<NewsEntry>> m_entries;
    Task::Ptr m_job; ///< downloads the feed, then reads it. Null when none is running
    QString m_lastError;
};
