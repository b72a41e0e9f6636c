// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/ForeignPicture.h"

#include "core/FileSystem.h"
#include "core/GZip.h"
#include "kit/TemporaryData.h"

#include <QBuffer>
#include <QColor>
#include <QTest>

#include <sys/stat.h>

using ForeignPicture::Formats;

namespace {

// Checks which bytes ForeignPicture takes for a picture under three values of Formats. The helpers
// build input that is red in the middle, as pixels or as a drawing, and nest one in another
// through data links. The data rows pair such input with three expected answers; the test function
// also writes it to a file, reads it from memory and from there, and looks at the centre pixel.
// The rectangle under a drawing's content is red, so a drawing that merely lost a forbidden link
// would still look red. The rows that forbid links therefore pass only if the whole drawing is
// refused.
QByteArray pixels(const char* format, int size = 16)
{
    // One bit per pixel keeps big pictures cheap: 4000 x 4000 pixels take 2 MB in Format_Mono, but
    // 64 MB in Format_RGB32.
    QImage picture(size, size, size > 1000 ? QImage::Format_Mono : QImage::Format_RGB32);
    picture.fill(Qt::red);
    QByteArray data;
    QBuffer buffer(&data);
    // If Qt can't write the format, the result is empty, and a row that expects a picture fails
    // instead of being skipped.
    return picture.save(&buffer, format) ? data : QByteArray();
}

QByteArray zipped(const QByteArray& data)
{
    QByteArray result;
    return GZip::zip(data, result) ? result : QByteArray();
}

// The text in `before` goes in front of the root element, where a document type or a style sheet
// instruction has to stand. The content comes after the red rectangle and is thus painted over it.
QByteArray drawing(const QByteArray& content, const QByteArray& before = {})
{
    return before +
           "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' width='16' "
           "height='16'><rect width='16' height='16' fill='red'/>" +
           content + "</svg>";
}

QByteArray showing(const QByteArray& link)
{
    return drawing("<image width='16' height='16' xlink:href='" + link + "'/>");
}

// The link names no media type, so the reader has to find out from the bytes what the data is.
QByteArray asLink(const QByteArray& data)
{
    return "data:;base64," + data.toBase64();
}

/// Unpacks to 30 MB.
QByteArray pngWithTexts()
{
    QImage picture(16, 16, QImage::Format_RGB32);
    picture.fill(Qt::red);
    // The keys differ, as a second text under the same key would replace the first. One repeated
    // letter packs so well that the file stays small.
    for (int text = 0; text < 30; ++text)
        picture.setText(QString::number(text), QString(1'000'000, 'a'));
    QByteArray data;
    QBuffer buffer(&data);
    return picture.save(&buffer, "png") ? data : QByteArray();
}

/// A drawing of nested parts, each of which shows the previous one `times` times.
QByteArray repeating(int parts, int times)
{
    // Only part 0 has a line of its own. Drawing the last part shows it times^parts times:
    // repeating(2, 20) gives 20 * 20 = 400 lines, repeating(3, 100) already 1,000,000, though the
    // text grows only by parts * times.
    QByteArray content = "<g id='0'><path d='M0 0h1'/></g>";
    for (int part = 1; part <= parts; ++part) {
        const QByteArray use = "<use xlink:href='#" + QByteArray::number(part - 1) + "'/>";
        content += "<g id='" + QByteArray::number(part) + "'>" + use.repeated(times) + "</g>";
    }
    return drawing(content);
}

} // namespace

class tst_ForeignPicture : public QObject
{
    Q_OBJECT

private slots:
    void readsWhatIsHarmless_data()
    {
        QTest::addColumn<QByteArray>("data");
        QTest::addColumn<bool>("isPng");
        QTest::addColumn<bool>("isPixels");
        QTest::addColumn<bool>("isShown");
        // For input that is no plain pixel format: Formats::Png and Formats::Pixels must refuse it
        // in any case, and only the answer for Formats::WithSvg varies.
        const auto row = [](const char* title, const QByteArray& data, bool isShown = true) {
            QTest::newRow(title) << data << false << false << isShown;
        };
        QTest::newRow("PNG") << pixels("png") << true << true << true;
        QTest::newRow("JPEG") << pixels("jpeg") << false << true << true;
        row("PNG with many packed texts", pngWithTexts(), false);
        const QByteArray endlessMng =
            QByteArray::fromBase64("ik1ORw0KGgoAAAAcTUhEUgAAABAAAAAQAAAD6AAAAAAAAAAAAAAAAAAAAf9KLSUwAAAABUxPT1AAf///"
                                   "/6M9r0MAAAAFTE9PUAF/////nl2G8wAAAAVMT09QAn/////Z/fwjAAAABkJBQ0sAAQABAAEalz8zAAAA"
                                   "AUVOREwC6KtLEwAAAAFFTkRMAXGiGqkAAAABRU5ETAAGpSo/AAAADUlIRFIAAAAQAAAAEAgAAAAAOpig"
                                   "vQAAAA9JREFUeJxjaEADDCNbAAAFDIABWkjlzQAAAABJRU5ErkJgggAAAABNRU5EISD31Q==");
        row("animation without end", endlessMng, false);
        row("animation without end inside", showing(asLink(endlessMng)), false);
        row("nothing", {}, false);
        row("a text", "Not <i>a</i> picture", false);

        QTest::newRow("Apple icon") << pixels("icns") << false << true << true;

        row("drawing", drawing({}));
        row("zipped drawing", zipped(drawing({})));
        row("byte order mark", "\xef\xbb\xbf" + drawing({}));
        row("undeclared prefix", drawing("<sodipodi:namedview inkscape:zoom='1'/>"));
        // The length of 3 is given because the zero byte would otherwise end the string.
        row("what follows the end", drawing({}) + QByteArray("\n\0 ", 3));
        // Spaces in a comment draw nothing, so it is only the unpacked size that can make this
        // drawing unacceptable.
        row("unzips to 10 MB", zipped(drawing("<!--" + QByteArray(10'000'000, ' ') + "-->")), false);

        row("picture inside", showing(asLink(pixels("png"))));
        row("drawing inside", showing(asLink(drawing({}))));
        row("picture inside with many packed texts", showing(asLink(pngWithTexts())), false);
        // The JPEG in front is valid; the bytes FF DA, which start a scan, are repeated 1000 times
        // behind it.
        row("picture inside with many scans", showing(asLink(pixels("jpeg") + QByteArray("\xff\xda").repeated(1000))),
            false);
        row("other file", showing("/dev/ptmx"), false);
        row("other file beside it", showing("red.png"), false);
        row("other file after blanks", showing("  /dev/ptmx"), false);
        row("other file by any prefix", drawing("<s:image width='9' height='9' xlink:href='/dev/ptmx'/>"), false);
        // The path stands only in the document type, so a search through the attributes as they
        // are written would not find it.
        row("other file as an entity",
            drawing("<image width='9' height='9' xlink:href='&a;'/>", "<!DOCTYPE svg [<!ENTITY a '/dev/ptmx'>]>"),
            false);
        // Here the image element has no link at all; the XML parser would add the attribute from
        // the declared default.
        row("other file by default",
            drawing("<image width='9' height='9'/>", "<!DOCTYPE svg [<!ATTLIST image xlink:href CDATA '/dev/ptmx'>]>"),
            false);
        row("other file in a drawing inside", showing(asLink(showing("/dev/ptmx"))), false);
        // A second data link follows the first in the same attribute, so a look at the leading
        // picture alone doesn't tell what the link holds.
        row("other file behind a picture", showing(asLink(pixels("png")) + asLink(showing("/dev/ptmx"))), false);
        // The text is ASCII, so each byte becomes one UTF-16 unit and twice the size is right. The
        // bytes FF FE in front mark the little-endian order. A search for single-byte text finds
        // no path here.
        row("other file in another encoding",
            QByteArray("\xff\xfe") + QByteArray(reinterpret_cast<const char*>(QString(showing("/dev/ptmx")).utf16()),
                                                showing("/dev/ptmx").size() * 2),
            false);
        row("other style sheet", drawing({}, "<?xml-stylesheet type=\"text/css\" href=\"/dev/zero\"?>"), false);

        row("parts shown again", repeating(2, 20));
        // A chain of 40 parts with one copy each stays at a single line, so references to
        // references are fine as such. The row with 5000 parts shows that the length of the chain
        // is limited too.
        row("copies of copies", repeating(40, 1));
        row("parts shown too often", repeating(3, 100), false);
        row("parts in a long row", repeating(5000, 1), false);
        row("parts deep in each other", drawing(QByteArray("<g>").repeated(1500) + QByteArray("</g>").repeated(1500)),
            false);
        // 3000 points in 12,000 bytes. Shown 20 times they make 60,000 points, which is accepted;
        // 9000 times make 27 million, which is not. The same product is then tried with a polygon,
        // a text and a glyph, so a limit for paths alone would not do.
        const QByteArray points = QByteArray("9 0 ").repeated(3000);
        const QByteArray use = "<use xlink:href='#a'/>";
        const QByteArray glyph = "<font><glyph unicode='a' d='M" + points + "'/></font>";
        row("long line", drawing("<path id='a' d='M" + points + "'/>" + use.repeated(20)));
        row("long line shown too often", drawing("<path id='a' d='M" + points + "'/>" + use.repeated(9000)), false);
        row("long polygon shown too often", drawing("<polygon id='a' points='" + points + "'/>" + use.repeated(9000)),
            false);
        row("long text shown too often", drawing("<text id='a'>" + points + "</text>" + use.repeated(9000)), false);
        row("long lines as letters", drawing(glyph + "<text>" + QByteArray(9000, 'a') + "</text>"), false);
        row("attributes without end", drawing("<g" + QByteArray(" a='1'").repeated(3000) + "/>"), false);
        // The cost lies in the product again: 100,000 rules to be compared with 5000 elements are
        // 500 million steps.
        row("rules without end",
            drawing("<style>" + QByteArray("a{} ").repeated(100'000) + "</style>" + QByteArray("<g/>").repeated(5000)),
            false);
        // The picture covers only the columns from 12 on, so the pixel in the centre stays that of
        // the red rectangle. One picture has 16 million pixels and is accepted, three have 48
        // million together and are refused.
        const QByteArray large =
            "<image x='12' width='4' height='4' xlink:href='" + asLink(pixels("png", 4000)) + "'/>";
        row("large picture inside", drawing(large));
        row("large pictures inside", drawing(large.repeated(3)), false);
    }
    void readsWhatIsHarmless()
    {
        QFETCH(QByteArray, data);
        QFETCH(bool, isPng);
        QFETCH(bool, isPixels);
        QFETCH(bool, isShown);

        const TemporaryData folder;
        // The row "other file beside it" links to this file. It exists and is a valid picture, so
        // a refusal can't come from a missing file.
        FS::write("red.png", pixels("png"));
        FS::write("picture.png", data);
        const auto isRead = [&](Formats formats) {
            const QImage picture = ForeignPicture::read(data, formats);
            // JPEG loses a little colour, so red needs only to be above 250 instead of exactly
            // 255.
            const bool isRed = !picture.isNull() && picture.pixelColor(picture.rect().center()).red() > 250;
            // For a red picture, the file must also give a picture that isn't null and a size that
            // isn't empty; otherwise the answer is false.
            const bool isSame = isRed == !ForeignPicture::readFile("picture.png", formats).isNull() &&
                                isRed == !ForeignPicture::sizeOfFile("picture.png", formats).isEmpty();
            return isRed && isSame;
        };
        QCOMPARE(isRead(Formats::Png), isPng);
        QCOMPARE(isRead(Formats::Pixels), isPixels);
        QCOMPARE(isRead(Formats::WithSvg), isShown);
    }
};

// This main function creates a QCoreApplication and no QGuiApplication, so the pictures have to be
// readable without a display.
QTEST_GUILESS_MAIN(tst_ForeignPicture)
#include "tst_ForeignPicture.moc"
