// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QMetaType>
#include <QPointer>
#include <QSslCertificate>
#include <QTcpServer>
#include <QTcpSocket>
#include <QUrl>

#include <functional>
#include <memory>

struct HttpRequest
{
    QByteArray method;
    QByteArray target; ///< path and query as sent
    QByteArray body;
    QHash<QByteArray, QByteArray> headers; ///< names in lower case

    QByteArray header(const QByteArray& name) const { return headers.value(name.toLower()); }
    /// What the parts of a sent form hold, without their headers.
    QList<QByteArray> formParts() const;
};

/// What the server says to one request: `Answer(404, "gone")`, `Answer("text").with("ETag", "1")`.
class Answer
{
public:
    explicit Answer(int status, QByteArray body = {}) : m_status(status), m_body(std::move(body)) {}
    explicit Answer(QByteArray body) : Answer(200, std::move(body)) {}

    /// `location` may be of any form: absolute, relative, "//host/path", "file:///...".
    static Answer redirect(const QByteArray& location, int status = 302)
    {
        return Answer(status).with("Location", location);
    }

    /// The request is read, and then nothing happens.
    static Answer never() { return Answer(0); }

    Answer& with(const QByteArray& header, const QByteArray& value)
    {
        m_headers.insert(header.toLower(), value);
        return *this;
    }

    /// Promises more than the body has. The client waits for the rest, unless `thenClose` cuts it off.
    Answer& announcing(qint64 contentLength)
    {
        m_contentLength = contentLength;
        return *this;
    }

    Answer& thenClose()
    {
        m_close = true;
        return *this;
    }

private:
    friend class HttpServer;
    bool isKnownTo(const HttpRequest& request) const;
    QByteArray toBytes(const HttpRequest& request) const;

    int m_status;
    QByteArray m_body;
    QMap<QByteArray, QByteArray> m_headers;
    qint64 m_contentLength = -1;
    bool m_close = false;
};

Q_DECLARE_METATYPE(Answer)

/// A real HTTP server on 127.0.0.1, also reachable as "localhost", that answers from a script and remembers
/// what it was asked. Paths without a script get 404. A path given with a query goes before the bare path.
/// When the script's answer has the ETag or the Last-Modified that the client already knows, 304 is sent.
/// As an HTTP proxy, it answers for every other server, unless there is a script for the whole address.
class HttpServer
{
public:
    enum Kind { Http, Https };

    /// `Https` shows a self-signed certificate for both host names. With the `port` of an earlier server, this one
    /// takes its place.
    explicit HttpServer(Kind kind = Http, quint16 port = 0);
    ~HttpServer();

    void on(const QByteArray& path, const Answer& answer) { answers(path, {answer}); }
    /// The answers are given one after the other; the last one stays.
    void answers(const QByteArray& path, const QList<Answer>& answers);
    /// Ends the script for this path.
    void forget(const QByteArray& path) { m_answers.remove(path); }
    /// What is said at this path, whatever the query, while it has no script.
    void offer(const QByteArray& path, const std::function<Answer()>& answer) { m_offers.insert(path, answer); }
    /// For other paths that begin like this: what is said depends on the request.
    void answerBelow(const QByteArray& beginning, const std::function<Answer(const HttpRequest&)>& handler);

    /// Requests for this path, whatever their query, wait for an answer, also after what is asked later. With a query,
    /// only those. Several paths can be held at the same time. `action` follows each such request: for tests of what
    /// handles events by itself until the answer is there.
    void holdBack(const QByteArray& path, const std::function<void()>& action = {})
    {
        m_heldPaths.insert(path, action);
    }
    /// Answers what has waited, in the order asked. A single path, as given to `holdBack`, can go before the others.
    void release(const QByteArray& path = {});

    QUrl url(const QByteArray& path, const QString& host = "127.0.0.1") const;

    /// Requests for this path, whatever their query; with a query, only those.
    int hits(const QByteArray& path) const { return int(requests(path).size()); }
    QList<HttpRequest> requests(const QByteArray& path) const;
    const QList<HttpRequest>& requests() const { return m_requests; }
    /// Empty when there was none.
    HttpRequest lastRequest(const QByteArray& path) const { return requests(path).value(hits(path) - 1); }

    /// For clients that shall trust the `Https` server.
    static QSslCertificate certificate();
    /// An address where nobody listens.
    static QUrl refusingUrl();

private:
    struct HeldRequest
    {
        QPointer<QTcpSocket> socket;
        HttpRequest request;
    };

    void serve(QTcpSocket* socket);
    void readRequests(QTcpSocket* socket);
    bool isHeld(const HttpRequest& request) const;
    void reply(QTcpSocket* socket, const HttpRequest& request);
    Answer nextAnswer(const HttpRequest& request);

    std::unique_ptr<QTcpServer> m_server;
    QHash<QByteArray, QList<Answer>> m_answers;
    QHash<QByteArray, std::function<Answer()>> m_offers;
    QMap<QByteArray, std::function<Answer(const HttpRequest&)>> m_handlers;
    QHash<QByteArray, std::function<void()>> m_heldPaths;
    QList<HeldRequest> m_heldRequests;
    QList<HttpRequest> m_requests;
};
