// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"
#include "tasks/WorkerTask.h"

class QIODevice;

namespace Net {
class NetRequest;
}

/// The digests by which the mod platforms know files: lower-case hexadecimal text, or for `Murmur2`, the fingerprint of
/// CurseForge, a decimal number. An empty text means that the file could not be read to its end.
namespace Hashing {

enum class Algorithm { Md4, Md5, Sha1, Sha256, Sha512, Murmur2, Unknown };

Algorithm algorithmFromString(const QString& name);
/// Has the request check what it fetches, if this is a whole digest of a kind that Qt knows. Else it returns false.
bool addChecksum(Net::NetRequest& request, const QString& algorithm, const QString& digest);

/// Opens the device when it is closed, and leaves it closed.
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
    /// Comes before `succeeded`.
    void resultsReady(QString hash);

protected:
    void finishWork() override;
};

/// With the best digest of the platform. Null for an unknown one.
Hasher::Ptr createHasher(const QString& path, ModPlatform::ResourceProvider provider);
Hasher::Ptr createHasher(const QString& path, const QString& algorithm);

} // namespace Hashing
