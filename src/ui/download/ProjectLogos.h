// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetJob.h"

#include <QPixmap>
#include <QSet>

struct MetaEntry;

/// The logos of projects, for the rows of a list. They stay on the disk, and all lists share those that were shown
/// last.
class ProjectLogos : public QObject
{
    Q_OBJECT

public:
    /// `cacheBase` is their folder in the cache of downloaded files.
    explicit ProjectLogos(const QString& cacheBase) : m_cacheBase(cacheBase) {}
    ~ProjectLogos() override;

    const QString& cacheBase() const { return m_cacheBase; }

    /// Null until it is there. One that cannot be had is not asked for again.
    QPixmap find(const QString& url);
    /// The path of the picture; empty until it is there.
    QString findFile(const QString& url);

signals:
    void loaded(const QString& url);

private:
    std::shared_ptr<MetaEntry> entryOf(const QString& url) const;
    void load(const QString& url);
    void show(const QString& url, const QString& path);

    const QString m_cacheBase;
    QSet<QString> m_missing; ///< on their way, or not to be had
    QSet<QString> m_shown;
    NetJob::Ptr m_job;
};
