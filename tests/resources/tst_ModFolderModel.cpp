// SPDX-License-Identifier: GPL-3.0-or-later
#include "FakeGame.h"
#include "appearance/PixmapCache.h"
#include "instances/InstanceQuestions.h"
#include "kit/FileListing.h"
#include "kit/Settle.h"
#include "kit/TemporaryData.h"
#include "kit/TestArchive.h"
#include "kit/TestPicture.h"
#include "kit/WriteRecord.h"
#include "resources/Mod.h"
#include "resources/ModFolderModel.h"
#include "resources/ParseTask.h"

namespace {

/// Records the list's questions, and runs a function before it answers.
class ModPlayer : public InstanceQuestions
{
public:
    // Keeps a reference to the caller's list, so the questions can be read there after the player
    // was handed over. That list must exist as long as questions can be asked.
    explicit ModPlayer(QStringList& asked, std::function<RelatedModsAnswer()> answer, bool mayToggle = true)
        : m_asked(asked), m_answer(std::move(answer)), m_mayToggle(mayToggle)
    {
    }

    bool askIfShouldToggleWhileRunning() override
    {
        m_asked += "running";
        return m_mayToggle;
    }
    RelatedModsAnswer askForRelatedMods(int toEnable, int toDisable) override
    {
        // Recorded before the answer runs, since that function may change or even destroy the list
        // that asks. One mod to enable and none to disable gives "+1 -0".
        m_asked += QString("+%1 -%2").arg(toEnable).arg(toDisable);
        return m_answer();
    }

private:
    QStringList& m_asked;
    std::function<RelatedModsAnswer()> m_answer;
    bool m_mayToggle;
};

} // namespace

class tst_ModFolderModel : public QObject
{
    Q_OBJECT

private:
    // Declared first, so it outlives the lists that show pictures from it.
    PixmapCache m_pictures;
    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<FakeGame> m_game;
    std::unique_ptr<ModFolderModel> m_list;

    /// Creates mods from a text such as "a>b,c -b c=d,e": "a" needs "b" and "c", "b" is disabled, and "c" is also known
    /// as "d" and "e".
    void makeMods(const QString& mods)
    {
        for (QString mod : mods.split(' ')) {
            // For "-a>b,c" the id is "a", the needed ones are "b" and "c", and the mod is
            // disabled. All hyphens are removed, so an id cannot contain one.
            const bool isDisabled = mod.startsWith('-');
            mod.remove('-');
            const QString id = mod.section('>', 0, 0).section('=', 0, 0);
            QStringList needed = mod.section('>', 1).split(',', Qt::SkipEmptyParts);
            // Turns b into "b":"*", a member of the JSON object "depends" that accepts any
            // version. The other names below are only quoted, as they go into an array.
            needed.replaceInStrings(QRegularExpression("(.+)"), R"("\1":"*")");
            QStringList names = mod.section('>', 0, 0).section('=', 1).split(',', Qt::SkipEmptyParts);
            names.replaceInStrings(QRegularExpression("(.+)"), R"("\1")");
            const QString metadata =
                QString(R"({"schemaVersion":1,"id":"%1","version":"1.%1","depends":{%2},"provides":[%3]})")
                    .arg(id, needed.join(','), names.join(','));
            const QString path = "mods/" + id + ".jar";
            writeArchive(path, {{"fabric.mod.json", metadata.toUtf8()}});
            // The archive is complete before it gets the suffix, so a disabled mod differs from an
            // enabled one only by its file name.
            if (isDisabled)
                QFile::rename(path, path + ".disabled");
        }
        // One scan after all files are written. Files that were in the folder before stay there
        // and are listed too.
        settle(*m_list);
    }

    // Gives the indexes in the order of the rows, not of the ids asked for, and leaves out unknown
    // ids. If several files have the same id, all of them are returned.
    QModelIndexList rows(const QString& ids) const
    {
        QModelIndexList indexes;
        for (int row = 0; row < m_list->size(); ++row) {
            if (ids.split(' ').contains(static_cast<Mod&>(m_list->at(row)).mod_id()))
                indexes += m_list->index(row);
        }
        return indexes;
    }

    QString cell(const QString& id, int column, int role = Qt::DisplayRole) const
    {
        // For an unknown id value(0) is an invalid index, which gives an empty text instead of a
        // crash.
        return rows(id).value(0).siblingAtColumn(column).data(role).toString();
    }
    /// Number of mods that this mod needs, and of those that need it.
    QString counts(const QString& id) const { return cell(id, 11) + ' ' + cell(id, 12); }

    QString enabledMods() const
    {
        QStringList ids;
        for (const Mod* mod : m_list->loadedMods()) {
            // A mod has to be enabled in the list and on the disk, so a difference between the two
            // makes it disappear from the result. This works for files named after their id, as
            // makeMods() writes them.
            if (mod->enabled() && QFileInfo::exists("mods/" + mod->mod_id() + ".jar"))
                ids += mod->mod_id();
        }
        // Sorted, so the expected texts do not depend on the order of the rows.
        ids.sort();
        return ids.join(' ');
    }

private slots:
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_game = std::make_unique<FakeGame>(m_data->path());
        // Only creates the list; the tests read the folder with settle(), mostly through
        // makeMods().
        m_list = std::make_unique<ModFolderModel>(QDir("mods"), m_game.get(), true, true);
    }
    void cleanup()
    {
        // The list refers to the game and the game was created in the folder, so they go in this
        // order.
        m_list.reset();
        m_game.reset();
        m_data.reset();
        // Otherwise a player from this test, whose list of questions is gone by then, would be
        // asked in the next one.
        InstanceQuestions::setCurrent(nullptr);
    }

    void showsWhatMatters()
    {
        makeFiles("mods", {"text.txt", "old/"});
        makeMods("a");
        QCOMPARE(m_list->columnCount(), 13);
        QCOMPARE(cell("a", 3), "1.a");
        // Things that are no mods show their kind in the column for the version.
        QCOMPARE(cell("text.txt", 3), "File");
        QCOMPARE(cell("old", 3), "Folder");
        QCOMPARE(m_list->headerData(9, Qt::Horizontal).toString(), "Minecraft Versions");
        QCOMPARE(m_list->columns().at(9).sortKey, SortType::GAME_VERSIONS);
    }

    void readsPicturesBesides()
    {
        writeArchive(m_data->path("a.jar"),
                     {{"fabric.mod.json", R"({"schemaVersion":1,"id":"a","version":"1","icon":"i.png"})"},
                      {"i.png", testPicture(8, 8)}});
        QVERIFY(QFile::rename(m_data->path("a.jar"), "mods/a.jar"));
        settle(*m_list);
        const auto picture = [this] { return m_list->index(0, 1).data(Qt::DecorationRole).value<QPixmap>(); };
        // Set up before the picture is first asked for, because that call starts the reading and
        // returns nothing yet. The change of data tells when the picture is there, and the 8 by 8
        // pixels are then shown at 32 by 32.
        QSignalSpy changes(m_list.get(), &QAbstractItemModel::dataChanged);
        QVERIFY(picture().isNull());
        QVERIFY(changes.wait());
        QCOMPARE(picture().deviceIndependentSize(), QSizeF(32, 32));
    }

    void countsWhatNeedsWhat()
    {
        makeMods("a>b,a,missing -b c d e>b");
        // The metadata links "c", "d" and "e" by ids, which are only valid on their own platform.
        auto record = recordNamed("c", "c.jar");
        // Only the link to "d" counts, as the one to "e" is optional. This gives "1 0" for "c"
        // below.
        record.dependencies = {{QVariant("id-of-d")}, {QVariant("id-of-e"), ModPlatform::DependencyType::OPTIONAL}};
        writeRecord(m_list->indexDir(), record);
        writeRecord(m_list->indexDir(), recordNamed("d", "d.jar"));
        auto other = recordNamed("e", "e.jar");
        other.provider = ModPlatform::ResourceProvider::CurseForge;
        other.projectId = 12;
        other.fileId = 1;
        // The text "12" matches the number 12, so "e" needs itself. The id of "d" belongs to the
        // other platform and is not found, so with "b" from the file's own metadata "e" comes to
        // "2 1".
        other.dependencies = {{QVariant("12")}, {QVariant("id-of-d")}};
        writeRecord(m_list->indexDir(), other);
        // The old list was settled before the records existed, so a new one reads them.
        m_list = std::make_unique<ModFolderModel>(QDir("mods"), nullptr, true, true);
        settle(*m_list);
        // "a" needs "b" and itself, while "missing" is not there and does not count. It is needed
        // only by itself.
        QCOMPARE(counts("a"), "2 1");
        QCOMPARE(counts("b"), "0 2");
        QCOMPARE(counts("c"), "1 0");
        QCOMPARE(counts("d"), "0 1");
        QCOMPARE(counts("e"), "2 1");

        const QSignalSpy changes(m_list.get(), &ModFolderModel::dataChanged);
        // Without "b", "a" still needs itself, so its count falls from 2 to 1.
        QVERIFY(m_list->deleteResources(rows("b")));
        QCOMPARE(counts("a"), "1 1");
        QCOMPARE(changes.size(), 3); // for "b", and for the mods that need it
        QFile::remove("mods/d.jar"); // so the list has no file left to read
        settle(*m_list);
        QCOMPARE(counts("c"), "0 0");
    }

    void changesRelatedMods_data()
    {
        QTest::addColumn<QString>("mods");
        QTest::addColumn<QString>("selected");
        QTest::addColumn<EnableAction>("action");
        QTest::addColumn<RelatedModsAnswer>("answer");
        QTest::addColumn<QString>("asked");
        QTest::addColumn<QString>("enabled");
        const auto row = [](const char* name, const char* mods, const char* selected, EnableAction action,
                            RelatedModsAnswer answer, const char* asked, const char* enabled) {
            QTest::newRow(name) << QString(mods) << QString(selected) << action << answer << QString(asked)
                                << QString(enabled);
        };
        using enum EnableAction;
        using enum RelatedModsAnswer;
        row("nothing related", "-a b>c c", "a b", TOGGLE, ChangeToo, "", "a c");
        // "b" has to be enabled too, but "c" already is, so the question is about one mod.
        row("needed by the enabled one", "-a>b -b>c c", "a", ENABLE, ChangeToo, "+1 -0", "a b c");
        // The search goes on through "b", which is enabled already, and finds that "c" is missing.
        row("needed over an enabled one", "-a>b b>c -c", "a", ENABLE, ChangeToo, "+1 -0", "a b c");
        // "b" is disabled and needs no change, yet the search passes through it and reaches "a",
        // which has to go as well.
        row("needing the disabled one", "a>b -b>c c", "c", DISABLE, ChangeToo, "+0 -1", "");
        // Toggling turns "a" on and "c" off at once: "b" is needed by the first, and "d" needs the
        // second.
        row("both ways", "-a>b -b c d>c", "a c", TOGGLE, ChangeToo, "+1 -1", "a b");
        row("only the selected", "-a>b -b c d>c", "a c", TOGGLE, OnlySelected, "+1 -1", "a d");
        row("cancelled", "-a>b -b c d>c", "a c", TOGGLE, Cancelled, "+1 -1", "c d");
        // Each of the three mods needs the next one. The search has to end when it comes back to
        // "a", which is selected and not counted.
        row("in a circle", "a>b b>c c>a", "a", DISABLE, ChangeToo, "+0 -2", "");
        // "b" is itself selected and being turned off, and that choice holds although "a" needs
        // it. No question is asked, and "c" stays enabled although it needs "b" too.
        row("needed by the enabled one, yet disabled", "-a>b b c>b", "a b", TOGGLE, ChangeToo, "", "a c");
    }
    void changesRelatedMods()
    {
        QFETCH(const QString, mods);
        QFETCH(const QString, selected);
        QFETCH(const EnableAction, action);
        QFETCH(const RelatedModsAnswer, answer);
        makeMods(mods);
        QStringList asked;
        InstanceQuestions::setCurrent(std::make_unique<ModPlayer>(asked, [answer] { return answer; }));
        // Only a cancelled question makes the call return false; changing just the selected mods
        // counts as success.
        QCOMPARE(m_list->setResourceEnabled(rows(selected), action), answer != RelatedModsAnswer::Cancelled);
        QTEST(asked.join(' '), "asked");
        QTEST(enabledMods(), "enabled");
    }

    void takesTheEnabledOneOfTwoVersions()
    {
        makeMods("-a>b b");
        // By name one copy sorts before "b.jar" and the other after it, so taking simply the first
        // or the last file with the id "b" would find a disabled one.
        for (const char* name : {"mods/b-old.jar.disabled", "mods/old-b.jar.disabled"})
            QVERIFY(QFile::copy("mods/b.jar", name));
        m_list = std::make_unique<ModFolderModel>(QDir("mods"), nullptr, false, false);
        settle(*m_list);
        QCOMPARE(m_list->getAffectedMods(rows("a"), EnableAction::ENABLE), QModelIndexList());
    }

    void findsModsByTheirOtherNames()
    {
        // One file holds two mods, and the first needs the second. This is met within the file and
        // does not count, so "old" needs nothing.
        writeArchive("mods/old.jar",
                     {{"mcmod.info", R"([{"modid":"old","requiredMods":["second"]}, {"modid":"second"}])"}});
        makeMods("a>x,y,z,second b=x,y,z x -y");
        // Four names lead to three files: "x" to itself, "y" and "z" both to "b", and "second" to
        // "old.jar".
        QCOMPARE(counts("a"), "3 0");
        QCOMPARE(counts("old"), "0 1");
        QCOMPARE(counts("b"), "0 1"); // for "z", and for "y", as the mod with that id is disabled
        QCOMPARE(counts("x"), "0 1");
        QCOMPARE(counts("y"), "0 0");
    }

    void asksOnceWhileTheGameRuns()
    {
        makeMods("-a>b -b c");
        m_game->setRunning(true);
        QStringList asked;
        const auto changeToo = [] { return RelatedModsAnswer::ChangeToo; };
        InstanceQuestions::setCurrent(std::make_unique<ModPlayer>(asked, changeToo, false));
        // An empty selection changes nothing and asks nothing, as the list of questions below
        // shows.
        QVERIFY(!m_list->setResourceEnabled({}, EnableAction::ENABLE));
        QVERIFY(!m_list->setResourceEnabled(rows("a c"), EnableAction::TOGGLE));
        // Two selected mods and a related one are to change, but the question about the running
        // game comes once, after the one about related mods. Refusing it leaves all files as they
        // were.
        QCOMPARE(asked, QStringList({"+1 -0", "running"}));
        QCOMPARE(enabledMods(), "c");
        InstanceQuestions::setCurrent(std::make_unique<ModPlayer>(asked, changeToo));
        QVERIFY(m_list->setResourceEnabled(rows("a c"), EnableAction::TOGGLE));
        QCOMPARE(enabledMods(), "a b");
    }

    void survivesWhatHappensDuringItsQuestion()
    {
        makeMods("-a>b -b c>d d");
        QStringList asked;
        // Removes a file and scans the folder while setResourceEnabled() is waiting for the
        // answer, so rows found before the question may no longer be valid. "a" must still be
        // enabled, without the lost "b".
        InstanceQuestions::setCurrent(std::make_unique<ModPlayer>(asked, [this] {
            QFile::remove("mods/b.jar.disabled");
            settle(*m_list);
            return RelatedModsAnswer::ChangeToo;
        }));
        QVERIFY(m_list->setResourceEnabled(rows("a"), EnableAction::ENABLE));
        QCOMPARE(enabledMods(), "a c d");

        InstanceQuestions::setCurrent(std::make_unique<ModPlayer>(asked, [this] {
            // The list is destroyed inside its own call. That call may not touch its members
            // afterwards; it has to return false and leave "d" enabled.
            m_list.reset();
            return RelatedModsAnswer::ChangeToo;
        }));
        QVERIFY(!m_list->setResourceEnabled(rows("d"), EnableAction::DISABLE));
        QVERIFY(QFileInfo::exists("mods/d.jar"));
    }

    void readsAModAgainThatWasAwayForAMoment()
    {
        makeMods("a");
        QMutex mutex;
        // Held here so that the jobs below wait for it. With one waiting job per thread, a file
        // found now stays in the queue and is not read yet.
        QMutexLocker hold(&mutex);
        QThreadPool& readers = *ParseTask::threads();
        for (int i = 0; i < readers.maxThreadCount(); ++i)
            readers.start([&mutex] { const QMutexLocker wait(&mutex); });
        QVERIFY(QFile::copy("mods/a.jar", "mods/b.jar"));
        QSignalSpy updates(m_list.get(), &ModFolderModel::updateFinished);
        m_list->update();
        QVERIFY(updates.wait());
        // The file is gone when its turn to be read comes, so that reading finds nothing.
        QVERIFY(QFile::rename("mods/b.jar", "b.jar"));
        hold.unlock();
        readers.waitForDone();
        // The results reach the list through the event loop, which this macro keeps running while
        // it waits.
        QTRY_VERIFY(!m_list->hasPendingParseTasks());
        QVERIFY(QFile::rename("b.jar", "mods/b.jar"));
        settle(*m_list);
        // Both files hold the mod "a". If "b.jar" were not read again after its return, it would
        // go by its file name and only one row would match.
        QCOMPARE(rows("a").size(), 2);
    }

    void tellsWhatADeletionAffects()
    {
        makeMods("a>b b>c c d>c");
        // Disabling "c" affects "b" and, through it, "a". "d" needs "c" too, but is selected
        // itself and not counted.
        QCOMPARE(m_list->getAffectedMods(rows("c d"), EnableAction::DISABLE).size(), 2);
        // Toggling names no direction, so nothing is reported although three mods depend on "c". A
        // caller has to pass the definite action.
        QCOMPARE(m_list->getAffectedMods(rows("c"), EnableAction::TOGGLE).size(), 0);
        QCOMPARE(m_list->getAffectedMods({}, EnableAction::DISABLE).size(), 0);
    }
};

// The tests read pixmaps, which need a GUI application.
QTEST_MAIN(tst_ModFolderModel)
#include "tst_ModFolderModel.moc"
