// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/SkinList.h"

#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/TemporaryData.h"
#include "kit/TestPicture.h"

#include <QAbstractItemModelTester>
#include <QMimeData>
#include <QSignalSpy>
#include <QTest>
#include <QUrl>

// Runs a SkinList on a real folder of temporary data and compares its rows with the pictures and
// the index file on disk. A test first lays out files and index and then calls open, as the list
// reads both while it is built. The account supplies the worn skin, which wear sets and the list
// takes over on opening or updating. Changes in the folder reach the list through a direct call to
// update or through the event loop, in which case the test has to wait.
class tst_SkinList : public QObject
{
    Q_OBJECT

    std::unique_ptr<TemporaryData> m_data;
    MinecraftAccount::Ptr m_account;

    // With the default name, this is the same picture that addSkin("a") writes, so the account can
    // wear exactly what lies in the folder.
    static QByteArray picture(const QString& name = "a") { return patternPicture(name, {64, 64}); }
    static void addSkin(const QString& name) { FS::write("skins/" + name + ".png", picture(name)); }

    static void writeIndex(const QJsonArray& skins) { Json::write({{"skins", skins}}, "skins/index.json"); }
    static QJsonArray readIndex() { return Json::requireDocument(QString("skins/index.json"))["skins"].toArray(); }
    // The defaults are what the list records for a file it knows nothing about: no cape, no
    // address and classic arms.
    static QJsonObject entry(const QString& name, const QString& capeId = {}, const QString& url = {},
                             const QString& model = "CLASSIC")
    {
        return {{"name", name}, {"capeId", capeId}, {"url", url}, {"model", model}};
    }

    // Each call builds a new list from what is on disk, much like another start of the launcher.
    std::unique_ptr<SkinList> open() const { return std::make_unique<SkinList>(nullptr, "skins", m_account); }

    /// Sets what the game services report as the account's skin and cape.
    void wear(const QString& url, const QByteArray& data, const QString& capeId = {}, const QString& variant = "SLIM")
    {
        // The default variant is "SLIM" while entry defaults to "CLASSIC", so it shows in the
        // index whether the list took the arms from the account.
        MinecraftProfile& profile = m_account->accountData()->profile;
        profile.name = "Steve";
        profile.skin = {"id", url, variant, data};
        profile.currentCapeId = capeId;
    }

    static QStringList names(const SkinList& list)
    {
        QStringList names;
        for (int row = 0; row < list.rowCount(); ++row)
            names << list.index(row).data(Qt::UserRole).toString();
        return names;
    }

private slots:
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_account = MinecraftAccount::createBlankMSA();
    }
    void cleanup() { m_data.reset(); }

    void listsTheSkinsOfTheFolder()
    {
        // On Linux a backslash is an ordinary character in a file name. The list leaves out such a
        // file, and also the one with the ending in capitals.
        for (const char* name : {"b", "new", "twice", "back\\slash"})
            addSkin(name);
        FS::write("skins/upper.PNG", picture());
        FS::write("skins/small.png", patternPicture("a", {32, 32}));
        FS::write("outside.png", picture());
        // An ending alone is not enough: one of these has no picture in it, and "folder.png" is a
        // directory.
        makeFiles("skins", {"no picture.png", "folder.png/file", "text.txt"});
        // Only "twice" and "b" name usable skins. The others have no file, the wrong size, a path
        // out of the folder, no name, or are no object at all. Two entries may share a file, as
        // "twice" does with different capes.
        writeIndex({entry("twice"), entry("b", "cape", "url", "SLIM"), entry("gone"), entry("small"),
                    entry("../outside"), entry(""), 5, entry("twice", "other")});

        const auto list = open();
        // The tester checks the model's rules for rows and indexes for as long as it exists.
        const QAbstractItemModelTester tester(list.get());
        QCOMPARE(names(*list), QStringList({"b", "new", "twice", "twice"}));
        // Opening also rewrites the index: sorted by name, without the useless entries and with a
        // new one for the unknown file.
        QCOMPARE(readIndex(), QJsonArray({entry("b", "cape", "url", "SLIM"), entry("new"), entry("twice"),
                                          entry("twice", "other")}));
        const QModelIndex first = list->index(0);
        QCOMPARE(first.data(), "b");
        QCOMPARE(first.data(Qt::DecorationRole).value<QImage>().size(), QSize(36, 36));
        // "twice" fills rows 2 and 3, and the search returns the first of them.
        QCOMPARE(list->getSkinIndex("twice"), 2);
        QCOMPARE(list->skin("B"), nullptr);
        QCOMPARE(list->getSelectedAccountSkin(), 1); // the first skin without an address
    }

    void replacesAnIndexThatCannotBeRead()
    {
        addSkin("a");
        // The JSON ends in the middle of the array, so the list has to start again from the files.
        FS::write("skins/index.json", "{\"skins\": [");
        const auto list = open();
        QCOMPARE(readIndex(), QJsonArray({entry("a")}));
    }

    void followsTheFolder()
    {
        addSkin("a");
        const auto list = open();
        QSignalSpy resets(list.get(), &SkinList::modelReset);
        // These two changes are only in memory when the new file arrives. Reading the folder again
        // must keep them and write them to the index.
        list->skin("a")->setModel(SkinModel::SLIM);
        list->skin("a")->setCapeId("cape");

        addSkin("b");
        QVERIFY(resets.wait());
        QCOMPARE(names(*list), QStringList({"a", "b"}));
        QCOMPARE(readIndex(), QJsonArray({entry("a", "cape", "", "SLIM"), entry("b")}));

        // Removing the folder empties the list. It has to notice when the folder comes back,
        // although a watch on the old one no longer reports anything.
        QVERIFY(QDir("skins").removeRecursively());
        QTRY_COMPARE(list->rowCount(), 0);
        addSkin("a");
        QTRY_COMPARE(names(*list), QStringList({"a"}));
    }

    /// Otherwise the index would drop this skin, and the list would add another copy of the worn one.
    void keepsASkinThatAnotherProgramIsWriting()
    {
        addSkin("a");
        // The entry already matches what the account wears, so any change seen below comes from
        // the file alone.
        writeIndex({entry("a", "cape", "url")});
        wear("url", picture(), "cape", "CLASSIC");
        const auto list = open();
        const QByteArray file = picture("new");
        // Half of a PNG cannot be loaded as a skin, which is how a file looks while another
        // program is still writing it. The row has to stay.
        FS::write("skins/a.png", file.left(file.size() / 2));
        list->update();
        QCOMPARE(names(*list), QStringList("a"));
        FS::write("skins/a.png", file);
        list->update();
        // Once the file is complete, the row shows the new picture and still has its cape and
        // address.
        QCOMPARE(list->skin("a")->getTexture(), SkinModel("skins/a.png").getTexture());
        QCOMPARE(list->skin("a")->toJSON(), entry("a", "cape", "url"));
    }

    /// A reset would scroll the view back.
    void isNotResetWhenNothingChanged()
    {
        // The worn skin is added on opening, before the spy exists, so this reset is not counted.
        wear("https://textures/one", picture("worn"));
        addSkin("a");
        const auto list = open();
        QSignalSpy resets(list.get(), &SkinList::modelReset);
        list->update();
        QVERIFY(list->setData(list->index(list->getSkinIndex("a")), "b", Qt::EditRole));
        list->save();
        FS::write("skins/text.txt", "x");
        // Called directly because the event loop does not run here and the folder's own
        // notification would not arrive in time. A file that is no skin must not cause a reset
        // either.
        list->directoryChanged("skins");
        QCOMPARE(resets.size(), 0);
    }

    void keepsWhatWasChosenWhenTheDiskIsFull()
    {
        addSkin("a");
        const auto list = open();
        {
            // Writing fails until the end of this block.
            const FullDisk full;
            list->skin("a")->setModel(SkinModel::SLIM);
            // The second update matters: after a failed save the index still says "CLASSIC", and
            // reading it again must not undo the choice.
            list->update();
            list->update();
            QCOMPARE(list->skin("a")->getModel(), SkinModel::SLIM);
            QVERIFY(!list->installSkin("skins/a.png").isEmpty());
            // The failed installation leaves no partial copy behind, and the old index is still
            // complete.
            QCOMPARE(filesOf("skins"), QStringList({"a.png", "index.json"}));
            QCOMPARE(readIndex(), QJsonArray({entry("a")}));
        }
        // There is space again, so the choice kept in memory can now be saved.
        list->save();
        QCOMPARE(readIndex(), QJsonArray({entry("a", "", "", "SLIM")}));
    }

    // "taken" lists the files that exist beforehand. An empty "name" means that the worn skin must
    // not be added.
    void addsWhatTheAccountWears_data()
    {
        QTest::addColumn<QString>("url");
        QTest::addColumn<QSize>("size");
        QTest::addColumn<QStringList>("taken");
        QTest::addColumn<QString>("name");
        const QString url = "https://textures/one";
        QTest::newRow("by the player's name") << url << QSize(64, 32) << QStringList() << "Steve";
        // The player's name is tried first, then the last part of the address, then that part with
        // a number. With "Steve" and "one" taken, the result is "one1".
        QTest::newRow("by its address") << url << QSize(64, 64) << QStringList("Steve") << "one";
        QTest::newRow("beside a file") << url << QSize(64, 64) << QStringList({"Steve", "one"}) << "one1";
        QTest::newRow("no name") << "https://textures/" << QSize(64, 64) << QStringList("Steve") << "";
        // "%5C" is an encoded backslash, so the last part of the address decodes to "..\one",
        // which leads out of the folder on Windows.
        QTest::newRow("outside") << "https://textures/..%5Cone" << QSize(64, 64) << QStringList("Steve") << "";
        // "Steve" is still free here, so only the size can be the reason for refusing the picture.
        QTest::newRow("other size") << url << QSize(128, 128) << QStringList("a") << "";
    }
    void addsWhatTheAccountWears()
    {
        QFETCH(QString, url);
        QFETCH(QSize, size);
        QFETCH(QStringList, taken);
        QFETCH(QString, name);
        for (const QString& other : taken)
            addSkin(other);
        wear(url, patternPicture("worn", size), "cape");
        const auto list = open();
        // The list has already added the skin on opening. Updating must recognise it and not add
        // it again.
        list->update();

        QStringList expected = taken;
        if (!name.isEmpty() && !taken.contains(name))
            expected.append(name);
        QCOMPARE(names(*list), expected);
        // If nothing was added, the name is empty, and both searches must agree that there is no
        // such row.
        QCOMPARE(list->getSelectedAccountSkin(), list->getSkinIndex(name));
        QCOMPARE(readIndex().contains(entry(name, "cape", url, "SLIM")), !name.isEmpty());
        QVERIFY(!QFile::exists("one.png"));
    }

    /// The index may be lost repeatedly, but the worn skin is only added once.
    void addsItNextToACopyOnlyOnce()
    {
        wear("https://textures/one", picture());
        // The first list adds "Steve". Once the index is lost, that name is taken and "one" is
        // added. Later lists must stop there and not go on to "one1".
        for (int i = 0; i < 3; ++i) {
            QFile::remove("skins/index.json");
            open();
        }
        QCOMPARE(names(*open()), QStringList({"Steve", "one"}));
    }

    /// The player's choice of a cape for the worn skin must be kept.
    void followsTheAccountOnlyWhenThatChanges()
    {
        addSkin("a");
        writeIndex({entry("a", "old", "url")});
        wear("url", picture(), "cape");
        const auto list = open();
        // The list has taken over the account's cape and arms in memory, but opening has not saved
        // them yet.
        QCOMPARE(readIndex(), QJsonArray({entry("a", "old", "url")}));
        QCOMPARE(list->skin("a")->toJSON(), entry("a", "cape", "url", "SLIM"));

        // The account still reports "cape", as it did before. The update must not treat that as
        // news and overwrite the player's choice.
        list->skin("a")->setCapeId("chosen");
        list->update();
        QCOMPARE(list->skin("a")->toJSON(), entry("a", "chosen", "url", "SLIM"));

        // Now the account itself has changed, so its cape wins. The variant is in lower case and
        // still has to be read as classic arms.
        wear("url", picture(), "another", "classic");
        list->update();
        QCOMPARE(list->skin("a")->toJSON(), entry("a", "another", "url"));
    }

    /// The services give copies the same address, but the player may set other arms.
    void tellsCopiesOfWhatIsWornApart()
    {
        addSkin("a");
        addSkin("b");
        // Only "a" has the address at first, so it is taken for the worn skin.
        writeIndex({entry("a", "", "url"), entry("b")});
        wear("url", picture());
        const auto list = open();
        QCOMPARE(list->getSelectedAccountSkin(), 0);
        // After this both rows could match the address. The list has to remember that "b" was
        // chosen, or the next update would go back to row 0.
        list->markAsWorn("b");
        list->update();
        QCOMPARE(list->getSelectedAccountSkin(), 1);
    }

    void installsFiles()
    {
        // Only the last ending is removed, so the skin is called "a.b". Installing it again
        // appends a number to that name and replaces nothing.
        FS::write("a.b.png", picture());
        for (const char* name : {"a.b", "a.b1", "a.b2"}) {
            const auto list = open();
            QCOMPARE(list->installSkin("a.b.png"), "");
            QTRY_VERIFY(list->skin(name));
        }
        const auto list = open();
        QCOMPARE(list->installSkin("a.b.png", "new.png"), "");
        // The two methods report in opposite ways: installSkin returns a reason or an empty string
        // on success, while addFile returns the new path or an empty string on failure.
        QCOMPARE(list->addFile("a.b.png", "../up.png"), "");
        QCOMPARE(list->addFile("a.b.png", "x.png"), m_data->path("skins/x.png"));
        // Leading dots would hide the file in the folder. "..dots.png" becomes "dots", and ".png"
        // has no name left and becomes "skin".
        for (const char* hidden : {"..dots.png", ".png"}) {
            FS::write(hidden, picture());
            QCOMPARE(list->installSkin(hidden), "");
        }
        QTRY_VERIFY(list->skin("dots") && list->skin("skin"));
    }

    void refusesOtherFiles_data()
    {
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("reason");
        const QString noSkin = "Skin images must be 64x64 or 64x32 pixel PNG files.";
        QTest::newRow("none") << ""
                              << "Path is empty.";
        QTest::newRow("missing") << "missing.png"
                                 << "File doesn't exist.";
        QTest::newRow("folder") << "skins"
                                << "Not a file.";
        QTest::newRow("size") << "size.png" << noSkin;
        QTest::newRow("ending") << "skin.jpg" << noSkin;
        QTest::newRow("a JPEG") << "photo.png" << noSkin;
        QTest::newRow("a drawing") << "drawing.png" << noSkin;
        QTest::newRow("target") << "good.png"
                                << "Unable to copy file";
    }
    void refusesOtherFiles()
    {
        QFETCH(QString, file);
        FS::write("size.png", patternPicture("a", {64, 48}));
        // A proper picture with the wrong ending is refused, just like a JPEG that is called
        // "photo.png". Both the name and the content have to fit.
        FS::write("skin.jpg", picture());
        QVERIFY(QImage(64, 64, QImage::Format_RGB32).save("photo.png", "jpeg"));
        // An image reader that guesses the format from the content might accept this drawing, as
        // it has the right size.
        FS::write("drawing.png", "<svg xmlns='http://www.w3.org/2000/svg' width='64' height='64'/>");
        FS::write("good.png", picture());
        const auto list = open();
        // The target lies outside the folder in each row, but only "good.png" gets as far as
        // failing because of it. The other files are refused for their own reasons first.
        QTEST(list->installSkin(file, "../target.png"), "reason");
        QVERIFY(!QFile::exists("target.png"));
        QCOMPARE(filesOf("skins"), QStringList());
    }

    void takesDroppedFiles()
    {
        FS::write("a.png", picture());
        FS::write("text.png", "x");
        QMimeData files;
        // One usable file is enough for the drop to succeed. The web address and the text are
        // skipped and do not stop the file after them.
        files.setUrls({QUrl("https://example.org/b.png"), QUrl::fromLocalFile(m_data->path("text.png")),
                       QUrl::fromLocalFile(m_data->path("a.png"))});
        const auto list = open();
        // Only copying is accepted, so the same files are refused when they are to be moved.
        QVERIFY(!list->dropMimeData(&files, Qt::MoveAction, -1, -1, {}));
        QVERIFY(list->dropMimeData(&files, Qt::CopyAction, -1, -1, {}));
        QTRY_COMPARE(names(*list), QStringList("a"));
    }

    void renamesAndDeletes()
    {
        addSkin("a");
        addSkin("b");
        const auto list = open();
        list->skin("a")->setCapeId("cape");
        // These names are refused because another skin has the first, the second leads out of the
        // folder and the third is empty.
        for (const char* name : {"b", "../a", ""})
            QVERIFY(!list->setData(list->index(0), name, Qt::EditRole));
        QVERIFY(list->setData(list->index(0), "c", Qt::EditRole));
        // Renaming changes the file and the index at once but leaves the row where it is. Only the
        // next update sorts "b" before "c".
        QCOMPARE(readIndex(), QJsonArray({entry("c", "cape"), entry("b")}));
        list->update();
        QCOMPARE(names(*list), QStringList({"b", "c"}));

        QVERIFY(QFile::remove("skins/b.png")); // the list has not noticed yet
        // The file is gone, but row 0 still has the name "b". Renaming "c" to it would give two
        // rows the same name, so the rows count as well as the files.
        QVERIFY(!list->setData(list->index(1), "b", Qt::EditRole));
        addSkin("b");

        // "a" was renamed to "c", so there is nothing to delete under the old name.
        QVERIFY(!list->deleteSkin("a", false));
        QVERIFY(list->deleteSkin("b", false));
        QCOMPARE(names(*list), QStringList("c"));
        QCOMPARE(filesOf("skins"), QStringList({"c.png", "index.json"}));
        QCOMPARE(readIndex(), QJsonArray({entry("c", "cape")}));
    }

    void takesOverWhatIsKnownOfANewFile()
    {
        addSkin("a");
        const auto list = open();
        FS::write("b.png", picture("b"));
        // The file is already in the folder, but the list has no row for it yet because the event
        // loop has not run.
        SkinModel skin(list->addFile("b.png", "b.png"));
        for (const char* cape : {"one", "two"}) {
            skin.setCapeId(cape);
            // The first pass adds the skin and the second has to replace it. The update afterwards
            // finds the same file in the folder and must not list it twice.
            list->updateSkin(skin);
            QCOMPARE(readIndex(), QJsonArray({entry("a"), entry("b", cape)}));
            list->update();
            QCOMPARE(names(*list), QStringList({"a", "b"}));
        }
    }

    void changesToAnotherFolder()
    {
        addSkin("a");
        const auto list = open();
        // The cape is not saved yet. Changing the folder has to write it to the old index first,
        // or it would be lost.
        list->skin("a")->setCapeId("cape");
        FS::write("other/a.png", picture("other"));
        list->directoryChanged("other");
        QCOMPARE(readIndex(), QJsonArray({entry("a", "cape")}));
        QCOMPARE(list->getDir(), m_data->path("other"));
        // The new folder has a skin of the same name, which must not inherit the cape of the old
        // one.
        QCOMPARE(list->skin("a")->toJSON(), entry("a"));
        QCOMPARE(list->skin("a")->getPath(), m_data->path("other/a.png"));
        // The list has to watch the new folder too, so this file appears without a call to update.
        FS::write("other/b.png", picture());
        QTRY_COMPARE(names(*list), QStringList({"a", "b"}));
    }
};

QTEST_MAIN(tst_SkinList)
#include "tst_SkinList.moc"
