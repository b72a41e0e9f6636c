// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/Sinks.h"

#include "net/NetLogging.h"

#include <QNetworkReply>

namespace Net {

Task::State ByteArraySink::init(QNetworkRequest& request)
{
    m_output.clear();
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
    failAllValidators();
    m_failReason = "Aborted";
    return Task::State::Failed;
}

Task::State ByteArraySink::finalize(QNetworkReply& reply)
{
    if (finalizeAllValidators(reply))
        return Task::State::Succeeded;
    m_failReason = "Failed to finalize validators";
    return Task::State::Failed;
}

Task::State FileSink::init(QNetworkRequest& request)
{
    if (const Task::State state = initCache(request); state != Task::State::Running)
        return state;

    if (!FS::ensureFilePathExists(m_path)) {
        qCCritical(taskNetLogC) << "Could not create folder for " + m_path;
        m_failReason = "Could not create folder";
        return Task::State::Failed;
    }

    m_wroteAnyData = false;
    m_file = std::make_unique<PSaveFile>(m_path);
    if (!m_file->open(QIODevice::WriteOnly))
        return fail(QString("Could not open %1 for writing: %2").arg(m_path, m_file->errorString()));

    // Qt takes a compressed answer that was cut off for a whole one.
    request.setRawHeader("Accept-Encoding", "identity");

    return initAllValidators(request) ? Task::State::Running : fail("Failed to initialize validators");
}

Task::State FileSink::write(QByteArray& data)
{
    if (writeAllValidators(data) && m_file->write(data) == data.size()) {
        m_wroteAnyData = true;
        return Task::State::Running;
    }
    const QString reason = m_file->error() != QFileDevice::NoError ? m_file->errorString() : "Validators failed";
    return fail(QString("Failed writing into %1: %2").arg(m_path, reason));
}

Task::State FileSink::abort()
{
    m_file.reset(); // now, not with the request: a job keeps thousands of failed ones
    failAllValidators();
    return Task::State::Failed;
}

Task::State FileSink::finalize(QNetworkReply& reply)
{
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (status == 200 || status == 203 || m_wroteAnyData) {
        if (!finalizeAllValidators(reply))
            return fail("Failed to finalize validators");
        if (!(m_sync ? m_file->commit() : m_file->commitWithoutSync()))
            return fail(QString("Failed to commit changes to %1: %2").arg(m_path, m_file->errorString()));
    }
    m_file.reset();
    return finalizeCache(reply);
}

bool FileSink::hasLocalData()
{
    return QFileInfo(m_path).size() != 0; // 0 as well when there is no file
}

/// Also throws away what was written so far.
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
    return file.open(QIODevice::ReadOnly) && hash.addData(&file) &&
           hash.result() == QByteArray::fromHex(expectedHex.toLatin1());
}

ChecksumValidator::ChecksumValidator(QCryptographicHash::Algorithm algorithm, const QString& expectedHex)
    : m_algorithm(algorithm)
    , m_expected(QByteArray::fromHex(expectedHex.toLatin1()))
    , m_compares(!expectedHex.isEmpty())
{
}

bool ChecksumValidator::init(QNetworkRequest&)
{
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
    m_result = m_hash->result();
    m_hash.reset();
    if (!m_compares || m_expected == m_result)
        return true;
    qWarning() << "Checksum mismatch for URL:" << loggableAddress(reply.url()) << "expected:" << m_expected.toHex()
               << "got:" << m_result.toHex();
    return false;
}

} // namespace Net
