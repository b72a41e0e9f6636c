// SPDX-License-Identifier: GPL-3.0-or-later
#include "InstanceFolders.h"
#include "core/Json.h"
#include "core/UnsavedFiles.h"
#include "instances/InstanceList.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/LogCapture.h"
#include "kit/TestServices.h"

#include <QSignalSpy>
#include <QTest>

/// Uses the instances "a", "b" and "c", and checks their groups in the list and on the disk.
class tst_InstanceGroups : public QObject
{
    Q_OBJECT

private slots:
    // Runs before each test function and each data row, so that none sees the folders or groups of
    // another. It leaves loadList() to the tests, as some must write the group file first.
    void init()
    {
        m_folders = std::make_unique<InstanceFolders>();
        for (const char* id : {"a", "b", "c"})
            m_folders->add(id);
        m_list = std::make_unique<InstanceList>(m_folders->settings(), "instances");
    }
    // The list goes first because it was built on the settings that m_folders hands out.
    void cleanup()
    {
        m_list.reset();
        m_folders.reset();
    }

    void movesInstances()
    {
        m_list->loadList();
        QSignalSpy changes(m_list.get(), &InstanceList::dataChanged);
        // "a" is addressed by its uuid and the others by their id. The check of "a" below shows
        // that both ways lead to the same entry.
        m_list->setInstanceGroup(m_list->getInstanceById("a")->uuid(), "Second");
        m_list->setInstanceGroup("b", "First");
        m_list->setInstanceGroup("c", "First");
        // The groups come sorted by name, although "Second" was made first.
        QCOMPARE(m_list->getGroups(), QStringList({"First", "Second"}));
        QCOMPARE(m_list->getInstanceGroup("a"), "Second");
        QCOMPARE(changes.size(), 3);
        // The last argument of the signal is the list of changed roles, so views need to refresh
        // nothing but the group.
        QCOMPARE(changes.last().last().value<QList<int>>(), QList<int>{InstanceList::InstanceGroupRole});
        QCOMPARE(fileContent(), R"({"formatVersion":"1","groups":{"First":{"hidden":false,"instances":["b","c"]},)"
                                R"("Second":{"hidden":false,"instances":["a"]}}})");

        // With the file gone, any further save would show. Moving "b" to the group it is already
        // in, or moving an unknown id, must neither write nor signal, so the count stays at 3.
        QFile::remove(filePath());
        m_list->setInstanceGroup("b", "First");
        m_list->setInstanceGroup("missing", "First");
        QVERIFY(!QFile::exists(filePath()));
        QCOMPARE(changes.size(), 3);

        // "a" is the only member of "Second". When it leaves, the group ends and its collapsed
        // state with it, or a later group of that name would start out collapsed.
        m_list->on_GroupStateChanged("Second", true);
        m_list->setInstanceGroup("a", "");
        QCOMPARE(m_list->getGroups(), QStringList("First"));
        QVERIFY(!m_list->isGroupCollapsed("Second"));
    }

    void renamesAndDeletesGroups()
    {
        m_list->loadList();
        m_list->setInstanceGroup("a", "One");
        m_list->setInstanceGroup("b", "Two");
        m_list->on_GroupStateChanged("One", true);
        // Renaming to a name in use joins the two groups. "Two" takes over the collapsed state of
        // "One", although it was open itself.
        m_list->renameGroup("One", "Two");
        QCOMPARE(m_list->getGroups(), QStringList("Two"));
        QVERIFY(m_list->isGroupCollapsed("Two") && !m_list->isGroupCollapsed("One"));
        m_list->setInstanceGroup("a", "");
        QCOMPARE(m_list->getGroups(), QStringList("Two")); // "b" is still in it

        // Deleting a group keeps its instances, which are then in the group with the empty name.
        m_list->deleteGroup("Two");
        QVERIFY(m_list->getGroups().isEmpty() && !m_list->isGroupCollapsed("Two"));
        QCOMPARE(m_list->getInstanceGroup("b"), "");
        QCOMPARE(fileContent(), R"({"formatVersion":"1","groups":{}})");
    }

    void remembersWhatIsCollapsed()
    {
        m_list->loadList();
        m_list->setInstanceGroup("a", "One");
        m_list->on_GroupStateChanged("One", true);
        // The empty name stands for the instances without a group. Their state is saved under
        // "ungrouped", beside "groups" and not as an entry in it.
        m_list->on_GroupStateChanged("", true);
        QCOMPARE(fileContent(), R"({"formatVersion":"1","groups":{"One":{"hidden":true,"instances":["a"]}},)"
                                R"("ungrouped":{"hidden":true}})");
        // A second list on the same folder knows only what the first one has written, so this
        // checks the reading side.
        InstanceList again(m_folders->settings(), "instances");
        again.loadList();
        QVERIFY(again.isGroupCollapsed("One") && again.isGroupCollapsed(""));
        // Open is the default, so opening removes the key instead of writing "hidden": false.
        again.on_GroupStateChanged("", false);
        QVERIFY(!fileContent().contains("ungrouped"));
    }

    // A save that failed is made up for in three ways: by itself after a while, before the list
    // turns to another folder, and when all unsaved files are retried.
    void savesLaterWhatFindsNoRoom()
    {
        const TestServices services;
        m_list->loadList();
        {
            // Writing fails only as long as this object lives, so the block ends before the next
            // attempt is expected.
            const FullDisk full;
            m_list->setInstanceGroup("a", "One");
        }
        QVERIFY(!QFile::exists(filePath()));
        // Nothing here asks for the second attempt. The macro only keeps the event loop running
        // until the list has saved by itself.
        QTRY_VERIFY(fileContent().contains("One"));

        m_folders->add("../others/d");
        {
            const FullDisk full;
            m_list->setInstanceGroup("b", "Two");
        }
        // The groups of the old folder are still unsaved at this point. They must be written
        // before the list forgets them, and filePath() still points to the old folder.
        m_list->on_InstFolderChanged(Setting({"InstanceDir"}, {}), "others");
        QVERIFY(fileContent().contains("Two"));
        {
            const FullDisk full;
            m_list->setInstanceGroup("d", "Three");
        }
        // This saves at once, without the event loop, and the file must land in the folder that
        // the list uses now.
        services.unsavedFiles()->retry();
        QVERIFY(contentOf("others/instgroups.json").contains("Three"));
    }

    void ownWritesCauseNoReload()
    {
        m_list->loadList();
        QSignalSpy reports(m_list.get(), &InstanceList::instancesChanged);
        // Once this second watch has reported the write, the list's watch has had its chance too.
        // Silence then means that the list ignored the write, and not that the test looked too
        // early.
        FolderWatch other; // reports each write at the same time as the list's own watch
        other.start({m_folders->path()});
        QSignalSpy writes(&other, &FolderWatch::changed);
        m_list->setInstanceGroup("a", "One");
        QTRY_VERIFY(!writes.isEmpty());
        // Delivers what may still be queued for the list if the other watch was served first.
        QCoreApplication::processEvents();
        QVERIFY(reports.isEmpty());

        // The counter-check: a folder that the list did not make is still reported, so the watch
        // was not simply off.
        QVERIFY(QDir().mkdir(m_folders->path("later")));
        QTRY_COMPARE(reports.size(), 1);
    }

    // The new folder and the list's own write fall together. Ignoring the write must not swallow
    // the folder, so the count goes from 3 to 4.
    void missesNoChangeBesideItsOwn()
    {
        m_list->loadList();
        m_folders->add("d");
        m_list->setInstanceGroup("a", "One"); // before the list finds the new folder
        QTRY_COMPARE(m_list->count(), 4);
    }

    void readsTheFile_data()
    {
        QTest::addColumn<QString>("content");
        QTest::addColumn<QStringList>("groups");
        QTest::addColumn<QString>("message");
        // The contents use single quotes for legibility, which become the double quotes of JSON
        // here. An empty message means that nothing may be logged.
        const auto row = [](const char* title, const char* content, const QStringList& groups, const char* message) {
            QTest::newRow(title) << QString(content).replace('\'', '"') << groups << QString(message);
        };
        row("version as a number", "{'formatVersion': 1, 'groups': {'A': {'instances': ['a', 5]}}}", {"A"}, "");
        row("another version", "{'formatVersion': '2', 'groups': {'A': {'instances': ['a']}}}", {}, "");
        row("no version", "{'groups': {'A': {'instances': ['a']}}}", {}, "");
        // The text is 19 characters long, so the offset in the message is its end.
        row("no JSON", "{'formatVersion': }", {},
            "Failed to parse instance group file: object is missing after a comma at offset 19");
        row("no object", "[]", {}, "Invalid group file. Root entry should be an object.");
        row("no groups", "{'formatVersion': '1', 'groups': []}", {},
            "Invalid group list JSON: 'groups' should be an object.");
        // In this row and the next two, one bad group costs a warning but not the other group, so
        // "B" is still read.
        row("empty name", "{'formatVersion': '1', 'groups': {'': {'instances': ['a']}, 'B': {'instances': ['b']}}}",
            {"B"}, "Redundant empty group found");
        row("group is no object", "{'formatVersion': '1', 'groups': {'A': ['a'], 'B': {'instances': ['b']}}}", {"B"},
            "Group 'A' in the group list should be an object");
        row("no instances", "{'formatVersion': '1', 'groups': {'A': {}, 'B': {'instances': ['b']}}}", {"B"},
            "Group 'A' in the group list is invalid. It should contain an array called 'instances'.");
    }
    void readsTheFile()
    {
        QFETCH(QString, content);
        QFETCH(QStringList, groups);
        QFETCH(QString, message);

        writeFile(content);
        const LogCapture log;
        m_list->loadList();
        // The instances come from the folders, so all three are listed whatever the file says.
        QCOMPARE(m_list->count(), 3);
        QCOMPARE(m_list->getGroups(), groups);
        if (message.isEmpty())
            QCOMPARE(log.texts(QtWarningMsg) + log.texts(QtCriticalMsg), QStringList());
        else
            QVERIFY(log.contains(message));
    }

    /// Older versions created such groups when players typed a space.
    void joinsGroupsThatDifferOnlyInBlanks_data()
    {
        QTest::addColumn<QString>("content");
        QTest::addColumn<bool>("isCollapsed");
        // The placeholders are the states of "A" and "A ". The joined group is collapsed only if
        // both were.
        const QString groups = R"({"formatVersion": "1", "groups": {"A": {"hidden": %1, "instances": ["a"]},
                                   "A ": {"hidden": %2, "instances": ["b"]}, " ": {"instances": ["c"]}}})";
        QTest::newRow("first open") << groups.arg("false", "true") << false;
        QTest::newRow("second open") << groups.arg("true", "false") << false;
        QTest::newRow("both collapsed") << groups.arg("true", "true") << true;
    }
    void joinsGroupsThatDifferOnlyInBlanks()
    {
        QFETCH(QString, content);
        writeFile(content);
        m_list->loadList();
        // "A " is joined to "A", while " " has no name left, so "c" ends up without a group.
        QCOMPARE(m_list->getGroups(), QStringList("A"));
        for (const auto& [id, group] : {std::pair("a", "A"), {"b", "A"}, {"c", ""}})
            QCOMPARE(m_list->getInstanceGroup(id), group);
        QTEST(m_list->isGroupCollapsed("A"), "isCollapsed"); // the group that was visible keeps its state
    }

    void keepsAFileThatItCouldNotRead()
    {
        // Two closing braces are missing at the end, so this does not parse.
        const QString damaged = R"({"formatVersion": "1", "groups": {"A": {"instances": ["a"]})";
        writeFile(damaged);
        m_list->loadList();
        // The first save moves the unreadable file aside. The second finds a good file and must
        // not move that too, which would leave a ".damaged(1)".
        m_list->setInstanceGroup("a", "B");
        m_list->setInstanceGroup("b", "B");
        QVERIFY(fileContent().contains(R"(["a","b"])"));
        QCOMPARE(contentOf(filePath() + ".damaged"), damaged);
        QVERIFY(!QFile::exists(filePath() + ".damaged(1)"));
    }

    void keepsMissingInstancesOutOfTheFile()
    {
        writeFile(
            R"({"formatVersion": "1", "groups": {"A": {"instances": ["a", "gone"]}, "G": {"instances": ["gone"]}}})");
        // Before loadList() no id is known to exist. Dropping unknown ids at this point would
        // empty the groups.
        m_list->saveGroupList();
        QVERIFY(fileContent().contains("gone")); // the list has not read the folder yet
        m_list->loadList();
        // Loading still shows "G", whose only member has no folder. The save that follows drops
        // "gone", and "G" with it.
        QCOMPARE(m_list->getGroups(), QStringList({"A", "G"}));
        m_list->saveGroupList();
        QCOMPARE(fileContent(), R"({"formatVersion":"1","groups":{"A":{"hidden":false,"instances":["a"]}}})");
    }

private:
    QString filePath() const { return m_folders->path("instgroups.json"); }
    /// The file as compact JSON.
    QString fileContent() const
    {
        // Parsing and writing again removes the spacing and sorts the keys, so tests can compare
        // whole texts. What does not parse gives an empty string.
        return QString::fromUtf8(
            QJsonDocument::fromJson(contentOf(filePath()).toUtf8()).toJson(QJsonDocument::Compact));
    }
    // The number of written bytes is compared with the number of characters, so the content must
    // be ASCII. A failed check leaves only this function, not the test.
    void writeFile(const QString& content) const
    {
        QFile file(filePath());
        QVERIFY(file.open(QIODevice::WriteOnly) && file.write(content.toUtf8()) == content.size());
    }

    std::unique_ptr<InstanceFolders> m_folders;
    std::unique_ptr<InstanceList> m_list;
};

QTEST_GUILESS_MAIN(tst_InstanceGroups)
#include "tst_InstanceGroups.moc"
