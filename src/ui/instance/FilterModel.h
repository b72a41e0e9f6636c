// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QCache>
#include <QDateTime>
#include <QIcon>
#include <QIdentityProxyModel>
#include <QSet>
#include <QThreadPool>
#include <QTimer>

/// Adds thumbnails to the screenshots in a `QFileSystemModel`, and hides the ".png" of their names.
class FilterModel : public QIdentityProxyModel
{
    Q_OBJECT

public:
    explicit FilterModel(QObject* parent = nullptr);
    ~FilterModel() override;

    /// One column, as "select all" in a list view selects every column.
    int columnCount(const QModelIndex& /*parent*/ = {}) const override { return 1; }
    /// Loads a thumbnail when it is first requested. Returns a placeholder until then.
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    /// Renames the file.
    bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;

public slots:
    /// Reloads the thumbnails of changed files. The old ones are shown until then.
    void refreshThumbnails();

private:
    /// Detects whether a file has changed.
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
    void storeThumbnail(const QString& path, const QImage& picture, const Version& version);
    void emitThumbnailsChanged();

    const QIcon m_placeholder;
    QCache<QString, Thumbnail> m_thumbnails; ///< by path; the least recently used are dropped
    QSet<QString> m_queued;
    QTimer m_updateTimer;
    bool m_isUpdatePending = false;
    QThreadPool m_threads; ///< the last member, as its destructor waits for work that uses the others
};
