// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/PackParseTasks.h"

#include "resources/DataPackUtils.h"
#include "resources/ShaderPackUtils.h"
#include "resources/TexturePackUtils.h"

// Gives PackParseTask the reading function and the failure text for three kinds of packs. The
// functions for data packs and texture packs also take a level, so lambdas fix it at Full, while
// ShaderPackUtils::process is passed as it is.
LocalDataPackParseTask::LocalDataPackParseTask(const DataPack& pack)
    : PackParseTask(
          pack, [](DataPack& read) { return DataPackUtils::process(read, DataPackUtils::ProcessingLevel::Full); },
          "process failed")
{
}

LocalTexturePackParseTask::LocalTexturePackParseTask(const TexturePack& pack)
    : PackParseTask(
          pack,
          [](TexturePack& read) { return TexturePackUtils::process(read, TexturePackUtils::ProcessingLevel::Full); },
          "this is not a texture pack")
{
}

LocalShaderPackParseTask::LocalShaderPackParseTask(const ShaderPack& pack)
    : PackParseTask(pack, ShaderPackUtils::process, "this is not a shader pack")
{
}
