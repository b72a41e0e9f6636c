// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/LevelData.h"

#include "core/FileSystem.h"
#include "core/GZip.h"
#include "formats/NbtIo.h"

#include <QDebug>

#include <sstream>

namespace {

/// The largest accepted size, both compressed and uncompressed. A small file from the internet could otherwise fill the
/// memory.
constexpr qint64 maxLevelDatSize = 128 * 1024 * 1024;

// Converts a world's data files between compressed bytes on disk and NBT tags in memory. Reading
// goes from `getDatDataFromFS()` to `parseLevelDat()`, and single values are then taken out with
// `findTag()`. Writing goes from `serializeLevelDat()` to `putLevelDatDataToFS()`, which
// compresses. Each step passes failure on as an empty or null result that the next one accepts as
// input, except that `serializeLevelDat()` needs a root tag.
std::string unzipLevelDat(const QByteArray& zipped)
{
    std::string data;
    GZip::Unzipper unzipper;
    unzipper.add(zipped, [&data](const QByteArray& block) {
        data.append(block.data(), size_t(block.size()));
        // Checked after each block, so the data exceeds the limit by one block at most before
        // unpacking stops.
        return qint64(data.size()) < maxLevelDatSize;
    });
    // Data that was cut short is dropped as a whole, since part of a tag tree is of no use.
    return unzipper.isComplete() ? data : std::string();
}

// The general case serves `nbt::tag_long`; the other two types have their own text below.
template <class Tag>
constexpr const char* tagKind = "Long NBT tag";
template <>
constexpr const char* tagKind<nbt::tag_string> = "String NBT tag";
template <>
constexpr const char* tagKind<nbt::tag_int> = "Int NBT tag";

} // namespace

std::unique_ptr<nbt::tag_compound> parseLevelDat(const QByteArray& zipped)
{
    std::istringstream stream(unzipLevelDat(zipped));
    if (stream.view().empty())
        return nullptr;
    try {
        auto [name, root] = nbt::io::read_compound(stream, endian::big);
        // A root tag with a name is rejected. `serializeLevelDat()` writes an empty name to match.
        return name.empty() ? std::move(root) : nullptr;
    } catch (const nbt::io::input_error& error) {
        qWarning() << "Unable to parse level.dat:" << error.what();
        return nullptr;
    }
}

QByteArray serializeLevelDat(const nbt::tag_compound* root)
{
    std::ostringstream stream;
    try {
        nbt::io::write_tag("", *root, stream, endian::big);
    } catch (const std::exception& error) { // a string is too long for the format
        qWarning() << "Unable to write level.dat:" << error.what();
        // `putLevelDatDataToFS()` refuses empty data, so a failure here leaves the existing file
        // alone.
        return {};
    }
    return QByteArray::fromStdString(stream.str());
}

template <class Tag>
const Tag* findTag(const nbt::value& compound, const char* name)
{
    try {
        // A tag of another type makes the pointer cast return null without an exception. The
        // result points into `compound` and must not outlive it.
        return dynamic_cast<const Tag*>(compound.at(name).get_tag());
    } catch (const std::out_of_range&) {
        qWarning() << tagKind<Tag> << name << "could not be found.";
    } catch (const std::bad_cast&) {
        qWarning() << "NBT tag" << name << "could not be converted to long.";
    }
    return nullptr;
}

// The template's body is visible only here, so other files can use just these three types. A
// further type needs a line here.
template const nbt::tag_string* findTag(const nbt::value&, const char*);
template const nbt::tag_int* findTag(const nbt::value&, const char*);
template const nbt::tag_long* findTag(const nbt::value&, const char*);

qint64 loadSeed(const QByteArray& worldGenSettings)
{
    const auto root = parseLevelDat(worldGenSettings);
    // The check comes first because `at()` below is outside any `try` and throws for a missing
    // key.
    if (!root || !root->has_key("data", nbt::tag_type::Compound))
        return 0;
    const auto* seed = findTag<nbt::tag_long>(root->at("data"), "seed");
    return seed ? seed->get() : 0;
}

QString getDatFromFS(const QFileInfo& world, const QString& relativePath)
{
    const QFileInfo file(FS::PathCombine(world.absoluteFilePath(), relativePath));
    return world.isDir() && file.isFile() ? file.absoluteFilePath() : QString();
}

QString getLevelDatFromFS(const QFileInfo& world)
{
    return getDatFromFS(world, "level.dat");
}

QByteArray getDatDataFromFS(const QFileInfo& world, const QString& relativePath)
{
    QFile file(getDatFromFS(world, relativePath));
    // The size is checked before reading, so an oversized file never gets into memory.
    const bool isUsable = !file.fileName().isEmpty() && file.size() < maxLevelDatSize;
    return isUsable && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

bool putLevelDatDataToFS(const QFileInfo& world, const QByteArray& data)
{
    const QString path = getLevelDatFromFS(world);
    QByteArray zipped;
    // Compression finishes before the file is touched, so a failure up to here changes nothing on
    // disk.
    if (path.isEmpty() || data.isEmpty() || !GZip::zip(data, zipped))
        return false;
    try {
        FS::write(path, zipped);
        return true;
    } catch (const FS::FileSystemException&) { // exceptions log themselves
        return false;
    }
}
