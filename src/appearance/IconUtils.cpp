// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/IconUtils.h"

#include "core/GZip.h"

#include <QDirIterator>
#include <QIconEngine>
#include <QImageReader>
#include <QPainter>
#include <QXmlStreamReader>

namespace {

const QStringList iconSuffixes = {"svg", "png", "ico", "gif", "jpg", "jpeg", "webp"};

/// A picture that is read when it is shown, and in that size. A QIcon of the file reads and keeps all of it: a thousand
/// pictures of 512 pixels take a gigabyte.
class PictureFile : public QIconEngine
{
public:
    /// A file may hold several pictures; `index` is the one to show.
    PictureFile(const QString& path, int index, const QSize& size) : m_path(path), m_index(index), m_size(size) {}

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override
    {
        painter->drawPixmap(rect, pixmap(rect.size() * painter->device()->devicePixelRatio(), mode, state));
    }
    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override
    {
        const QSize shown = actualSize(size, mode, state);
        if (shown.width() > m_readWidth) {
            QImageReader reader(m_path);
            reader.jumpToImage(m_index);
            reader.setScaledSize(shown);
            m_picture = QIcon(QPixmap::fromImageReader(&reader));
            m_readWidth = shown.width();
        }
        return m_picture.pixmap(shown, 1.0, mode, state);
    }
    QSize actualSize(const QSize& size, QIcon::Mode, QIcon::State) override
    {
        return m_size.scaled(size.boundedTo(m_size), Qt::KeepAspectRatio).expandedTo({1, 1});
    }
    QIconEngine* clone() const override { return new PictureFile(*this); }

private:
    QString m_path;
    int m_index;
    QSize m_size;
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
    return iconSuffixes.contains(suffix);
}

QString getIconFilter()
{
    return "(*." + iconSuffixes.join(" *.") + ')';
}

bool showsOtherFiles(const QString& picture)
{
    const bool isDrawing = QImageReader::imageFormat(picture).startsWith("svg") ||
                           QFileInfo(picture).suffix().startsWith("svg", Qt::CaseInsensitive); // Qt goes by either
    if (!isDrawing)
        return false;

    QFile file(picture);
    if (!file.open(QIODevice::ReadOnly))
        return true;
    const QByteArray content = file.readAll();
    QByteArray unzipped;
    QXmlStreamReader reader(GZip::unzip(content, unzipped) ? unzipped : content);
    while (!reader.atEnd()) {
        if (reader.readNext() != QXmlStreamReader::StartElement || reader.name() != u"image")
            continue;
        for (const QXmlStreamAttribute& attribute : reader.attributes()) {
            if (attribute.name() == u"href" && !attribute.value().trimmed().startsWith(u"data"))
                return true;
        }
    }
    return false;
}

QIcon pictureFrom(const QString& path)
{
    if (path.isEmpty() || showsOtherFiles(path))
        return {};
    QImageReader reader(path);
    QSize size = reader.size();
    if (size.isEmpty())
        return {};

    int largest = 0; // an .ico file holds a picture for each size
    for (int index = 1; reader.jumpToImage(index); ++index) {
        if (reader.size().width() > size.width()) {
            size = reader.size();
            largest = index;
        }
    }
    if (reader.format().startsWith("svg"))
        size.scale(1024, 1024, Qt::KeepAspectRatio); // drawn anew for each size
    return QIcon(new PictureFile(path, largest, size));
}

} // namespace IconUtils
