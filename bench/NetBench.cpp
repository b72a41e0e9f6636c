// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "net/Download.h"
#include "net/NetJob.h"
#include "tasks/RunToEnd.h"

#include <QNetworkAccessManager>
#include <QtEndian>

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <queue>
#include <thread>

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto roundTrip = std::chrono::milliseconds(20); // to the servers of players
constexpr auto syncTime = std::chrono::milliseconds(15);

std::atomic<bool> isDiskSlow = false;

constexpr int fileSize = 4096;

/// Any request gets the same small file.
void serveHttp1(int socket)
{
    const QByteArray answer = "HTTP/1.1 200 OK\r\nContent-Length: 4096\r\n\r\n" + QByteArray(fileSize, 'x');
    QByteArray request;
    char buffer[4096];
    for (ssize_t size; (size = ::read(socket, buffer, sizeof(buffer))) > 0;) {
        request.append(buffer, size);
        if (!request.endsWith("\r\n\r\n"))
            continue;
        request.clear();
        std::this_thread::sleep_for(roundTrip);
        if (::write(socket, answer.data(), answer.size()) != answer.size())
            break;
    }
}

/// The same with many requests at once, as far as it takes to understand them.
class Http2Client
{
public:
    explicit Http2Client(int socket) : m_socket(socket) {}

    void serve()
    {
        constexpr int prefaceSize = 24;
        read(prefaceSize);
        send(frame(Settings, 0, 0, {}));
        std::thread answers([this] { sendAnswers(); });
        for (;;) {
            const QByteArray head = read(headSize);
            if (head.isEmpty())
                break;
            read(qFromBigEndian<quint32>(head.data()) >> 8);
            const auto stream = qFromBigEndian<quint32>(head.data() + 5);
            if (head[3] == Settings && head[4] != Acknowledged)
                send(frame(Settings, Acknowledged, 0, {}));
            else if (head[3] == Headers)
                addAnswer(stream);
        }
        addAnswer(0);
        answers.join();
    }

private:
    enum Type : char { Data = 0, Headers = 1, Settings = 4 };
    enum Flag : char { Acknowledged = 1, EndOfStream = 1, EndOfHeaders = 4 };
    static constexpr int headSize = 9;

    struct Answer
    {
        quint32 stream; ///< 0 ends the connection
        Clock::time_point due;
    };

    static QByteArray frame(char type, char flags, quint32 stream, const QByteArray& content)
    {
        QByteArray head(headSize, '\0');
        qToBigEndian(quint32(content.size()) << 8, head.data());
        head[3] = type;
        head[4] = flags;
        qToBigEndian(stream, head.data() + 5);
        return head + content;
    }

    /// Nothing once the client has gone.
    QByteArray read(qsizetype size) const
    {
        QByteArray data(size, '\0');
        return ::recv(m_socket, data.data(), size, MSG_WAITALL) == size ? data : QByteArray();
    }

    void send(const QByteArray& data)
    {
        const std::lock_guard lock(m_sending);
        ::send(m_socket, data.data(), data.size(), MSG_NOSIGNAL);
    }

    void addAnswer(quint32 stream)
    {
        const std::lock_guard lock(m_waiting);
        m_answers.push({stream, Clock::now() + roundTrip});
        m_hasAnswer.notify_one();
    }

    void sendAnswers()
    {
        const QByteArray head("\x88\x0f\x0d\x04" // status 200, and the length:
                              "4096");
        const QByteArray content(fileSize, 'x');
        for (;;) {
            std::unique_lock lock(m_waiting);
            m_hasAnswer.wait(lock, [this] { return !m_answers.empty(); });
            const Answer answer = m_answers.front();
            m_answers.pop();
            lock.unlock();
            if (answer.stream == 0)
                return;
            std::this_thread::sleep_until(answer.due);
            send(frame(Headers, EndOfHeaders, answer.stream, head) + frame(Data, EndOfStream, answer.stream, content));
        }
    }

    const int m_socket;
    std::mutex m_sending;
    std::mutex m_waiting;
    std::condition_variable m_hasAnswer;
    std::queue<Answer> m_answers;
};

/// Each client has threads that do nothing but read and write, because the server of the tests would keep both sides
/// waiting.
class FileServer
{
public:
    FileServer()
    {
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof(address);
        auto* const plainAddress = reinterpret_cast<sockaddr*>(&address);
        require(::bind(m_socket, plainAddress, size) == 0 && ::listen(m_socket, SOMAXCONN) == 0 &&
                    ::getsockname(m_socket, plainAddress, &size) == 0,
                "starting a server");
        m_port = ntohs(address.sin_port);
        m_thread = std::thread([this] { acceptClients(); });
    }

    ~FileServer()
    {
        ::shutdown(m_socket, SHUT_RDWR); // wakes the thread
        m_thread.join();
        ::close(m_socket);
    }

    QString url(int file) const { return QString("http://127.0.0.1:%1/%2").arg(m_port).arg(file); }

private:
    void acceptClients() const
    {
        for (;;) {
            const int client = ::accept(m_socket, nullptr, nullptr);
            if (client < 0)
                return;
            std::thread(serve, client).detach();
        }
    }

    /// Until the client hangs up.
    static void serve(int client)
    {
        const int on = 1;
        ::setsockopt(client, IPPROTO_TCP, TCP_NODELAY, &on, sizeof(on));
        char first = 0;
        ::recv(client, &first, 1, MSG_PEEK);
        if (first == 'P')
            Http2Client(client).serve();
        else
            serveHttp1(client);
        ::close(client);
    }

    const int m_socket = ::socket(AF_INET, SOCK_STREAM, 0);
    int m_port = 0;
    std::thread m_thread;
};

/// Speaks HTTP/2 without encryption. Most servers of players do so with it, and the launcher makes use of that.
class Http2Network : public QNetworkAccessManager
{
protected:
    QNetworkReply* createRequest(Operation operation, const QNetworkRequest& original, QIODevice* body) override
    {
        QNetworkRequest request = original;
        request.setAttribute(QNetworkRequest::Http2DirectAttribute, true);
        return QNetworkAccessManager::createRequest(operation, request, body);
    }
};

Comparison download(const QDir& input, int fileCount, Net::NetRequest::Options options,
                    const std::function<void(NetJob&)>& run)
{
    const auto server = std::make_shared<FileServer>();
    QByteArray list;
    for (int file = 0; file < fileCount; ++file)
        list += QString("url=%1\noutput=%2\n").arg(server->url(file)).arg(file).toLatin1();
    const QString listPath = input.filePath("list");
    writeFile(listPath, list);

    return {
        .tool = "curl --parallel",
        .byLauncher =
            [=](const QDir& folder) {
                Http2Network network;
                NetJob job("Downloads", &network);
                for (int file = 0; file < fileCount; ++file) {
                    const QString path = folder.filePath(QString::number(file));
                    job.addNetAction(Net::Download::makeFile(QUrl(server->url(file)), path, options));
                }
                run(job);
                require(job.wasSuccessful(), "downloading");
            },
        .byTool =
            [listPath](const QDir& folder) {
                runTool("curl", {"--fail", "--parallel", "--config", listPath}, folder);
            },
    };
}

} // namespace

/// In place of the system's, also for Qt.
extern "C" int fdatasync(int file)
{
    if (!isDiskSlow)
        return int(::syscall(SYS_fdatasync, file));
    std::this_thread::sleep_for(syncTime);
    return 0;
}

Comparison downloadAssets(const QDir& input)
{
    return download(input, 2'000, Net::NetRequest::SkipSync, [](NetJob& job) {
        job.expectSmallFiles();
        runToEnd(job);
    });
}

Comparison downloadLibraries(const QDir& input)
{
    return download(input, 500, {}, [](NetJob& job) {
        isDiskSlow = true;
        runToEnd(job);
        isDiskSlow = false;
    });
}
