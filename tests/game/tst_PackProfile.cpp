// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "core/UnsavedFiles.h"
#include "game/ComponentUpdateTask.h"
#include "instances/InstanceCopyPrefs.h"
#include "instances/InstanceCopyTask.h"
#include "kit/FullDisk.h"
#include "kit/HttpServer.h"
#include "kit/TestGame.h"
#include "meta/LaunchProfile.h"

#include <QSignalSpy>
#include <QTest>
#include <QTimer>

namespace {

// Lets the tests write JSON without escaping: {'uid':'a'} becomes {"uid":"a"}. Every apostrophe is
// replaced, so values cannot contain one.
QByteArray json(QByteArray text)
{
    return text.replace('\'', '"');
}

} // namespace

// Checks how the component list is read, saved, shown and resolved. Changes mark the list for a
// later save, which a timer, saveNow or the end of the list carries out, and several tests make
// sure that such a save does not overwrite what others have put there. Tests that replace the file
// by hand therefore first write what is pending and then reload. A reload reads the file and then
// starts a resolution, which may still run when the call returns.
class tst_PackProfile : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        // The name contains "%1" and a space, so that paths which are wrongly used as a format
        // string or split at spaces show up in the tests.
        m_game = std::make_unique<TestGame>("100%1 fun");
        // Connections to this address are refused, so no test depends on a real metadata service
        // unless it sets up its own server.
        m_game->set("MetaURLOverride", HttpServer::refusingUrl().toString());
        // Makes sure that a components file exists and no save is pending when a test begins.
        list().saveNow();
    }
    void cleanup() { m_game.reset(); }

    void remembersComponents_data()
    {
        QTest::addColumn<QByteArray>("stored");
        QTest::addColumn<QByteArray>("saved");

        // Has every property that is kept, so a loss on the way from the file to the list and back
        // changes the text.
        const QByteArray full =
            json("{'uid':'a','version':'1','dependencyOnly':true,'cachedName':'A','cachedVersion':'2',"
                 "'cachedRequires':[{'uid':'b','equals':'2'}],'cachedConflicts':[{'uid':'c','suggests':'3'}],"
                 "'cachedVolatile':true},{'uid':'b','disabled':true},{'uid':'c','important':true,'changedFrom':'1'}");
        QTest::newRow("all") << full << full;
        // Important wins over disabled: the component is enabled on reading, and "disabled" is
        // missing from the next save.
        QTest::newRow("important ones are enabled")
            << json("{'uid':'a','important':true,'disabled':true}") << json("{'uid':'a','important':true}");
        // A number as version and a text as flag are treated as absent, and the unknown key is
        // dropped. Only the uid remains.
        QTest::newRow("values of other types")
            << json("{'uid':'a','version':1,'important':'yes','other':2}") << json("{'uid':'a'}");
        // The first entry of a uid wins, so version 1 stays and version 2 is left out.
        QTest::newRow("twice") << json("{'uid':'a','version':'1'},{'uid':'b'},{'uid':'a','version':'2'}")
                               << json("{'uid':'a','version':'1'},{'uid':'b'}");
    }

    void remembersComponents()
    {
        QFETCH(QByteArray, stored);
        QFETCH(QByteArray, saved);
        store(stored);
        QVERIFY(list().reload(Net::Mode::Offline).success);
        // Asks for a save, since saveNow by itself would have nothing to carry out.
        list().scheduleSave();
        list().saveNow();
        QCOMPARE(storedText(), fileWith(saved));
    }

    void keepsItsComponentsWhenTheFileCannotBeRead_data()
    {
        QTest::addColumn<QByteArray>("file");
        QTest::addColumn<QString>("error");

        const QString badFormat = "Couldn't parse %1 : bad file format";
        // Empty content stands for a file that does not exist; the test then writes none.
        QTest::newRow("missing") << QByteArray() << "Components file %1 doesn't exist. This should never happen.";
        QTest::newRow("no JSON") << QByteArray("{") << "Couldn't parse %1 as json: unterminated object";
        // One byte more than may be read. It consists of spaces, so the size is what causes the
        // error, before any parsing.
        QTest::newRow("too large") << QByteArray(FS::maxReadSize + 1, ' ') << badFormat;
        QTest::newRow("no version") << json("{'components':[]}") << badFormat;
        QTest::newRow("version 2") << json("{'formatVersion':2,'components':[]}") << badFormat;
        // The version must be exactly 1; cutting 1.5 down to a whole number would let this file
        // through.
        QTest::newRow("version 1.5") << json("{'formatVersion':1.5,'components':[]}") << badFormat;
        QTest::newRow("version as text") << json("{'formatVersion':'1','components':[]}") << badFormat;
        QTest::newRow("no list") << json("{'formatVersion':1,'components':{}}") << badFormat;
        // One bad entry spoils the whole file. Taking over "b" alone would lose the other entry at
        // the next save.
        QTest::newRow("no uid") << json("{'formatVersion':1,'components':[{'uid':'b'},{}]}") << badFormat;
        QTest::newRow("bad requirement") << json("{'formatVersion':1,'components':[{'uid':'b','cachedRequires':[{}]}]}")
                                         << badFormat;
    }

    void keepsItsComponentsWhenTheFileCannotBeRead()
    {
        QFETCH(QByteArray, file);
        QFETCH(QString, error);
        m_game->add("a");
        list().saveNow();
        const QString path = list().componentsFilePath();
        QVERIFY(QFile::remove(path));
        if (!file.isEmpty())
            FS::write(path, file);

        const auto result = list().reload(Net::Mode::Offline);
        QVERIFY(!result.success);
        // The inserted path is not searched again, so a "%1" within the path itself stays as it
        // is.
        QCOMPARE(result.error, error.replace("%1", path));
        // The failed reload must leave "a" in the list and not empty it first.
        QCOMPARE(list().rowCount(), 1);

        // The file stays as it is, as the player may still repair it.
        list().getComponent("a")->setImportant(true);
        // A missing file is written again here, which is why it can be removed below. An
        // unreadable one must keep its size.
        list().saveNow();
        QVERIFY(file.isEmpty() || QFileInfo(path).size() == file.size());

        // Nothing is saved before a file has been read.
        if (file.isEmpty())
            QVERIFY(QFile::remove(path));
        m_game->reopen();
        QVERIFY(!list().reload(Net::Mode::Offline).success);
        m_game->add("b");
        // This list has not read a file since the reopening, so it does not know what it would
        // overwrite and must not even plan a save.
        QVERIFY(!list().saveIsScheduled());
        FS::write(list().patchFilePathForUid("c"), "kept");
        // The same holds for patch files: the installation is refused, and the file that lies
        // there keeps its content.
        QVERIFY(!list().installEmpty("c", "C"));
        QCOMPARE(FS::read(list().patchFilePathForUid("c")), "kept");
    }

    void savesSomeTimeAfterTheLastChange()
    {
        auto* timer = list().findChild<QTimer*>();
        QCOMPARE(timer->interval(), 5000);
        m_game->add("a");
        QVERIFY(timer->isActive() && timer->isSingleShot());
        timer->stop();
        list().components().first()->setImportant(true);
        QVERIFY(timer->isActive()); // each change restarts the timer

        // Replaces the five seconds by an immediate timeout, so that the timer's own path is
        // tested without the wait.
        timer->start(0);
        QTRY_VERIFY(!list().saveIsScheduled());
        QCOMPARE(storedText(), fileWith(json("{'uid':'a','important':true,'cachedName':'a','cachedVersion':'1'}")));
    }

    // There is no saveNow here: the change is still waiting for the timer when the list is
    // destroyed, and has to be written then.
    void savesWhenItGoes()
    {
        m_game->add("a");
        m_game->reopen();
        QVERIFY(list().reload(Net::Mode::Offline).success);
        QVERIFY(list().getComponent("a"));
    }

    // The list remembers which folder it belongs to, and a new folder at the same path has another
    // time of birth. A pending save must not end up in it.
    void leavesAnInstanceAloneThatTookItsPlace()
    {
        m_game->add("a");
        const QString root = list().instance()->instanceRoot();
        const QDateTime birth = QFileInfo(root).birthTime();
        if (!birth.isValid())
            QSKIP("This file system does not know when a folder was made");
        QVERIFY(QDir().rename(root, "elsewhere"));
        // Birth times can be too coarse to tell two quick creations apart, so the folder is made
        // again until its time differs.
        do {
            QDir().rmdir(root);
            QVERIFY(QDir().mkdir(root));
        } while (QFileInfo(root).birthTime() == birth);
        // Destroys the old list while its save of "a" is pending, at a moment when its path leads
        // to the other folder.
        m_game->reopen();
        QVERIFY(!QFile::exists(list().componentsFilePath()));
    }

    void aCopyHasTheLastChanges()
    {
        m_game->add("a");
        // Creating the task is enough to write pending changes, so the copy does not start from an
        // old file. Before this, the file was last saved in init, without "a".
        const InstanceCopyTask task(&m_game->instance(), {});
        QVERIFY(storedText().contains("cachedName"));
    }

    /// The exception is a copy that shares the whole game folder.
    void aCopyWithLinksLeavesTheListOfItsOriginal()
    {
        // In the first round the components file alone is a link, and saving must replace the link
        // and spare the original. In the second round the game folder is a link too, so the change
        // must reach the original through it.
        for (const bool sharesGame : {false, true}) {
            const QString original = m_game->path("original.json");
            const QByteArray old = fileWith(json("{'uid':'a'}"));
            FS::write(original, old);
            const QString file = list().componentsFilePath();
            QVERIFY(QFile::remove(file) && QFile::link(original, file));
            const QString gameFolder = list().instance()->gameRoot();
            if (sharesGame)
                QVERIFY(FS::deletePath(gameFolder) && QFile::link(m_game->path(""), gameFolder));

            QVERIFY(list().reload(Net::Mode::Offline).success);
            list().components().first()->setImportant(true);
            list().saveNow();
            QVERIFY(storedText().contains("important"));
            // Compares two truths: the original has changed exactly if the game folder is shared.
            QCOMPARE(FS::read(original) != old, sharesGame);
        }
    }

    /// A pre-launch command may change the file.
    void leavesTheFileToOthersUntilSomethingChanges()
    {
        store(json("{'uid':'a'}"));
        QVERIFY(list().reload(Net::Mode::Offline).success);
        list().saveNow();
        const QByteArray file = fileWith(json("{'uid':'b'}"));
        FS::write(list().componentsFilePath(), file);

        // Plans a save without changing anything that is stored. saveNow then ends the plan but
        // leaves the file with "b" alone.
        list().components().first()->resetComponentProblems();
        QVERIFY(list().saveIsScheduled());
        list().saveNow();
        QVERIFY(!list().saveIsScheduled());
        QCOMPARE(storedText(), file);
        // A real change does write the file, from the list in memory, which still contains "a".
        list().components().first()->setImportant(true);
        list().saveNow();
        QVERIFY(storedText().contains("important"));
    }

    /// A resolution may end during an update of the instance.
    void leavesTheFileToAnUpdate()
    {
        const QByteArray old = storedText();
        m_game->instance().setBeingUpdated(true);
        m_game->add("a");
        auto* const timer = list().findChild<QTimer*>();
        // start(0) also sets the interval, so the attempts follow each other at once. More than
        // one timeout shows that the save is put off again and again during the update and not
        // dropped.
        QSignalSpy saves(timer, &QTimer::timeout);
        timer->start(0);
        QTRY_VERIFY(saves.size() > 1);
        QCOMPARE(storedText(), old);
        m_game->instance().setBeingUpdated(false);
        QTRY_VERIFY(!list().saveIsScheduled());
        QVERIFY(storedText() != old);
    }

    void keepsChangesThatCannotBeSaved()
    {
        const QByteArray old = storedText();
        m_game->add("a");
        {
            // Writing fails for as long as this object lives, so the block limits the failure to
            // these calls.
            const FullDisk disk;
            list().saveNow();
            QVERIFY(list().saveIsScheduled());
            // Reloading now would replace the unsaved change with the old file. It reports the
            // error instead, and "a" stays in the list.
            const QString error = list().reload(Net::Mode::Offline).error;
            QVERIFY(!error.isEmpty());
            QCOMPARE(list().lastFailure(), error);
        }
        QCOMPARE(storedText(), old);
        QCOMPARE(list().rowCount(), 1);
        // The list has registered its failed save with the services, and a retry from there
        // completes it.
        m_game->services().unsavedFiles()->retry();
        QVERIFY(!list().saveIsScheduled());
    }

    void patchFilesLieInTheInstance()
    {
        const QString patches = list().instance()->instanceRoot() + "/patches/";
        QCOMPARE(list().patchFilePathForUid("net.minecraft"), patches + "net.minecraft.json");
        // A uid that looks like a placeholder must appear unchanged in the file name.
        QCOMPARE(list().patchFilePathForUid("%1"), patches + "%1.json");
        // A uid that would lead out of the folder, or an empty one, yields an empty path.
        for (const QString bad : {"../../x", "..\\x", "/x", ""})
            QCOMPARE(list().patchFilePathForUid(bad), "");
    }

    void showsAndTogglesComponents()
    {
        m_game->add("net.minecraft", {{"name", "Minecraft"}, {"version", "1.20.1"}});
        Component::Data needed;
        needed.important = true;
        needed.cachedVersion = "3";
        // Has cached data but no name, so the uid is shown in its place, together with the cached
        // version.
        list().appendComponent(makeShared<Component>(&list(), "other", needed));
        const auto show = [this](int row, int column, int role) { return list().index(row, column).data(role); };
        QCOMPARE(show(0, 0, Qt::DisplayRole), "Minecraft");
        QCOMPARE(show(0, 1, Qt::DisplayRole), "1.20.1 (Custom)");
        QCOMPARE(show(0, 0, Qt::DecorationRole), QVariant());
        QCOMPARE(show(1, 0, Qt::DisplayRole), "other");
        QCOMPARE(show(1, 1, Qt::DisplayRole), "3");
        QCOMPARE(show(1, 0, Qt::DecorationRole), "error");
        list().components().first()->addComponentProblem(ProblemSeverity::Warning, "odd");
        QCOMPARE(show(0, 0, Qt::DecorationRole), "warning");

        QSignalSpy minecraft(&list(), &PackProfile::minecraftChanged);
        QSignalSpy changes(&list(), &PackProfile::dataChanged);
        const QModelIndex first = list().index(0);
        // The value passed is ignored and the state is toggled: asking for Checked disables the
        // enabled component, and asking for Unchecked enables it again.
        QVERIFY(list().setData(first, Qt::Checked, Qt::CheckStateRole));
        QCOMPARE(first.data(Qt::CheckStateRole), int(Qt::Unchecked));
        QVERIFY(list().setData(first, Qt::Unchecked, Qt::CheckStateRole));
        QCOMPARE(first.data(Qt::CheckStateRole), int(Qt::Checked));
        QCOMPARE(minecraft.size(), 2);
        QCOMPARE(changes.size(), 2);
        QVERIFY(!list().setData(first, "x", Qt::EditRole));
        // The second component is important and cannot be disabled, so the change is refused.
        QVERIFY(!list().setData(list().index(1), Qt::Unchecked, Qt::CheckStateRole));

        QVERIFY(first.flags() & Qt::ItemIsUserCheckable);
        QVERIFY(!(list().index(1).flags() & Qt::ItemIsUserCheckable));
        m_game->instance().setRunning(true);
        // Starting the game locks the check boxes, so views are told once to ask for the flags
        // again.
        QCOMPARE(changes.size(), 3);
        QVERIFY(!(first.flags() & Qt::ItemIsUserCheckable));
        m_game->instance().setRunning(false);
        QVERIFY(first.flags() & Qt::ItemIsUserCheckable);
    }

    void buildsTheLaunchProfileOnce()
    {
        // Even a list without components has a profile, and it is kept until something makes it
        // outdated.
        const auto empty = list().getProfile();
        QVERIFY(empty && empty == list().getProfile());
        m_game->add("a", {{"mainClass", "A"}});
        m_game->add("b", {{"mainClass", "B"}});
        const auto profile = list().getProfile();
        // Components apply in the order of the list, so the main class of the later one replaces
        // "A".
        QCOMPARE(profile->getMainClass(), "B");

        list().components().last()->setEnabled(false);
        QCOMPARE(list().getProfile(), profile); // unchanged until the next resolution
        // The resolution discards the kept profile. The next one is built without the disabled
        // "b", and "A" comes through.
        list().resolve(Net::Mode::Offline);
        QCOMPARE(list().getProfile()->getMainClass(), "A");
    }

    void followsTheNewestResolution()
    {
        HttpServer server;
        // Keeps the online resolutions running until they are aborted or replaced.
        server.on("/index.json", Answer::never());
        m_game->set("MetaURLOverride", server.url("/").toString());
        store(json("{'uid':'a','version':'1'}"));
        // Success refers to reading the file; the resolution started by the call is still waiting
        // for the index.
        QVERIFY(list().reload(Net::Mode::Online).success);
        const auto first = list().getCurrentTask();
        QVERIFY(first);

        store({});
        // During a resolution a reload joins it instead of reading the file, although the file has
        // been emptied.
        QVERIFY(list().reload(Net::Mode::Offline).success);
        QCOMPARE(list().getCurrentTask(), first);
        QCOMPARE(list().rowCount(), 1); // the file was not read again

        list().resolve(Net::Mode::Online);
        const auto second = list().getCurrentTask();
        QVERIFY(second && second != first);
        // The replaced resolution ends as aborted, but this is no failure of the list, since a
        // newer one has taken over.
        QVERIFY(first->wasAborted());
        QCOMPARE(list().lastFailure(), "");

        second->abort();
        QVERIFY(!list().getCurrentTask());
        // Nothing replaces this one, so its abortion does count as the list's last failure.
        QCOMPARE(list().lastFailure(), "Aborted");
        store({});
        QVERIFY(list().reload(Net::Mode::Online).success); // reads the file, which has nothing to resolve
        QCOMPARE(list().rowCount(), 0);
        QCOMPARE(list().lastFailure(), "");
    }

private:
    PackProfile& list() { return m_game->components(); }

    // Takes the entries separated by commas, already with double quotes, and puts them into a
    // complete file. Parsing and writing them again gives the layout and key order of
    // QJsonDocument, so the result can be compared byte by byte with a saved file. Without entries
    // the list is empty.
    static QByteArray fileWith(const QByteArray& components)
    {
        return QJsonDocument::fromJson(json("{'formatVersion':1,'components':[") + components + "]}").toJson();
    }
    void store(const QByteArray& components)
    {
        list().saveNow(); // otherwise a pending save would replace this file
        FS::write(list().componentsFilePath(), fileWith(components));
    }
    QByteArray storedText() { return FS::read(list().componentsFilePath()); }

    std::unique_ptr<TestGame> m_game;
};

QTEST_GUILESS_MAIN(tst_PackProfile)
#include "tst_PackProfile.moc"
