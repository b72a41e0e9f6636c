// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"
#include "core/GZip.h"
#include "formats/NbtIo.h"

#include <sstream>

/// Writes a compound as the game does in its files about a world: one NBT compound, compressed.
inline QByteArray zippedNbt(const nbt::tag_compound& root, const std::string& name = {})
{
    std::ostringstream stream;
    nbt::io::write_tag(name, root, stream, endian::big);
    QByteArray zipped;
    GZip::zip(QByteArray::fromStdString(stream.str()), zipped);
    return zipped;
}

inline nbt::tag_compound compoundOf(std::initializer_list<std::pair<std::string, nbt::value_initializer>> members)
{
    nbt::tag_compound compound;
    for (const auto& [name, value] : members)
        compound.put(name, nbt::value_initializer(nbt::value(value)));
    return compound;
}

/// The content of "level.dat".
inline QByteArray levelDat(std::initializer_list<std::pair<std::string, nbt::value_initializer>> data)
{
    return zippedNbt(compoundOf({{"Data", compoundOf(data)}}));
}

/// Creates a world's folder as the game saves it.
inline void makeWorld(const QString& folder, const std::string& name)
{
    FS::write(folder + "/level.dat", levelDat({{"LevelName", name},
                                               {"LastPlayed", std::int64_t(1'600'000'000'000)},
                                               {"GameType", 1},
                                               {"RandomSeed", std::int64_t(42)}}));
    FS::write(folder + "/region/r.0.0.mca", QByteArray(1000, 'x'));
}
