// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ServersModel.h"

#include "core/FileSystem.h"
#include "kit/StatusServer.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "kit/TestWorld.h"
#include "kit/Widgets.h"

#include <QBuffer>
#include <QImage>
#include <QSignalSpy>
#include <QTest>

namespace {

// Runs a ServersModel against a real servers.dat and plays the part of the game by writing that
// file between calls. A test typically opens the page, edits rows or switches the game on and off,
// and compares the rows or the file with what is expected. Edits only mark the model as dirty;
// they reach the disk through save_internal(), through the save timer, or when the game starts.
// Status servers started by a test supply the answers for the online column.
const QString serversFile = "instance/game/servers.dat";

/// Writes the list as the game does.
void writeServers(const QStringList& names)
{
    std::vector<ServerEntry> servers;
    for (const QString& name : names) {
        ServerEntry& server = servers.emplace_back();
        server.name = name;
        server.address = name + ".example";
    }
    FS::write(serversFile, ServerList::toNbt(servers));
}

// Reads the file itself and not the model, so a test sees what the game would find.
QStringList savedServers()
{
    QStringList names;
    for (const ServerEntry& server : ServerList::fromNbt(FS::read(serversFile)).servers)
        names.append(server.name);
    return names;
}

QByteArray png(const QSize& size)
{
    // One bit for each pixel keeps even the largest test image affordable: 20,000 by 20,000 pixels
    // take 50 MB here. A new QImage has undefined pixels, so it is filled before saving.
    QImage image(size, QImage::Format_Mono);
    image.fill(0);
    QByteArray file;
    QBuffer buffer(&file);
    image.save(&buffer, "PNG");
    return file;
}

} // namespace

class tst_ServersModel : public QObject
{
    Q_OBJECT

    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<TestServices> m_services;
    std::unique_ptr<ServersModel> m_model;

    // Replaces any earlier model, so after a second call the rows can only come from the file.
    void openPage()
    {
        m_model = std::make_unique<ServersModel>("instance/game");
        m_model->setPageOpen(true);
    }
    void add(const QString& name)
    {
        const int row = m_model->insertNewEntry(-1);
        m_model->setEntryName(row, name);
    }
    // Gives "..." while no answer is known, -1 when the server failed to answer, and otherwise the
    // number of players.
    QVariant online(int row) const { return m_model->index(row, ServersModel::OnlineColumn).data(); }

private slots:
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_services = std::make_unique<TestServices>();
        QDir().mkpath("instance/game");
    }

    // The model goes first, while the services and the folder it works with still exist.
    void cleanup()
    {
        m_model.reset();
        m_services.reset();
        m_data.reset();
    }

    void sharesFileWithGame()
    {
        openPage();
        QCOMPARE(m_model->rowCount(), 0);
        // Row 5 does not exist in an empty list, so the entry lands in row 0. The spaces around
        // the name are dropped, as the file and the reopened list show.
        m_model->setEntryName(m_model->insertNewEntry(5), " \U0001F600 ");
        m_model->setEntryAddress(0, "a:1");
        m_model->setEntryPolicy(0, int(ResourcePolicy::Never));
        QVERIFY(m_model->isDirty() && !QFile::exists(serversFile));
        // Restarting the save timer with no delay lets the test take the path of an automatic save
        // without the usual wait.
        m_model->findChild<QTimer*>()->start(0);
        QTRY_VERIFY(!m_model->isDirty());

        // Java writes an emoji as two surrogates, each encoded as a character.
        const QByteArray name = "name" + QByteArray::fromHex("0006 eda0bd edb880");
        const QByteArray entry = QByteArray::fromHex("01 000e") + "acceptTextures" + QByteArray::fromHex("00 08 0002") +
                                 "ip" + QByteArray::fromHex("0003") + "a:1" + QByteArray::fromHex("08 0004") + name;
        QCOMPARE(FS::read(serversFile), QByteArray::fromHex("0a 0000 09 0007") + "servers" +
                                            QByteArray::fromHex("0a 00000001") + entry + QByteArray::fromHex("00 00"));

        openPage();
        QCOMPARE(rowsOf(*m_model), QStringList("\U0001F600"));
        QCOMPARE(m_model->entryAt(0)->address, "a:1");
        QCOMPARE(m_model->entryAt(0)->resourcePolicy, ResourcePolicy::Never);
    }

    void ordersRows()
    {
        writeServers({"a", "b", "c"});
        openPage();
        // The first row cannot go up, the last cannot go down, and row 3 is past the end. Such
        // refused calls must not mark the list as changed.
        QVERIFY(!m_model->moveEntryUp(0) && !m_model->moveEntryDown(2) && !m_model->removeEntry(3));
        QVERIFY(!m_model->isDirty());
        // A persistent index follows a row only if the model reports moves properly. The order
        // goes from a, b, c to b, a, c and then to b, c, a, so the index ends at row 2.
        const QPersistentModelIndex a = m_model->index(0);
        QVERIFY(m_model->moveEntryDown(0) && m_model->moveEntryUp(2));
        QCOMPARE(rowsOf(*m_model), QStringList({"b", "c", "a"}));
        QCOMPARE(a.row(), 2);
        QVERIFY(m_model->removeEntry(1));
        QCOMPARE(m_model->insertNewEntry(1), 1);
        m_model->save_internal();
        QCOMPARE(savedServers(), QStringList({"b", "Minecraft Server", "a"}));
    }

    /// Saving keeps an unreadable file under another name.
    void keepsDamagedFile_data()
    {
        QTest::addColumn<QByteArray>("file");
        QTest::addColumn<QStringList>("rows");
        const auto file = [](const std::string& name, nbt::value_initializer servers) {
            std::ostringstream stream;
            nbt::io::write_tag(name, compoundOf({{"servers", std::move(servers)}}), stream, endian::big);
            return QByteArray::fromStdString(stream.str());
        };
        nbt::tag_list servers;
        // An icon or texture choice of the wrong type does not cost the entry. The next one has no
        // address and is dropped.
        servers.push_back(compoundOf({{"name", "a"}, {"ip", "b"}, {"icon", 1}, {"acceptTextures", "no"}}));
        servers.push_back(compoundOf({{"name", "without address"}}));
        servers.push_back(compoundOf({{"name", "c"}, {"ip", "d"}}));
        QTest::newRow("nonsense") << QByteArray("nonsense") << QStringList();
        // This list is empty anyway. That the file counts as damaged shows only in the copy kept
        // at saving.
        QTest::newRow("other root") << file("root", nbt::tag_list()) << QStringList();
        QTest::newRow("no list") << file({}, 1) << QStringList();
        QTest::newRow("one bad entry") << file({}, std::move(servers)) << QStringList({"a", "c"});
    }

    void keepsDamagedFile()
    {
        QFETCH(QByteArray, file);
        QFETCH(QStringList, rows);
        FS::write(serversFile, file);
        openPage();
        QCOMPARE(rowsOf(*m_model), rows);
        add("new");
        m_model->save_internal();
        add("newer");
        m_model->save_internal();
        QCOMPARE(savedServers(), rows + QStringList({"new", "newer"}));
        QStringList files = QDir("instance/game").entryList(QDir::Files);
        QVERIFY(files.removeOne("servers.dat"));
        // Two saves leave one copy: the second finds a sound file and has nothing to keep.
        QCOMPARE(files.size(), 1);
        QCOMPARE(FS::read("instance/game/" + files.first()), file);
    }

    void losesNoServerToGame()
    {
        writeServers({"a"});
        openPage();
        add("mine");
        m_model->setGameRunning(true); // saves the changes first
        QCOMPARE(savedServers(), QStringList({"a", "mine"}));
        // The list is locked while the game runs: inserting gives -1, removing gives false, and
        // the new name is ignored.
        QCOMPARE(m_model->insertNewEntry(0), -1);
        QVERIFY(!m_model->removeEntry(0));
        m_model->setEntryName(0, "b");

        writeServers({"a", "mine", "seen at once"});
        QTRY_COMPARE(rowsOf(*m_model), QStringList({"a", "mine", "seen at once"}));
        m_model->setPageOpen(false);
        // With the page closed the change is not awaited here. It has to be picked up at the
        // latest when the game stops.
        writeServers({"a", "seen later"});
        m_model->setGameRunning(false);
        QCOMPARE(rowsOf(*m_model), QStringList({"a", "seen later"}));

        // The list is changed by a game that the launcher did not start.
        writeServers({"a", "seen at opening"});
        m_model->setPageOpen(true);
        QCOMPARE(rowsOf(*m_model), QStringList({"a", "seen at opening"}));
        m_model->removeEntry(0);
        writeServers({"a", "seen at opening", "seen at saving"});
        // Saving applies the user's changes to the file as it is now. The removal of "a" is kept,
        // and so is the server that was added to the file after the last reading.
        m_model->save_internal();
        QCOMPARE(savedServers(), QStringList({"seen at opening", "seen at saving"}));
        QCOMPARE(rowsOf(*m_model), savedServers());
    }

    void outlivesCrashOfGame()
    {
        writeServers({"a"});
        openPage();
        m_model->setGameRunning(true);
        QFile::rename(serversFile, serversFile + "_old"); // the game does this briefly while it saves
        // Opening the page reads the file again. While the game runs, a missing file does not mean
        // an empty list, so the row stays.
        m_model->setPageOpen(true);
        QCOMPARE(rowsOf(*m_model), QStringList("a"));
        // Without its last byte the file is unreadable, as after a crash. The model keeps its rows
        // and becomes dirty, so the next save restores the file.
        FS::write(serversFile, FS::read(serversFile + "_old").chopped(1));
        m_model->setGameRunning(false);
        QCOMPARE(rowsOf(*m_model), QStringList("a"));
        QVERIFY(m_model->isDirty());
        m_model->save_internal();
        QCOMPARE(savedServers(), QStringList("a"));

        QVERIFY(QFile::remove(serversFile)); // a list that was deleted on purpose
        m_model->setPageOpen(true);
        QCOMPARE(m_model->rowCount(), 0);
        QVERIFY(!m_model->isDirty());
    }

    void savesWhenItCan()
    {
        openPage();
        add("a");
        QVERIFY(QDir("instance").removeRecursively());
        // Saving must not bring a deleted instance back to life. The change stays pending instead
        // of being lost.
        m_model->save_internal();
        QVERIFY(m_model->isDirty() && !QFile::exists("instance")); // as the instance was deleted

        m_model->setGameRunning(true);
        QDir().mkdir("instance");
        // The instance folder exists again, but nothing is written while the game runs. Once it
        // has stopped, the save also creates the missing game folder.
        m_model->save_internal();
        QVERIFY(m_model->isDirty() && !QFile::exists("instance/game"));
        m_model->setGameRunning(false);
        m_model->findChild<QTimer*>()->start(0);
        QTRY_VERIFY(!m_model->isDirty());
        QCOMPARE(savedServers(), QStringList("a"));
    }

    void showsWhoAnswers()
    {
        const StatusServer silent({}, StatusServer::Hold);
        const StatusServer closing({});
        const StatusServer good({StatusServer::withPlayers(3)});
        openPage();
        // Rows 0 to 8 never get an answer. Row 9 must still get its own, so waiting requests may
        // not hold up later rows.
        for (int i = 0; i < 9; ++i)
            m_model->setEntryAddress(m_model->insertNewEntry(-1), silent.address());
        // These become rows 9, 10 and 11. The space after each address must not keep the server
        // from being found.
        for (const StatusServer* server : {&good, &closing, &good})
            m_model->setEntryAddress(m_model->insertNewEntry(-1), server->address() + ' ');
        QCOMPARE(online(9), "...");

        m_model->refreshStatus();
        QTRY_COMPARE(online(9), 3);
        m_model->save_internal();
        // Reading the list again keeps the answers already known.
        m_model->reload();
        QCOMPARE(online(9), 3);
        m_model->removeEntry(11);
        QTRY_COMPARE(online(10), -1);
        QCOMPARE(online(0), "...");

        // Answers to earlier requests are ignored.
        m_model->refreshStatus();
        QCOMPARE(online(9), "...");
        m_model->setEntryAddress(8, closing.address());
        // Row 9 was being asked at its old address. That answer, 3, must not appear now that the
        // row names a silent server.
        m_model->setEntryAddress(9, silent.address());
        m_model->refreshStatus();
        // Row 10 is waited for first, because looking at row 9 at once could miss a late answer.
        QTRY_COMPARE(online(10), -1);
        QCOMPARE(online(9), "...");
    }

    void refreshesAllRowsAtOnce()
    {
        writeServers({"a", "b", "c"});
        openPage();
        QSignalSpy changes(m_model.get(), &QAbstractItemModel::dataChanged);
        m_model->refreshStatus();
        QCOMPARE(changes.size(), 1); // more would block the window for seconds in a list of thousands
        // The second argument of dataChanged is the bottom right index. Row 2 is the last of
        // three, so the one signal covers them all.
        QCOMPARE(changes[0][1].toModelIndex().row(), 2);
    }

    void showsIcons_data()
    {
        QTest::addColumn<QByteArray>("icon");
        QTest::addColumn<bool>("isPicture");
        QTest::newRow("usual") << png({64, 64}) << true;
        QTest::newRow("other size") << png({100, 100}) << true;
        // This is a valid PNG, but at four bytes for each pixel it would unpack to 1.6 GB, so it
        // is not shown.
        QTest::newRow("would fill the memory") << png({20'000, 20'000}) << false;
        QTest::newRow("could read files")
            << QByteArray("<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>") << false;
        QTest::newRow("none") << QByteArray() << false;
    }

    void showsIcons()
    {
        QFETCH(QByteArray, icon);
        ServerEntry server;
        server.icon = icon;
        FS::write(serversFile, ServerList::toNbt({server}));
        openPage();
        // The bytes are kept even when they cannot be shown as a picture.
        QCOMPARE(m_model->entryAt(0)->icon, icon);
        const QVariant shown = m_model->index(0).data(Qt::DecorationRole);
        QTEST(shown.typeId() == QMetaType::QPixmap, "isPicture");
        // A picture of 100 by 100 pixels is scaled to 64 by 64 like the rest. Rows without a
        // picture have no size to compare.
        if (shown.typeId() == QMetaType::QPixmap)
            QCOMPARE(shown.value<QPixmap>().size(), QSize(64, 64));
    }
};

QTEST_MAIN(tst_ServersModel)
#include "tst_ServersModel.moc"
