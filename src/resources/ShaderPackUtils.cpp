// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ShaderPackUtils.h"

#include "core/FileSystem.h"
#include "formats/ArchiveReader.h"
#include "resources/ShaderPack.h"

#include <QDebug>

#include <algorithm>

namespace ShaderPackUtils {

namespace {

/// The folder may also lie in another one.
bool hasShaders(const QString& archivePath)
{
    BWRZip::ArchiveReader archive(archivePath);
    if (!archive.collectFiles(false))
        return false;
    const QStringList names = archive.getFiles();
    return archive.exists("/shaders") || std::any_of(names.begin(), names.end(), [](const QString& name) {
               return name.contains("/shaders/", Qt::CaseInsensitive);
           });
}

} // namespace

bool process(ShaderPack& pack)
{
    const QString path = pack.fileInfo().absoluteFilePath();
    bool isShaderPack = false;
    if (pack.type() == ResourceType::FOLDER)
        isShaderPack = QFileInfo(FS::PathCombine(path, "shaders")).isDir();
    else if (pack.type() == ResourceType::ZIPFILE)
        isShaderPack = hasShaders(path);
    else
        qWarning() << "Invalid type for shader pack parse task!";
    if (isShaderPack)
        pack.setPackFormat(ShaderPackFormat::Valid);
    return isShaderPack;
}

bool validate(const QFileInfo& file)
{
    ShaderPack pack(file);
    return process(pack);
}

} // namespace ShaderPackUtils
