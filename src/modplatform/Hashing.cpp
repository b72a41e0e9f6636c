// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/Hashing.h"

#include "formats/FileHash.h"
#include "formats/MurmurHash2.h"
#include "net/NetRequest.h"
#include "net/Sinks.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QFile>

#include <algorithm>
#include <iterator>

namespace Hashing {

namespace {

// Computes hashes of files, devices and byte arrays as text, and adds checksum tests to downloads.
// The overloads for paths and bytes wrap their input in a device and pass it to the device
// overload, except that SHA-256 and SHA-512 of a path go to `FileHash`. The device overload opens
// the device, picks a Qt digest in hex or a Murmur2 fingerprint in decimal, and closes it again.
// An empty text means failure on the way up, and `Hasher` turns it into a failed task.
constexpr const char* algorithmNames[] = {"md4", "md5", "sha1", "sha256", "sha512", "murmur2"};

/// Returns nothing for algorithms that Qt does not support.
std::optional<QCryptographicHash::Algorithm> cryptographicHash(Algorithm algorithm)
{
    switch (algorithm) {
    case Algorithm::Md4:
        return QCryptographicHash::Md4;
    case Algorithm::Md5:
        return QCryptographicHash::Md5;
    case Algorithm::Sha1:
        return QCryptographicHash::Sha1;
    case Algorithm::Sha256:
        return QCryptographicHash::Sha256;
    case Algorithm::Sha512:
        return QCryptographicHash::Sha512;
    case Algorithm::Murmur2:
    case Algorithm::Unknown:
        break;
    }
    return {};
}

// Lets `Murmur2::hash` read from a Qt device. It also remembers read errors, so that
// `fingerprintOf` can discard the hash of a partly read file.
class QIODeviceReader : public Murmur2::Reader
{
public:
    explicit QIODeviceReader(QIODevice* device) : m_device(device) {}

    int read(char* buffer, int maxCount) override
    {
        const qint64 count = m_device->read(buffer, maxCount);
        // An error, with a count of -1, also counts as the end, so a loop that waits for the end
        // does not go on forever.
        m_isAtEnd = count <= 0;
        m_hasFailed = m_hasFailed || count < 0;
        return int(count);
    }
    bool atEnd() override { return m_isAtEnd; }
    // The seek stands first so that it runs even after an earlier failure, as `||` would skip it
    // in the other order. A failure is never cleared.
    void rewind() override { m_hasFailed = !m_device->seek(0) || m_hasFailed; }
    void close() override { m_device->close(); }

    bool hasFailed() const { return m_hasFailed; }

private:
    QIODevice* const m_device;
    bool m_isAtEnd = false;
    bool m_hasFailed = false;
};

QString fingerprintOf(QIODevice* device)
{
    QIODeviceReader reader(device);
    // CurseForge leaves these four whitespace bytes out of its fingerprints, so a hash that
    // included them would not match.
    const quint32 fingerprint = Murmur2::hash(reader, 4 * 1024 * 1024, [](quint8 byte) {
        return byte == '\t' || byte == '\n' || byte == '\r' || byte == ' ';
    });
    return reader.hasFailed() ? QString() : QString::number(fingerprint);
}

QString digestOf(QIODevice* device, QCryptographicHash::Algorithm algorithm)
{
    QCryptographicHash hash(algorithm);
    QByteArray block(256 * 1024, Qt::Uninitialized);
    qint64 count = 0;
    // Reads in blocks to keep large files out of memory: 600 KiB arrive as up to 256, 256 and 88
    // KiB. The loop ends with 0 at the end of the data and with -1 on an error, and only the
    // former gives a digest. An empty file is no error.
    while ((count = device->read(block.data(), block.size())) > 0)
        hash.addData(QByteArrayView(block).first(count));
    return count == 0 ? QString::fromLatin1(hash.result().toHex()) : QString();
}

QString hashOpened(QIODevice* device, Algorithm algorithm)
{
    if (const auto digest = cryptographicHash(algorithm))
        return digestOf(device, *digest);
    // An unknown algorithm gives an empty text without reading anything.
    return algorithm == Algorithm::Murmur2 ? fingerprintOf(device) : QString();
}

} // namespace

bool addChecksum(Net::NetRequest& request, const QString& algorithm, const QString& digest)
{
    const auto kind = cryptographicHash(algorithmFromString(algorithm));
    const QByteArray bytes = QByteArray::fromHex(digest.toLatin1()); // skips invalid characters
    // Both length tests are needed. An MD5 digest has 16 bytes and 32 characters; with a stray
    // space among them, the text still decodes to 16 bytes, but its 33 characters give it away.
    // Murmur2 and unknown names have no `kind` and are refused as well.
    if (!kind || bytes.size() != QCryptographicHash::hashLength(*kind) || digest.size() != 2 * bytes.size())
        return false;
    request.addValidator(new Net::ChecksumValidator(*kind, digest));
    return true;
}

Algorithm algorithmFromString(const QString& name)
{
    // The position of the name is the value of the enum, so `algorithmNames` must keep the order
    // of `Algorithm`. "sha1" gives 2, and a name that is not found gives 6, which has to be
    // `Unknown`. Upper case is not recognized.
    return Algorithm(std::ranges::find(algorithmNames, name) - std::begin(algorithmNames));
}

QString hash(QIODevice* device, Algorithm algorithm)
{
    // A device that is already open is read from its current position, and it is closed below all
    // the same.
    if (!device->isOpen() && !device->open(QIODevice::ReadOnly))
        return {};
    const QString text = hashOpened(device, algorithm);
    if (text.isEmpty() && algorithm != Algorithm::Unknown)
        qCritical() << "Failed to read JAR to create hash!";
    device->close();
    return text;
}

QString hash(const QString& path, Algorithm algorithm)
{
    if (algorithm == Algorithm::Sha256 || algorithm == Algorithm::Sha512) // `FileHash` is at least twice as fast
        return FileHash::of(path, algorithm == Algorithm::Sha256 ? FileHash::Sha256 : FileHash::Sha512);
    QFile file(path);
    return hash(&file, algorithm);
}

QString hash(const QByteArray& data, Algorithm algorithm)
{
    QBuffer buffer;
    buffer.setData(data);
    return hash(&buffer, algorithm);
}

// The lambda copies the path and the algorithm, as it runs after the constructor has returned.
Hasher::Hasher(const QString& path, Algorithm algorithm)
    : WorkerTask([path, algorithm] { return hash(path, algorithm); })
{
}

// Receivers get the hash before the task reports success. An empty hash fails the task without
// `resultsReady`.
void Hasher::finishWork()
{
    if (result().isEmpty()) {
        emitFailed("Empty hash!");
        return;
    }
    emit resultsReady(result());
    if (isRunning()) // a receiver may have aborted this task
        emitSucceeded();
}

Hasher::Ptr createHasher(const QString& path, ModPlatform::ResourceProvider provider)
{
    switch (provider) {
    case ModPlatform::ResourceProvider::CurseForge:
        return makeShared<Hasher>(path, Algorithm::Murmur2);
    case ModPlatform::ResourceProvider::Modrinth:
        // Uses the first hash type that the provider lists, so that list must not be empty.
        return createHasher(path, ModPlatform::ProviderCapabilities::hashType(provider).first());
    }
    qCritical() << "[Hashing] Unrecognized mod platform!";
    // Callers get a null pointer for a provider that has no case above.
    return {};
}

Hasher::Ptr createHasher(const QString& path, const QString& algorithm)
{
    return makeShared<Hasher>(path, algorithm);
}

} // namespace Hashing
