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
    quint16 clientPort = 0;                ///< differs for each connection

    QByteArray header(const QByteArray& name) const { return headers.value(name.toLower()); }
    /// The contents of the parts of a multipart form, without their headers.
    QList<QByteArray> formParts() const;
};

/// A scripted answer to one request: `Answer(404, "gone")`, `Answer("text").with("ETag", "1")`.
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

    /// The server reads the request and never answers.
    static Answer never() { return Answer(0); }

    Answer& with(const QByteArray& header, const QByteArray& value)
    {
        m_headers.insert(header.toLower(), value);
        return *this;
    }

    /// Announces a longer body than is sent. The client waits for the rest, unless `thenClose` ends the connection.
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

/// A real HTTP server on 127.0.0.1, also reachable as "localhost", that answers from a script and records the requests.
/// Paths without a script get 404. A script for a path with its query takes precedence over one for the bare path.
/// Clients that already have the answer's ETag or Last-Modified get 304. Used as an HTTP proxy, the server answers for
/// all hosts: by a script for the whole address, or else for the path.
class HttpServer
{
public:
    enum Kind { Http, Https };

    /// `Https` shows a self-signed certificate for both host names. With the `port` of an earlier server, this one
    /// takes its place.
    explicit HttpServer(Kind kind = Http, quint16 port = 0);
    ~HttpServer();

    void on(const QByteArray& path, const Answer& answer) { answers(path, {answer}); }
    /// Gives the answers one after the other, and repeats the last one.
    void answers(const QByteArray& path, const QList<Answer>& answers);
    /// Removes the script for this path.
    void forget(const QByteArray& path) { m_answers.remove(path); }
    /// Answers requests for this path, with any query, as long as it has no script.
    void offer(const QByteArray& path, const std::function<Answer()>& answer) { m_offers.insert(path, answer); }
    /// Answers requests whose path begins like this, as long as it has neither a script nor an offer.
    void answerBelow(const QByteArray& beginning, const std::function<Answer(const HttpRequest&)>& handler);

    /// Holds the answers to requests for this path until `release`. With a query in `path`, holds only exact matches.
    /// Several paths can be held at the same time. `action` runs after each held request, for tests of code that waits
    /// for the answer in an event loop of its own.
    void holdBack(const QByteArray& path, const std::function<void()>& action = {})
    {
        m_heldPaths.insert(path, action);
    }
    /// Sends the held answers in the order of their requests: all, or only those for a `path` given to `holdBack`.
    void release(const QByteArray& path = {});

    QUrl url(const QByteArray& path, const QString& host = "127.0.0.1") const;

    /// Number of requests for this path, with any query. With a query in `path`, only exact matches count.
    int hits(const QByteArray& path) const { return int(requests(path).size()); }
    QList<HttpRequest> requests(const QByteArray& path) const;
    const QList<HttpRequest>& requests() const { return m_requests; }
    /// The last request for this path; empty if there was none.
    HttpRequest lastRequest(const QByteArray& path) const { return requests(path).value(hits(path) - 1); }

    /// The certificate of the `Https` server, for clients that must trust it.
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
