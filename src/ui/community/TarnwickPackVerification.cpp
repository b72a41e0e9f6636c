// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickPack.h"

#include "core/BuildConfig.h"
#include "core/DisabledName.h"
#include "formats/FileHash.h"
#include "resources/ManagedFiles.h"
#include "ui/community/Bilingual.h"

#include <QFile>
#include <QThreadPool>
#include <QtConcurrentMap>

#include <algorithm>

namespace {

// Decides whether the files on disk are the published ones, by comparing hashes and returning the
// first fault as a text for the player. `verifyTools` covers the installer's own jars and needs no
// manifest, so it can run before the installer. `verifyManagedFiles` first tests the pack's record
// of its files against the manifest hash, and only then the files that it names.
constexpr const char* ownModKey = "mods/tarnwick.pw.toml";

/// Returns an error message, or an empty text when the file is the published one.
QString faultOf(const ManagedFiles& managed, const ManagedFiles::File& file, const Bilingual& words)
{
    if (!file.shouldExist())
        return {};
    QString path = managed.resolveManagedPath(file.location);
    // An optional mod that the player has disabled has another file name. It still has to match
    // the published hash, so disabling a file does not hide a change to it.
    if (file.isOptional && !path.isEmpty() && !QFile::exists(path) && QFile::exists(disabledName(path)))
        path = managed.resolveManagedPath(disabledName(file.location));
    if (path.isEmpty())
        return words.text("Chemin de fichier géré incorrect.", "Invalid managed file path.");
    if (!ManagedFiles::fileMatchesHash(path, file.hash()))
        return words.text("Fichier géré absent ou modifié : %1", "Managed file missing or modified: %1")
            .arg(file.location);
    return {};
}

/// Checks the files in parallel. Returns the first fault in their order.
QString firstFault(const ManagedFiles& managed, const Bilingual& words, const IsAborted& isAborted)
{
    QThreadPool threads; // not the global one, whose last thread may be waiting here
    const QStringList faults =
        QtConcurrent::blockingMapped<QStringList>(&threads, managed.files(), [&](const ManagedFiles::File& file) {
            // After an abort, the remaining files are passed over as if correct, which ends the
            // run quickly. The caller must then ignore the result.
            return isAborted() ? QString() : faultOf(managed, file, words);
        });
    const auto fault = std::ranges::find_if_not(faults, &QString::isEmpty);
    return fault == faults.end() ? QString() : *fault;
}

} // namespace

QString TarnwickPack::verifyTools(const QString& gameRoot, bool french)
{
    const std::pair<QString, QString> tools[] = {
        {"packwiz-installer-bootstrap.jar", BuildConfig.packBootstrapSHA256},
        {"packwiz-installer.jar", BuildConfig.packInstallerSHA256},
    };
    for (const auto& [name, digests] : tools) {
        const QString digest = FileHash::of(gameRoot + '/' + name, FileHash::Sha256);
        // The setting can hold several digests separated by spaces, such as "A B", and either is
        // accepted. A jar whose digest is not listed is a fault.
        if (!digests.split(' ', Qt::SkipEmptyParts).contains(digest))
            return Bilingual(french)
                .text("L'installateur officiel ne correspond pas aux empreintes attendues : %1",
                      "The official installer does not match the expected hashes: %1")
                .arg(name);
    }
    return {};
}

QString TarnwickPack::verifyManagedFiles(const QString& gameRoot, const QByteArray& manifestHash, bool french,
                                         const IsAborted& isAborted)
{
    const Bilingual words(french);
    const ManagedFiles managed(gameRoot);
    const ManagedFiles::File ownMod = managed.file(ownModKey);
    // Comes before the files, as their expected hashes are taken from this record.
    if (!managed.matchesManifest(manifestHash))
        return words.text("Le pack n'a pas encore été vérifié pour le profil client.",
                          "The pack has not yet been verified for the client profile.");
    // Without this test, a record that lacks the pack's own mod would pass, as only listed files
    // are hashed.
    if (ownMod.location.isEmpty() || ownMod.isOptional || !ownMod.isChosen)
        return words.text("Le mod Tarnwick manque dans le profil vérifié.",
                          "The verified profile is missing the Tarnwick mod.");
    return firstFault(managed, words, isAborted);
}
