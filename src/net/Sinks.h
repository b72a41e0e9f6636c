// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"
#include "net/Sink.h"

#include <QCryptographicHash>

#include <optional>

namespace Net {

/// Why a request fails whose whole answer has arrived, but is not what was expected.
inline constexpr char unexpectedContent[] = "Failed to finalize validators";

/// Keeps the answer in memory: for API answers and small documents.
class ByteArraySink : public Sink
{
public:
    Task::State init(QNetworkRequest& request) override;
    Task::State write(QByteArray& data) override;
    Task::State abort() override;
    Task::State finalize(QNetworkReply& reply) override;
    bool hasLocalData() override { return false; }

    /// Valid as long as the sink. After a failed transfer it still holds what the server said.
    QByteArray* output() { return &m_output; }

protected:
    QByteArray m_output;
};

/// Writes the answer beside the target and puts it in place when all of it has arrived and was accepted.
/// Until then, and after any failure, the target stays as it was.
class FileSink : public Sink
{
public:
    /// Without `sync` see `PSaveFile::commitWithoutSync`.
    explicit FileSink(QString path, bool sync = true) : m_path(std::move(path)), m_sync(sync) {}

    Task::State init(QNetworkRequest& request) override;
    Task::State write(QByteArray& data) override;
    Task::State abort() override;
    QFuture<void> settle() override;
    Task::State finalize(QNetworkReply& reply) override;
    bool hasLocalData() override;

protected:
    /// Called before anything else. Any state but Running ends the request.
    virtual Task::State initCache(QNetworkRequest&) { return Task::State::Running; }
    /// Called with the new file in place, or with the old one when the server says that it is still good.
    virtual Task::State finalizeCache(QNetworkReply&) { return Task::State::Succeeded; }

    const QString m_path;
    bool m_wroteAnyData = false;

private:
    Task::State fail(const QString& reason);
    bool isWholeFile(int status) const;

    const bool m_sync;
    std::unique_ptr<PSaveFile> m_file;
    QFuture<QString> m_synced;
};

/// For requests whose answer nobody reads.
class DummySink : public Sink
{
public:
    Task::State init(QNetworkRequest&) override { return Task::State::Running; }
    Task::State write(QByteArray&) override { return Task::State::Succeeded; }
    Task::State abort() override { return Task::State::AbortedByUser; }
    Task::State finalize(QNetworkReply&) override { return Task::State::Succeeded; }
    bool hasLocalData() override { return false; }
};

/// Whether the file is there and has this digest.
bool hasDigest(const QString& path, QCryptographicHash::Algorithm algorithm, const QString& expectedHex);

/// Compares the answer with an expected digest. Without one it only computes the digest.
class ChecksumValidator : public Validator
{
public:
    /// A text that is no hexadecimal digest matches nothing.
    explicit ChecksumValidator(QCryptographicHash::Algorithm algorithm, const QString& expectedHex = {});

    bool init(QNetworkRequest& request) override;
    bool write(QByteArray& data) override;
    bool abort() override;
    bool validate(QNetworkReply& reply) override;

    /// Of the last whole answer.
    QByteArray hash() const { return m_result; }

private:
    const QCryptographicHash::Algorithm m_algorithm;
    std::optional<QCryptographicHash> m_hash; ///< only during a transfer: a job has thousands of requests
    QByteArray m_result;
    const QByteArray m_expected;
    const bool m_compares;
};

/// Fails a transfer that brings more than that: some answers never end.
class SizeLimit : public Validator
{
public:
    explicit SizeLimit(qint64 maxSize) : m_max(maxSize) {}

    void setMax(qint64 size) { m_max = size; }
    bool isExceeded() const { return m_received > m_max; }

    bool init(QNetworkRequest& request) override;
    bool write(QByteArray& data) override;
    bool abort() override { return true; }
    bool validate(QNetworkReply&) override { return true; }

private:
    qint64 m_max;
    qint64 m_received = 0;
};

} // namespace Net
