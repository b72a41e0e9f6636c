// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/ForeignPicture.h"

#include "core/GZip.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>
#include <QImageReader>
#include <QMovie>
#include <QStringDecoder>
#include <QXmlStreamReader>

#include <cmath>
#include <optional>
#include <utility>

namespace {

using ForeignPicture::Formats;

constexpr qint64 maxPixels = 32 * 1024 * 1024; // 128 MiB as an image
constexpr qint64 maxPixelsOfPng = 100'000'000; // PNGs are scaled row by row, and never whole in memory
constexpr qint64 maxPixelsOfJpeg = 68'000'000; // lower, as some need more memory; photos of phones have 64 million
constexpr qint64 maxSvgBytes = 8 * 1024 * 1024;
constexpr qint64 maxPaintCost = 10'000'000'000; // pixels times elements of an SVG: takes half a minute
constexpr QSize defaultSvgSize(1024, 1024);     // for an SVG without bounds
constexpr char gzipMagic[] = "\x1f\x8b";

bool isAllowed(const QByteArray& format, Formats formats)
{
    // Without MNG: Qt never returns from some of them.
    static const QByteArrayList pixels = {"png",  "jpeg", "gif", "webp", "ico",  "cur",  "bmp",
                                          "icns", "tiff", "tga", "pbm",  "pgm",  "ppm",  "xbm",
                                          "xpm",  "wbmp", "jp2", "heic", "heif", "avif", "jxl"};
    return formats == Formats::Png ? format == "png" : pixels.contains(format);
}

qint64 pixelCount(const QSize& size)
{
    return qint64(size.width()) * size.height();
}

/// Reads the size from the header: Qt returns that of the first frame, which may be smaller.
QSize sizeOfGif(QIODevice& device)
{
    const QByteArray head = device.peek(10);
    const auto number = [&head](int at) { return uchar(head[at]) + 256 * uchar(head[at + 1]); };
    return head.size() == 10 ? QSize(number(6), number(8)) : QSize();
}

/// Qt unpacks the texts of a PNG even to read its size: 8 MB from each 8 KB. Icon files contain PNGs, too.
bool hasTooManyTextChunks(QIODevice& device)
{
    constexpr int maxTexts = 10;
    constexpr qint64 blockSize = 64 * 1024;
    constexpr qint64 overlap = 3; // a name can be cut by the end of a block
    qsizetype texts = 0;
    for (QByteArray block; (block = device.peek(blockSize)).size() > overlap; device.skip(blockSize - overlap))
        texts += block.count("zTXt") + block.count("iTXt");
    device.seek(0);
    return texts > maxTexts;
}

/// Selects the largest picture of an icon file for reading, and returns its size.
QSize selectLargest(QImageReader& reader)
{
    constexpr int maxPictures = 64;
    QSize size = reader.size();
    if (!size.isValid()) { // some formats must be decoded to get the size; Qt limits their memory
        QIODevice* const device = reader.device();
        size = reader.read().size();
        device->seek(0);
        reader.setDevice(device);
        return size;
    }
    int largest = 0;
    int count = 1;
    for (; count < maxPictures && reader.jumpToImage(count); ++count) {
        if (reader.size().width() > size.width()) {
            size = reader.size();
            largest = count;
        }
    }
    if (count > 1)
        reader.jumpToImage(largest);
    return size;
}

/// Returns the size of the picture, or an empty one if it must not be read.
QSize sizeIfAllowed(QImageReader& reader, Formats formats)
{
    static const QMap<QByteArray, qint64> limits{{"png", maxPixelsOfPng}, {"jpeg", maxPixelsOfJpeg}};
    reader.setDecideFormatFromContent(true);
    const QByteArray format = reader.format();
    if (!isAllowed(format, formats) || hasTooManyTextChunks(*reader.device()))
        return {};
    const QSize size = format == "gif" ? sizeOfGif(*reader.device()) : selectLargest(reader);
    return !size.isEmpty() && pixelCount(size) <= limits.value(format, maxPixels) ? size : QSize();
}

QImage readPixels(QIODevice& device, Formats formats, const QSize& bounds)
{
    QImageReader reader(&device);
    const QSize size = sizeIfAllowed(reader, formats);
    const bool fits = bounds.isEmpty() || size == size.boundedTo(bounds);
    const QSize shown = fits ? size : size.scaled(bounds, Qt::KeepAspectRatio).expandedTo({1, 1});
    if (size.isEmpty() || pixelCount(shown) > maxPixels)
        return {};
    if (shown != size)
        reader.setScaledSize(shown);
    return reader.read();
}

/// Parsing time grows with the square of an element's attributes. Counts quotes, of which each attribute has two, even
/// where the DOCTYPE adds attributes to all elements.
bool hasTooManyAttributes(const QByteArray& drawing)
{
    constexpr int maxQuotes = 2000;
    const auto encoding = QStringConverter::encodingForData(drawing, u'<');
    const QString text = QStringDecoder(encoding.value_or(QStringConverter::Utf8)).decode(drawing);
    int quotes = 0;
    for (auto letter = text.cbegin(); letter != text.cend(); ++letter) {
        if (*letter == u'<' && letter + 1 != text.cend() && letter[1] != u'!')
            quotes = 0;
        else if ((*letter == u'"' || *letter == u'\'') && ++quotes > maxQuotes)
            return true;
    }
    return false;
}

/// Checks an SVG before Qt reads it. Qt loads every file that an SVG refers to, keeps all embedded pictures in memory,
/// and paints reused parts as often as the SVG says.
class SvgCheck
{
public:
    explicit SvgCheck(qint64 maxPixels = ::maxPixels, bool isEmbedded = false)
        : m_pixelsLeft(maxPixels), m_isEmbedded(isEmbedded)
    {
    }

    /// True also for a malformed SVG, as Qt stops reading at the same place.
    bool isHarmless(const QByteArray& drawing)
    {
        if (hasTooManyAttributes(drawing))
            return false;
        bool isStyle = false;
        qint64 styles = 0; // characters of CSS rules, which are all tried for each element
        QXmlStreamReader reader(drawing);
        reader.setNamespaceProcessing(false); // like Qt, which accepts "image" with any prefix
        while (!reader.atEnd()) {
            const QXmlStreamReader::TokenType token = reader.readNext();
            if (token == QXmlStreamReader::ProcessingInstruction) {
                if (reader.processingInstructionTarget() == u"xml-stylesheet")
                    return false;
            } else if (token == QXmlStreamReader::Characters) {
                if (isStyle)
                    styles += reader.text().size();
                else
                    addPoints(reader.text().size() * m_pointsOfLetter);
            } else if (token == QXmlStreamReader::StartElement) {
                isStyle = reader.name() == u"style";
                if (++m_depth > maxDepth || !addElement(reader))
                    return false;
            } else if (token == QXmlStreamReader::EndElement) {
                --m_depth;
                while (m_openParts.last().depth > m_depth)
                    m_openParts.removeLast();
            }
        }
        return countPainted() <= maxElements && styles * m_parts[{}].elements <= maxStyling;
    }

    /// The number of painted elements. Beyond `maxElements`, it is only a lower limit.
    int countPainted(const QString& id = {}, int depth = 0) const
    {
        if (depth > 50) // drawing programs nest copies, but not this deeply
            return maxElements + 1;
        const Part part = m_parts.value(id);
        int count = int(std::min<qint64>(part.elements + part.points / pointsOfElement, maxElements + 1));
        for (const QString& used : part.uses) {
            if (count > maxElements)
                break;
            count += countPainted(used, depth + 1);
        }
        return count;
    }

private:
    static constexpr int maxDepth = 100;
    static constexpr int maxElements = 20'000;
    static constexpr int pointsOfElement = 30; // some icons have 460,000 points
    static constexpr qint64 maxStyling = 1'000'000'000;

    struct Part
    {
        int elements = 0;
        qint64 points = 0; ///< of paths, plus letters of texts
        QStringList uses;  ///< ids of parts that this one reuses
    };
    struct OpenPart
    {
        QString id;
        int depth;
    };

    bool addElement(const QXmlStreamReader& reader)
    {
        QString used;
        qint64 points = 0;
        for (const QXmlStreamAttribute& attribute : reader.attributes()) {
            if (attribute.name() == u"id")
                m_openParts.append({attribute.value().toString(), m_depth});
            else if (attribute.name() == u"d" || attribute.name() == u"points")
                points += estimatePointCount(attribute.value());
            else if (attribute.name() != u"href")
                continue;
            else if (reader.name() == u"use")
                used = attribute.value().mid(1).toString(); // after the "#"
            else if (reader.name() == u"image" && !isHarmlessPicture(attribute.value().trimmed()))
                return false;
        }
        for (const OpenPart& open : std::as_const(m_openParts)) {
            Part& part = m_parts[open.id];
            ++part.elements;
            if (!used.isEmpty())
                part.uses.append(used);
        }
        addPoints(points);
        if (reader.name().endsWith(u"glyph"))
            m_pointsOfLetter = std::max(m_pointsOfLetter, points);
        return m_parts[{}].elements <= maxElements;
    }

    /// Counts the characters between the numbers, about two for each point.
    static qint64 estimatePointCount(QStringView line)
    {
        return std::count_if(line.begin(), line.end(), [](QChar sign) { return !sign.isDigit(); });
    }

    void addPoints(qint64 count)
    {
        for (const OpenPart& open : std::as_const(m_openParts))
            m_parts[open.id].points += count;
    }

    bool isHarmlessPicture(QStringView link)
    {
        if (!link.startsWith(u"data:", Qt::CaseInsensitive))
            return link.isEmpty();
        const QStringView mark = u"base64,";
        const qsizetype start = link.lastIndexOf(mark); // Qt takes the last one, and shows no other data
        if (start < 0)
            return true;
        QByteArray data = QByteArray::fromBase64(link.mid(start + mark.size()).toLatin1());
        constexpr int maxScans = 200; // a JPEG can make Qt go through a large picture thousands of times
        if (data.count("\xff\xda") > maxScans)
            return false;
        QBuffer buffer(&data);
        QImageReader reader(&buffer);
        if (const QSize size = sizeIfAllowed(reader, Formats::Pixels); !size.isEmpty()) {
            m_pixelsLeft -= pixelCount(size);
            return m_pixelsLeft >= 0;
        }
        const QByteArray format = reader.format();
        const bool isRefused = !format.isEmpty() && !format.startsWith("svg");
        SvgCheck inside(m_pixelsLeft, true);
        if (isRefused || m_isEmbedded || data.startsWith(gzipMagic) || !inside.isHarmless(data))
            return false;
        m_pixelsLeft = inside.m_pixelsLeft - pixelCount(reader.size()) * (1 + inside.countPainted() / 50);
        return m_pixelsLeft >= 0;
    }

    QHash<QString, Part> m_parts; ///< by id; the whole drawing has an empty one
    QList<OpenPart> m_openParts{{{}, 0}};
    int m_depth = 0;
    qint64 m_pointsOfLetter = 1; ///< more with an embedded font
    qint64 m_pixelsLeft;
    const bool m_isEmbedded;
};

struct Drawing
{
    QByteArray text;
    int elements;
};

/// Returns the unzipped SVG, or nullopt if it must not be shown.
std::optional<Drawing> unzipSafeSvg(const QByteArray& data)
{
    QByteArray drawing = data;
    if (data.startsWith(gzipMagic)) {
        drawing.clear();
        GZip::Unzipper(GZip::Unzipper::AllMembers).add(data, [&drawing](const QByteArray& block) {
            drawing += block;
            return drawing.size() <= maxSvgBytes;
        });
    }
    SvgCheck check;
    if (drawing.size() > maxSvgBytes || !check.isHarmless(drawing))
        return {};
    return Drawing{drawing, check.countPainted()};
}

QImage readSvg(const QByteArray& data, const QSize& bounds)
{
    std::optional<Drawing> drawing = unzipSafeSvg(data);
    if (!drawing)
        return {};
    QBuffer buffer(&drawing->text);
    QImageReader reader(&buffer, "svg");
    const QSize size = reader.size();
    if (size.isEmpty())
        return {};
    QSize shown = size.scaled(bounds.isEmpty() ? defaultSvgSize : bounds, Qt::KeepAspectRatio);
    if (const double painted = double(pixelCount(shown)) * drawing->elements; painted > maxPaintCost)
        shown *= std::sqrt(maxPaintCost / painted);
    reader.setScaledSize(shown.expandedTo({1, 1}));
    return reader.read();
}

QSize sizeOfSvg(const QByteArray& data)
{
    std::optional<Drawing> drawing = unzipSafeSvg(data);
    if (!drawing)
        return {};
    QBuffer buffer(&drawing->text);
    return QImageReader(&buffer, "svg").size();
}

/// Opens only regular files, as reading a pipe or device may never end.
bool openRegularFile(QFile& file)
{
    return QFileInfo(file).isFile() && file.open(QIODevice::ReadOnly);
}

} // namespace

QImage ForeignPicture::read(const QByteArray& data, Formats formats, const QSize& bounds)
{
    QBuffer buffer;
    buffer.setData(data);
    const QImage picture = readPixels(buffer, formats, bounds);
    return picture.isNull() && formats == Formats::WithSvg ? readSvg(data, bounds) : picture;
}

QImage ForeignPicture::readFile(const QString& path, Formats formats, const QSize& bounds)
{
    QFile file(path);
    if (!openRegularFile(file))
        return {};
    const QImage picture = readPixels(file, formats, bounds);
    if (!picture.isNull() || formats != Formats::WithSvg || file.size() > maxSvgBytes || !file.seek(0))
        return picture;
    return readSvg(file.read(file.size()), bounds);
}

QSize ForeignPicture::sizeOf(const QByteArray& data, Formats formats)
{
    QBuffer buffer;
    buffer.setData(data);
    QImageReader reader(&buffer);
    const QSize size = sizeIfAllowed(reader, formats);
    return size.isEmpty() && formats == Formats::WithSvg ? sizeOfSvg(data) : size;
}

QSize ForeignPicture::sizeOfFile(const QString& path, Formats formats)
{
    QFile file(path);
    if (!openRegularFile(file))
        return {};
    QImageReader reader(&file);
    const QSize size = sizeIfAllowed(reader, formats);
    if (!size.isEmpty() || formats != Formats::WithSvg || file.size() > maxSvgBytes || !file.seek(0))
        return size;
    return sizeOfSvg(file.read(file.size()));
}

std::unique_ptr<QMovie> ForeignPicture::movieOfFile(const QString& path)
{
    QFile file(path);
    if (!openRegularFile(file))
        return {};
    QImageReader reader(&file);
    const bool isMovie =
        !sizeIfAllowed(reader, Formats::Pixels).isEmpty() && reader.supportsAnimation() && reader.imageCount() != 1;
    return isMovie ? std::make_unique<QMovie>(path, reader.format()) : nullptr;
}
