// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "core/Json.h"
#include "formats/FileHash.h"
#include "modplatform/Hashing.h"
#include "ui/community/TarnwickPack.h"

#include <QCryptographicHash>
#include <QRandomGenerator>

namespace {

// Times the hashing of one large file and the verification of a whole pack. Both inputs consist of
// one block of noise, written 256 times into a single mod or once into each of 256 mods, so either
// way 1 GiB is read. The measures of a single file share hashMod(), which needs only an algorithm
// and the tool to compare with. The pack also gets metadata with the digests, which the launcher's
// side checks against the files.
constexpr int blockSize = 4 * 1024 * 1024;

/// Random bytes, as mods are compressed.
QByteArray noiseBlock()
{
    // A number has 4 bytes, so 1,048,576 of them fill the block of 4 MiB. The fixed seed below
    // gives the same bytes each time.
    QList<quint32> noise(blockSize / 4);
    QRandomGenerator(1).fillRange(noise.data(), noise.size());
    // The constructor copies the bytes, so the block outlives the list.
    return QByteArray(reinterpret_cast<const char*>(noise.data()), blockSize);
}

QString makeMod(const QDir& folder)
{
    const QString path = folder.filePath("mod.jar");
    // 256 blocks of 4 MiB make 1 GiB, which is held in memory as a whole before it is written.
    writeFile(path, noiseBlock().repeated(256));
    return path;
}

/// Writes a pack with its installer's metadata, and returns the mods. These and the manifest share one digest.
QStringList makeOfficialPack(const QDir& folder)
{
    const QByteArray mod = noiseBlock();
    const QString hash = QCryptographicHash::hash(mod, QCryptographicHash::Sha256).toHex();
    const QJsonObject digest{{"type", "sha256"}, {"value", hash}};
    QStringList paths;
    QJsonObject files;
    for (int i = 0; i < 256; ++i) {
        // The names are "tarnwick" and then "1" to "255". The mod with the special name comes
        // first in the returned list.
        const QString name = i == 0 ? QString("tarnwick") : QString::number(i);
        paths.append(folder.filePath(name + ".jar"));
        writeFile(paths.last(), mod);
        // The key is the path of the mod's metadata file, while the cached location names the jar
        // itself, relative to the folder.
        files["mods/" + name + ".pw.toml"] =
            QJsonObject{{"cachedLocation", name + ".jar"}, {"optionValue", true}, {"hash", digest}};
    }
    Json::write({{"packFileHash", digest}, {"cachedSide", "client"}, {"cachedFiles", files}},
                folder.filePath("packwiz.json"));
    return paths;
}

Comparison hashMod(const QDir& input, Hashing::Algorithm algorithm, const QString& tool)
{
    const QString path = makeMod(input);
    // The tool's name serves as the label and as the program to run, so it has to be a single word
    // without arguments.
    return {
        .tool = tool,
        .byLauncher = [=](const QDir&) { require(!Hashing::hash(path, algorithm).isEmpty(), "hashing"); },
        .byTool = [=](const QDir& folder) { runTool(tool, {path}, folder); },
    };
}

} // namespace

/// The launcher has to read the file twice for a fingerprint.
Comparison fingerprint(const QDir& input)
{
    return hashMod(input, Hashing::Algorithm::Murmur2, "cat");
}

Comparison sha512(const QDir& input)
{
    return hashMod(input, Hashing::Algorithm::Sha512, "sha512sum");
}

/// The launcher verifies the pack before each launch from the community's home.
Comparison verifyPack(const QDir& input)
{
    const QStringList mods = makeOfficialPack(input);
    // The digest of a mod can stand for that of the manifest, because makeOfficialPack() records
    // the same one for both.
    const QByteArray manifestHash = FileHash::of(mods.first(), FileHash::Sha256);
    return {
        .tool = "openssl dgst",
        .byLauncher =
            [=](const QDir&) {
                // An empty text means that the files match. Otherwise it becomes the message of
                // the exception.
                const QString fault = TarnwickPack::verifyManagedFiles(input.path(), manifestHash, false);
                require(fault.isEmpty(), fault);
            },
        .byTool = [=](const QDir& folder) { runTool("openssl", QStringList{"dgst", "-sha256"} + mods, folder); },
    };
}
