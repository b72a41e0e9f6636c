// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/FilterModel.h"

#include "core/FileSystem.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"
#include "kit/Widgets.h"

#include <QElapsedTimer>
#include <QFileSystemModel>
#include <QImage>
#include <QTest>
#include <QThread>

#include <sys/stat.h>

// Each test writes files into a temporary folder, puts a FilterModel on top of a QFileSystemModel
// and checks names, edits and pictures through the upper model. Tests write by relative name while
// the model lists m_data->path(), so both must mean the same folder. The files have to exist
// before show(), which waits until the model has as many rows as the folder has pictures. Pictures
// arrive late: a first request yields something else and starts the reading, so the tests poll by
// asking again.
class tst_FilterModel : public QObject
{
    Q_OBJECT

    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<QFileSystemModel> m_files;
    std::unique_ptr<FilterModel> m_model;

    static void save(const QString& name, const QSize& size, const QColor& color)
    {
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(color);
        // qFatal() ends the run, whereas a failed check in this helper would only return to a test
        // that then goes on without its picture.
        if (!picture.save(name, "PNG"))
            qFatal("Cannot save a picture");
    }

    /// Creates a model of the pictures that are in the folder now.
    void show()
    {
        m_files = std::make_unique<QFileSystemModel>();
        // QDir::System lists FIFOs too, which readsEachFileOnce() needs for endless.png.
        m_files->setFilter(QDir::Files | QDir::System);
        // QFileSystemModel is read-only by default, and renaming through setData() would then be
        // refused.
        m_files->setReadOnly(false);
        m_files->setNameFilters({"*.png"});
        // Without this, files that don't match the name filter would stay in the list, merely
        // disabled.
        m_files->setNameFilterDisables(false);
        m_model = std::make_unique<FilterModel>();
        m_model->setSourceModel(m_files.get());
        m_files->setRootPath(m_data->path());
        // The folder is listed in the background, so rowCount() starts at 0 and has to be polled.
        // The expected number uses the same filters as the model; otherwise a FIFO would make the
        // two differ for good.
        QTRY_COMPARE(m_model->rowCount(folder()),
                     QDir(m_data->path(), "*.png").entryList(QDir::Files | QDir::System).size());
    }
    QModelIndex folder() const { return m_model->mapFromSource(m_files->index(m_data->path())); }
    // The index is looked up anew on each call, because rows move when files come and go. A file
    // that the model doesn't know gives an invalid index, for which picture() returns a null
    // image.
    QModelIndex find(const QString& file) const { return m_model->mapFromSource(m_files->index(m_data->path(file))); }
    QStringList shown() const { return rowsOf(*m_model, Qt::DisplayRole, folder()); }
    QImage picture(const QString& file) const
    {
        return find(file).data(Qt::DecorationRole).value<QIcon>().pixmap(256).toImage();
    }
    QColor colorAt(const QString& file, int x, int y) const { return picture(file).pixelColor(x, y); }

private slots:
    void init() { m_data = std::make_unique<TemporaryData>(); }
    void cleanup()
    {
        // The order matters: the filter model refers to the source model, and the source model
        // watches the folder.
        m_model.reset();
        m_files.reset();
        m_data.reset();
    }

    // An empty newFile means that the renaming must be refused and the file must keep its name.
    void renames_data()
    {
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("shownName");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("newFile");
        QTest::newRow("new name") << "a.png"
                                  << "a"
                                  << "holiday"
                                  << "holiday.png";
        // The suffix ".png" is hidden from the user and added again to what is typed, so "b.png"
        // becomes "b.png.png".
        QTest::newRow("with suffix") << "a.png"
                                     << "a"
                                     << "b.png"
                                     << "b.png.png";
        // Only a lower-case ".png" is hidden. "Shot.PNG" is shown and edited whole, and gets no
        // second suffix.
        QTest::newRow("unchanged") << "Shot.PNG"
                                   << "Shot.PNG"
                                   << "Shot.PNG"
                                   << "Shot.PNG";
        QTest::newRow("empty") << "a.png"
                               << "a"
                               << ""
                               << "";
        // With the suffix added this would be "...png", which starts with a dot and would vanish
        // from the list.
        QTest::newRow("hidden") << "a.png"
                                << "a"
                                << ".."
                                << "";
        QTest::newRow("taken") << "a.png"
                               << "a"
                               << "taken"
                               << "";
        QTest::newRow("elsewhere") << "a.png"
                                   << "a"
                                   << "../a"
                                   << "";
    }

    void renames()
    {
        QFETCH(QString, file);
        QFETCH(QString, typed);
        QFETCH(QString, newFile);
        // The contents tell the files apart: "x" must turn up under the new name, and "y" shows
        // that taken.png was not overwritten.
        FS::write(file, "x");
        FS::write("taken.png", "y");
        show();
        QTEST(find(file).data(Qt::EditRole).toString(), "shownName");
        QCOMPARE(m_model->setData(find(file), typed), !newFile.isEmpty());
        QCOMPARE(FS::read(newFile.isEmpty() ? file : newFile), "x");
        QCOMPARE(FS::read("taken.png"), "y");
        QTRY_VERIFY(shown().contains(find(newFile.isEmpty() ? file : newFile).data().toString()));
    }

    /// Pictures are centred in a square.
    void showsPictures_data()
    {
        QTest::addColumn<QSize>("size");
        QTest::addColumn<QRect>("place");
        // Scaling 1920 to 256 makes the height 1080 × 256 / 1920 = 144, which leaves (256 - 144) /
        // 2 = 56 clear rows above.
        QTest::newRow("wide") << QSize(1920, 1080) << QRect(0, 56, 256, 144);
        QTest::newRow("high") << QSize(1080, 1920) << QRect(56, 0, 144, 256);
        QTest::newRow("small") << QSize(8, 8) << QRect(0, 0, 256, 256);
        // The scaled height would be 256 / 9000, far below one pixel, but one row must remain. It
        // is at (256 - 1) / 2 = 127, rounded down.
        QTest::newRow("line") << QSize(9000, 1) << QRect(0, 127, 256, 1);
    }

    void showsPictures()
    {
        QFETCH(QSize, size);
        QFETCH(QRect, place);
        save("a.png", size, Qt::red);
        show();
        // The point (128, 127) lies in the picture for every row of data, even for "line", where
        // only row 127 is coloured. This first request gets the placeholder and starts the
        // reading.
        QVERIFY(colorAt("a.png", 128, 127) != QColor(Qt::red));
        QTRY_COMPARE(colorAt("a.png", 128, 127), QColor(Qt::red));
        const QImage thumbnail = picture("a.png");
        QCOMPARE(thumbnail.size(), QSize(256, 256));
        QCOMPARE(thumbnail.pixelColor(place.topLeft()), QColor(Qt::red));
        // QRect::bottomRight() is the last point inside: (255, 199) for "wide".
        QCOMPARE(thumbnail.pixelColor(place.bottomRight()), QColor(Qt::red));
        if (place.top() > 0)
            QCOMPARE(thumbnail.pixelColor(place.topLeft() - QPoint(0, 1)).alpha(), 0);
        if (place.left() > 0)
            QCOMPARE(thumbnail.pixelColor(place.topLeft() - QPoint(1, 0)).alpha(), 0);
    }

    /// Each file is read once, however often the view requests it. Files without a picture keep the placeholder.
    void readsEachFileOnce()
    {
        FS::write("damaged.png", "no picture");
        FS::write("drawing.png", "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>");
        // 100,000 × 100,000 pixels, which the header says without unpacking.
        FS::write("huge.png",
                  QByteArray::fromHex("89504e470d0a1a0a0000000d49484452000186a0000186a0080200000027309c9f"));
        // Opening a FIFO for reading waits for a writer, and none comes here. A reader that opened
        // it would hang and not get to good.png.
        QCOMPARE(::mkfifo("endless.png", 0600), 0);
        const LogCapture log;
        show();
        const QStringList names = {"damaged.png", "drawing.png", "huge.png", "endless.png"};
        const auto refused = [&log](const QString& name) {
            return log.texts(QtDebugMsg).filter("too large").filter(name).size();
        };
        // No events are handled in this loop, so the repeated requests come before the model can
        // receive a result. They must not queue a file again.
        for (int i = 0; i < 3; ++i) {
            for (const QString& name : names)
                picture(name);
        }
        for (const QString& name : names)
            QTRY_COMPARE(refused(name), 1);
        // Now the refusals are known, and asking again must not start another reading. Once
        // good.png is shown, a repeated reading would have left a second message.
        for (const QString& name : names)
            picture(name);
        save("good.png", {9, 9}, Qt::red); // read last, after all others
        QTRY_COMPARE(colorAt("good.png", 128, 128), QColor(Qt::red));
        for (const QString& name : names)
            QCOMPARE(refused(name), 1);
    }

    void followsTheFiles()
    {
        for (const char* name : {"changed.png", "gone.png", "same.png"})
            save(name, {9, 9}, Qt::red);
        show();
        for (const char* name : {"changed.png", "gone.png", "same.png"})
            QTRY_COMPARE(colorAt(name, 128, 128), QColor(Qt::red));

        // At 10 × 9 the picture is scaled to about 256 × 230, so the point (128, 128) is still
        // inside it.
        save("changed.png", {10, 9}, Qt::blue);
        QVERIFY(QFile::remove("gone.png"));
        m_model->refreshThumbnails();
        QCOMPARE(colorAt("changed.png", 128, 128), QColor(Qt::red)); // shown until the new one has been read
        QTRY_COMPARE(colorAt("changed.png", 128, 128), QColor(Qt::blue));
        QTRY_COMPARE(m_model->rowCount(folder()), 2);

        // A renamed file keeps its picture.
        QVERIFY(m_model->setData(find("same.png"), "mine"));
        // This is checked without waiting: the picture must move to the new name at once instead
        // of being read again.
        QCOMPARE(colorAt("mine.png", 128, 128), QColor(Qt::red));

        // A file with the same name as an earlier one must not show the old picture.
        QVERIFY(QFile::rename("changed.png", "gone.png"));
        QTRY_VERIFY(find("gone.png").isValid());
        // gone.png was red before it was removed. The placeholder or the blue picture may appear
        // here, but not the remembered red one.
        QVERIFY(colorAt("gone.png", 128, 128) != QColor(Qt::red));
        QTRY_COMPARE(colorAt("gone.png", 128, 128), QColor(Qt::blue));
    }

    void readsAgainWhatWasWrittenMeanwhile()
    {
        save("a.png", {9, 9}, Qt::red);
        show();
        picture("a.png");
        // Sleeping blocks the event loop, so the result for the red picture stays queued while the
        // file is overwritten. Nothing calls refreshThumbnails() here; the model itself must
        // notice that the result is out of date.
        QThread::msleep(100); // it has been read, but the model has not received the result yet
        save("a.png", {10, 9}, Qt::blue);
        QTRY_COMPARE(colorAt("a.png", 128, 128), QColor(Qt::blue));
    }

    /// After each signal, views request all pictures again.
    void tellsOfManyPicturesAtOnce()
    {
        constexpr int count = 100;
        for (int i = 0; i < count; ++i)
            save(QString("%1.png").arg(i), {9, 9}, Qt::red);
        show();
        const auto countRead = [&] {
            int read = 0;
            for (int i = 0; i < count; ++i)
                read += colorAt(QString("%1.png").arg(i), 128, 128) == QColor(Qt::red);
            return read;
        };
        int signalCount = 0;
        int announced = 0;
        // The slot acts like a view and requests every picture again. As announced is set only
        // here, it reaches 100 only if a signal follows the last picture.
        connect(m_model.get(), &QAbstractItemModel::dataChanged, this, [&] {
            ++signalCount;
            announced = countRead();
        });
        QElapsedTimer time;
        time.start();
        QCOMPARE(countRead(), 0);
        QTRY_COMPARE(announced, count);
        // About one signal per 100 ms is allowed, plus one: after 250 ms at most 3. One signal for
        // each picture would soon exceed that.
        QVERIFY2(signalCount <= 1 + time.elapsed() / 100, qPrintable(QString::number(signalCount)));
    }
};

QTEST_MAIN(tst_FilterModel)
#include "tst_FilterModel.moc"
