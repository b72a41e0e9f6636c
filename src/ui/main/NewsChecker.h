// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetJob.h"

#include <QObject>

#include <memory>

class QDomElement;
class QNetworkAccessManager;

/// One item of the news.
struct NewsEntry
{
    QString title;
    QString content;
    QString link;
};

/// Fetches the news feed. An empty address means that there is none.
class NewsChecker : public QObject
{
    Q_OBJECT

public:
    NewsChecker(QNetworkAccessManager* network, QString feedUrl, QObject* parent = nullptr);

    void reloadNews();
    bool isLoadingNews() const { return bool(m_job); }
    /// Those of the last feed that could be read.
    QList<std::shared_ptr<NewsEntry>> getNewsEntries() const { return m_entries; }
    QString getLastLoadErrorMsg() const { return m_lastError; }

signals:
    void newsLoaded();
    void newsLoadingFailed(QString reason);

private:
    QNetworkAccessManager* const m_network;
    const QString m_feedUrl;
    QList<std::shared_ptr<NewsEntry>> m_entries;
    NetJob::Ptr m_job; ///< null when none is running
    QString m_lastError;
};
