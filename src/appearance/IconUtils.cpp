// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/IconUtils.h"

#include "appearance/PictureTask.h"
#include "core/ForeignPicture.h"

#include <QDirIterator>
#include <QIconEngine>
#include <QPainter>

namespace {

const QStringList iconSuffixes = {"svg", "png", "ico", "gif", "jpg", "jpeg", "webp"};
constexpr QSize svgIconSize(256, 256);

/// Reads a picture when it is shown, in the shown size. A plain `QIcon` would keep all of it in memory: a gigabyte for
/// a thousand pictures of 512 pixels.
class FileIconEngine : public QIconEngine
{
public:
    FileIconEngine(const QString& path, const QSize& size, bool isSvg) : m_path(path), m_size(size), m_isSvg(isSvg) {}

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override
    {
        painter->drawPixmap(rect, pixmap(rect.size() * painter->device()->devicePixelRatio(), mode, state));
    }
    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override
    {
        const QSize shown = actualSize(size, mode, state);
        if (shown.width() > m_readWidth) {
            const int longest = qMax(shown.width(), shown.height());
            // A malicious SVG can be quick to paint in one size and take hours in another, so only one is ever painted.
            const QImage picture =
                PictureTask::readWithTimeout(m_path, m_isSvg ? svgIconSize : QSize(longest, longest));
            // Rounding can make the picture a pixel larger.
            m_picture = QIcon(QPixmap::fromImage(
                picture.isNull() ? picture : picture.scaled(shown, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)));
            m_readWidth = picture.isNull() ? m_size.width() : shown.width();
        }
        return m_picture.pixmap(shown, 1.0, mode, state);
    }
    QSize actualSize(const QSize& size, QIcon::Mode, QIcon::State) override
    {
        return m_size.scaled(size.boundedTo(m_size), Qt::KeepAspectRatio).expandedTo({1, 1});
    }
    QIconEngine* clone() const override { return new FileIconEngine(*this); }

private:
    QString m_path;
    QSize m_size;
    bool m_isSvg;
    QIcon m_picture;
    int m_readWidth = 0;
};

} // namespace

namespace IconUtils {

QString findBestIconIn(const QString& folder, const QString& name)
{
    for (QDirIterator files(folder, QDir::Files); files.hasNext();) {
        const QFileInfo file = files.nextFileInfo();
        if ((file.completeBaseName() == name || file.fileName() == name) && isIconSuffix(file.suffix()))
            return file.absoluteFilePath();
    }
    return {};
}

bool isIconSuffix(const QString& suffix)
{
    return iconSuffixes.contains(suffix, Qt::CaseInsensitive);
}

QString getIconFilter()
{
    return "(*." + iconSuffixes.join(" *.") + ')';
}

QIcon iconFromFile(const QString& path)
{
    using namespace ForeignPicture;
    QSize size = sizeOfFile(path);
    const bool isSvg = size.isEmpty();
    if (isSvg) {
        size = sizeOfFile(path, Formats::WithSvg);
        if (size.isEmpty())
            return {};
        size.scale(svgIconSize, Qt::KeepAspectRatio);
    }
    return QIcon(new FileIconEngine(path, size, isSvg));
}

} // namespace IconUtils
