// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "modplatform/ResourceRecords.h"
#include "resources/ModFolderModel.h"

#include <QEventLoop>

namespace {

/// Updates the list, and waits until all mods are read.
void update(ModFolderModel& list)
{
    QEventLoop loop;
    // Reading the folder and parsing the mods end separately, and a mod may be parsed while the
    // folder is still being looked through. The loop therefore ends only when both are done,
    // whichever signal comes last.
    bool isLooking = true;
    const auto endWhenDone = [&] {
        if (!isLooking && !list.hasPendingParseTasks())
            loop.quit();
    };
    // With the loop as context, the connections end with this call. The list may live on, and the
    // lambdas refer to local variables.
    QObject::connect(&list, &ModFolderModel::updateFinished, &loop, [&] {
        isLooking = false;
        endWhenDone();
    });
    QObject::connect(&list, &ModFolderModel::parseFinished, &loop, endWhenDone);
    list.update();
    loop.exec();
}

} // namespace

void makeMods(const QDir& folder, int count)
{
    // Beside the mods and not among them, so that the list does not find it.
    const QDir content(folder.filePath("../content"));
    content.mkpath("classes");
    // Every file repeats its own number, which makes 1,000 to 3,000 bytes each.
    for (int i = 0; i < 200; ++i)
        writeFile(content.filePath("classes/" + QString::number(i)), QByteArray::number(i).repeated(1000));
    folder.mkpath(".");
    // The first mod is packed with all classes. The others are copies of it in which only the
    // description is replaced, so 0.jar has to come first.
    for (int i = 0; i < count; ++i) {
        const QString mod = folder.filePath(QString("%1.jar").arg(i));
        if (i > 0)
            require(QFile::copy(folder.filePath("0.jar"), mod), "copying a mod");
        const QByteArray details = R"({"schemaVersion":1,"id":"mod%","version":"1"})";
        // Gives each mod its own id, such as "mod7". The copy keeps the template intact, as
        // replace() changes the array in place.
        writeFile(content.filePath("fabric.mod.json"), QByteArray(details).replace('%', QByteArray::number(i)));
        // Run inside the content folder, so that the names in the archive start there and
        // fabric.mod.json lies at its root. For an archive that exists, zip replaces the entry of
        // the same name.
        runTool("zip", {"-r", mod, i > 0 ? "fabric.mod.json" : "."}, content);
    }
}

Comparison listMods(const QDir& input)
{
    const QDir mods(input.filePath("mods"));
    makeMods(mods, 500);
    return {
        .tool = "bsdtar -xO",
        .byLauncher =
            [mods](const QDir&) {
                // A new list for each run, so that none starts with mods that an earlier one has
                // read.
                ModFolderModel list(mods, nullptr, true, false);
                update(list);
                require(list.size() == 500, "listing mods");
            },
        .byTool =
            [mods](const QDir&) { runTool("sh", {"-c", "ls | xargs -P8 -I{} bsdtar -xOf {} fabric.mod.json"}, mods); },
    };
}

Comparison listModsAgain(const QDir& input)
{
    for (int i = 0; i < 5'000; ++i)
        writeFile(input.filePath(QString("%1.jar").arg(i)), {});
    // This list is kept and filled once, so the runs measure an update of a folder in which
    // nothing has changed.
    const auto list = std::make_shared<ModFolderModel>(input, nullptr, true, false);
    update(*list);
    return {
        .tool = "ls -l",
        .byLauncher = [list](const QDir&) { update(*list); },
        .byTool = [input](const QDir&) { runTool("ls", {"-l"}, input); },
    };
}

/// Writes the records one by one, as downloads finish. Each is flushed to the disk.
Comparison writeRecords(const QDir& input)
{
    // Opens the records anew for each one, as separate downloads would. An empty string from
    // write() means success.
    const auto write = [](const QDir& folder, int first) {
        for (int i = first; i < first + 600; ++i) {
            ResourceRecords::Record record;
            record.slug = QString("mod-%1").arg(i);
            record.filename = record.slug + ".jar";
            record.fileId = record.projectId = record.slug;
            const QString failure = ResourceRecords(folder).write(record);
            require(failure.isEmpty(), failure);
        }
    };
    // Records 0 to 599 are the files that cp copies from. The launcher's side writes 600 to 1199,
    // so its first run meets no record of the same name.
    write(input, 0);
    return {
        .tool = "cp and sync",
        .byLauncher = [=](const QDir&) { write(input, 600); },
        .byTool =
            [input](const QDir& folder) {
                // The argument after the script becomes $0, so the path needs no escaping inside
                // the script.
                runTool("sh", {"-c", "cp \"$0\"/mod-[0-5]*.toml . && sync -d *", input.path()}, folder);
            },
    };
}
