// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "kit/HttpServer.h"
#include "kit/TestGame.h"
#include "modpacks/ModrinthPackExportTask.h"
#include "tasks/RunToEnd.h"

#include <QRandomGenerator>

namespace {

/// An instance with 200 MB of mods that Modrinth does not know, so that all of them go into the archive.
struct OwnMods
{
    OwnMods()
    {
        QByteArray pictures(400'000, Qt::Uninitialized); // of each mod
        // The size is divided by four because the generator fills whole 32-bit numbers: 400,000
        // bytes take 100,000 of them. A size that is no multiple of four would leave the last
        // bytes uninitialized.
        QRandomGenerator(1).fillRange(reinterpret_cast<quint32*>(pictures.data()), pictures.size() / 4);
        const QDir folder(game.instance().gameRoot());
        folder.mkpath("content");
        writeFile(folder.filePath("content/pictures"), pictures);
        makeMods(folder.filePath("mods"), 500);
        server.on("/v2/version_files", Answer("{}"));
        // Requests of the task go to the local server, whose empty object matches none of the
        // mods.
        game.services().m_network.m_internet = &server;
    }

    // Declared before the game, whose services point to it, so that it is destroyed after them.
    HttpServer server;
    TestGame game;
};

} // namespace

Comparison exportPack(const QDir&)
{
    const auto mods = std::make_shared<OwnMods>();
    return {
        .tool = "zip -r",
        .byLauncher =
            [mods](const QDir& folder) {
                ModrinthPackExportTask task("Own", "1", {}, false, &mods->game.instance(), folder.filePath("pack.zip"),
                                            {});
                runToEnd(task);
                require(task.wasSuccessful(), task.failReason());
            },
        .byTool =
            [mods](const QDir& folder) {
                // Zip runs inside the game's folder to store relative paths. Its archive goes to
                // the folder of the run and so cannot become part of its own input.
                runTool("zip", {"-r", folder.filePath("pack.zip"), "."}, mods->game.instance().gameRoot());
            },
    };
}
