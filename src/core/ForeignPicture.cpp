// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/ForeignPicture.h"

#include "core/GZip.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>
#include <QImageReader>
#include <QXmlStreamReader>

namespace {

using ForeignPicture::Formats;

constexpr qint64 maxPixels = 32 * 1024 * 1024; // 128 MiB as an image
constexpr qint64 maxDrawingSize = 8 * 1024 * 1024;
constexpr QSize usualDrawing(1024, 1024); // for a drawing without bounds

bool isAllowed(const QByteArray& format, Formats formats)
{
    static const QByteArrayList pixels = {"png", "jpeg", "gif", "webp", "ico", "cur", "bmp"};
    return formats == Formats::Png ? format == "png" : pixels.contains(format);
}

/// Empty when a reader may not go on with this file.
QSize allowedSize(QImageReader& reader, Formats formats)
{
    reader.setDecideFormatFromContent(true);
    const QSize size = isAllowed(reader.format(), formats) ? reader.size() : QSize();
    return !size.isEmpty() && qint64(size.width()) * size.height() <= maxPixels ? size : QSize();
}

QImage readPixels(QIODevice& device, Formats formats, const QSize& bounds)
{
    QImageReader reader(&device);
    const QSize size = allowedSize(reader, formats);
    if (size.isEmpty())
        return {};
    if (!bounds.isEmpty() && size != size.boundedTo(bounds))
        reader.setScaledSize(size.scaled(bounds, Qt::KeepAspectRatio).expandedTo({1, 1}));
    return reader.read();
}

/// Pictures within a drawing are read by Qt, which would take any format.
bool isHarmlessLink(QStringView link)
{
    link = link.trimmed();
    if (link.startsWith(u'#') || link.isEmpty())
        return true;
    if (!link.startsWith(u"data:"))
        return false;
    QByteArray data = QByteArray::fromBase64(link.mid(link.indexOf(u',') + 1).toLatin1());
    QBuffer buffer(&data);
    QImageReader reader(&buffer);
    return !allowedSize(reader, Formats::Pixels).isEmpty();
}

bool isHarmlessDrawing(const QByteArray& drawing)
{
    QXmlStreamReader reader(drawing);
    while (!reader.atEnd()) {
        if (reader.readNext() != QXmlStreamReader::StartElement || reader.name() != u"image")
            continue;
        for (const QXmlStreamAttribute& attribute : reader.attributes()) {
            if (attribute.name() == u"href" && !isHarmlessLink(attribute.value()))
                return false;
        }
    }
    return !reader.hasError();
}

/// The text of a drawing; empty when this is none, or may not be shown.
QByteArray drawingIn(const QByteArray& data)
{
    QByteArray drawing = data;
    if (data.startsWith("\x1f\x8b")) {
        drawing.clear();
        GZip::Unzipper().add(data, [&drawing](const QByteArray& block) {
            drawing += block;
            return drawing.size() <= maxDrawingSize;
        });
    }
    return drawing.size() <= maxDrawingSize && isHarmlessDrawing(drawing) ? drawing : QByteArray();
}

QImage readDrawing(const QByteArray& data, const QSize& bounds)
{
    QByteArray drawing = drawingIn(data);
    QBuffer buffer(&drawing);
    QImageReader reader(&buffer, "svg");
    const QSize size = drawing.isEmpty() ? QSize() : reader.size();
    if (size.isEmpty())
        return {};
    reader.setScaledSize(size.scaled(bounds.isEmpty() ? usualDrawing : bounds, Qt::KeepAspectRatio).expandedTo({1, 1}));
    return reader.read();
}

/// Reading some files never ends.
bool openFile(QFile& file)
{
    return QFileInfo(file).isFile() && file.open(QIODevice::ReadOnly);
}

} // namespace

QImage ForeignPicture::read(const QByteArray& data, Formats formats, const QSize& bounds)
{
    QBuffer buffer;
    buffer.setData(data);
    const QImage picture = readPixels(buffer, formats, bounds);
    return picture.isNull() && formats == Formats::AlsoDrawings ? readDrawing(data, bounds) : picture;
}

QImage ForeignPicture::readFile(const QString& path, Formats formats, const QSize& bounds)
{
    QFile file(path);
    if (!openFile(file))
        return {};
    const QImage picture = readPixels(file, formats, bounds);
    if (!picture.isNull() || formats != Formats::AlsoDrawings || file.size() > maxDrawingSize || !file.seek(0))
        return picture;
    return readDrawing(file.read(maxDrawingSize), bounds);
}

QSize ForeignPicture::sizeOfFile(const QString& path, Formats formats)
{
    QFile file(path);
    if (!openFile(file))
        return {};
    QImageReader reader(&file);
    const QSize size = allowedSize(reader, formats);
    if (!size.isEmpty() || formats != Formats::AlsoDrawings || file.size() > maxDrawingSize || !file.seek(0))
        return size;
    QByteArray drawing = drawingIn(file.read(maxDrawingSize));
    QBuffer buffer(&drawing);
    return drawing.isEmpty() ? QSize() : QImageReader(&buffer, "svg").size();
}

bool ForeignPicture::isHarmless(const QString& path)
{
    return !sizeOfFile(path, Formats::AlsoDrawings).isEmpty();
}
