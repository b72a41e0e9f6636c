// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/IconList.h"
#include "appearance/PictureTask.h"
#include "core/FileSystem.h"
#include "kit/TemporaryData.h"

#include <QApplication>
#include <QBuffer>
#include <QImageWriter>
#include <QTest>

#include <cstdlib>

namespace {

/// A small file with a large picture, which takes ten thousand passes to decode.
QByteArray slowJpeg()
{
    QImage picture(8000, 8000, QImage::Format_Grayscale8);
    picture.fill(Qt::white);
    QByteArray data;
    QBuffer buffer(&data);
    QImageWriter writer(&buffer, "jpeg");
    // Progressive writing splits the picture into several scans, and the last one can then be
    // repeated.
    writer.setProgressiveScanWrite(true);
    if (!writer.write(picture))
        return {};
    // The bytes FF DA start a scan. Compressed JPEG data never holds this pair, so the last hit is
    // the last scan.
    const qsizetype lastScan = data.lastIndexOf("\xff\xda");
    const QByteArray scan = data.sliced(lastScan).chopped(2); // without the end mark
    // The copies go in front of the last scan, so the original scan and its end mark still close
    // the file.
    return data.insert(lastScan, scan.repeated(10'000));
}

} // namespace

// Needs real decoding and painting, so main() creates a full QApplication for it.
class tst_PictureTask : public QObject
{
    Q_OBJECT

private slots:
    void leavesOutWhatWouldTakeHours()
    {
        const TemporaryData data;
        const auto draw = [](const QString& name, const QByteArray& content) {
            FS::write(name, "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'>" + content + "</svg>");
        };
        // The picture is only 9 by 9, but 19,000 huge ellipses make it slow to paint.
        draw("hostile.svg", QByteArray("<ellipse rx='99999' ry='99999'/>").repeated(19'000));
        FS::write("hostile.jpg", slowJpeg());
        draw("harmless.svg", "<ellipse rx='9' ry='9'/>");

        IconList icons({}, "icons");
        // installIcon() returns an empty text for a refused picture and the name without suffix
        // for an installed one.
        QCOMPARE(icons.installIcon("hostile.svg"), "");
        QCOMPARE(icons.installIcon("hostile.jpg"), "");
        QCOMPARE(icons.installIcon("harmless.svg"), "harmless");
        QCOMPARE(QDir("icons").entryList(QDir::Files), QStringList("harmless.svg"));

        // A new task must still finish although earlier ones may be busy.
        PictureTask next("harmless.svg", {9, 9});
        next.start();
        QTRY_VERIFY(next.wasSuccessful());
        QVERIFY(!next.result().isNull());
    }
};

int main(int argc, char** argv)
{
    QApplication app(argc, argv);
    tst_PictureTask test;
    // std::_Exit() runs no destructors, so nothing waits for that thread.
    std::_Exit(QTest::qExec(&test, argc, argv)); // the hostile picture is still being painted
}

#include "tst_PictureTask.moc"
