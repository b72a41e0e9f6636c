// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetJob.h"

#include <QIcon>
#include <QSet>

struct MetaEntry;

/// Loads the logos for a list of projects. They are cached on the disk, and in a pixmap cache that all lists share.
class ProjectLogos : public QObject
{
    Q_OBJECT

public:
    /// `cacheBase` is the folder in the download cache, and `placeholder` the name of a themed icon.
    explicit ProjectLogos(const QString& cacheBase, const QString& placeholder = "screenshot-placeholder")
        : m_cacheBase(cacheBase), m_placeholder(placeholder)
    {
    }
    ~ProjectLogos() override;

    const QString& cacheBase() const { return m_cacheBase; }

    /// Returns the logo, or the placeholder until it is loaded. A logo that failed to load is not requested again.
    QIcon find(const QString& url);
    /// Returns the path of the logo's file, or an empty string until the file is there.
    QString findFilePath(const QString& url);

signals:
    void loaded(const QString& url);

private:
    std::shared_ptr<MetaEntry> cacheEntryOf(const QString& url) const;
    void load(const QString& url);
    void read(const QString& url, const std::shared_ptr<MetaEntry>& entry, bool isFromCache);
    void show(const QString& url, const QPixmap& logo);

    const QString m_cacheBase;
    const QString m_placeholder;
    QSet<QString> m_missing; ///< URLs of logos that are loading or have failed
    QSet<QString> m_shown;
    NetJob::Ptr m_job;
};
