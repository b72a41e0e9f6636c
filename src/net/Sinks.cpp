// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/Sinks.h"

#include "core/FileCopy.h"
#include "net/NetLogging.h"

#include <QNetworkReply>

namespace Net {

namespace {

bool isConditional(const QNetworkRequest& request)
{
    return request.hasRawHeader("If-None-Match") || request.hasRawHeader("If-Modified-Since");
}

} // namespace

Task::State ByteArraySink::init(QNetworkRequest& request)
{
    // `init` runs again for a retry, which would otherwise append to the answer of the failed
    // attempt.
    m_output.clear();
    // `NetRequest` decompresses the answer, as Qt treats a truncated compressed answer as complete.
    request.setRawHeader("Accept-Encoding", "gzip");
    if (initAllValidators(request))
        return Task::State::Running;
    m_failReason = "Failed to initialize validators";
    return Task::State::Failed;
}

Task::State ByteArraySink::write(QByteArray& data)
{
    m_output.append(data);
    if (writeAllValidators(data))
        return Task::State::Running;
    m_failReason = "Failed to write validators";
    return Task::State::Failed;
}

Task::State ByteArraySink::abort()
{
    abortAllValidators();
    m_failReason = "Aborted";
    return Task::State::Failed;
}

Task::State ByteArraySink::finalize(QNetworkReply& reply)
{
    if (finalizeAllValidators(reply))
        return Task::State::Succeeded;
    m_failReason = validationError;
    return Task::State::Failed;
}

Task::State FileSink::init(QNetworkRequest& request)
{
    // A subclass can end the request here, before a folder or temporary file is created.
    if (const Task::State state = initCache(request); state != Task::State::Running)
        return state;

    std::error_code error;
    std::filesystem::create_directories(FS::toFilesystemPath(QFileInfo(m_path).path()), error);
    if (error)
        return fail(QString("Could not create folder for %1: %2").arg(m_path, qt_error_string(error.value())));

    m_wroteAnyData = false;
    m_file = std::make_unique<PSaveFile>(m_path);
    if (!m_file->open(QIODevice::WriteOnly))
        return fail(QString("Could not open %1 for writing: %2").arg(m_path, m_file->errorString()));

    // Request no compression, as Qt treats a truncated compressed answer as complete.
    request.setRawHeader("Accept-Encoding", "identity");

    return initAllValidators(request) ? Task::State::Running : fail("Failed to initialize validators");
}

Task::State FileSink::write(QByteArray& data)
{
    const bool accepted = writeAllValidators(data);
    if (accepted && FS::writeAll(*m_file, data)) {
        m_wroteAnyData = true;
        return Task::State::Running;
    }
    return fail(
        QString("Failed writing into %1: %2").arg(m_path, accepted ? m_file->errorString() : "Validators failed"));
}

Task::State FileSink::abort()
{
    m_file.reset(); // closes the file now, as a job keeps thousands of failed requests
    abortAllValidators();
    return Task::State::Failed;
}

QFuture<void> FileSink::startDiskSync()
{
    // The lambda runs on another thread, so it takes its own copy of the check. An empty string
    // means that the file is good.
    const auto check = [isGood = m_isGoodFile](const QString& path) {
        return !isGood || isGood(path) ? QString() : QString(validationError);
    };
    // A file check forces the sync even with `m_sync` = false, because the check runs only as part
    // of it. In the other cases the empty future has no results, which `finalize` reads as "not
    // synced".
    m_syncErrors = m_wroteAnyData && (m_sync || m_isGoodFile) ? m_file->sync(check) : QFuture<QString>();
    return QFuture<void>(m_syncErrors);
}

Task::State FileSink::finalize(QNetworkReply& reply)
{
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    // A 304 counts only if the request asked for it and a non-empty old file exists. Then the
    // temporary file is dropped and the target stays. Any other 304 fails below in `isWholeFile`.
    if (status == 304 && isConditional(reply.request()) && hasLocalData()) {
        m_file.reset();
        return finalizeCache(reply);
    }
    if (!isWholeFile(status))
        return fail(
            QString("The server sent no whole file for %1: HTTP status %2").arg(m_path, QString::number(status)));
    const QStringList errors = m_syncErrors.results(); // one error message, or nothing without a sync
    // Empty both without a sync and after a good one. Only the length of `errors` tells these
    // apart, and it selects the commit below.
    const QString reason = errors.value(0);
    // An empty answer is never synced, so its file check has not run. It has to fail here, or it
    // would replace the target unchecked.
    const bool isEmptyButChecked = m_isGoodFile && !m_wroteAnyData;
    if (!finalizeAllValidators(reply) || reason == validationError || isEmptyButChecked)
        return fail(validationError);

    if (!reason.isEmpty() || !(errors.isEmpty() ? m_file->commitWithoutSync() : m_file->commitAlreadySynced()))
        return fail(QString("Failed to commit changes to %1: %2")
                        .arg(m_path, reason.isEmpty() ? m_file->errorString() : reason));
    m_file.reset();
    return finalizeCache(reply);
}

/// Whether the server has sent the whole file. The status is 0 for other protocols than HTTP.
bool FileSink::isWholeFile(int status) const
{
    // An empty file is accepted only with 200 or 203. Status 0 or 201 needs at least one written
    // byte, while 206 and 3xx fail even with data.
    const bool isPartOrElsewhere = status == 206 || status / 100 == 3;
    return status == 200 || status == 203 || (m_wroteAnyData && !isPartOrElsewhere);
}

bool FileSink::hasLocalData()
{
    return QFileInfo(m_path).size() != 0; // the size is also 0 for a missing file
}

/// Logs the error, and discards the data written so far.
Task::State FileSink::fail(const QString& reason)
{
    qCCritical(taskNetLogC) << reason;
    m_failReason = reason;
    m_file.reset();
    return Task::State::Failed;
}

bool hasDigest(const QString& path, QCryptographicHash::Algorithm algorithm, const QString& expectedHex)
{
    QFile file(path);
    QCryptographicHash hash(algorithm);
    // An unreadable file gives false, and so does an empty `expectedHex`: unlike in
    // `ChecksumValidator`, it does not turn the comparison off.
    return file.open(QIODevice::ReadOnly) && hash.addData(&file) &&
           hash.result() == QByteArray::fromHex(expectedHex.toLatin1());
}

// Whether to compare is decided by the text, not by the decoded bytes: "xyz" decodes to nothing,
// yet still counts as expected and so never matches.
ChecksumValidator::ChecksumValidator(QCryptographicHash::Algorithm algorithm, const QString& expectedHex)
    : m_algorithm(algorithm)
    , m_expected(QByteArray::fromHex(expectedHex.toLatin1()))
    , m_hasExpected(!expectedHex.isEmpty())
{
}

bool ChecksumValidator::init(QNetworkRequest&)
{
    // `write` and `validate` need this first: the hash is unset before `init` and after `validate`
    // or `abort`.
    m_hash.emplace(m_algorithm);
    return true;
}

bool ChecksumValidator::write(QByteArray& data)
{
    m_hash->addData(data);
    return true;
}

bool ChecksumValidator::abort()
{
    m_hash.reset();
    return true;
}

bool ChecksumValidator::validate(QNetworkReply& reply)
{
    // Stored before the comparison, so `hash()` gives the real digest after a mismatch, too.
    m_result = m_hash->result();
    m_hash.reset();
    if (!m_hasExpected || m_expected == m_result)
        return true;
    qWarning() << "Checksum mismatch for URL:" << loggableAddress(reply.url()) << "expected:" << m_expected.toHex()
               << "got:" << m_result.toHex();
    return false;
}

bool SizeLimit::init(QNetworkRequest&)
{
    m_received = 0;
    return true;
}

bool SizeLimit::write(QByteArray& data)
{
    // The limit itself is allowed: with a maximum of 100, chunks of 60 and 40 pass, and one more
    // byte fails.
    m_received += data.size();
    return !isExceeded();
}

} // namespace Net
