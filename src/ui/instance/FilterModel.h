// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QCache>
#include <QDateTime>
#include <QIcon>
#include <QIdentityProxyModel>
#include <QSet>
#include <QThreadPool>
#include <QTimer>

/// The screenshots in a `QFileSystemModel`, with their pictures and without ".png" behind their names.
class FilterModel : public QIdentityProxyModel
{
    Q_OBJECT

public:
    explicit FilterModel(QObject* parent = nullptr);
    ~FilterModel() override;

    /// A list view selects all columns when it selects all.
    int columnCount(const QModelIndex& /*parent*/ = {}) const override { return 1; }
    /// A picture is read when it is first asked for. Until then an icon stands in.
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    /// Renames the file.
    bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;

public slots:
    /// Files have changed: reads their pictures again. The old ones stay until then.
    void refreshThumbnails();

private:
    /// Tells whether a file is still the same.
    struct Version
    {
        explicit Version(const QString& path);
        bool operator==(const Version&) const = default;

        QDateTime written; ///< invalid when there is no such file
        qint64 size;
    };
    struct Thumbnail
    {
        QIcon icon;
        Version version;
    };

    void queueThumbnail(const QString& path);
    void takeThumbnail(const QString& path, const QImage& picture, const Version& version);
    void announce();

    const QIcon m_placeholder;
    QCache<QString, Thumbnail> m_thumbnails; ///< by path; those that were not asked for lately go
    QSet<QString> m_queued;
    QTimer m_pause;
    bool m_hasNews = false;
    QThreadPool m_threads; ///< the last member: its end waits for work that uses the others
};
