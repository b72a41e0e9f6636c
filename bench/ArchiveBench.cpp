// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "formats/ArchiveOperations.h"
#include "formats/ZipTasks.h"

#include <QEventLoop>

namespace {

// Times the unpacking and packing of zip archives, for 10,000 small files and for one large file.
// The public functions choose a generator and pass it to extract() or compress(), which run it
// once before the timed work. Extracting first needs an archive, which the zip program makes, so
// both sides unpack the same one; compressing reads the generated files directly. The launcher's
// tasks are asynchronous and go through run(), which waits for them and throws if they fail.
void makeManyFiles(const QDir& folder)
{
    for (int file = 0; file < 10'000; ++file) {
        const QString path = QString("config/%1/%2.json").arg(file / 100).arg(file % 100);
        folder.mkpath(QFileInfo(path).path());
        QByteArray content;
        for (int line = 0; line < 5 + file % 100; ++line)
            content += "    \"setting " + QByteArray::number(line * file) + "\": true,\n";
        writeFile(folder.filePath(path), content);
    }
}

/// Writes 1 GB that compresses to about a quarter.
void makeLargeFile(const QDir& folder)
{
    QFile file(folder.filePath("large"));
    require(file.open(QIODevice::WriteOnly), "writing a large file");
    // The fixed seed gives the same content each time. The multiplication below may overflow, as
    // unsigned numbers wrap around.
    quint32 random = 1;
    while (file.size() < 1'000'000'000) {
        QByteArray block;
        while (block.size() < 1'000'000) {
            random = random * 1'664'525 + 1'013'904'223;
            // The upper 16 bits give numbers from 0 to 65,535. The lower bits of such a generator
            // repeat after far fewer steps.
            block += "block " + QByteArray::number(random >> 16) + '\n';
        }
        // A block has at least 1,000,000 bytes, so the file is complete after at most 1,000 of
        // them.
        require(file.write(block) == block.size(), "writing a large file");
    }
}

void run(Task& task)
{
    // The connection has to exist before the task starts. A quit() that runs before exec() is
    // lost, so the task must not finish within start().
    QEventLoop loop;
    QObject::connect(&task, &Task::finished, &loop, &QEventLoop::quit);
    task.start();
    loop.exec();
    require(task.wasSuccessful(), task.failReason());
}

Comparison extract(const QDir& input, void (*makeFiles)(const QDir&))
{
    // The archive lies beside the folder of files, not in it, so zip does not pack its own output.
    const QString archive = input.filePath("archive.zip");
    const QDir files(input.filePath("files"));
    files.mkpath(".");
    makeFiles(files);
    runTool("zip", {"-r", archive, "."}, files);
    return {
        .tool = "bsdtar -xf",
        .byLauncher =
            [archive](const QDir& folder) {
                BWRZip::ExtractZipTask task(archive, folder, {});
                run(task);
            },
        .byTool = [archive](const QDir& folder) { runTool("bsdtar", {"-xf", archive}, folder); },
    };
}

Comparison compress(const QDir& input, void (*makeFiles)(const QDir&))
{
    makeFiles(input);
    return {
        .tool = "zip -r",
        .byLauncher =
            [input](const QDir& folder) {
                QList<QFileInfo> files;
                // The listing is part of the timed work, because zip has to walk through the
                // folder as well.
                require(BWRZip::collectFileListRecursively(input.path(), {}, &files), "listing files");
                BWRZip::ExportToZipTask task(folder.filePath("archive.zip"), input, files);
                run(task);
            },
        .byTool = [input](const QDir& folder) { runTool("zip", {"-r", folder.filePath("archive.zip"), "."}, input); },
    };
}

} // namespace

Comparison extractManyFiles(const QDir& input)
{
    return extract(input, makeManyFiles);
}

Comparison extractLargeFile(const QDir& input)
{
    return extract(input, makeLargeFile);
}

Comparison compressManyFiles(const QDir& input)
{
    return compress(input, makeManyFiles);
}

Comparison compressLargeFile(const QDir& input)
{
    return compress(input, makeLargeFile);
}
