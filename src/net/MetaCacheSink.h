// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/HttpMetaCache.h"
#include "net/Sinks.h"

namespace Net {

/// A file sink for an entry of the metadata cache: a fresh entry needs no transfer, a stale one is asked for
/// conditionally, and what the server says about the file goes back into the cache.
class MetaCacheSink : public FileSink
{
public:
    /// Takes over the validator, which computes the entry's MD5.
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
