// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/FileHash.h"

#include <QFile>

#include <openssl/evp.h>

#include <memory>

namespace {

// Feeds a file in blocks to one OpenSSL context for each requested type, and returns the digests
// in the order of the types. `isGood` collects failures from all steps, so the result is either
// complete or empty.
const EVP_MD* algorithmOf(FileHash::Type type)
{
    switch (type) {
    case FileHash::Sha1:
        return EVP_sha1();
    case FileHash::Sha256:
        return EVP_sha256();
    case FileHash::Sha512:
        break;
    }
    return EVP_sha512();
}

} // namespace

QByteArray FileHash::of(const QString& path, Type type)
{
    // If the file cannot be read, the list is empty and `value(0)` gives an empty array.
    return of(path, QList{type}).value(0);
}

QByteArrayList FileHash::of(const QString& path, const QList<Type>& types)
{
    using Context = std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)>;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return {};
    bool isGood = true;
    std::vector<Context> contexts;
    for (const Type type : types) {
        contexts.emplace_back(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
        isGood = isGood && EVP_DigestInit_ex(contexts.back().get(), algorithmOf(type), nullptr);
    }
    QByteArray block(256 * 1024, Qt::Uninitialized);
    qint64 count = 0;
    // `count` ends as 0 at the end of the file, but negative after a read error, which is why it
    // is tested again before a digest is completed.
    while (isGood && (count = file.read(block.data(), block.size())) > 0) {
        for (const Context& context : contexts)
            isGood = isGood && EVP_DigestUpdate(context.get(), block.constData(), size_t(count));
    }

    QByteArrayList digests;
    for (const Context& context : contexts) {
        QByteArray digest(EVP_MAX_MD_SIZE, Qt::Uninitialized);
        unsigned size = 0;
        isGood =
            isGood && count == 0 && EVP_DigestFinal_ex(context.get(), reinterpret_cast<uchar*>(digest.data()), &size);
        // The buffer fits the longest digest, so it is cut to the real size: SHA-1 fills 20 bytes,
        // which give 40 characters.
        digests += digest.first(size).toHex();
    }
    return isGood ? digests : QByteArrayList();
}
