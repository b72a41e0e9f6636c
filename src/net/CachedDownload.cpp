// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/Download.h"
#include "net/MetaCacheSink.h"

namespace Net {

// Makes GET requests whose answer goes through a MetaCacheSink with an MD5 validator; the
// ApiDownload variant wraps the plain one and attaches the header proxy that adds the credentials
// of the mod platforms.
Download::Ptr Download::makeCached(const QUrl& url, MetaEntryPtr entry, Options options)
{
    auto* md5sum = new ChecksumValidator(QCryptographicHash::Md5);
    auto sink = std::make_unique<MetaCacheSink>(std::move(entry), md5sum, options.testFlag(MakeEternal));
    return make(url, "CACHE:", std::move(sink), options);
}

Download::Ptr ApiDownload::makeCached(const QUrl& url, MetaEntryPtr entry, NetRequest::Options options)
{
    auto download = Download::makeCached(url, std::move(entry), options);
    download->attachHeaderProxy(new ApiHeaderProxy);
    return download;
}

} // namespace Net
