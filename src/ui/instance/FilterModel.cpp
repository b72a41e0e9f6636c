// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/FilterModel.h"

#include "core/FileSystem.h"
#include "core/ForeignPicture.h"

#include <QFileSystemModel>
#include <QPainter>

using namespace std::chrono_literals;

namespace {

// Gives the files of a `QFileSystemModel` a small picture as their icon. `data` looks the path up
// in a cache and queues a job for a missing one. A pool thread decodes the file, then hands the
// image back to the model's thread, where `storeThumbnail` caches it and has the view told. The
// cache and the set of queued paths are used only on the model's thread, so they need no lock.
constexpr int thumbnailSize = 256;
// A thumbnail takes 256 x 256 pixels of 4 bytes, so a full cache holds about 128 MiB.
constexpr int maxThumbnails = 512; // of 256 KiB each
constexpr auto updateInterval = 100ms;
const QString hiddenSuffix = ".png";

/// Returns a null image when the file is no picture, or takes too long to read.
QImage makeThumbnail(const QString& path)
{
    const QSize bounds(thumbnailSize, thumbnailSize);
    const QImage picture = ForeignPicture::readFile(path, ForeignPicture::Formats::Png, bounds);
    if (picture.isNull())
        return {};

    // Fits the picture into the square, then centres it. 1920x1080 becomes 256x144 at (0, 56).
    // 4000x1 would become 256x0, so each side is kept at 1 or more.
    const QSize scaled = picture.size().scaled(bounds, Qt::KeepAspectRatio).expandedTo({1, 1});
    QImage thumbnail(thumbnailSize, thumbnailSize, QImage::Format_ARGB32_Premultiplied);
    thumbnail.fill(Qt::transparent);
    const QPoint corner((thumbnailSize - scaled.width()) / 2, (thumbnailSize - scaled.height()) / 2);
    QPainter(&thumbnail).drawImage(QRect(corner, scaled), picture);
    return thumbnail;
}

} // namespace

FilterModel::Version::Version(const QString& path)
{
    const QFileInfo file(path);
    written = file.lastModified();
    size = file.size();
}

FilterModel::FilterModel(QObject* parent)
    : QIdentityProxyModel(parent)
    , m_placeholder(QIcon::fromTheme("screenshot-placeholder"))
    , m_thumbnails(maxThumbnails)
{
    m_threads.setMaxThreadCount(4);
    m_updateTimer.setSingleShot(true);
    m_updateTimer.setInterval(updateInterval);
    connect(&m_updateTimer, &QTimer::timeout, this, [this] {
        if (m_isUpdatePending)
            emitThumbnailsChanged();
    });
}

FilterModel::~FilterModel()
{
    // Drops the jobs that have not started, so only running ones, at most four, are waited for.
    m_threads.clear();
    if (!m_threads.waitForDone(500))
        qDebug() << "Thumbnail pool took longer than 500ms to finish";
}

QVariant FilterModel::data(const QModelIndex& index, int role) const
{
    if (role == Qt::DecorationRole) {
        const QString path = index.data(QFileSystemModel::FilePathRole).toString();
        if (const Thumbnail* thumbnail = m_thumbnails.object(path))
            return thumbnail->icon;
        // `data` is const, but a request has to change the queue.
        const_cast<FilterModel*>(this)->queueThumbnail(path);
        return m_placeholder;
    }
    const QVariant value = QIdentityProxyModel::data(index, role);
    if (role != Qt::DisplayRole && role != Qt::EditRole)
        return value;
    const QString name = value.toString();
    // The editor gets the short name too, and `setData` puts the suffix back. The comparison is
    // case-sensitive, so "a.PNG" is shown whole.
    return name.endsWith(hiddenSuffix) ? name.chopped(hiddenSuffix.size()) : name;
}

bool FilterModel::setData(const QModelIndex& index, const QVariant& value, int role)
{
    auto* files = qobject_cast<QFileSystemModel*>(sourceModel());
    const QString name = value.toString() + hiddenSuffix;
    // An empty input becomes ".png" and is refused here because of its leading dot.
    if (!files || role != Qt::EditRole || !FS::isFileName(name) || name.startsWith('.')) // no list shows hidden files
        return false;
    if (value == index.data(role))
        return true;
    // Makes the list sort the new name into its place.
    files->setNameFilterDisables(true);
    files->setNameFilterDisables(false);
    const QString oldPath = index.data(QFileSystemModel::FilePathRole).toString();
    if (!QIdentityProxyModel::setData(index, name, role))
        return false;
    // Moves the picture to the new path, so that a rename does not load it again. The old path has
    // to be read before the rename.
    if (Thumbnail* thumbnail = m_thumbnails.take(oldPath))
        m_thumbnails.insert(index.data(QFileSystemModel::FilePathRole).toString(), thumbnail);
    return true;
}

void FilterModel::refreshThumbnails()
{
    // `keys` returns a copy, so entries can be removed inside the loop.
    for (const QString& path : m_thumbnails.keys()) {
        const Version version(path);
        if (!version.written.isValid())
            m_thumbnails.remove(path); // a new file of this name is another picture
        else if (version != m_thumbnails.object(path)->version)
            queueThumbnail(path);
    }
}

void FilterModel::queueThumbnail(const QString& path)
{
    // A path stays in the set until its result is stored, so repeated paints start one job.
    if (m_queued.contains(path))
        return;
    m_queued.insert(path);
    const auto work = [this, path] {
        // Read before the picture: if the file changes during decoding, this version is the older
        // one, and `storeThumbnail` notices the difference.
        const Version version(path);
        const QImage picture = makeThumbnail(path);
        QMetaObject::invokeMethod(this, [=, this] { storeThumbnail(path, picture, version); });
    };
    // Newer requests have priority, as the player has scrolled to those pictures last.
    m_threads.start(work, int(std::chrono::steady_clock::now().time_since_epoch() / 100ms));
}

void FilterModel::storeThumbnail(const QString& path, const QImage& picture, const Version& version)
{
    // Has to come before the version check below, or `queueThumbnail` would ignore the new
    // request.
    m_queued.remove(path);
    if (picture.isNull())
        qDebug() << "Error loading screenshot (perhaps too large?):" << path;
    // A failure is cached as well. Otherwise each paint would try the unreadable file again.
    const QIcon icon = picture.isNull() ? m_placeholder : QIcon(QPixmap::fromImage(picture));
    m_thumbnails.insert(path, new Thumbnail{icon, version});
    if (version != Version(path)) // the file has changed
        queueThumbnail(path);
    emitThumbnailsChanged();
}

/// Emits `dataChanged` for several thumbnails at a time, as the view then requests all visible ones.
void FilterModel::emitThumbnailsChanged()
{
    // Limits the signals to one per interval. With results after 0, 20 and 60 ms, the first is
    // announced at once, and the other two together by the timer at 100 ms.
    m_isUpdatePending = m_updateTimer.isActive();
    if (m_isUpdatePending)
        return;
    m_updateTimer.start();
    const auto* files = qobject_cast<QFileSystemModel*>(sourceModel());
    const QModelIndex folder = mapFromSource(files->index(files->rootPath()));
    if (const int count = rowCount(folder); count > 0)
        emit dataChanged(index(0, 0, folder), index(count - 1, 0, folder), {Qt::DecorationRole});
}
