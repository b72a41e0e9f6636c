// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ShaderPackUtils.h"

#include "core/FileSystem.h"
#include "formats/ArchiveReader.h"
#include "resources/ShaderPack.h"

#include <QDebug>

#include <algorithm>

namespace ShaderPackUtils {

namespace {

// Decides whether a folder or a zip archive is a shader pack by looking for a "shaders" folder.
// `process()` chooses the check by resource type and marks the pack as valid, and the overload for
// a file runs it on a temporary pack.
bool hasShaders(const QString& archivePath)
{
    BWRZip::ArchiveReader archive(archivePath);
    return archive.collectFiles(false) && validate(archive.getFiles());
}

} // namespace

bool process(ShaderPack& pack)
{
    const QString path = pack.fileInfo().absoluteFilePath();
    bool isShaderPack = false;
    // A folder must contain "shaders" directly, unlike an archive, where it may be nested.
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

/// Looks for a folder "shaders", which may be within another one.
bool validate(const QStringList& entries)
{
    // The slash demands a whole folder name: "Pack/shaders/a.fsh" matches, but "myshaders/a.fsh"
    // does not.
    const QString folder = "shaders/";
    return std::ranges::any_of(entries, [&folder](const QString& name) {
        return name.startsWith(folder, Qt::CaseInsensitive) || name.contains('/' + folder, Qt::CaseInsensitive);
    });
}

} // namespace ShaderPackUtils
