// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"
#include "SlowDisk.h"

#include "accounts/AuthSession.h"
#include "appearance/IconList.h"
#include "core/Platform.h"
#include "game/AssetsIndex.h"
#include "kit/HttpServer.h"
#include "kit/MetadataTree.h"
#include "kit/TestGame.h"
#include "launch/LaunchTask.h"
#include "launch/MinecraftTarget.h"
#include "meta/LaunchProfile.h"
#include "tasks/RunToEnd.h"

#include <QCryptographicHash>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>

namespace {

// Times launches, the resolving of components and the check of assets. InstalledGame holds the
// instance and launches it without a user; the types derived from it add a stub program, assets or
// a server. Those with a program launch once in their constructors, so the work of a first launch
// is not timed. Many paths here, such as "meta" and "assets/objects", are relative to the current
// directory, so the tools run there too instead of in the folder of the run. Where no tool does
// the same work, the launcher is compared with another launch of its own.
constexpr int assetCount = 10'000;
constexpr int componentCount = 30;

/// An instance whose files are all installed, for launches without a network.
struct InstalledGame
{
    // The body runs after all members are constructed, so the icon list exists although it is
    // declared after the game.
    InstalledGame() { game.services().m_icons = &icons; }

    void launch()
    {
        LaunchTask* const task = game.instance().createLaunchTask(session, {});
        // Nobody is there to confirm a step, so the task's own signals let it proceed. The queued
        // connections call proceed() from the event loop, after the code that sent the signal has
        // returned.
        QObject::connect(task, &LaunchTask::readyForLaunch, task, &LaunchTask::proceed, Qt::QueuedConnection);
        QObject::connect(task, &LaunchTask::requestProgress, task, &LaunchTask::proceed, Qt::QueuedConnection);
        runToEnd(*task);
        require(task->wasSuccessful(), "launching: " + task->failReason());
    }

    TestGame game;
    IconList icons{{}, "icons"};
    // Shared by all launches of this game. OnlineGame changes its mode in place before it
    // launches.
    std::shared_ptr<AuthSession> session =
        std::make_shared<AuthSession>(AuthSession{"-", "0", "Alex", {}, "offline", LaunchMode::Offline});
};

/// A stub program in place of the game, which ends after a few lines.
struct InstalledStubGame : InstalledGame
{
    InstalledStubGame()
    {
        // This path has to match the name "org.test:game:1" in the metadata below: group, name and
        // version become folders, and the file is called game-1.jar.
        const QString jar = "libraries/org/test/game/1/game-1.jar";
        // QFile::copy() creates no folders.
        QDir().mkpath(QFileInfo(jar).path());
        QFile::copy(QCoreApplication::applicationDirPath() + "/../tests/stubgame/StubGame.jar", jar);
        MetadataTree tree;
        tree.add("net.minecraft", "1",
                 {{"mainClass", "StubGame"}, {"mainJar", QJsonObject{{"name", "org.test:game:1"}}}});
        // A launch offline has no server to ask, so the metadata has to be on the disk before
        // launch() below.
        tree.write("meta");
        game.components().setComponentVersion("net.minecraft", "1");
        game.set("JavaPath", "java");
        launch(); // after this first launch, the launcher has checked the player's Java
    }
};

/// An installed game with its assets.
struct InstalledAssets : InstalledGame
{
    InstalledAssets()
    {
        for (int i = 0; i < assetCount; ++i) {
            // The hash is that of the number, not of the content, and merely gives 10,000 files
            // different paths. A check of the contents would reject them, so check() relies on a
            // comparison that accepts them by other means.
            const QByteArray hash = QCryptographicHash::hash(QByteArray::number(i), QCryptographicHash::Sha1).toHex();
            // The size is that of the content "sound". It also appears as "5c" in findWrongSizes,
            // so the three have to change together.
            const AssetObject object{hash, 5};
            QDir().mkpath(QFileInfo(object.getLocalPath()).path());
            writeFile(object.getLocalPath(), "sound");
            index.objects.insert(QString("sound/%1.ogg").arg(i), object);
        }
    }

    void check() const { require(index.findMissing().results().isEmpty(), "checking assets"); }

    AssetsIndex index;
};

/// A server with a single file, which answers after 100 ms, as if far away.
class DistantServer
{
public:
    explicit DistantServer(const QByteArray& file)
    {
        // Built once for all requests. The connection stays open after the answer, so the client
        // needs the length to know where the file ends.
        const QByteArray answer =
            "HTTP/1.1 200 OK\r\nContent-Length: " + QByteArray::number(file.size()) + "\r\n\r\n" + file;
        // Without a given port, the system picks a free one, which url() reads back. The server
        // lives in this thread and answers only while its event loop runs.
        require(m_server.listen(QHostAddress::LocalHost), "starting a server");
        QObject::connect(&m_server, &QTcpServer::newConnection, &m_server, [this, answer] {
            QTcpSocket* const client = m_server.nextPendingConnection();
            // The client is the context of both the connection and the timer, so neither calls
            // back once the socket is deleted.
            QObject::connect(client, &QTcpSocket::readyRead, client, [client, answer] {
                // An empty line ends the headers. The path is not looked at, so any request
                // without a body gets the file.
                if (client->readAll().endsWith("\r\n\r\n"))
                    QTimer::singleShot(100, client, [client, answer] { client->write(answer); });
            });
        });
    }

    QString url() const { return QString("http://127.0.0.1:%1/file").arg(m_server.serverPort()); }

private:
    QTcpServer m_server;
};

/// A game with online metadata, which has been launched before.
struct OnlineGame : InstalledGame
{
    OnlineGame()
    {
        QFile program(QCoreApplication::applicationDirPath() + "/../tests/stubgame/StubGame.jar");
        require(program.open(QIODevice::ReadOnly), "reading " + program.fileName());
        const QByteArray jar = program.readAll();
        server.on("/game.jar", Answer(jar));
        // Describes a file as the metadata does. The digest and size come from the content that is
        // served, so that the download matches them.
        const auto download = [](const QString& url, const QByteArray& content) {
            const QByteArray sha1 = QCryptographicHash::hash(content, QCryptographicHash::Sha1).toHex();
            return QJsonObject{{"url", url}, {"sha1", QString(sha1)}, {"size", content.size()}};
        };
        const QJsonObject artifact = download(server.url("/game.jar").toString(), jar);
        // The content has to equal what the member `assets` serves, as its digest and its size of
        // 2 bytes are stated here. The index lists no assets, so the delay affects the index
        // alone.
        QJsonObject index = download(assets.url(), "{}");
        index.insert("id", "1");
        index.insert("totalSize", 0);
        MetadataTree tree;
        tree.add(
            "net.minecraft", "1",
            {{"mainClass", "StubGame"},
             {"mainJar", QJsonObject{{"name", "org.test:game:1"}, {"downloads", QJsonObject{{"artifact", artifact}}}}},
             {"assetIndex", index}});
        // Sends requests for metadata to the local server instead of the public one.
        game.set("MetaURLOverride", tree.serve(server).toString());
        game.set("JavaPath", "java");
        game.components().setComponentVersion("net.minecraft", "1");
        // Fetches what the game needs, so that the timed launches, the offline ones above all,
        // find it installed.
        launchOnline();
    }

    void launchOnline()
    {
        // Set before each launch, because the launch of the other side has left its own mode in
        // the shared session.
        session->launchMode = LaunchMode::Normal;
        launch();
    }
    void launchOffline()
    {
        session->launchMode = LaunchMode::Offline;
        launch();
    }

    HttpServer server; ///< answers at once
    DistantServer assets{"{}"};
};

// Finds files that do not have exactly 5 bytes. Without the "c", find would count in blocks of 512
// bytes.
const QStringList findWrongSizes = {"assets/objects", "-type", "f", "!", "-size", "5c"};

} // namespace

/// Measures a launch until the game has ended.
Comparison launchGame(const QDir&)
{
    const auto installed = std::make_shared<InstalledStubGame>();
    MinecraftInstance& instance = installed->game.instance();
    QFile script("script");
    // The script is what the Java side reads from its standard input. The last line is added here,
    // after the instructions that describe the game.
    const QString text = instance.createLaunchScript(installed->session.get(), nullptr) + "launch\n";
    writeFile(script.fileName(), text.toUtf8());
    const QStringList classPath =
        QStringList{AppServices::instance()->getJarPath("VozErovur.jar")} + instance.getClassPath();
    const QStringList arguments = Platform::filterJavaArguments(instance.javaArguments()) +
                                  QStringList{"-cp", classPath.join(':'), "org.vidaveridaduze.EntryPoint"};
    return {
        .tool = "java",
        .byLauncher = [installed](const QDir&) { installed->launch(); },
        .byTool =
            [arguments](const QDir&) {
                // The "sh" after the command becomes $0, so "$@" starts with the first Java
                // argument. With exec, Java replaces the shell, and runTool() waits for the game
                // itself.
                runTool("sh", QStringList{"-c", "exec java \"$@\" <script", "sh"} + arguments, QDir());
            },
    };
}

/// The launcher has not read these mods before.
Comparison launchWithMods(const QDir&)
{
    const auto installed = std::make_shared<InstalledStubGame>();
    const QDir game(installed->game.instance().gameRoot());
    // The mods wait under another name, so that the side without mods can use the same instance.
    makeMods(QDir(game.filePath("other mods")), 500);
    return {
        .tool = "without mods",
        .byLauncher =
            [installed, game](const QDir&) {
                QDir mods(game.filePath("mods"));
                // The rename needs a free name, so an existing mods folder has to go first. Moving
                // a folder within the instance takes little time compared with a launch.
                require(mods.removeRecursively() && QDir().rename(game.filePath("other mods"), mods.path()), "moving");
                installed->launch();
                // The next launch of the other side must not see the mods, and the next run of
                // this side looks for them here.
                require(QDir().rename(mods.path(), game.filePath("other mods")), "moving mods back");
            },
        .byTool = [installed](const QDir&) { installed->launch(); },
    };
}

/// The server of the assets answers after 100 ms.
Comparison launchGameOnline(const QDir&)
{
    const auto installed = std::make_shared<OnlineGame>();
    // Both sides launch the same installed game, so the ratio shows what being online costs.
    return {
        .tool = "offline launch",
        .byLauncher = [installed](const QDir&) { installed->launchOnline(); },
        .byTool = [installed](const QDir&) { installed->launchOffline(); },
    };
}

/// Each component needs the one before it.
Comparison resolveComponents(const QDir&)
{
    const auto installed = std::make_shared<InstalledGame>();
    MetadataTree tree;
    QStringList documents;
    for (int i = 0; i < componentCount; ++i) {
        const QString uid = QString("part%1").arg(i);
        QJsonObject version{{"libraries", QJsonArray{QJsonObject{{"name", "org.test:" + uid + ":1"}}}}};
        // The first part needs nothing. The others form a chain, from part29, which needs version
        // 1 of part28, down to part0.
        if (i > 0)
            version.insert("requires", MetadataTree::needs({QString("part%1 == 1").arg(i - 1)}));
        tree.add(uid, "1", version);
        installed->game.components().setComponentVersion(uid, "1");
        // The path at which tree.write() below puts this version, for jq to read.
        documents.append("meta/" + uid + "/1.json");
    }
    tree.write("meta");
    // The timed work reopens the game, so the list of components has to be on the disk by then.
    installed->game.components().saveNow();

    return {
        .tool = "jq",
        .byLauncher =
            [installed](const QDir&) {
                installed->game.reopen(); // drops all that is in memory
                PackProfile& components = installed->game.components();
                // Each of the 30 parts brings one library, so a part that was not resolved shows
                // in their number.
                require(components.reload(Net::Mode::Offline).success && components.lastFailure().isEmpty() &&
                            components.getProfile()->getLibraries().size() == componentCount,
                        "resolving");
            },
        .byTool = [documents](const QDir&) { runTool("jq", QStringList{"-s", "map(.libraries)"} + documents, QDir()); },
    };
}

Comparison checkAssets(const QDir&)
{
    const auto assets = std::make_shared<InstalledAssets>();
    return {
        .tool = "find",
        .byLauncher = [assets](const QDir&) { assets->check(); },
        .byTool = [](const QDir&) { runTool("find", findWrongSizes, QDir()); },
    };
}

Comparison checkAssetsOnSlowDisk(const QDir&)
{
    const auto assets = std::make_shared<InstalledAssets>();
    // Both ways to slow the disk get the same absolute path, that of the folder in which the
    // relative paths of the assets begin.
    const QString folder = QDir::currentPath();
    return {
        .tool = "find",
        .byLauncher =
            [=](const QDir&) {
                // Slows the disk for this process until the check has ended. The other side gets
                // its delays from the preloaded library, in the process of find alone.
                const SlowDisk disk(folder.toStdString());
                assets->check();
            },
        .byTool =
            [=](const QDir&) {
                runTool("env",
                        QStringList{"LD_PRELOAD=" + slowDiskLibrary(), "SLOW_FOLDER=" + folder, "find"} +
                            findWrongSizes,
                        QDir());
            },
    };
}
