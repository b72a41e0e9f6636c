// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ScreenshotsPage.h"

#include "core/FileSystem.h"
#include "kit/ImageHost.h"
#include "kit/MarkingTranslator.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "kit/Widgets.h"
#include "ui/common/ProgressDialog.h"

#include <QAction>
#include <QClipboard>
#include <QLineEdit>
#include <QListView>
#include <QMenu>
#include <QMimeData>
#include <QScrollBar>
#include <QTest>

// Drives a real page over a temporary folder and compares its list, the files on disk, the
// clipboard and a local web server with what the player should see. A test usually writes pictures
// first, opens the page, selects rows by name and then triggers an action or presses a key. The
// page notices changes of the folder with a delay, so checks that depend on it are repeated until
// they hold. Answers to message boxes are registered before the step that opens the box. Nothing
// is shared between tests except the clipboard, which is emptied before each one.
class tst_ScreenshotsPage : public QObject
{
    Q_OBJECT

    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<TestServices> m_services;
    // Owned here, while the network service only gets a raw pointer to it.
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<ImageHost> m_host;
    std::unique_ptr<ScreenshotsPage> m_page;

    /// Saves a screenshot. The list is sorted by `daysAgo`.
    void save(const QString& name, int daysAgo = 0, const QColor& color = Qt::red) const
    {
        // A new QImage has undefined pixels, so it must be filled before it is saved.
        QImage picture(16, 9, QImage::Format_RGB32);
        picture.fill(color);
        QFile file(path(name));
        // The time can be set only on an open file, and ReadWrite keeps the picture that was just
        // written. Day 0 is 31 January 2024, so 2 gives 29 January and -1 gives 1 February, which
        // is newer than the default.
        if (!picture.save(file.fileName(), "PNG") || !file.open(QIODevice::ReadWrite) ||
            !file.setFileTime(QDateTime(QDate(2024, 1, 31), {}).addDays(-daysAgo), QFileDevice::FileModificationTime))
            qFatal("Cannot save a picture");
    }
    void open(int count)
    {
        m_page = std::make_unique<ScreenshotsPage>(path());
        m_page->show();
        m_page->opened();
        QTRY_COMPARE(names().size(), count);
    }

    // Without a name the result is the folder itself with a slash at the end, so a file name can
    // be appended directly. A name may start with "../" to reach the folder above.
    QString path(const QString& name = {}) const { return m_data->path("game/screenshots/" + name); }
    QListView* list() const { return m_page->findChild<QListView*>(); }
    // The pictures are children of the root index, not top-level rows of the model. The list has
    // no model while the folder is missing, so this must not be called then.
    QStringList names() const { return rowsOf(*list()->model(), Qt::DisplayRole, list()->rootIndex()); }
    // Gives an invalid index for an unknown name. Rows move when files come and go, so look the
    // index up again instead of keeping it.
    QModelIndex find(const QString& name) const
    {
        return list()->model()->index(int(names().indexOf(name)), 0, list()->rootIndex());
    }
    void select(const QStringList& wanted) const
    {
        // Each name is then added with the plain Select flag, so the old selection has to be
        // cleared separately. The current index is not set.
        list()->clearSelection();
        for (const QString& name : wanted)
            list()->selectionModel()->select(find(name), QItemSelectionModel::Select);
    }
    QAction* action(const char* name) const { return m_page->findChild<QAction*>(name); }
    /// Triggers an action, which is enabled only after all changes of the selection have been handled.
    void trigger(const char* name) const
    {
        QTRY_VERIFY(action(name)->isEnabled());
        action(name)->trigger();
    }
    QStringList enabledActions() const
    {
        // The texts come in the order of the names below, and expected lists must use the same
        // order.
        QStringList enabled;
        for (const char* name : {"actionUpload", "actionCopy_Image", "actionCopy_File_s", "actionDelete",
                                 "actionRename", "actionView_Folder"}) {
            if (action(name)->isEnabled())
                enabled.append(action(name)->text());
        }
        return enabled;
    }

private slots:
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_services = std::make_unique<TestServices>();
        m_server = std::make_unique<HttpServer>();
        m_host = std::make_unique<ImageHost>(*m_server);
        // Makes the page's uploads arrive at the local server, where the tests can count and
        // answer them.
        m_services->m_network.m_internet = m_server.get();
        FS::ensureFolderPathExists(path());
        // The clipboard outlives a test, and the test of an aborted upload expects it to be empty.
        QGuiApplication::clipboard()->clear();
    }
    void cleanup()
    {
        // The page goes first, while the folder and the services it uses still exist. The host
        // goes before the server it was built on.
        m_page.reset();
        m_host.reset();
        m_server.reset();
        m_services.reset();
        m_data.reset();
    }

    void offersWhatTheSelectionAllows()
    {
        save("old.png", 2);
        save("Shot.PNG", 1);
        save("new.png");
        // Neither this text file nor the folder with a picture's name may become a row, so five
        // entries give three rows.
        FS::write(path("notes.txt"), "x");
        QDir().mkdir(path("folder.png"));
        open(3);
        // Newest first: 31, 30 and 29 January. The suffix is hidden only in lower case, although
        // "PNG" is accepted as a picture too.
        QTRY_COMPARE(names(), QStringList({"new", "Shot.PNG", "old"}));
        QCOMPARE(enabledActions(), QStringList("View Folder"));

        select({"new"});
        QTRY_COMPARE(enabledActions(),
                     QStringList({"Upload", "Copy Image", "Copy File(s)", "Delete", "Rename", "View Folder"}));
        // Only copying the image itself needs a single picture, so that is the one action which
        // goes away.
        select({"new", "old"});
        QTRY_COMPARE(enabledActions(), QStringList({"Upload", "Copy File(s)", "Delete", "Rename", "View Folder"}));
        // The signal is emitted directly, so no mouse event is needed. The menu is then looked up
        // as a direct child of the page.
        emit list()->customContextMenuRequested({});
        QStringList offered;
        for (const QAction* entry : m_page->findChild<QMenu*>({}, Qt::FindDirectChildrenOnly)->actions())
            offered.append(entry->text());
        // The empty text is the separator. An action that is not possible is left out of the menu.
        QCOMPARE(offered, QStringList({"Upload", "Copy File(s)", "Delete", "Rename", "", "View Folder"}));
    }

    void followsTheFolder()
    {
        save("old.png");
        open(1);
        QVERIFY(QDir(path()).removeRecursively());
        // The page takes the model away when its folder disappears. Keys pressed in this state
        // must do no harm.
        QTRY_VERIFY(!list()->model());
        QTest::keyClick(list(), Qt::Key_F2);
        QCOMPARE(enabledActions(), QStringList("View Folder"));
        QVERIFY(QDir().mkdir(path()));
        save("new.png");
        QTRY_VERIFY(list()->model());
        QTRY_COMPARE(names(), QStringList("new"));

        // Another folder takes over the same path by renaming. The path looks unchanged
        // afterwards, so the page has to notice that its content is a different one.
        QDir game(m_data->path("game"));
        QVERIFY(game.mkdir("other"));
        save("../other/restored.png");
        QVERIFY(game.rename("screenshots", "away") && game.rename("other", "screenshots"));
        QTRY_COMPARE(names(), QStringList("restored"));
    }

    /// The game adds a screenshot while the player has scrolled to the end of a long list.
    void keepsItsPlace()
    {
        save("old.png", 1);
        // The content is no picture, but the suffix is enough for a row. These files are dated now
        // and "old" is dated 30 January 2024, so "old" ends up as the last of 151 rows.
        for (int i = 0; i < 150; ++i)
            FS::write(path(QString("%1.png").arg(i)), "x");
        open(151);
        QTRY_COMPARE(names().last(), "old"); // after the times of all files have been read
        // The layout also waits for the pictures.
        const auto waitForLayout = [] { QTest::qWait(150); };
        waitForLayout();
        select({"old"});
        QTest::keyClick(list(), Qt::Key_F2); // scrolls to the selected row
        const int place = list()->verticalScrollBar()->value();
        QVERIFY(place > 0);
        // The pointer becomes null if the list destroys the editor, which is how the end of this
        // test finds out that editing was interrupted.
        const QPointer editor = list()->findChild<QLineEdit*>();
        QTest::keyClicks(editor, "mi");
        // This row is sorted in ahead of "old" and must move neither the view nor the open editor.
        FS::write(path("new.png"), "x");
        QTRY_COMPARE(names().size(), 152);
        waitForLayout();
        QCOMPARE(list()->verticalScrollBar()->value(), place);
        QVERIFY(editor);
        QCOMPARE(editor->text(), "mi");
    }

    void renamesInTheList()
    {
        save("old.png");
        save("later.png");
        open(2);
        QTest::keyClick(list(), Qt::Key_F2); // has no effect without a selection
        QVERIFY(!list()->findChild<QLineEdit*>());
        select({"old"});
        QTest::keyClick(list(), Qt::Key_F2);
        auto* editor = list()->findChild<QLineEdit*>();
        // The editor shows the name without its suffix. Typing replaces the whole text, and the
        // suffix is added again, so "mine" becomes mine.png.
        QCOMPARE(editor->text(), "old");
        QTest::keyClicks(editor, "mine");
        QTest::keyClick(editor, Qt::Key_Return);
        QTRY_VERIFY(names().contains("mine"));
        QVERIFY(QFileInfo::exists(path("mine.png")));
        // The first editor may be deleted late. Without waiting, the next search could find it
        // instead of the new one.
        QTRY_VERIFY(!list()->findChild<QLineEdit*>());

        MessageBoxAnswerer player;
        // later.png already exists, so renaming to "later" must fail with a message.
        player.expect("Error", QMessageBox::Ok);
        select({"mine"});
        trigger("actionRename");
        editor = list()->findChild<QLineEdit*>();
        QTest::keyClicks(editor, "later");
        QTest::keyClick(editor, Qt::Key_Return);
        QTRY_COMPARE(player.texts(), QStringList("Unable to rename \"mine\" to \"later\"."));
    }

    void copies()
    {
        // The space, "#" and "%" must be encoded in an address, as %20, %23 and %25. The blue
        // color tells this picture from the red one.
        save("a #1%.png", 1, Qt::blue);
        save("b.png", 2);
        open(2);
        select({"a #1%"});
        trigger("actionCopy_Image");
        QCOMPARE(QGuiApplication::clipboard()->image().pixelColor(5, 5), QColor(Qt::blue));
        select({"a #1%", "b"});
        QTest::keySequence(list(), QKeySequence::Copy);
        const QMimeData* copied = QGuiApplication::clipboard()->mimeData();
        const QString folder = "file:///" + path();
        // The raw bytes are compared because decoded addresses would hide a wrong encoding. Every
        // line ends with CR LF, the last one too.
        QCOMPARE(copied->data("text/uri-list"), folder + "a%20%231%25.png\r\n" + folder + "b.png\r\n");
    }

    /// Files dragged from the list itself are not accepted.
    void takesDroppedFiles()
    {
        save("mine.png");
        save("../other.png");
        open(1);
        QAbstractItemModel& model = *list()->model();
        // The caller owns the data returned by mimeData().
        const std::unique_ptr<QMimeData> dragged(model.mimeData({find("mine")}));
        QCOMPARE(dragged->urls(), QList{QUrl::fromLocalFile(path("mine.png"))});
        // Row and column -1 mean a drop on the parent itself, not between two rows.
        QVERIFY(!model.canDropMimeData(dragged.get(), Qt::CopyAction, -1, -1, list()->rootIndex()));
        dragged->setUrls({QUrl::fromLocalFile(m_data->path("game/other.png"))});
        QVERIFY(model.canDropMimeData(dragged.get(), Qt::CopyAction, -1, -1, list()->rootIndex()));
        QVERIFY(model.dropMimeData(dragged.get(), Qt::CopyAction, -1, -1, list()->rootIndex()));
        QTRY_COMPARE(names().size(), 2);

        MessageBoxAnswerer player;
        player.expect("Error", QMessageBox::Ok);
        save("../new.png");
        // The first file fails and the second one must still be copied, which gives three rows and
        // one message.
        dragged->setUrls({QUrl::fromLocalFile(m_data->path("game/other.png")), // a file with this name already exists
                          QUrl::fromLocalFile(m_data->path("game/new.png"))});
        model.dropMimeData(dragged.get(), Qt::CopyAction, -1, -1, list()->rootIndex());
        QTRY_COMPARE(names().size(), 3);
        QTRY_COMPARE(player.texts(), QStringList("Unable to copy other.png."));
        // A picture together with a text file is refused as a whole.
        dragged->setUrls({QUrl::fromLocalFile(m_data->path("game/new.png")), QUrl("file:///notes.txt")});
        QVERIFY(!model.canDropMimeData(dragged.get(), Qt::CopyAction, -1, -1, list()->rootIndex()));
    }

    void deletes()
    {
        for (const char* name : {"one.png", "two.png", "three.png", "four.png"})
            save(name);
        open(4);
        QTest::keyClick(list(), Qt::Key_Delete); // has no effect without a selection

        MessageBoxAnswerer player;
        player.expect("Confirm Deletion", QMessageBox::No);
        select({"one"});
        QTest::keyClick(list(), Qt::Key_Delete);
        QCOMPARE(names().size(), 4);

        // During the question, one file disappears, one is replaced, and new files move the rows.
        player.expectDialog("Confirm Deletion", [this](QDialog& question) {
            QVERIFY(QFile::remove(path("one.png")));
            // The replacement is dated 28 January and takes the name "two". The player was not
            // asked about this new file, so it must survive.
            save("other.png", 3);
            QVERIFY(QFile::remove(path("two.png")) && QFile::rename(path("other.png"), path("two.png")));
            for (int i = 0; i < 5; ++i)
                save(QString("%1.png").arg(i), -1 - i);
            // Four files minus "one" plus five new ones make 8. Waiting here ensures that the rows
            // have really moved before the answer is given.
            QTRY_COMPARE(names().size(), 8);
            question.done(QMessageBox::Yes);
        });
        select({"one", "two", "three"});
        trigger("actionDelete");
        // Of the three chosen files only "three" is still the same file, so 7 of 8 remain. The new
        // ones are dated 1 to 5 February and come first.
        QTRY_COMPARE(names(), QStringList({"4", "3", "2", "1", "0", "four", "two"}));
        QCOMPARE(player.texts().last().section('\n', 0, 0), "You are about to delete 3 screenshots.");
    }

    void uploads()
    {
        save("a.png", 0, Qt::blue);
        save("b.png", 1);
        save("c.png", 2);
        open(3);
        MessageBoxAnswerer player;
        player.expect("Confirm Upload", QMessageBox::Yes);
        player.expect("Upload finished", QMessageBox::Ok);
        select({"a"});
        trigger("actionUpload");
        const QString link = m_server->url("/pictures/1.png").toString();
        // This is compared without waiting, so the action must return only after the upload has
        // ended.
        QCOMPARE(QGuiApplication::clipboard()->text(), link);
        QTRY_COMPARE(player.texts().size(), 2);
        QCOMPARE(player.texts()[0], "You are about to upload the selected screenshot to api.imgur.com.\n"
                                    "You should double-check for personal information.\n\nAre you sure?");
        QVERIFY(player.texts()[1].contains("<a href=\"" + link + "\">"));
        // A single picture is shared by its own link and needs no album.
        QCOMPARE(m_server->hits(ImageHost::albumPath), 0);

        // From here on the titles are expected with a "~", which shows that they pass through the
        // translation.
        const MarkingTranslator language("ScreenshotsPage");
        player.expect("~Confirm Upload", QMessageBox::Yes);
        player.expect("~Upload finished", QMessageBox::Ok);
        list()->selectAll();
        trigger("actionUpload");
        // One request from the first upload and three from the second.
        QCOMPARE(m_server->hits(ImageHost::imagePath), 4);
        QCOMPARE(m_server->hits(ImageHost::albumPath), 1);
        QCOMPARE(QGuiApplication::clipboard()->text(), "https://imgur.com/a/album5");
        QTRY_COMPARE(player.texts().size(), 4);
    }

    void tellsWhyNothingWasUploaded_data()
    {
        QTest::addColumn<QByteArray>("imageAnswer");
        QTest::addColumn<QByteArray>("albumAnswer");
        QTest::addColumn<QString>("reason");
        // Reports success but holds no data. That is enough for a picture in an album, but not for
        // the album, whose link is then unknown.
        const QByteArray done = R"({"success": true})";
        const QByteArray refused = R"({"success": false})";
        QTest::newRow("no picture") << refused << done << "Screenshot was not uploaded successfully";
        QTest::newRow("no album") << done << refused << "Failed to create album";
        QTest::newRow("no link to the album") << done << done << "Unknown error";
        // The empty answer for the album also tells the test to select just one picture.
        QTest::newRow("no web address") << QByteArray(R"({"success": true, "data": {"link": "mailto:a"}})")
                                        << QByteArray() << "Unknown error";
    }

    void tellsWhyNothingWasUploaded()
    {
        QFETCH(QByteArray, imageAnswer);
        QFETCH(QByteArray, albumAnswer);
        QFETCH(QString, reason);
        m_server->on(ImageHost::imagePath, Answer(imageAnswer));
        m_server->on(ImageHost::albumPath, Answer(albumAnswer));
        // A failed upload must leave the player's clipboard alone.
        QGuiApplication::clipboard()->setText("mine");
        save("a.png");
        save("b.png");
        open(2);
        MessageBoxAnswerer player;
        player.expect("Confirm Upload", QMessageBox::Yes);
        player.expect("Failed to upload screenshots!", QMessageBox::Ok);
        select(albumAnswer.isEmpty() ? QStringList("a") : names());
        trigger("actionUpload");
        QTRY_COMPARE(player.texts().size(), 2);
        QVERIFY2(player.texts()[1].contains(reason), qPrintable(player.texts()[1]));
        QCOMPARE(QGuiApplication::clipboard()->text(), "mine");
    }

    void staysDuringAnUpload()
    {
        // Runs while the picture's request is held back, so the page is asked to close in the
        // middle of an upload. It must refuse until the upload has been aborted.
        m_server->holdBack(ImageHost::imagePath, [this] {
            QVERIFY(!m_page->apply());
            findButton(*m_page->findChild<ProgressDialog*>(), "Abort")->click();
        });
        save("a.png");
        open(1);
        MessageBoxAnswerer player;
        player.expect("Confirm Upload", QMessageBox::Yes);
        player.expect("Screenshots upload aborted", QMessageBox::Ok);
        select({"a"});
        trigger("actionUpload");
        QVERIFY(m_page->apply());
        QTRY_COMPARE(player.texts().size(), 2);
        QCOMPARE(QGuiApplication::clipboard()->text(), "");
    }
};

QTEST_MAIN(tst_ScreenshotsPage)
#include "tst_ScreenshotsPage.moc"
