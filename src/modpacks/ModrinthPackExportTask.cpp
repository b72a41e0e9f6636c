// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/ModrinthPackExportTask.h"

#include "core/BuildConfig.h"
#include "core/DisabledName.h"
#include "formats/FileHash.h"
#include "modpacks/PackLoaders.h"
#include "modplatform/ModrinthAPI.h"
#include "resources/Mod.h"
#include "tasks/WorkerTask.h"

#include <QJsonArray>
#include <QRegularExpression>

namespace {

/// Whether the index of a pack may list the file.
bool isForModrinthIndex(const QString& path)
{
    // The pattern has to match the whole path: "mods/sub/a.jar.disabled" does, but
    // "config/mods/a.jar" and "mods/a.txt" do not.
    static const QRegularExpression pattern(QRegularExpression::anchoredPattern(
        R"((mods|coremods|resourcepacks|texturepacks|shaderpacks)/.*\.(jar|litemod|zip)(\.disabled)?)"));
    return pattern.match(path).hasMatch();
}

/// Returns false if the player has replaced the file. Digests of other types are not checked.
bool matchesRecord(const Packwiz::V1::Mod& record, const QString& sha1, const QString& sha512)
{
    // For a format such as "sha256" the lookup falls back to the recorded digest itself, so the
    // comparison is true.
    const QHash<QString, QString> digests{{"sha1", sha1}, {"sha512", sha512}};
    return digests.value(record.hashFormat, record.hash) == record.hash;
}

} // namespace

ModrinthPackExportTask::ModrinthPackExportTask(const QString& name, const QString& version, const QString& summary,
                                               bool optionalFiles, MinecraftInstance* instance, const QString& output,
                                               FileFilter filter)
    : PackExportTask(instance, output, std::move(filter))
    , m_name(name)
    , m_version(version)
    , m_summary(summary)
    , m_optionalFiles(optionalFiles)
{
}

void ModrinthPackExportTask::executeTask()
{
    setProgress(0, 0);
    // Cleared so that a second run does not keep entries of files that have since been removed.
    m_indexedFiles.clear();
    PackExportTask::executeTask();
}

// Only files that the index may list are hashed; the others go into the archive. `mods` has no
// entry for resource packs and the like, so these get no record.
void ModrinthPackExportTask::collectHashes(const QStringList& paths, const QHash<QString, const Mod*>& mods)
{
    QList<Task::Ptr> hashers;
    for (const QString& path : paths) {
        const Mod* mod = mods.value(path);
        if (isForModrinthIndex(path))
            hashers += createHasher(path, mod ? mod->metadata() : nullptr);
    }
    hash(hashers);
}

Task::Ptr ModrinthPackExportTask::createHasher(const QString& path,
                                               const std::shared_ptr<const Packwiz::V1::Mod>& record)
{
    // The worker captures just the path, not this task, and returns its findings as a result. They
    // enter `m_indexedFiles` in the handler below.
    const auto hasher = makeShared<WorkerTask<IndexedFile>>([file = m_gameFolder.filePath(path)] {
        const QByteArrayList digests = FileHash::of(file, {FileHash::Sha1, FileHash::Sha512});
        return IndexedFile{digests.value(0), digests.value(1), QFileInfo(file).size()};
    });
    // The handler holds a plain pointer to the hasher. A shared one, stored in the hasher's own
    // connection, would keep it alive forever.
    connect(hasher.get(), &Task::succeeded, this, [this, path, record, hasher = hasher.get()] {
        IndexedFile& file = hasher->result();
        // An unreadable file is not entered, so it is neither looked up nor listed, and `buildZip`
        // does not exclude it from the archive.
        if (file.sha512.isEmpty()) {
            qWarning() << "Could not read" << path << "for hashing";
            return;
        }
        // The recorded URL is used only if the file still has the recorded content and the host is
        // one that packs may refer to. Otherwise the URL stays empty, and `makeApiRequest` looks
        // the file up by its digest.
        if (record && matchesRecord(*record, file.sha1, file.sha512) &&
            BuildConfig.trustedModpackHosts.contains(record->url.host(QUrl::FullyDecoded))) {
            file.url = record->url.toEncoded();
            file.side = record->side;
        }
        m_indexedFiles.insert(path, file);
    });
    return hasher;
}

void ModrinthPackExportTask::makeApiRequest()
{
    QStringList hashes;
    for (const IndexedFile& file : std::as_const(m_indexedFiles)) {
        if (file.url.isEmpty())
            hashes += file.sha512;
    }
    // If each file has its URL already, or there are none to list, no request is needed.
    if (hashes.isEmpty()) {
        writePackArchive();
        return;
    }
    setStatus(tr("Finding versions for hashes..."));
    const auto request = ModrinthAPI::currentVersions(hashes, "sha512");
    // The plain pointers are valid in both handlers, because `runStep` holds the request until
    // they return.
    runStep(
        request, [this, request = request.get()] { parseApiResponse(request->answer().object()); },
        [this, request = request.get()] {
            emitFailed(request->isUnreadable() ? tr("Failed to parse versions response: %1").arg(request->failReason())
                                               : request->failReason());
        });
}

void ModrinthPackExportTask::parseApiResponse(const QJsonObject& versions)
{
    for (IndexedFile& file : m_indexedFiles) {
        // The answer is keyed by the digest that was asked for, but a version can have several
        // files, so the digest of each is compared too. The first match wins, and a URL from the
        // metadata is not replaced. Without an entry the array is empty and the URL stays so.
        for (const QJsonValue& offered : versions[file.sha512]["files"].toArray()) {
            if (file.url.isEmpty() && offered["hashes"]["sha512"] == file.sha512)
                file.url = offered["url"].toString();
        }
    }
    // Files that nobody knows leave the index here, which puts them into the archive instead.
    m_indexedFiles.removeIf([](const auto& file) { return file->url.isEmpty(); });
    writePackArchive();
}

void ModrinthPackExportTask::writePackArchive()
{
    // The same map supplies the index and the paths to exclude, so a listed file is not packed a
    // second time.
    buildZip({{"modrinth.index.json", generateIndex()}}, m_indexedFiles.keys());
}

QByteArray ModrinthPackExportTask::generateIndex() const
{
    QJsonObject dependencies;
    if (!m_gameVersion.isEmpty())
        dependencies["minecraft"] = m_gameVersion;
    // Uses the keys of the table with which `ModrinthIndex::load` recognises loaders, so an
    // exported pack can be imported again.
    for (const auto& [loader, version] : m_loaders)
        dependencies[loader->modrinthKey] = version;
    QJsonArray files;
    for (auto file = m_indexedFiles.begin(); file != m_indexedFiles.end(); ++file)
        files += describe(file.key(), file.value());

    QJsonObject index{
        {"formatVersion", 1},     {"game", "minecraft"},          {"name", m_name},
        {"versionId", m_version}, {"dependencies", dependencies}, {"files", files},
    };
    if (!m_summary.isEmpty())
        index["summary"] = m_summary;
    return QJsonDocument(index).toJson(QJsonDocument::Compact);
}

QJsonObject ModrinthPackExportTask::describe(const QString& path, const IndexedFile& file) const
{
    // With `m_optionalFiles`, "mods/a.jar.disabled" is listed as "mods/a.jar" and is optional.
    // Without it, the file keeps its disabled name and is required, so it arrives disabled.
    const bool isOptional = m_optionalFiles && isDisabledName(path);
    const QString need = isOptional ? "optional" : "required";
    return {
        {"path", isOptional ? enabledName(path) : path},
        {"env",
         QJsonObject{{"client", need}, {"server", file.side == ModPlatform::Side::Client ? "unsupported" : need}}},
        {"downloads", QJsonArray{file.url}},
        {"hashes", QJsonObject{{"sha1", file.sha1}, {"sha512", file.sha512}}},
        {"fileSize", file.size},
    };
}
