// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"
#include "net/Sink.h"

#include <QCryptographicHash>

#include <optional>

namespace Net {

/// The error message when a complete answer fails its validation.
inline constexpr char validationError[] = "Failed to finalize validators";

/// Keeps the answer in memory: for API answers and small documents.
class ByteArraySink : public Sink
{
public:
    Task::State init(QNetworkRequest& request) override;
    Task::State write(QByteArray& data) override;
    Task::State abort() override;
    Task::State finalize(QNetworkReply& reply) override;
    bool hasLocalData() override { return false; }

    /// Valid as long as the sink. After an HTTP error, contains the server's answer.
    QByteArray* output() { return &m_output; }

protected:
    QByteArray m_output;
};

/// Writes the answer into a temporary file, which replaces the target when it is complete and valid. On errors, the
/// target stays as it was.
class FileSink : public Sink
{
public:
    /// For `sync` = false, see `PSaveFile::commitWithoutSync`.
    explicit FileSink(QString path, bool sync = true) : m_path(std::move(path)), m_sync(sync) {}

    Task::State init(QNetworkRequest& request) override;
    Task::State write(QByteArray& data) override;
    Task::State abort() override;
    QFuture<void> startDiskSync() override;
    Task::State finalize(QNetworkReply& reply) override;
    bool hasLocalData() override;

protected:
    /// Called before anything else. Any state but Running ends the request.
    virtual Task::State initCache(QNetworkRequest&) { return Task::State::Running; }
    /// Called when the new file is in place, or when the server says that the old one is current.
    virtual Task::State finalizeCache(QNetworkReply&) { return Task::State::Succeeded; }

    const QString m_path;
    bool m_wroteAnyData = false;

private:
    Task::State fail(const QString& reason);
    bool isWholeFile(int status) const;

    const bool m_sync;
    std::unique_ptr<PSaveFile> m_file;
    QFuture<QString> m_syncErrors;
};

/// Ignores the answer.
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
    /// An `expectedHex` that is no hexadecimal digest never matches.
    explicit ChecksumValidator(QCryptographicHash::Algorithm algorithm, const QString& expectedHex = {});

    bool init(QNetworkRequest& request) override;
    bool write(QByteArray& data) override;
    bool abort() override;
    bool validate(QNetworkReply& reply) override;

    /// The digest of the last complete answer.
    QByteArray hash() const { return m_result; }

private:
    const QCryptographicHash::Algorithm m_algorithm;
    std::optional<QCryptographicHash> m_hash; ///< set only during a transfer, as a job has thousands of requests
    QByteArray m_result;
    const QByteArray m_expected;
    const bool m_hasExpected;
};

/// Makes a transfer fail when it exceeds a size, as some answers never end.
class SizeLimit : public Validator
{
public:
    explicit SizeLimit(qint64 maxSize) : m_max(maxSize) {}

    bool isExceeded() const { return m_received > m_max; }

    bool init(QNetworkRequest& request) override;
    bool write(QByteArray& data) override;
    bool abort() override { return true; }
    bool validate(QNetworkReply&) override { return true; }

private:
    const qint64 m_max;
    qint64 m_received = 0;
};

} // namespace Net
