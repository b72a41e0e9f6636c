// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/FileHash.h"

#include <QFile>

#include <openssl/evp.h>

#include <memory>

QByteArray FileHash::of(const QString& path, Type type)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return {};
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
    bool isGood = EVP_DigestInit_ex(context.get(), type == Sha256 ? EVP_sha256() : EVP_sha512(), nullptr);
    QByteArray block(256 * 1024, Qt::Uninitialized);
    qint64 count = 0;
    while (isGood && (count = file.read(block.data(), block.size())) > 0)
        isGood = EVP_DigestUpdate(context.get(), block.constData(), size_t(count));

    QByteArray digest(EVP_MAX_MD_SIZE, Qt::Uninitialized);
    unsigned size = 0;
    isGood = isGood && count == 0 && EVP_DigestFinal_ex(context.get(), reinterpret_cast<uchar*>(digest.data()), &size);
    return isGood ? digest.first(size).toHex() : QByteArray();
}
