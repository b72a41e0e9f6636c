// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/HttpMetaCache.h"
#include "net/Sinks.h"

namespace Net {

/// A file sink for an entry of the metadata cache. A fresh entry needs no transfer, a stale one causes a conditional
/// request. Stores the server's headers about the file in the cache.
class MetaCacheSink : public FileSink
{
public:
    /// Takes ownership of the validator, which computes the entry's MD5.
    MetaCacheSink(MetaEntryPtr entry, ChecksumValidator* md5sum, bool isEternal = false);

protected:
    Task::State initCache(QNetworkRequest& request) override;
    Task::State finalizeCache(QNetworkReply& reply) override;

private:
    const MetaEntryPtr m_entry;
    ChecksumValidator* const m_md5Node;
    const bool m_isEternal;
};

} // namespace Net
