// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"
#include "tasks/WorkerTask.h"

class QIODevice;

namespace Net {
class NetRequest;
}

/// Digests that identify files on the mod platforms: lower-case hexadecimal text, or for `Murmur2`, the fingerprint of
/// CurseForge, a decimal number. An empty string means that the file could not be read completely.
namespace Hashing {

enum class Algorithm { Md4, Md5, Sha1, Sha256, Sha512, Murmur2, Unknown };

Algorithm algorithmFromString(const QString& name);
/// Makes the request verify its download. Returns false for an invalid digest or an algorithm without support in Qt.
bool addChecksum(Net::NetRequest& request, const QString& algorithm, const QString& digest);

/// Opens the device if it is closed, and always closes it afterwards.
QString hash(QIODevice* device, Algorithm algorithm);
QString hash(const QString& path, Algorithm algorithm);
QString hash(const QByteArray& data, Algorithm algorithm);

/// Hashes one file on the thread pool.
class Hasher : public WorkerTask<QString>
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<Hasher>;

    Hasher(const QString& path, Algorithm algorithm);
    Hasher(const QString& path, const QString& algorithm) : Hasher(path, algorithmFromString(algorithm)) {}

signals:
    /// Emitted before `succeeded`.
    void resultsReady(QString hash);

protected:
    void finishWork() override;
};

/// Uses the digest that the platform finds files by. Returns null for an unknown platform.
Hasher::Ptr createHasher(const QString& path, ModPlatform::ResourceProvider provider);
Hasher::Ptr createHasher(const QString& path, const QString& algorithm);

} // namespace Hashing
