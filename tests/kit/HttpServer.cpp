// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/HttpServer.h"

#include <QFile>
#include <QSslConfiguration>
#include <QSslKey>
#include <QSslServer>

namespace {

// Reads HTTP requests from plain or TLS sockets, records them and answers from what a test has
// registered. readRequests() takes each complete request off the socket and logs it, then either
// parks it among the held ones or passes it to reply(), which asks nextAnswer() what to send.
// Because logging comes first, held requests already count in requests() and hits(). All of it is
// driven by socket signals, so the thread of the server has to run an event loop.
QByteArray withoutQuery(const QByteArray& target)
{
    // split() returns at least one part even for an empty target, so first() is valid.
    return target.split('?').first();
}

// The file holds both the certificate and its private key; each is parsed from the same bytes.
QByteArray certificateFile()
{
    QFile file(":/kit/localhost.pem");
    if (!file.open(QIODevice::ReadOnly))
        qFatal("the test certificate is missing");
    return file.readAll();
}

std::unique_ptr<QTcpServer> makeTlsServer()
{
    QSslConfiguration configuration = QSslConfiguration::defaultConfiguration();
    configuration.setLocalCertificate(HttpServer::certificate());
    configuration.setPrivateKey(QSslKey(certificateFile(), QSsl::Rsa));
    auto server = std::make_unique<QSslServer>();
    server->setSslConfiguration(configuration);
    return server;
}

/// Takes a request from the socket; empty until the whole request has arrived.
std::optional<HttpRequest> takeRequest(QTcpSocket& socket)
{
    // Only peeks: if the request is incomplete, the bytes stay in the socket and the next
    // readyRead parses them again from the start.
    const QByteArray received = socket.peek(socket.bytesAvailable());
    const auto headEnd = received.indexOf("\r\n\r\n");
    if (headEnd < 0)
        return {};

    HttpRequest request;
    QList<QByteArray> lines = received.first(headEnd).split('\n');
    const QList<QByteArray> requestLine = lines.takeFirst().split(' ');
    request.method = requestLine.value(0);
    request.target = requestLine.value(1);
    for (const QByteArray& line : lines) {
        const auto colon = line.indexOf(':');
        // Splits at the first colon only, so "Host: localhost:80" keeps its port. trimmed() also
        // drops the "\r" that splitting at "\n" leaves. Of repeated headers the last one counts.
        request.headers.insert(line.left(colon).toLower(), line.mid(colon + 1).trimmed());
    }

    const auto bodyStart = headEnd + 4;
    // Without the header this is 0, and the request ends with its head.
    const auto bodySize = request.header("Content-Length").toLongLong();
    if (received.size() < bodyStart + bodySize)
        return {};
    request.body = received.mid(bodyStart, bodySize);
    request.clientPort = socket.peerPort();
    // Removes just this request, so that one sent right behind it is still there for the next
    // call.
    socket.skip(bodyStart + bodySize);
    return request;
}

} // namespace

QList<QByteArray> HttpRequest::formParts() const
{
    // The body opens with the delimiter line, so the boundary is read from there and not from the
    // Content-Type header. If the body begins with "--X", each part ends before "\r\n--X". The
    // line break belongs to the delimiter, not to the content.
    const QByteArray boundary = "\r\n" + body.left(body.indexOf('\r'));
    QList<QByteArray> parts;
    for (qsizetype end = 0;;) {
        const qsizetype headEnd = body.indexOf("\r\n\r\n", end);
        if (headEnd < 0)
            return parts;
        end = body.indexOf(boundary, headEnd + 4);
        parts.append(body.mid(headEnd + 4, end - headEnd - 4));
    }
}

bool Answer::isKnownTo(const HttpRequest& request) const
{
    // An ETag decides alone: if it differs, the date is not looked at. Both are compared as plain
    // text, so a later date does not match.
    if (const QByteArray etag = request.header("If-None-Match"); !etag.isEmpty())
        return m_headers.value("etag") == etag;
    const QByteArray date = request.header("If-Modified-Since");
    return !date.isEmpty() && m_headers.value("last-modified") == date;
}

QByteArray Answer::toBytes(const HttpRequest& request) const
{
    // Only a 200 can turn into 304; a scripted error or redirect is sent as it is.
    const int status = m_status == 200 && isKnownTo(request) ? 304 : m_status;
    // These two statuses end with the blank line, so they get neither a length nor a body.
    const bool hasBody = status != 204 && status != 304;

    QByteArray bytes = "HTTP/1.1 " + QByteArray::number(status) + " Scripted\r\n";
    for (auto header = m_headers.begin(); header != m_headers.end(); ++header)
        bytes += header.key() + ": " + header.value() + "\r\n";
    if (hasBody)
        bytes +=
            "Content-Length: " + QByteArray::number(m_contentLength < 0 ? m_body.size() : m_contentLength) + "\r\n";
    bytes += "\r\n";
    return hasBody ? bytes + m_body : bytes;
}

HttpServer::HttpServer(Kind kind, quint16 port)
    : m_server(kind == Https ? makeTlsServer() : std::make_unique<QTcpServer>())
{
    // This signal comes once a connection is in the queue, which for TLS is after the handshake.
    // newConnection does not promise that.
    QObject::connect(m_server.get(), &QTcpServer::pendingConnectionAvailable, m_server.get(), [this] {
        while (QTcpSocket* socket = m_server->nextPendingConnection())
            serve(socket);
    });
    if (!m_server->listen(QHostAddress::LocalHost, port))
        qFatal("the test server cannot listen: %s", qPrintable(m_server->errorString()));
}

HttpServer::~HttpServer() = default;

void HttpServer::answers(const QByteArray& path, const QList<Answer>& answers)
{
    // nextAnswer() reads the first answer of a script without checking for an empty list.
    Q_ASSERT(!answers.isEmpty());
    m_answers.insert(path, answers);
}

void HttpServer::answerBelow(const QByteArray& beginning, const std::function<Answer(const HttpRequest&)>& handler)
{
    m_handlers.insert(beginning, handler);
}

QUrl HttpServer::url(const QByteArray& path, const QString& host) const
{
    const char* scheme = qobject_cast<QSslServer*>(m_server.get()) ? "https" : "http";
    return QUrl(QString("%1://%2:%3").arg(scheme, host).arg(m_server->serverPort()) + path);
}

QList<HttpRequest> HttpServer::requests(const QByteArray& path) const
{
    QList<HttpRequest> matching;
    // A `path` with a query can only equal the whole target, as the other side has its query
    // removed. Requests sent to the server as a proxy are logged with their full address and are
    // found only by that.
    std::copy_if(
        m_requests.begin(), m_requests.end(), std::back_inserter(matching),
        [&path](const HttpRequest& request) { return request.target == path || withoutQuery(request.target) == path; });
    return matching;
}

QSslCertificate HttpServer::certificate()
{
    return QSslCertificate(certificateFile());
}

QUrl HttpServer::refusingUrl()
{
    // The temporary server gets a free port from the system and closes it when this statement
    // ends, so connections to it are refused.
    return HttpServer().url("/");
}

void HttpServer::serve(QTcpSocket* socket)
{
    socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    QObject::connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
    QObject::connect(socket, &QTcpSocket::readyRead, socket, [this, socket] { readRequests(socket); });
    // Data may have arrived before readyRead was connected, and the signal would not come again
    // for it.
    readRequests(socket);
}

void HttpServer::readRequests(QTcpSocket* socket)
{
    while (const std::optional<HttpRequest> request = takeRequest(*socket)) {
        m_requests.append(*request);
        if (!isHeld(*request)) {
            reply(socket, *request);
            continue;
        }
        m_heldRequests.append({socket, *request});
        // Queued, so the action runs after this function has returned to the event loop and may
        // itself call release().
        if (const auto action = m_heldPaths.value(request->target, m_heldPaths.value(withoutQuery(request->target))))
            QMetaObject::invokeMethod(m_server.get(), action, Qt::QueuedConnection);
    }
}

bool HttpServer::isHeld(const HttpRequest& request) const
{
    return m_heldPaths.contains(request.target) || m_heldPaths.contains(withoutQuery(request.target));
}

void HttpServer::release(const QByteArray& path)
{
    if (path.isEmpty())
        m_heldPaths.clear();
    else
        m_heldPaths.remove(path);
    // The list is emptied first, so requests that are still held can be appended again in their
    // old order. A request held both with and without its query waits until neither path is held.
    for (const HeldRequest& held : std::exchange(m_heldRequests, {})) {
        if (isHeld(held.request))
            m_heldRequests.append(held);
        else if (held.socket)
            reply(held.socket, held.request);
    }
}

void HttpServer::reply(QTcpSocket* socket, const HttpRequest& request)
{
    // Chosen only now, so a held request gets the script as it is at its release, and
    // Answer::never() also uses up its place in a script.
    const Answer answer = nextAnswer(request);
    if (answer.m_status == 0)
        return;
    socket->write(answer.toBytes(request));
    socket->flush(); // sent at once, as a waiting test only runs its event loop every 10 ms
    if (answer.m_close)
        socket->disconnectFromHost();
}

Answer HttpServer::nextAnswer(const HttpRequest& request)
{
    auto script = m_answers.find(request.target);
    if (script == m_answers.end())
        script = m_answers.find(withoutQuery(request.target));
    // Takes answers from the stored list until one is left, which then stays for all later
    // requests.
    if (script != m_answers.end())
        return script->size() > 1 ? script->takeFirst() : script->first();
    if (const auto offer = m_offers.value(withoutQuery(request.target)))
        return offer();
    // The map is sorted, so of several matching beginnings the shortest wins: "/3" comes before
    // "/3/image".
    for (auto handler = m_handlers.begin(); handler != m_handlers.end(); ++handler) {
        if (request.target.startsWith(handler.key()))
            return (*handler)(request);
    }
    if (request.target.startsWith("http://")) { // we are the proxy on the way there
        HttpRequest direct = request;
        direct.target = QUrl(request.target).toEncoded(QUrl::RemoveScheme | QUrl::RemoveAuthority);
        return nextAnswer(direct);
    }
    return Answer(404, "no such path");
}
