// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "core/Json.h"
#include "instances/InstanceImportTask.h"
#include "kit/TestGame.h"
#include "modpacks/ModrinthCreationTask.h"
#include "modpacks/PackInstallation.h"
#include "net/Download.h"
#include "net/NetJob.h"
#include "resources/ModFolderModel.h"
#include "resources/ResourceDownloadTask.h"
#include "tasks/RunToEnd.h"
#include "ui/common/ProgressDialog.h"

#include <QCryptographicHash>
#include <QNetworkAccessManager>

#include <atomic>
#include <thread>

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

// Compares downloads by the launcher with curl, from plain files up to whole mods and modpacks. A
// local FileServer answers both sides and delays each answer by the round trip, so the time
// depends on how many requests run at once. The launcher's lambda in each comparison shares
// ownership of the server, which therefore lasts as long as the comparison. Disk syncs go through
// a replaced fdatasync(), which downloadLibraries() switches to a fixed delay during its launcher
// runs.
constexpr auto roundTrip = std::chrono::milliseconds(20); // typical between players and servers
constexpr auto syncTime = std::chrono::milliseconds(15);

// Atomic, because files may be synced on other threads than the one that sets it.
std::atomic<bool> isDiskSlow = false;

/// Answers the request for "/1" with the second file, and so on, or all requests with the only file. Each connection
/// has a blocking thread of its own, as the server of the tests would slow both sides down.
class FileServer
{
public:
    explicit FileServer(const QByteArrayList& files)
    {
        // Builds the complete answers in advance, so serving one is a single write. The length in
        // the header tells the client where the file ends, since the connection stays open for
        // further requests.
        for (const QByteArray& file : files)
            m_answers += "HTTP/1.1 200 OK\r\nContent-Length: " + QByteArray::number(file.size()) + "\r\n\r\n" + file;
        // The port stays 0, which lets the system choose a free one. getsockname() then tells
        // which it was.
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof(address);
        auto* const plainAddress = reinterpret_cast<sockaddr*>(&address);
        require(::bind(m_socket, plainAddress, size) == 0 && ::listen(m_socket, SOMAXCONN) == 0 &&
                    ::getsockname(m_socket, plainAddress, &size) == 0,
                "starting a server");
        m_port = ntohs(address.sin_port);
        // Started last, when the socket listens and the port is known.
        m_thread = std::thread([this] { acceptClients(); });
    }

    // The order matters: the shutdown wakes the thread that blocks in accept(), join() waits until
    // it has left, and then the descriptor can be closed. Closing it earlier could let the system
    // reuse the number while the thread still has it.
    ~FileServer()
    {
        ::shutdown(m_socket, SHUT_RDWR); // ends accept()
        m_thread.join();
        ::close(m_socket);
    }

    QString url(int file) const { return QString("http://127.0.0.1:%1/%2").arg(m_port).arg(file); }

private:
    // Runs on m_thread until accept() fails, which is how the destructor ends it.
    void acceptClients() const
    {
        for (;;) {
            const int client = ::accept(m_socket, nullptr, nullptr);
            if (client < 0)
                return;
            // std::thread copies the answers for the new thread, which may still run after the
            // server is gone. Qt shares the bytes between the copies.
            std::thread(serve, client, m_answers).detach();
        }
    }

    /// Answers requests until the client closes the connection.
    static void serve(int client, const QByteArrayList& answers)
    {
        // Sends small segments at once, so that the delay is the one set here and not one added by
        // TCP.
        const int on = 1;
        ::setsockopt(client, IPPROTO_TCP, TCP_NODELAY, &on, sizeof(on));
        QByteArray request;
        char buffer[4096];
        for (ssize_t size; (size = ::read(client, buffer, sizeof(buffer))) > 0;) {
            request.append(buffer, size);
            // A request can arrive in several pieces. The blank line ends it, as a GET request has
            // no body. The client has to wait for the answer before it sends the next request.
            if (!request.endsWith("\r\n\r\n"))
                continue;
            // The second word is "/1", and without its slash it gives 1.
            const int file = request.split(' ')[1].mid(1).toInt(); // of "GET /1 HTTP/1.1"
            // With one file, any number % 1 is 0, so all requests get that file. With 500 files,
            // the numbers 0 to 499 each get their own.
            const QByteArray& answer = answers[file % answers.size()];
            request.clear();
            // Delays only this connection. For example, 2,000 files over 10 connections take at
            // least 200 * 20 ms = 4 s.
            std::this_thread::sleep_for(roundTrip);
            if (::write(client, answer.data(), answer.size()) != answer.size())
                break;
        }
        ::close(client);
    }

    QByteArrayList m_answers;
    // Opened by the initializer, before the constructor's body binds it.
    const int m_socket = ::socket(AF_INET, SOCK_STREAM, 0);
    int m_port = 0;
    std::thread m_thread;
};

Work downloadByCurl(const QDir& input, const FileServer& server, int fileCount)
{
    QByteArray list;
    for (int file = 0; file < fileCount; ++file)
        list += QString("url=%1\noutput=%2\n").arg(server.url(file)).arg(file).toLatin1();
    const QString listPath = input.filePath("list");
    writeFile(listPath, list);
    return [listPath](const QDir& folder) { runTool("curl", {"--fail", "--parallel", "--config", listPath}, folder); };
}

// Downloads fileCount copies of a file of 4 KiB, so that waiting outweighs the transfer. The
// caller's function has to run the job to its end, since its success is checked right after.
Comparison download(const QDir& input, int fileCount, Net::NetRequest::Options options,
                    const std::function<void(NetJob&)>& run)
{
    const auto server = std::make_shared<FileServer>(QByteArrayList{QByteArray(4096, 'x')});
    return {
        .tool = "curl --parallel",
        .byLauncher =
            [=](const QDir& folder) {
                // A new manager for each run has no open connections from the last one, just as
                // curl has none.
                QNetworkAccessManager network;
                NetJob job("Downloads", &network);
                for (int file = 0; file < fileCount; ++file) {
                    const QString path = folder.filePath(QString::number(file));
                    job.addNetAction(Net::Download::makeFile(QUrl(server->url(file)), path, options));
                }
                run(job);
                require(job.wasSuccessful(), "downloading");
            },
        .byTool = downloadByCurl(input, *server, fileCount),
    };
}

// Describes a mod as if a service had listed it. The digest is the SHA-512 of the file in
// hexadecimal, against which the download is verified. The task keeps a pointer to the folder
// model, which must outlive it.
Task::Ptr installTask(int number, const QString& url, const QByteArray& digest, ModFolderModel& mods)
{
    const auto project = std::make_shared<ModPlatform::IndexedPack>();
    project->projectId = QString("project%1").arg(number);
    project->name = QString("Mod %1").arg(number);
    project->slug = QString("mod-%1").arg(number);
    ModPlatform::IndexedVersion version;
    version.fileId = QString("version%1").arg(number);
    version.fileName = project->slug + ".jar";
    version.downloadUrl = url;
    version.hashType = "sha512";
    version.hash = digest;
    return makeShared<ResourceDownloadTask>(project, version, &mods, true, "standalone");
}

} // namespace

/// Replaces the C library's function, also for Qt, to simulate a slow disk.
extern "C" int fdatasync(int file)
{
    // Makes the system call directly, because calling fdatasync() here would call this function
    // again.
    if (!isDiskSlow)
        return int(::syscall(SYS_fdatasync, file));
    // Reports success without syncing anything, so each sync takes the same time on any disk. It
    // blocks the calling thread alone, and syncs on several threads can overlap.
    std::this_thread::sleep_for(syncTime);
    return 0;
}

Comparison downloadAssets(const QDir& input)
{
    // Leaves out the syncs, so that this measures the network side. The concurrency is raised
    // before the job starts.
    return download(input, 2'000, Net::NetRequest::SkipSync, [](NetJob& job) {
        job.increaseConcurrency();
        runToEnd(job);
    });
}

Comparison downloadLibraries(const QDir& input)
{
    return download(input, 500, {}, [](NetJob& job) {
        // Without SkipSync, the files are synced, and the fixed delay makes that cost visible. The
        // flag is reset at once, so that other benchmarks use the real disk.
        isDiskSlow = true;
        runToEnd(job);
        isDiskSlow = false;
    });
}

/// Installs mods like the page of an instance's mods: each is verified, and gets a metadata file.
Comparison installMods(const QDir& input)
{
    constexpr int modCount = 500;
    makeMods(QDir(input.filePath("mods")), modCount);
    QByteArrayList files;
    QByteArrayList digests;
    for (int number = 0; number < modCount; ++number) {
        // The files and digests are collected in the order of their numbers, as the server picks a
        // file by the number in its URL.
        files += FS::read(input.filePath(QString("mods/%1.jar").arg(number)));
        digests += QCryptographicHash::hash(files.last(), QCryptographicHash::Sha512).toHex();
    }
    const auto server = std::make_shared<FileServer>(files);
    const auto game = std::make_shared<TestGame>();
    return {
        .tool = "curl --parallel",
        .byLauncher =
            [=](const QDir& folder) {
                // Declared before the downloads, whose tasks point to it, so it is destroyed after
                // them.
                ModFolderModel mods(folder, &game->instance(), true, true);
                // Watching the folder is part of the work, since files appear in it during the
                // installation.
                mods.startWatching();
                const int atOnce = game->services().settings()->get("NumberOfConcurrentDownloads").toInt();
                auto downloads = std::make_unique<ConcurrentTask>("Download Mods", atOnce);
                for (int number = 0; number < modCount; ++number)
                    downloads->addTask(installTask(number, server->url(number), digests[number], mods));
                require(ProgressDialog().execWithTask(std::move(downloads)) == QDialog::Accepted, "installing mods");
            },
        .byTool = downloadByCurl(input, *server, modCount),
    };
}

/// Installs a modpack from its extracted archive until the instance can be played.
Comparison installPack(const QDir& input)
{
    constexpr int fileCount = 500;
    // One mod is enough: the server returns it for every number, and all 500 entries of the index
    // share its hash. They differ in their path and URL.
    makeMods(QDir(input.filePath("mods")), 1);
    const QByteArray mod = FS::read(input.filePath("mods/0.jar"));
    const auto server = std::make_shared<FileServer>(QByteArrayList{mod});
    const QJsonObject hashes{{"sha512", QString(QCryptographicHash::hash(mod, QCryptographicHash::Sha512).toHex())}};
    QJsonArray files;
    for (int number = 0; number < fileCount; ++number)
        files.append(QJsonObject{{"path", QString("mods/%1.jar").arg(number)},
                                 {"hashes", hashes},
                                 {"downloads", QJsonArray{server->url(number)}}});
    const QByteArray index = Json::toText({{"formatVersion", 1},
                                           {"game", "minecraft"},
                                           {"name", "Pack"},
                                           {"versionId", "1"},
                                           {"files", files},
                                           {"dependencies", QJsonObject{{"minecraft", "1.20.1"}}}});

    const auto launcher = std::make_shared<PackInstallation>();
    launcher->server().on("/v2/version_files", Answer("{}")); // so that no file has metadata there
    return {
        .tool = "curl --parallel",
        .byLauncher =
            [index, launcher, server](const QDir& folder) {
                // The task finds the index in its staging folder, so it has to be there before the
                // task starts.
                writeFile(folder.filePath("modrinth.index.json"), index);
                ModrinthCreationTask installation({.stagingFolder = folder.path(),
                                                   .isTrusted = true,
                                                   .globalSettings = launcher->services().settings(),
                                                   .parent = nullptr,
                                                   .packId = {},
                                                   .versionId = {},
                                                   .existingInstanceId = {}});
                runToEnd(installation);
                require(installation.wasSuccessful(), "installing a modpack: " + installation.failReason());
            },
        .byTool = downloadByCurl(input, *server, fileCount),
    };
}
