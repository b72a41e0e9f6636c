// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "core/FileTree.h"

/// A tree like that of an instance: many small files in some folders.
Comparison copyTree(const QDir& input)
{
    constexpr int folders = 100;
    constexpr int filesInEach = 100;
    const QString tree = input.filePath("tree");
    for (int folder = 0; folder < folders; ++folder) {
        const QString path = QString("%1/config/%2").arg(tree).arg(folder);
        QDir().mkpath(path);
        for (int file = 0; file < filesInEach; ++file)
            writeFile(QString("%1/%2.json").arg(path).arg(file), QByteArray(100 + 80 * file, 'x'));
    }

    return {
        .tool = "cp -r",
        .byLauncher =
            [tree](const QDir& folder) {
                FS::copy copy(tree, folder.filePath("copy"));
                require(copy() && copy.copiedCount() == folders * filesInEach, "copying");
            },
        .byTool =
            [tree](const QDir& folder) {
                runTool("cp", {"-r", tree, "copy"}, folder);
            },
    };
}
