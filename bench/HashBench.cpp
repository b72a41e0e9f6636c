// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "modplatform/Hashing.h"

#include <QRandomGenerator>

namespace {

constexpr int blockSize = 4 * 1024 * 1024;

/// Noise, because mods are zipped.
QString makeMod(const QDir& folder)
{
    QList<quint32> noise(blockSize / 4);
    QRandomGenerator(1).fillRange(noise.data(), noise.size());
    const QString path = folder.filePath("mod.jar");
    writeFile(path, QByteArray(reinterpret_cast<const char*>(noise.data()), blockSize).repeated(256));
    return path;
}

Comparison hashMod(const QDir& input, Hashing::Algorithm algorithm, const QString& tool)
{
    const QString path = makeMod(input);
    return {
        .tool = tool,
        .byLauncher = [=](const QDir&) { require(!Hashing::hash(path, algorithm).isEmpty(), "hashing"); },
        .byTool = [=](const QDir& folder) { runTool(tool, {path}, folder); },
    };
}

} // namespace

/// The launcher has to read the file twice.
Comparison fingerprint(const QDir& input)
{
    return hashMod(input, Hashing::Algorithm::Murmur2, "cat");
}

Comparison sha512(const QDir& input)
{
    return hashMod(input, Hashing::Algorithm::Sha512, "sha512sum");
}
