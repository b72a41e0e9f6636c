// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetJob.h"

#include <QIcon>
#include <QSet>

struct MetaEntry;

/// The logos of projects, for the rows of a list. They stay on the disk, and all lists share those that were shown
/// last.
class ProjectLogos : public QObject
{
    Q_OBJECT

public:
    /// `cacheBase` is their folder in the cache of downloaded files, and `placeholder` a themed icon.
    explicit ProjectLogos(const QString& cacheBase, const QString& placeholder = "screenshot-placeholder")
        : m_cacheBase(cacheBase), m_placeholder(placeholder)
    {
    }
    ~ProjectLogos() override;

    const QString& cacheBase() const { return m_cacheBase; }

    /// The placeholder until the logo is there. A logo that cannot be had is not asked for again.
    QIcon find(const QString& url);
    /// The path of the picture; empty until it is there.
    QString findFile(const QString& url);

signals:
    void loaded(const QString& url);

private:
    std::shared_ptr<MetaEntry> entryOf(const QString& url) const;
    void load(const QString& url);
    void read(const QString& url, const QString& path);
    void show(const QString& url, const QPixmap& logo);

    const QString m_cacheBase;
    const QString m_placeholder;
    QSet<QString> m_missing; ///< on their way, or not to be had
    QSet<QString> m_shown;
    NetJob::Ptr m_job;
};
