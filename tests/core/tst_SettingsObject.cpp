// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/SettingsObject.h"

#include "kit/FakeBookmarks.h"
#include "kit/LogCapture.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>

// Tests settings on top of a store that keeps its values in a map, so that what is stored can be
// told from what get() answers. The first tests cover registration, change signals, and settings
// that override or pass through to a second store. The later ones cover folder settings, whose
// paths outside the data directory need a bookmark from the fake system in m_system. For them
// initTestCase() builds real folders and makes "data" the current directory, against which
// relative paths are resolved.
class MemorySettings : public SettingsObject
{
public:
    using SettingsObject::SettingsObject;

    void suspendSave() override {}
    void resumeSave() override {}

    // Holds only what was explicitly stored, by setting ID. Tests look into it and also fill it
    // directly, to get a state that set() would not produce.
    QMap<QString, QVariant> m_values;

protected:
    void changeSetting(const Setting& setting, QVariant value) override { m_values.insert(setting.id(), value); }
    void resetSetting(const Setting& setting) override { m_values.remove(setting.id()); }
    // A missing ID gives an invalid QVariant, which stands for "nothing stored". The tests then
    // expect the default from get().
    QVariant retrieveValue(const Setting& setting) override { return m_values.value(setting.id()); }
};

class tst_SettingsObject : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        // "data" is the data directory. "database" has the same prefix, but lies outside.
        for (const char* name : {"data/mods", "database", "elsewhere"})
            QVERIFY(QDir(m_folder.path()).mkpath(name));
        // The temporary folder may be reached through a symbolic link. The canonical form can be
        // compared with paths that were resolved on the way.
        m_outside = QDir(m_folder.filePath("elsewhere")).canonicalPath();
        QVERIFY(QDir::setCurrent(m_folder.filePath("data")));
    }

    // The current directory belongs to the whole process, and some platforms cannot delete a
    // folder that is in use as such. It is left before m_folder removes its tree.
    void cleanupTestCase() { QDir::setCurrent(QDir::rootPath()); }

    void refusesWhatIsNotRegisteredOnce()
    {
        MemorySettings store;
        const auto first = store.registerSetting("A", 1);
        LogCapture log;
        QVERIFY(!store.registerSetting(QStringList(), 1));
        // One taken ID rejects the whole list: "B" was free, but the checks below find it
        // unregistered.
        QVERIFY(!store.registerSetting({"A", "B"}, 2));
        QVERIFY(!store.registerOverride(first, first));
        QVERIFY(!store.registerPassthrough(first, nullptr));
        QVERIFY(!store.get("B").isValid());
        QVERIFY(!store.set("B", 1));
        // Unlike registerSetting(), this hands back the existing setting and logs no error.
        QCOMPARE(store.getOrRegisterSetting("A", 3), first);
        const QString taken = "\"Failed to register setting A. ID already exists.\"";
        // The three equal messages come from the list with "A", the override and the passthrough.
        // The empty ID list is refused without a critical message.
        QCOMPARE(log.texts(QtCriticalMsg),
                 QStringList({taken, taken, taken, "\"Error changing setting B. Setting doesn't exist.\""}));
    }

    void announcesOnlyChangesAndAfterStoringThem()
    {
        MemorySettings store;
        store.registerSetting("A", 5);
        QVariantList heard;
        // Each signal adds its value and what the store answers at that moment. The two agree only
        // if the value is stored before the signal goes out.
        connect(&store, &SettingsObject::SettingChanged, this,
                [&](const Setting& setting, const QVariant& value) { heard << value << store.get(setting.id()); });
        store.set("A", 5);
        // 5 is already the default, so nothing is stored or announced.
        QVERIFY(store.m_values.isEmpty());
        store.set("A", 6);
        store.set("A", 6);
        store.set("A", 5);
        // Four calls to set() give two signals: 5 to 6 and 6 to 5. The repeated 6 and the initial
        // 5 change nothing.
        QCOMPARE(heard, QVariantList({6, 6, 5, 5}));
    }

    void outlivesItsStore()
    {
        auto store = std::make_unique<MemorySettings>();
        const auto setting = store->registerSetting("A", 5);
        store->set("A", 6);
        store.reset();
        // The setting is still held here after its store is gone. It can no longer reach the
        // stored 6 and falls back to its default 5.
        QCOMPARE(setting->get(), QVariant(5));
    }

    void overridesTheGlobalValueBehindItsGate()
    {
        MemorySettings global;
        MemorySettings instance;
        const auto other = global.registerSetting("Memory", 1);
        const auto gate = instance.registerSetting("OverrideMemory", false);
        const auto own = instance.registerOverride(other, gate);

        instance.set("Memory", 1); // equals the global value: nothing to store
        QVERIFY(instance.m_values.isEmpty());
        instance.set("Memory", 2);
        // With the gate closed, the 2 is kept in the instance but the global 1 is answered.
        // Opening the gate below brings out the 2 without setting it again.
        QCOMPARE(instance.get("Memory"), QVariant(1));
        gate->set(true);
        QVERIFY(own->isOverriding());
        QCOMPARE(instance.get("Memory"), QVariant(2));
        QCOMPARE(global.get("Memory"), QVariant(1));
        instance.reset("Memory");
        global.set("Memory", 3);
        // The gate is still open, but after the reset there is no own value, so later global
        // changes show through.
        QCOMPARE(instance.get("Memory"), QVariant(3));
    }

    void passesChangesThroughToTheGlobalValue()
    {
        MemorySettings global;
        MemorySettings instance;
        const auto other = global.registerSetting("Lines", 1);
        const auto gate = instance.registerSetting("OverrideLines", false);
        const auto own = instance.registerPassthrough(other, gate);

        instance.set("Lines", 2);
        // With the gate closed, the instance stores nothing and the change lands in the global
        // store.
        QVERIFY(!instance.m_values.contains("Lines"));
        QCOMPARE(global.get("Lines"), QVariant(2));
        // The default is that of the global setting, 1, and not its current value 2.
        QCOMPARE(own->defValue(), QVariant(1));

        gate->set(true);
        instance.set("Lines", 3);
        // With the gate open, one change is written to both stores.
        QCOMPARE(instance.m_values.value("Lines"), QVariant(3));
        QCOMPARE(global.get("Lines"), QVariant(3));
        global.set("Lines", 4);
        // The link works in one direction: a later global change leaves the instance's own 3
        // alone.
        QCOMPARE(instance.get("Lines"), QVariant(3));
        instance.reload();
        // Reloading pushes the instance's value out again, so the global 4 goes back to 3.
        QCOMPARE(global.get("Lines"), QVariant(3));
        instance.reset("Lines");
        QCOMPARE(instance.get("Lines"), QVariant(1));

        MemorySettings alias;
        // A null gate is allowed here and means that the setting never overrides: reads and writes
        // both belong to the global one.
        QVERIFY(!alias.registerPassthrough(other, nullptr)->isOverriding());
        alias.set("Lines", 5);
        QCOMPARE(global.get("Lines"), QVariant(5));
        QVERIFY(alias.m_values.isEmpty());
    }

    void answersTextForEveryDir()
    {
        MemorySettings store;
        store.registerSetting("MoveModsFromDownloadsDir", false);
        // Settings whose ID ends in "Dir" take the path for folders, which answers text. A boolean
        // with such a name therefore comes back as "false" or "true", and callers must not compare
        // it with a bool.
        QCOMPARE(store.get("MoveModsFromDownloadsDir"), QVariant("false"));
        store.set("MoveModsFromDownloadsDir", true);
        QCOMPARE(store.get("MoveModsFromDownloadsDir"), QVariant("true"));

        QTest::ignoreMessage(QtCriticalMsg, "\"Error changing setting NoDir. Setting doesn't exist.\"");
        // An unknown "Dir" gives an empty text and an error message, while an unknown plain ID
        // such as "B" gives an invalid value.
        QCOMPARE(store.get("NoDir"), QVariant(""));
    }

    void needsBookmarksOnlyOutsideTheDataDirectory_data()
    {
        QTest::addColumn<QString>("path");
        QTest::addColumn<bool>("bookmarked");
        QTest::newRow("default") << "mods" << false;
        // The path is resolved before it is judged, so ".." inside the data directory is no reason
        // for a bookmark.
        QTest::newRow("inside") << "./mods/../mods" << false;
        QTest::newRow("data directory") << QDir::currentPath() << false;
        // A plain comparison of the first characters would take ".../database" for a part of
        // ".../data".
        QTest::newRow("beside, with a like name") << QDir(m_folder.path()).canonicalPath() + "/database" << true;
        QTest::newRow("outside") << m_outside << true;
    }

    void needsBookmarksOnlyOutsideTheDataDirectory()
    {
        QFETCH(QString, path);
        QFETCH(bool, bookmarked);
        const auto store = storeWithFolder();
        QVERIFY(store->set("ModsDir", path));
        // The answer is the text as it was set, not the resolved path.
        QCOMPARE(store->get("ModsDir"), QVariant(path));
        QCOMPARE(!store->get("ModsDirBookmark").toByteArray().isEmpty(), bookmarked);
        QCOMPARE(m_system.open.value(QUrl::fromLocalFile(path)) > 0, bookmarked);
    }

    void keepsAFolderWithoutBookmark()
    {
        const auto store = storeWithFolder();
        // An expected message that does not arrive fails the test, so this also proves that the
        // error is reported.
        QTest::ignoreMessage(QtCriticalMsg, "\"Failed to create bookmark for ModsDir - no access?\"");
        m_system.refuses = true;
        store->set("ModsDir", m_outside);
        QVERIFY(!store->m_values.contains("ModsDirBookmark"));
        m_system.refuses = false;
        // Reading the folder makes up for the missing bookmark as soon as the system grants one.
        // The check below depends on this read.
        QCOMPARE(store->get("ModsDir"), QVariant(m_outside));
        QVERIFY(store->m_values.contains("ModsDirBookmark"));

        // A folder that is missing for now keeps its bookmark. A path that never existed gets no bookmark.
        const char* const missing = "\"Error changing setting ModsDir. Path doesn't exist.\"";
        QVERIFY(QDir().rename(m_outside, m_outside + "-away"));
        QTest::ignoreMessage(QtCriticalMsg, missing);
        store->set("ModsDir", m_outside);
        QVERIFY(store->m_values.contains("ModsDirBookmark"));
        QVERIFY(QDir().rename(m_outside + "-away", m_outside));
        // Each call to ignoreMessage() covers one message, and setting and then reading the path
        // gives two.
        for (int refusal = 0; refusal < 2; ++refusal)
            QTest::ignoreMessage(QtCriticalMsg, missing);
        store->set("ModsDir", "/no/such/folder");
        QCOMPARE(store->get("ModsDir"), QVariant("/no/such/folder"));
    }

    void followsAStaleBookmark()
    {
        const auto store = storeWithFolder();
        // The map is filled directly: the stored path is out of date and only the bookmark leads
        // to the real folder.
        store->m_values = {{"ModsDir", "/before/the/move"}, {"ModsDirBookmark", "0:" + m_outside.toUtf8()}};
        m_system.stale = true;
        QCOMPARE(store->get("ModsDir"), QVariant(m_outside));
        QCOMPARE(store->m_values.value("ModsDir"), QVariant(m_outside));
        // One read repaired both entries: the path now follows the bookmark, and the stale "0:"
        // became the renewed "1:".
        QCOMPARE(store->m_values.value("ModsDirBookmark"), QVariant("1:" + m_outside.toUtf8()));
    }

private:
    std::unique_ptr<MemorySettings> storeWithFolder()
    {
        // Clears the flags and counts as well, so a test has to set refuses or stale after this
        // call, not before.
        m_system = {};
        auto store = std::make_unique<MemorySettings>(nullptr, std::make_unique<FakeBookmarks>(m_system));
        store->registerSetting("ModsDir", "mods");
        // The bookmark belongs to the folder setting by its name: the ID of the folder plus
        // "Bookmark".
        store->registerSetting("ModsDirBookmark", "");
        return store;
    }

    QTemporaryDir m_folder;
    QString m_outside;
    FakeBookmarks::System m_system;
};

QTEST_GUILESS_MAIN(tst_SettingsObject)
#include "tst_SettingsObject.moc"
