// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/IconList.h"
#include "core/FileSystem.h"
#include "core/Setting.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"

#include <QBuffer>
#include <QMimeData>
#include <QSignalSpy>
#include <QTest>

#include <sys/stat.h>

/// Uses a data folder with a subfolder "icons", and a list that also has the built-in icons.
class tst_IconList : public QObject
{
    Q_OBJECT

private slots:
    // Makes QIcon::fromTheme("grass") find the built-in picture, which several tests compare with.
    void initTestCase()
    {
        QIcon::setThemeSearchPaths({":/icons"});
        QIcon::setThemeName("bellweir");
    }

    void init()
    {
        // Has to come first, because the relative paths used in the tests lie in this data folder.
        m_data = std::make_unique<TemporaryData>();
        QVERIFY(QDir().mkpath("icons"));
    }
    // Removes the old data before init() makes new data. The assignment there would build the new
    // object first and destroy the old one after it.
    void cleanup() { m_data.reset(); }

    void readsNoFilesThatDrawingsName()
    {
        const auto draw = [](const QString& name, const QByteArray& picture) {
            FS::write("icons/" + name, "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9' "
                                       "xmlns:xlink='http://www.w3.org/1999/xlink'><image width='9' height='9' "
                                       "xlink:href='" +
                                           picture + "'/></svg>");
        };
        // Opening a pipe that nobody writes to blocks, so a list that followed the link in the
        // drawing would hang here.
        QCOMPARE(mkfifo("endless", 0600), 0);
        // The path is relative to the drawing, so it leads from "icons" up to the pipe.
        draw("hostile.svg", "../endless");
        // The picture is part of the drawing itself and names no other file, so this one has to
        // load.
        draw("harmless.svg", "data:image/png;base64,");
        const IconList list({}, "icons");
        QVERIFY(list.getIcon("hostile").isNull());
        QVERIFY(!list.getIcon("harmless").isNull());
    }

    void offersTheBuiltInIcons()
    {
        const IconList list(m_builtIn, "icons");
        // The number of built-in icons. Other tests count from it: a file with a new key makes 59,
        // one with a built-in key leaves 58.
        QCOMPARE(list.rowCount(), 58);
        // "default" has no row of its own here but shares that of "grass".
        QCOMPARE(list.getIconIndex("default"), list.getIconIndex("grass"));
        QCOMPARE(list.getIconIndex("nonsense"), -1);
        QVERIFY(!list.icon("nonsense"));
        // An unknown key has no row and no icon, yet getIcon() still gives a picture to show.
        QCOMPARE(image(list.getIcon("nonsense")), image(QIcon::fromTheme("grass")));

        const QModelIndex grass = list.index(list.getIconIndex("grass"));
        QCOMPARE(grass.data().toString(), "grass");
        QCOMPARE(grass.data(Qt::UserRole).toString(), "grass");
        QCOMPARE(image(grass.data(Qt::DecorationRole).value<QIcon>()), image(QIcon::fromTheme("grass")));
        // Without the built-in folders there is no grass to fall back on, so the icon is null.
        QVERIFY(IconList({}, "icons").getIcon("grass").isNull());
    }

    void readsPicturesOfTheFolder_data()
    {
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("key");
        QTest::addColumn<QString>("name");
        const auto row = [](const char* title, const QString& file, const QString& key, const QString& name) {
            QTest::newRow(title) << file << key << name;
        };
        row("png", "steve2.png", "steve2", "steve2");
        // Only the last suffix is cut off; the other dots stay in the key.
        row("webp, dots", "a.b.webp", "a.b", "a.b");
        // The sub-folders appear in the name but not in the key.
        row("jpg in a sub-folder", "packs/old/steve2.jpg", "steve2", "packs » old » steve2");
        // The file takes over the row of the built-in icon, which also keeps its plain name
        // without "packs".
        row("over a built-in one", "packs/grass.png", "grass", "grass");
    }
    void readsPicturesOfTheFolder()
    {
        QFETCH(QString, file);
        QFETCH(QString, key);
        QFETCH(QString, name);

        paint("icons/" + file, Qt::red);
        write("icons/notes.txt", "no picture");
        const IconList list(m_builtIn, "icons");
        QCOMPARE(list.rowCount(), key == "grass" ? 58 : 59);
        QVERIFY(list.iconFileExists(key));
        QCOMPARE(list.icon(key)->name(), name);
        QCOMPARE(list.iconDirectory(key), QFileInfo("icons/" + file).absolutePath());
        // JPEG does not keep colours exactly, so nearly red is enough.
        const QColor colour = image(list.getIcon(key)).pixelColor(8, 8);
        QVERIFY2(colour.red() > 250 && colour.green() < 5, qPrintable(colour.name()));
    }

    void showsPicturesAtTheSizeAskedFor()
    {
        QImage wide(200, 100, QImage::Format_RGB32);
        wide.fill(Qt::red);
        QVERIFY(wide.save("icons/wide.png"));
        paint("icons/small.png", Qt::red);
        paint("icons/drawing.svg", Qt::red);
        // To show 48 pixels the list has to shrink the picture of 64, which is neither the first
        // nor the last in the file. The one of 32 would be too small, as pictures are not
        // enlarged.
        writeIco("icons/sizes.ico", {16, 64, 32});

        const IconList list({}, "icons");
        const auto shown = [&list](const QString& key) { return list.getIcon(key).pixmap(48).size(); };
        // The longer side becomes 48 and the other follows: 100 * 48 / 200 = 24.
        QCOMPARE(shown("wide"), QSize(48, 24));
        // A small picture keeps its 16 pixels, while the drawing of the same size below grows to
        // 48.
        QCOMPARE(shown("small"), QSize(16, 16));
        QCOMPARE(shown("drawing"), QSize(48, 48));
        QCOMPARE(shown("sizes"), QSize(48, 48));
    }

    void followsTheFolder()
    {
        IconList list(m_builtIn, "icons");
        const int grass = list.getIconIndex("grass");
        paint("icons/grass.png", Qt::red);
        // The list learns of the new file through the event loop, so this has to wait.
        QTRY_VERIFY(list.iconFileExists("grass"));
        QCOMPARE(list.icon("grass")->getFilePath(), m_data->path("icons/grass.png"));

        QSignalSpy updates(&list, &IconList::iconUpdated);
        // Deletes only the file; the list itself follows once it has noticed the change.
        QVERIFY(list.deleteIcon("grass"));
        QTRY_VERIFY(!list.iconFileExists("grass"));
        // The built-in picture takes over in the same row, so a view keeps its selection.
        QCOMPARE(list.getIconIndex("grass"), grass);
        QVERIFY(list.icon("grass")->isBuiltIn());
        QVERIFY(updates.contains(QVariantList{"grass"}));
        // Now there is no file left to delete, and a built-in icon cannot be removed.
        QVERIFY(!list.deleteIcon("grass"));

        QVERIFY(QDir().mkpath("icons/packs"));
        updates.clear();
        // Waits until the list has seen the new folder. Only then does the picture below show that
        // changes inside that folder are noticed as well.
        QTRY_VERIFY(!updates.isEmpty());
        paint("icons/packs/mine.png", Qt::red);
        QTRY_VERIFY(list.icon("mine"));
        QVERIFY(list.trashIcon("mine"));
        QTRY_VERIFY(!list.icon("mine"));
        // "mine" has no built-in picture to return to, so its row is gone.
        QCOMPARE(list.rowCount(), 58);
    }

    void showsEachNewVersionOfAFile_data()
    {
        QTest::addColumn<QString>("suffix");
        QTest::newRow("png") << "png";
        QTest::newRow("svg") << "svg";
    }
    void showsEachNewVersionOfAFile()
    {
        QFETCH(QString, suffix);

        const QString file = "icons/mine." + suffix;
        IconList list(m_builtIn, "icons");
        {
            const LogCapture log;
            write(file, {}); // as by a program that is still writing the picture
            // The log shows that the list already knows the empty file. Painting it is then a
            // change of a known file, not a new one.
            QTRY_VERIFY(log.contains("Adding icon"));
        }
        paint(file, Qt::red);
        QTRY_COMPARE(image(list.getIcon("mine")).pixelColor(8, 8), QColor(Qt::red));

        // Each move puts another file in the place of the old one. The second round fails if the
        // list stops watching after the first replacement.
        for (const QColor colour : {Qt::green, Qt::blue}) {
            // Written outside the icons folder, so the list sees only the finished file.
            paint("new." + suffix, colour);
            QVERIFY(FS::move("new." + suffix, file));
            QTRY_COMPARE(image(list.getIcon("mine")).pixelColor(8, 8), colour);
        }
    }

    void installsOnlyPicturesAndOnlyIntoItsFolder_data()
    {
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("installed");
        const auto row = [](const char* title, const QString& file, const QString& name, const QString& installed) {
            QTest::newRow(title) << file << name << installed;
        };
        row("own name", "new.png", "", "new.png");
        row("other name", "new.png", "game.png", "game.png");
        row("capitals", "FACE.PNG", "", "FACE.PNG");
        // Slashes and a leading dot become dashes, so the name cannot leave the folder:
        // "../../evil.png" turns into "-.-..-evil.png".
        row("way out", "new.png", "../../evil.png", "-.-..-evil.png");
        row("absolute", "new.png", "/evil.png", "-evil.png");
        // The dot becomes a dash, and the suffix of the source file is added because the name has
        // none.
        row("this folder", "new.png", ".", "-.png");
        row("folder above", "new.png", "x/..", "x-...png");
        row("only a folder", "new.png", "x/", "x-.png");
        // An empty name here means that the file is refused.
        row("text", "new.txt", "", "");
        row("folder", "folder.png", "", "");
    }
    void installsOnlyPicturesAndOnlyIntoItsFolder()
    {
        QFETCH(QString, file);
        QFETCH(QString, name);
        QFETCH(QString, installed);

        paint("new.png", Qt::red);
        paint("FACE.PNG", Qt::red);
        write("new.txt", "text");
        // Creates a folder that has the suffix of a picture.
        write("folder.png/inner.png", "inner");
        write("icons/old.png", "old");
        IconList list({}, "icons");
        list.installIcon(file, name);
        // This name is taken. The old file must keep its content, and no further file may appear.
        list.installIcon(file, "old.png");

        QStringList expected = {installed, "old.png"};
        // Drops the empty entry of the rows whose file is refused.
        expected.removeAll("");
        expected.sort();
        QCOMPARE(QDir("icons").entryList(QDir::AllEntries | QDir::NoDotAndDotDot), expected);
        QCOMPARE(FS::read("icons/old.png"), "old");
    }

    /// The icons folder contains red pictures; the installed ones are blue.
    void givesNewPicturesAKeyOfTheirOwn_data()
    {
        QTest::addColumn<QString>("there");
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("key");
        const auto row = [](const char* title, const QString& there, const QString& file, const QString& name,
                            const QString& key) { QTest::newRow(title) << there << file << name << key; };
        row("free", "logo.png", "new.png", "a.b.png", "a.b");
        // The end ".2" is not the suffix of a picture, so it stays part of the key.
        row("without a suffix", "logo.png", "new.png", "a 1.2", "a 1.2");
        row("same name", "logo.png", "logo.png", "", "logo 2");
        // Keys leave out the suffix, so logo.jpg and logo.png would clash even though both files
        // could exist.
        row("other suffix", "logo.jpg", "new.png", "logo.png", "logo 2");
        row("drawing", "logo.png", "logo.svg", "", "logo 2");
        // The folder is no part of the key either, so a picture in a sub-folder takes the key as
        // well.
        row("in a sub-folder", "packs/logo.png", "logo.png", "", "logo 2");
        row("built in", "logo.png", "grass.png", "", "grass 2");
        row("of all others", "default.png", "default.png", "", "default 2");
        // No picture has this key, but an instance uses it. A new picture under "lost" would
        // suddenly change how that instance looks.
        row("of an instance without its picture", "logo.png", "lost.png", "", "lost 2");
    }
    void givesNewPicturesAKeyOfTheirOwn()
    {
        QFETCH(QString, there);
        QFETCH(QString, file);
        QFETCH(QString, name);
        QFETCH(QString, key);
        paint("icons/" + there, Qt::red);
        paint(file, Qt::blue);
        IconList list(m_builtIn, "icons");
        // Tells the list which keys are in use; it has to be set before installIcon() chooses one.
        list.setUsedKeys([](const QString& key) { return key == "lost"; });
        // Remembers what each key shows before the installation, including "lost", which has no
        // row.
        QHash<QString, QImage> shown{{"lost", image(list.getIcon("lost"))}};
        for (int row = 0; row < list.rowCount(); ++row) {
            const QString old = list.index(row).data(Qt::UserRole).toString();
            shown.insert(old, image(list.getIcon(old)));
        }

        QCOMPARE(list.installIcon(file, name), key);
        QCOMPARE(list.installIcon(file, "other.png"), key); // the same picture
        // The first round looks at the list right after the installation, the second after it has
        // read the folder again. Keys must come out the same from the file names alone.
        for (int start = 0; start < 2; ++start) {
            QCOMPARE(image(list.getIcon(key)).pixelColor(8, 8), QColor(Qt::blue));
            for (const auto& [old, picture] : shown.asKeyValueRange())
                QCOMPARE(image(list.getIcon(old)), picture);
            list.directoryChanged("icons");
        }
    }

    void showsTheFirstOfTwoPicturesWithOneKey()
    {
        paint("icons/logo.jpg", Qt::red);
        paint("icons/logo.png", Qt::blue);
        IconList list({}, "icons");
        // The test does not say which of the two wins, only that the choice stays the same however
        // often the folder is read.
        const QImage first = image(list.getIcon("logo"));
        for (int change = 0; change < 3; ++change) {
            list.directoryChanged("icons");
            QCOMPARE(image(list.getIcon("logo")), first);
        }
        QVERIFY(QFile::remove("icons/logo.jpg"));
        list.directoryChanged("icons");
        // The other file was hidden, not forgotten: once the first is gone, it provides the
        // picture.
        QCOMPARE(image(list.getIcon("logo")).pixelColor(8, 8), QColor(Qt::blue));
    }

    /// Instances without an icon of their own have the key "default".
    void neverDeletesGrassForDefault()
    {
        paint("icons/grass.png", Qt::red);
        paint("icons/packs/default.png", Qt::blue);
        IconList list(m_builtIn, "icons");
        // Although there is a file with the key "default", the picture comes from "grass". The
        // folder below still belongs to the file itself.
        QCOMPARE(image(list.getIcon("default")).pixelColor(8, 8), QColor(Qt::red));
        QCOMPARE(list.iconDirectory("default"), m_data->path("icons/packs"));

        QVERIFY(list.deleteIcon("default"));
        QVERIFY(!QFile::exists("icons/packs/default.png"));
        QTRY_VERIFY(!list.iconFileExists("default"));
        // There is no such file any more. If the key led to "grass" here as it does for the
        // picture, the user's grass.png would be lost.
        QVERIFY(!list.deleteIcon("default"));
        QVERIFY(!list.trashIcon("default"));
        QVERIFY(list.iconFileExists("grass"));
        QVERIFY(QFile::exists("icons/grass.png"));
    }

    void followsLinksButNotInCircles()
    {
        paint("elsewhere/far.png", Qt::red);
        paint("icons/a/near.png", Qt::red);
        // Can only be reached through a/up; if the list followed that link, this would be a third
        // row.
        paint("outside.png", Qt::red);
        QVERIFY(QDir().mkpath("icons/b"));
        // Leads out of the icons folder but to no folder above it, so it is followed.
        QVERIFY(QFile::link(m_data->path("elsewhere"), "icons/linked"));
        QVERIFY(QFile::link(m_data->path(), "icons/a/up"));
        // Together with the next link this makes a circle: a, to b, to a, and so on without end.
        QVERIFY(QFile::link(m_data->path("icons/a"), "icons/b/to a"));
        QVERIFY(QFile::link(m_data->path("icons/b"), "icons/a/to b"));

        const LogCapture log;
        const IconList list({}, "icons");
        QCOMPARE(list.rowCount(), 2);
        QCOMPARE(list.icon("far")->name(), "linked » far");
        // Found in a and in b/to a. The path a/to b/to a leads back to a, so it is skipped.
        QCOMPARE(log.texts(QtDebugMsg).filter("near.png").size(), 2);
    }

    void takesAnotherFolder()
    {
        paint("icons/old.png", Qt::red);
        paint("icons/grass.png", Qt::red);
        paint("others/new.png", Qt::red);
        IconList list(m_builtIn, "icons");
        Setting setting({"IconsDir"}, "icons");
        Setting other({"SkinsDir"}, "skins");

        // A change of another setting must not touch the folder, even though it brings a valid
        // path.
        list.SettingChanged(other, "others");
        QVERIFY(list.icon("old"));
        list.SettingChanged(setting, "others");
        QVERIFY(!list.icon("old"));
        // The file was in the old folder, so "grass" shows its built-in picture again.
        QVERIFY(!list.iconFileExists("grass"));
        QVERIFY(list.icon("new"));
        QCOMPARE(list.getDirectory(), m_data->path("others"));

        // Deletes the folder, as in a file manager, and fills it again.
        QVERIFY(FS::deletePath("others"));
        QTRY_VERIFY(!list.icon("new"));
        paint("others/newer.png", Qt::red);
        // paint() has created the folder anew, and the list must notice this without another call
        // of SettingChanged().
        QTRY_VERIFY(list.icon("newer"));
    }

    void takesDroppedPictures()
    {
        paint("a.png", Qt::red);
        paint("b.png", Qt::blue);
        QMimeData files;
        // The address in the middle is no local file and has to be skipped without stopping the
        // others.
        files.setUrls({QUrl::fromLocalFile(m_data->path("a.png")), QUrl("http://127.0.0.1/c.png"),
                       QUrl::fromLocalFile(m_data->path("b.png"))});
        IconList list({}, "icons");
        // The invalid index stands for the free area of the view, where pictures may be dropped
        // too.
        QVERIFY(list.flags({}) & Qt::ItemIsDropEnabled);

        // Counts as handled but installs nothing; the empty folder below confirms it.
        QVERIFY(list.dropMimeData(&files, Qt::IgnoreAction, -1, -1, {}));
        QVERIFY(!list.dropMimeData(&files, Qt::MoveAction, -1, -1, {}));
        QVERIFY(!list.dropMimeData(nullptr, Qt::CopyAction, -1, -1, {}));
        // The temporary object lives until the end of the whole expression, so the pointer is
        // valid during the call.
        QVERIFY(!list.dropMimeData(std::make_unique<QMimeData>().get(), Qt::CopyAction, -1, -1, {}));
        QVERIFY(QDir("icons").isEmpty());
        QVERIFY(list.dropMimeData(&files, Qt::CopyAction, -1, -1, {}));
        QCOMPARE(QDir("icons").entryList(QDir::Files), QStringList({"a.png", "b.png"}));
    }

    void keepsTheChosenRowWithItsIcon()
    {
        paint("icons/m.png", Qt::red);
        IconList list({}, "icons");
        // A persistent index follows its row only if the model reports the change in detail; a
        // reset would make it invalid.
        const QPersistentModelIndex chosen = list.index(0);
        paint("icons/a.png", Qt::red);
        // "a" sorts before "m", so the chosen icon moves from row 0 to row 1.
        QTRY_COMPARE(list.getIconIndex("m"), 1);
        QCOMPARE(chosen.data(Qt::UserRole).toString(), "m");
    }

    void savesIconsForTheGame()
    {
        const IconList list(m_builtIn, "icons");
        // The key is unknown, so the file gets the picture of "grass" that getIcon() falls back
        // on.
        list.saveIcon("nonsense", "icon.png", "PNG");
        const QImage saved("icon.png");
        QCOMPARE(saved.size(), QSize(128, 128));
        // Images in different formats are not equal, so the expected one takes the format that was
        // read from the file.
        QCOMPARE(saved, QIcon::fromTheme("grass").pixmap(128).toImage().convertToFormat(saved.format()));
    }

private:
    // Icons cannot be compared directly, so the tests compare their pictures at 16 pixels.
    static QImage image(const QIcon& icon) { return icon.pixmap(16).toImage(); }

    static void write(const QString& path, const QByteArray& content)
    {
        // Creates missing folders, so tests can name a file in a new sub-folder. A failing QVERIFY
        // leaves only this helper, but still marks the test as failed.
        QVERIFY(FS::ensureFilePathExists(path));
        QFile file(path);
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(content);
    }

    static void paint(const QString& path, const QColor& colour)
    {
        // QImage cannot write SVG, so the drawing is put together as text.
        if (path.endsWith(".svg")) {
            write(path, "<svg xmlns='http://www.w3.org/2000/svg' width='16' height='16'>"
                        "<rect width='16' height='16' fill='" +
                            colour.name().toUtf8() + "'/></svg>");
            return;
        }
        QVERIFY(FS::ensureFilePathExists(path));
        QImage picture(16, 16, QImage::Format_RGB32);
        picture.fill(colour);
        QVERIFY(picture.save(path, nullptr, 99)); // 100 would make a WebP of 40 bytes, too short for Qt 6.8
    }

    /// Writes one file with a square picture of each size.
    static void writeIco(const QString& path, const QList<quint8>& sizes)
    {
        QByteArray index;
        QByteArray pictures;
        QDataStream out(&index, QIODevice::WriteOnly);
        out.setByteOrder(QDataStream::LittleEndian);
        // The header of an ICO file takes 6 bytes: zero, the type 1 for icons and the number of
        // pictures.
        out << quint16(0) << quint16(1) << quint16(sizes.size());
        for (const quint8 size : sizes) {
            QByteArray picture;
            QBuffer buffer(&picture);
            QVERIFY(QImage(size, size, QImage::Format_RGB32).save(&buffer, "png"));
            // Each entry takes 16 bytes and ends with the length and the position of its picture.
            // With three sizes the first picture starts at 6 + 16 * 3 = 54, the second at 54 plus
            // the length of the first.
            out << size << size << quint16(0) << quint16(1) << quint16(32) << quint32(picture.size())
                << quint32(6 + 16 * sizes.size() + pictures.size());
            // Has to follow the entry, whose position counts only the pictures before it.
            pictures += picture;
        }
        write(path, index + pictures);
    }

    const QStringList m_builtIn = {":/icons/bellweir/32x32/instances/", ":/icons/bellweir/50x50/instances/",
                                   ":/icons/bellweir/128x128/instances/", ":/icons/bellweir/scalable/instances/"};
    std::unique_ptr<TemporaryData> m_data;
};

QTEST_MAIN(tst_IconList)
#include "tst_IconList.moc"
