// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/DataPack.h"
#include "resources/ParseTask.h"
#include "resources/ShaderPack.h"
#include "resources/TexturePack.h"

/// Reads a pack's file into another object of the same class.
template <typename Pack>
class PackParseTask : public ParseTask
{
public:
    /// `read` returns false when the file is not a valid pack of this kind.
    template <typename Function>
    PackParseTask(const Pack& pack, Function read, const QString& failReason)
        : ParseTask(
              [path = pack.fileInfo().absoluteFilePath(), read]() -> std::shared_ptr<Resource> {
                  auto result = std::make_shared<Pack>(QFileInfo(path));
                  return read(*result) ? result : nullptr;
              },
              failReason)
    {
    }

    void applyTo(Resource& shown) override { static_cast<Pack&>(shown).takeDetails(static_cast<Pack&>(*result())); }
};

/// Also for resource packs.
class LocalDataPackParseTask : public PackParseTask<DataPack>
{
    Q_OBJECT

public:
    explicit LocalDataPackParseTask(const DataPack& pack);
};

class LocalTexturePackParseTask : public PackParseTask<TexturePack>
{
    Q_OBJECT

public:
    explicit LocalTexturePackParseTask(const TexturePack& pack);
};

class LocalShaderPackParseTask : public PackParseTask<ShaderPack>
{
    Q_OBJECT

public:
    explicit LocalShaderPackParseTask(const ShaderPack& pack);
};
