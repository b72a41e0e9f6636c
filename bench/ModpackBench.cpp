// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "core/SettingsObject.h"
#include "kit/TestServices.h"
#include "modplatform/Hashing.h"
#include "ui/modpacks/BlockedModsDialog.h"

#include <QCoreApplication>

// Compares finding 300 blocked mods among 10,000 downloads in the launcher's dialog with find and
// sha1sum. The files and the expected hashes are made before the runs, and the dialog learns of
// the folder through a setting.
Comparison findBlockedMods(const QDir& input)
{
    constexpr int downloadCount = 10'000;
    constexpr int modCount = 300;
    QList<BlockedMod> mods;
    for (int i = 0; i < downloadCount; ++i) {
        // The contents differ by their number, so no two mods share a hash. Mod 12 is "12"
        // repeated to 40,000 bytes. The other files stay empty.
        const QByteArray content = QByteArray::number(i).repeated(20'000);
        const bool isMod = i < modCount;
        writeFile(input.filePath(QString(isMod ? "mod-%1.jar" : "other-%1.zip").arg(i)), isMod ? content : "");
        if (isMod)
            mods.append(
                {.name = QString("Mod+%1.jar").arg(i), .hash = Hashing::hash(content, Hashing::Algorithm::Sha1)});
    }
    const auto services = std::make_shared<TestServices>();
    services->settings()->set("DownloadsDir", input.path());
    return {
        .tool = "find, sha1sum",
        .byLauncher =
            [services, mods](const QDir&) {
                // The dialog marks its matches in this list, so each run needs a fresh copy in
                // which nothing is matched yet.
                QList<BlockedMod> found = mods;
                BlockedModsDialog dialog(nullptr, {}, {}, found, "sha1");
                dialog.show();
                while (!std::ranges::all_of(found, &BlockedMod::matched))
                    QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
            },
        .byTool =
            [input](const QDir&) { runTool("find", {".", "-name", "mod-*", "-exec", "sha1sum", "{}", "+"}, input); },
    };
}
