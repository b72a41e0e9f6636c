// SPDX-License-Identifier: GPL-3.0-or-later
#include "FakeGame.h"
#include "NoteList.h"
#include "core/FileSystem.h"
#include "instances/InstanceQuestions.h"
#include "kit/FullDisk.h"
#include "kit/OrdinaryUser.h"
#include "kit/ScriptedTask.h"
#include "kit/TemporaryData.h"
#include "kit/TestArchive.h"
#include "kit/TestServices.h"
#include "kit/WriteRecord.h"
#include "tasks/RunToEnd.h"

#include <QAbstractItemModelTester>
#include <QSemaphore>
#include <QThreadPool>

namespace {

// Checks how a list of resources keeps up with its folder while files are changed, toggled,
// installed or deleted, even when its background tasks are halfway through. Each test starts with
// three settled notes and a model tester that watches the list's signals. To stop a task at a
// known point, a test locks the mutex of Note::s_listing or NoteParseTask::s_reading, starts an
// update and waits until "waiting" is set. It then changes something, unlocks, and lets settle()
// or the event loop finish the work.
void write(const QString& path, const QByteArray& text)
{
    FS::write(path, text);
}

/// Runs a function to answer the list's questions.
class Player : public InstanceQuestions
{
public:
    explicit Player(std::function<bool()> answer) : m_answer(std::move(answer)) {}
    // The function runs in the middle of setResourceEnabled(), so it can change the folder or even
    // delete the list before the answer arrives.
    bool askIfShouldToggleWhileRunning() override { return m_answer(); }

private:
    std::function<bool()> m_answer;
};

} // namespace

class tst_ResourceFolderModel : public QObject
{
    Q_OBJECT

    bool install(const QString& path)
    {
        // The result of the task holds the paths that could not be installed, so an empty one
        // means success.
        const auto task = m_list->createInstallTask({path});
        runToEnd(*task);
        return task->result().isEmpty();
    }

private slots:
    // /dev/null is a device and no folder, so nothing can be created below it. Replaced and
    // deleted files therefore have to be dealt with without a trash, except in the test that sets
    // another path.
    void initTestCase() { qputenv("XDG_DATA_HOME", "/dev/null/x"); } // makes moving to the trash fail

    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        QDir().mkdir("notes");
        write("notes/a.txt", "A");
        write("notes/b.txt", "B");
        write("notes/c.txt", "C");
        m_list = std::make_unique<NoteList>("notes");
        m_tester = std::make_unique<QAbstractItemModelTester>(m_list.get());
        m_list->settle();
        // The tests count on this order and on finished reading: rows 0 to 2 are a.txt, b.txt and
        // c.txt.
        QCOMPARE(m_list->notes(), QStringList({"a.txt: A", "b.txt: B", "c.txt: C"}));
    }
    // The tester refers to the list, and the list works in the folder, so they go in this order.
    // Clearing the questions drops a Player whose function may refer to variables of the test that
    // has just ended.
    void cleanup()
    {
        m_tester.reset();
        m_list.reset();
        m_data.reset();
        InstanceQuestions::setCurrent(nullptr);
    }

    void keepsResourcesOfUnchangedFiles()
    {
        const QPointer<Resource> kept = m_list->find("a.txt").get();
        const QPointer<Resource> replaced = m_list->find("b.txt").get();
        // The new text is as long as the old one, so the size alone does not reveal the change.
        write("notes/b.txt", "C");
        QFile::remove("notes/c.txt");
        write("notes/d.txt", "D");
        write("notes/e.txt", "E");
        write("notes/.hidden", "");
        QFile::link("nowhere", "notes/broken link");
        QStringList events;
        connect(m_list.get(), &QAbstractItemModel::dataChanged, this, [&](const auto& from, const auto& to) {
            events += QString("%1-%2").arg(from.column()).arg(to.column());
        });
        connect(m_list.get(), &QAbstractItemModel::rowsRemoved, this, [&] { events += "removed"; });
        connect(m_list.get(), &QAbstractItemModel::rowsInserted, this,
                [&](const auto&, int from, int to) { events += QString("%1 more").arg(to - from + 1); });
        m_list->settle();
        QCOMPARE(m_list->notes(), QStringList({"a.txt: A", "b.txt: C", "d.txt: D", "e.txt: E"}));
        // First the replaced b.txt changes its row, then c.txt goes and d.txt and e.txt come in a
        // single insertion. The last three changes come from reading b.txt, d.txt and e.txt. The
        // unchanged a.txt causes no event.
        QCOMPARE(events, QStringList({"0-4", "removed", "2 more", "0-4", "0-4", "0-4"}));
        QCOMPARE(m_list->find("a.txt").get(), kept.get());
        // Objects released with deleteLater() are only destroyed when this event is delivered, so
        // it is sent here before the pointer is checked.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QVERIFY(!replaced);

        // These are rows 0 and 2 of four, so the rows to remove do not form one block.
        QFile::remove("notes/a.txt");
        QFile::remove("notes/d.txt");
        m_list->settle();
        QCOMPARE(m_list->notes(), QStringList({"b.txt: C", "e.txt: E"}));
    }

    void looksOnceMoreForAllThatCameMeanwhile()
    {
        QSignalSpy updates(m_list.get(), &ResourceFolderModel::updateFinished);
        QSignalSpy inserted(m_list.get(), &QAbstractItemModel::rowsInserted);
        QMutexLocker hold(&Note::s_listing.mutex);
        QVERIFY(m_list->update());
        QTRY_VERIFY(Note::s_listing.waiting);
        write("notes/d.txt", "D");
        // A call during a running update returns false but is not forgotten. The three calls
        // together cause one further look, and updateFinished comes once, when d.txt is already in
        // the list.
        for (int i = 0; i < 3; ++i)
            QVERIFY(!m_list->update());
        hold.unlock();
        QVERIFY(updates.wait());
        QCOMPARE(inserted.size(), 1);
        QVERIFY(!updates.wait(100));
    }

    /// Two tasks still know the old name of the file: one that lists the folder, and one that reads the file.
    void togglesFilesThatAreLookedAt()
    {
        write("notes/d.txt", "D");
        // Locked before the update, so that d.txt gets its row but its text cannot be read yet.
        // The second update then stops while listing, which leaves both tasks in flight when the
        // files are renamed.
        QMutexLocker holdReading(&NoteParseTask::s_reading.mutex);
        QSignalSpy inserted(m_list.get(), &QAbstractItemModel::rowsInserted);
        m_list->update();
        QVERIFY(inserted.wait());
        QMutexLocker holdListing(&Note::s_listing.mutex);
        m_list->update();
        QTRY_VERIFY(Note::s_listing.waiting);

        const QPointer<Resource> note = m_list->find("d.txt").get();
        QVERIFY(
            m_list->setResourceEnabled({m_list->indexOf("a.txt"), m_list->indexOf("d.txt")}, EnableAction::DISABLE));
        write("notes/e.txt", "E");
        QSignalSpy removed(m_list.get(), &QAbstractItemModel::rowsRemoved);
        holdListing.unlock();
        holdReading.unlock();
        m_list->settle();
        const QStringList notes = {"a.txt.disabled: A", "b.txt: B", "c.txt: C", "d.txt.disabled: D", "e.txt: E"};
        QCOMPARE(m_list->notes(), notes);
        // The two signals are the insertions of d.txt and e.txt. A toggled file has to keep its
        // row and its resource; removing it and adding it again under the new name would give
        // more.
        QCOMPARE(inserted.size() + removed.size(), 2);
        QCOMPARE(m_list->find("d.txt.disabled").get(), note.get());
    }

    void bringsNoDeletedFilesBack()
    {
        QMutexLocker hold(&Note::s_listing.mutex);
        m_list->update();
        QTRY_VERIFY(Note::s_listing.waiting);
        // The listing began while a.txt existed, so its result may still name the file. Applying
        // that result as it is would bring the row back.
        QVERIFY(m_list->deleteResources({m_list->indexOf("a.txt")}));
        QSignalSpy changes(m_list.get(), &QAbstractItemModel::dataChanged);
        hold.unlock();
        m_list->settle();
        QCOMPARE(m_list->notes(), QStringList({"b.txt: B", "c.txt: C"}));
        QVERIFY(changes.isEmpty());
    }

    void readsFilesAgainThatChangeWhileTheyAreRead()
    {
        QMutexLocker hold(&NoteParseTask::s_reading.mutex);
        write("notes/d.txt", "half");
        write("notes/e.txt", "E");
        QSignalSpy updates(m_list.get(), &ResourceFolderModel::updateFinished);
        m_list->update();
        QVERIFY(updates.wait());
        // Both readers have to be at the lock before the files change, otherwise one could start
        // late and simply read the new state.
        QTRY_VERIFY(NoteParseTask::s_reading.waiting == 2);
        write("notes/d.txt", "the whole");
        QFile::remove("notes/e.txt");
        m_list->update();
        QVERIFY(updates.wait());
        // The second update has finished, but reading has not. When the lock is released, the
        // result for "half" must not stand as the text of d.txt, and the vanished e.txt must not
        // keep the list pending.
        QVERIFY(m_list->hasPendingParseTasks());
        hold.unlock();
        QTRY_VERIFY(!m_list->hasPendingParseTasks());
        QCOMPARE(m_list->notes().last(), "d.txt: the whole");
    }

    void readsFilesAgainThatWereReplacedForAMoment()
    {
        QMutexLocker hold(&NoteParseTask::s_reading.mutex);
        write("notes/d.txt", "D");
        QSignalSpy inserted(m_list.get(), &QAbstractItemModel::rowsInserted);
        m_list->update();
        QVERIFY(inserted.wait());
        // Renaming keeps the size and modification time. When the first file comes back, it looks
        // just like the one that was listed, although another file lay in its place when the
        // reader was released. Comparing only these values would leave the wrong text in the list.
        QVERIFY(QFile::rename("notes/d.txt", "d.txt"));
        write("notes/d.txt", "another");
        hold.unlock();
        QTRY_VERIFY(!m_list->hasPendingParseTasks());
        QVERIFY(QFile::remove("notes/d.txt") && QFile::rename("d.txt", "notes/d.txt"));
        m_list->settle();
        QCOMPARE(m_list->notes().last(), "d.txt: D");
    }

    void readsFilesAgainThatHadChangedBeforeTheyWereToggled()
    {
        write("notes/a.txt", "changed");
        // The list still holds the text "A" at this point. Toggling must not record the changed
        // file as already read, or the new text would never show.
        QVERIFY(m_list->setResourceEnabled({m_list->indexOf("a.txt")}, EnableAction::DISABLE));
        m_list->settle();
        QCOMPARE(m_list->notes().first(), "a.txt.disabled: changed");
        // One of the files is already disabled.
        QVERIFY(!m_list->setResourceEnabled({m_list->index(0), m_list->index(1)}, EnableAction::DISABLE));
        // A result of false does not mean that nothing happened: the other file of the selection
        // was still disabled.
        QVERIFY(QFile::exists("notes/b.txt.disabled"));
    }

    void looksAgainAtFilesThatCannotBeRead()
    {
        write("notes/d.txt", "");
        m_list->settle();
        // The empty file gets no lasting row, but it must not be remembered as settled either,
        // since it becomes readable once it has text.
        QCOMPARE(m_list->size(), 3);
        write("notes/d.txt", "D");
        m_list->settle();
        QCOMPARE(m_list->size(), 4);
    }

    void canGoAtAnyTime()
    {
        QMutexLocker holdReading(&NoteParseTask::s_reading.mutex);
        write("notes/d.txt", "D");
        QSignalSpy inserted(m_list.get(), &QAbstractItemModel::rowsInserted);
        m_list->update();
        QVERIFY(inserted.wait());
        QMutexLocker holdListing(&Note::s_listing.mutex);
        m_list->update();
        QTRY_VERIFY(Note::s_listing.waiting && NoteParseTask::s_reading.waiting);
        // This thread holds both locks until the test returns, so a destructor that waited for the
        // tasks would hang here. They go on only after the list is gone and must not touch it
        // then.
        m_tester.reset();
        m_list.reset();
    }

    void watchesTheFolder()
    {
        QVERIFY(m_list->startWatching());
        QVERIFY(!m_list->startWatching());
        QTRY_VERIFY(!m_list->hasPendingParseTasks());
        write("notes/d.txt", "half");
        QTRY_COMPARE(m_list->notes().last(), "d.txt: half");
        QFile file("notes/d.txt"); // like a program that is still copying the file
        // Appending neither adds nor removes a name in the folder, so following the names alone
        // would miss this change.
        QVERIFY(file.open(QIODevice::Append));
        file.write(" and half");
        file.close();
        QTRY_COMPARE(m_list->notes().last(), "d.txt: half and half");
        QVERIFY(m_list->stopWatching());
        QVERIFY(!m_list->stopWatching());
    }

    void followsTheRecordsOfWhereFilesCameFrom()
    {
        const auto addRecord = [](const QString& file) { writeRecord(QDir("notes/.index"), recordNamed(file, file)); };
        addRecord("gone.txt");
        // The record of gone.txt exists before the list does, and its file never came, so it must
        // not show up. A record that arrives later, while the list is watching, is shown before
        // its file exists.
        NoteList list("notes", nullptr, true);
        list.startWatching();
        QTRY_COMPARE(list.notes(), QStringList({"a.txt: A", "b.txt: B", "c.txt: C"}));
        addRecord("late.txt");
        QTRY_COMPARE(list.notes().last(), "late.txt: "); // the file does not exist yet
        write("notes/late.txt", "L");
        QTRY_COMPARE(list.notes().last(), "late.txt: L");
        QCOMPARE(list.find("late.txt")->status(), ResourceStatus::INSTALLED);

        const auto nameOfA = [&list] {
            const auto record = list.find("a.txt")->metadata();
            return record ? record->name : "unknown";
        };
        auto record = recordNamed("a", "a.txt");
        // The first round creates the record and the second overwrites it, so both a new file in
        // the index folder and a changed one have to be noticed.
        for (const char* name : {"A", "Another"}) {
            record.name = name;
            writeRecord(QDir("notes/.index"), record);
            QTRY_COMPARE(nameOfA(), name);
        }
        QFile::remove("notes/.index/a.pw.toml");
        QTRY_COMPARE(nameOfA(), "unknown");
        QCOMPARE(list.find("a.txt")->status(), ResourceStatus::NO_METADATA);

        QFile::remove("notes/late.txt");
        list.settle();
        QCOMPARE(list.find("late.txt")->status(), ResourceStatus::NOT_INSTALLED);
        // The call returns false, yet it leads to the removal of records without files. Before it,
        // late.txt is still listed as not installed; after it, three notes remain and the index
        // folder is empty.
        QVERIFY(!list.startWatching()); // a second page does this, and watching is already on
        list.settle();
        QCOMPARE(list.size(), 3);
        QVERIFY(QDir("notes/.index").isEmpty());
    }

    void waitsForAnUpdateOfItsInstance()
    {
        FakeGame game(".");
        NoteList list("notes", &game);
        NoteList other("notes");
        for (NoteList* each : {&list, &other}) {
            each->startWatching();
            QTRY_COMPARE(each->size(), 3);
        }
        game.setBeingUpdated(true);
        write("notes/d.txt", "D");
        // The other list has no instance and serves as a clock: when it shows the fourth note, the
        // change has been reported, so the first list is holding back and not merely late. It must
        // catch up later without another change to the folder.
        QTRY_COMPARE(other.size(), 4);
        QCOMPARE(list.size(), 3);
        game.setBeingUpdated(false);
        QTRY_COMPARE(list.size(), 4);
    }

    void followsFoldersThatFill()
    {
        ResourceFolderModel list({"plain", ResourceFolderModel::commonColumns, &makeResource<Resource>}, QDir("notes"),
                                 nullptr, false, false);
        QDir().mkdir("notes/pack");
        QSignalSpy updates(&list, &ResourceFolderModel::updateFinished);
        list.startWatching();
        QVERIFY(updates.wait());
        QVERIFY(updates.wait()); // the folder is read again, as files may have come before its watch began
        // This changes the inner folder and not "notes" itself, so the list has to watch the
        // folders it shows as well.
        write("notes/pack/file", "F");
        QTRY_COMPARE(list.find("pack")->sizeText(), "1 item");
    }

    void installsFiles()
    {
        QDir().mkpath("new/folder/inner");
        write("new/folder/inner/file", "F");
        write("new/a.txt", "new A");
        write("new/b.txt", "new B");
        QVERIFY(m_list->setResourceEnabled({m_list->indexOf("b.txt")}, EnableAction::DISABLE));
        QVERIFY(install("new/a.txt"));
        QVERIFY(install("new/b.txt"));
        QVERIFY(install("new/folder"));
        m_list->settle();
        QVERIFY(m_list->notes().contains("a.txt: new A"));
        QVERIFY(m_list->notes().contains("b.txt: new B"));
        // The disabled note held "B", which differs from the new text, so it is kept under another
        // name beside the new b.txt.
        QVERIFY(m_list->notes().contains("b (2).txt.disabled: B"));
        QCOMPARE(contentOf("notes/folder/inner/file"), "F");

        // Now the disabled file holds "new B", the same text as the file to install, and it is
        // replaced instead of kept.
        QVERIFY(m_list->setResourceEnabled({m_list->indexOf("b.txt")}, EnableAction::DISABLE));
        QVERIFY(install("new/b.txt")); // replaces the disabled file
        QVERIFY(!QFile::exists("notes/b.txt.disabled"));
        QVERIFY(QFile::exists("notes/b.txt"));

        // Installing has to create the folder when it does not exist.
        QVERIFY(FS::deletePath("notes"));
        QVERIFY(install("new/a.txt"));
        m_list->settle();
        QCOMPARE(m_list->notes(), QStringList("a.txt: new A"));
    }

    void movesReplacedFilesToTheTrash()
    {
        const QByteArray home = qgetenv("XDG_DATA_HOME");
        qputenv("XDG_DATA_HOME", m_data->path("home").toUtf8());
        // A failing check returns from the test at once, so only a guard makes sure that later
        // tests get the old value back.
        const auto restore = qScopeGuard([&home] { qputenv("XDG_DATA_HOME", home); });
        QVERIFY(QFile::rename("notes/b.txt", "theirs.txt") && QFile::link(m_data->path("theirs.txt"), "notes/b.txt"));
        for (const char* name : {"a.txt", "b.txt", "c.txt"}) {
            write(QString("new/") + name, "C");
            QVERIFY(install(QString("new/") + name));
            QCOMPARE(contentOf(QString("notes/") + name), "C");
        }
        const QByteArray id = R"({"id": "lantern"})";
        // Both archives have the id "lantern" but differ in content, so the disabled one counts as
        // another version of the same mod and is replaced.
        write("notes/mod.jar.disabled", archiveOf({{"fabric.mod.json", id}, {"older", ""}}));
        write("new/mod.jar", archiveOf({{"fabric.mod.json", id}}));
        QVERIFY(install("new/mod.jar"));
        // c.txt is absent because the new file has the same text "C" as the old one. For b.txt the
        // link itself was moved, and the file it points to keeps its text "B".
        QCOMPARE(listingOf("home/Trash/files"),
                 QStringList({"a.txt", "b.txt -> " + m_data->path("theirs.txt"), "mod.jar.disabled"}));
        QCOMPARE(contentOf("home/Trash/files/a.txt"), "A");
        QCOMPARE(contentOf("theirs.txt"), "B");
    }

    void losesNothingWhenItCannotInstall()
    {
        write("new.txt", "new");
        QDir().mkpath("new/folder");
        write("new/folder/file", "a longer text");
        write("new/a.txt", "a longer text");
        QDir().mkdir("notes/new.txt");
        QFile::link(m_data->path("notes"), "link");
        QFile::link(m_data->path("new/a.txt"), "notes/linked.txt");
        const QStringList before = listingOf("notes");
        QVERIFY(!install("missing"));
        // The source is the very file it would replace, here directly and in the next line through
        // a link to the folder. Clearing the destination first would destroy the only copy.
        QVERIFY(!install("notes/a.txt"));
        QVERIFY(!install("link/a.txt"));
        QVERIFY(!install("new.txt")); // a folder with this name exists
        {
            const FullDisk disk;
            QVERIFY(!install("new/a.txt"));
            QVERIFY(!install("new/folder"));
        }
        QCOMPARE(contentOf("notes/a.txt"), "A");
        QCOMPARE(listingOf("notes"), before);
        // Works as soon as the disk has room again, so the failed attempt left nothing behind that
        // blocks the name.
        QVERIFY(install("new/folder"));
        QVERIFY(!install("new/folder")); // installing again would merge the folders
    }

    void installsInTheBackground()
    {
        QDir().mkpath("new/folder");
        write("new/folder/file", "F");
        write("new/a.txt", "new A");
        const auto task = m_list->createInstallTask({"new/a.txt", "missing", "new/folder"});

        QThreadPool& threads = *QThreadPool::globalInstance();
        const int most = threads.maxThreadCount();
        // With one thread, which waits at the gate, the task stays in the queue and is certain to
        // be aborted before it has copied anything.
        threads.setMaxThreadCount(1);
        QSemaphore gate;
        threads.start([&gate] { gate.acquire(); });
        task->start(); // cannot begin, as all threads are busy
        task->abort();
        gate.release();
        QTRY_VERIFY(task->wasAborted());
        threads.setMaxThreadCount(most);
        QCOMPARE(contentOf("notes/a.txt"), "A");
        // An aborted task can be started again. The path that does not exist is reported, but it
        // keeps neither the file before it nor the folder after it from being installed.
        runToEnd(*task);
        QCOMPARE(task->result(), QStringList("missing"));
        QCOMPARE(contentOf("notes/folder/file"), "F");
        // No update is requested here, so the finished installation has to cause one.
        QTRY_VERIFY(m_list->notes().contains("a.txt: new A"));
    }

    void deletesOnlyWhatItCan()
    {
        QVERIFY(m_list->setResourceEnabled({m_list->indexOf("a.txt")}, EnableAction::DISABLE));
        QVERIFY(m_list->deleteResources({m_list->indexOf("a.txt.disabled")}));
        m_list->settle();
        QCOMPARE(m_list->size(), 2);

        // From here on, no files can be deleted in the folder.
        QVERIFY(QFile::setPermissions(m_data->path(), QFile::Permissions(0x7755)));
        QVERIFY(QFile::setPermissions("notes", QFile::Permissions(0x5555)));
        {
            const OrdinaryUser user;
            QVERIFY(!m_list->deleteResources({m_list->indexOf("b.txt")}));
        }
        QFile::setPermissions("notes", QFile::Permissions(0x7755));
        m_list->settle();
        QCOMPARE(m_list->notes(), QStringList({"b.txt: B", "c.txt: C"}));
        // Both indexes belong to the same row, as when a whole row is selected. The file has to be
        // deleted once, without a failure for the second index.
        QVERIFY(m_list->deleteResources({m_list->indexOf("b.txt"), m_list->indexOf("b.txt").siblingAtColumn(1)}));
        m_list->settle();
        QCOMPARE(m_list->notes(), QStringList("c.txt: C"));
    }

    void asksWhileTheGameRuns()
    {
        FakeGame game(m_data->path());
        game.setRunning(true);
        auto list = std::make_unique<NoteList>("notes", &game);
        list->settle();
        const QModelIndexList all = {list->index(0), list->index(1), list->index(2)};
        QVERIFY(!list->setResourceEnabled(all, EnableAction::DISABLE)); // there is nobody to confirm this
        // An empty selection needs no answer and succeeds even while the game runs.
        QVERIFY(list->setResourceEnabled({}, EnableAction::DISABLE));
        QCOMPARE(listingOf("notes"), QStringList({"a.txt", "b.txt", "c.txt"}));

        InstanceQuestions::setCurrent(std::make_unique<Player>([&] {
            // The answer removes row 0, so b.txt moves from row 1 to row 0 and c.txt takes row 1.
            // Going by the old row numbers afterwards would disable c.txt instead of b.txt.
            QFile::remove("notes/a.txt");
            list->settle();
            return true;
        }));
        QVERIFY(list->setResourceEnabled({list->indexOf("a.txt"), list->indexOf("b.txt")}, EnableAction::TOGGLE));
        QCOMPARE(listingOf("notes"), QStringList({"b.txt.disabled", "c.txt"}));

        InstanceQuestions::setCurrent(std::make_unique<Player>([&] {
            // Destroys the list inside its own call. After the answer, setResourceEnabled() has to
            // notice this, return false and leave the file alone.
            list.reset();
            return true;
        }));
        QVERIFY(!list->setResourceEnabled({list->indexOf("c.txt")}, EnableAction::TOGGLE));
        QVERIFY(QFile::exists("notes/c.txt"));
    }

    void goesOnAfterAFailureBeforeIt()
    {
        struct MigratingList : NoteList
        {
            using NoteList::NoteList;
            Task* createPreUpdateTask() override
            {
                return new ScriptedTask([this](ScriptedTask& task) {
                    // The exchange returns the old value and stores false, so the first task fails
                    // and later ones succeed.
                    std::exchange(m_fails, false) ? task.emitFailed("no migration") : task.emitSucceeded();
                });
            }
            bool m_fails = true;
        };
        MigratingList list("notes");
        list.settle();
        QCOMPARE(list.size(), 0);
        // The failure must not leave the list in the middle of an update, or this second attempt
        // would never start.
        list.settle();
        QCOMPARE(list.size(), 3);
    }

private:
    TestServices m_services;
    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<NoteList> m_list;
    // Declared after the list, so it is also destroyed before it when cleanup() has not run.
    std::unique_ptr<QAbstractItemModelTester> m_tester;
};

QTEST_GUILESS_MAIN(tst_ResourceFolderModel)
#include "tst_ResourceFolderModel.moc"
