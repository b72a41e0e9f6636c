// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FlamePackExportTask.h"

#include "core/Json.h"
#include "modpacks/PackLoaders.h"
#include "modplatform/FlameAPI.h"
#include "modplatform/FlameMod.h"
#include "modplatform/Hashing.h"
#include "resources/Mod.h"

#include <QRegularExpression>

using ModPlatform::ResourceProvider;

// Builds a CurseForge pack archive from an instance, as a chain in which each step starts the
// next. Files whose ids are already in their metadata go straight into `m_projectFiles`. The
// others are fingerprinted into `m_pendingFiles`, and only those that the service matches and
// still offers move on to `m_projectFiles`. Entries without a slug then get their project details,
// and the manifest and the HTML list are both generated from that map. A step may therefore run
// only after the earlier ones have finished filling the maps.
FlamePackExportTask::FlamePackExportTask(FlamePackExportOptions&& options)
    : PackExportTask(options.instance, options.output, options.filter), m_options(std::move(options))
{
}

void FlamePackExportTask::executeTask()
{
    setProgress(0, 5);
    // The later steps only insert into these maps, so entries of an earlier run would otherwise
    // end up in this pack.
    m_pendingFiles.clear();
    m_projectFiles.clear();
    PackExportTask::executeTask();
}

void FlamePackExportTask::collectHashes(const QStringList& paths, const QHash<QString, const Mod*>& mods)
{
    // Matches "mods/a.jar" and "mods/a.jar.disabled", but not "mods/a.jar.txt". `\z` is the very
    // end of the text, whereas `$` would also accept a line break after it.
    static const QRegularExpression archive(R"(\.(jar|zip)(\.disabled)?\z)");
    static const QRegularExpression resourcePack(R"(^resourcepacks/.*\.zip(\.disabled)?\z)");
    setProgress(1, 5);
    QList<Task::Ptr> hashers;
    for (const QString& path : paths) {
        const Mod* mod = mods.value(path);
        const auto record = mod ? mod->metadata() : nullptr;
        // Tested first because a resource pack need not have a `Mod`, and the next branch would
        // drop it. It is always fingerprinted, even if it has metadata, and is marked as no mod,
        // which keeps it out of the HTML list. "a.zip.disabled" does not end with ".zip" and so
        // counts as disabled.
        if (path.contains(resourcePack))
            hashers += createHasher({path, path, path.endsWith(".zip"), false});
        else if (!mod || !path.contains(archive))
            continue;
        else if (record && record->provider == ResourceProvider::CurseForge)
            m_projectFiles.insert(path, {record->projectId.toInt(), record->fileId.toInt(), mod->enabled(), true,
                                         record->name, record->slug, mod->authors().join(", ")});
        else
            hashers += createHasher({path, mod->name(), mod->enabled(), true});
    }
    hash(hashers);
}

Task::Ptr FlamePackExportTask::createHasher(const PendingFile& file)
{
    const auto hasher = Hashing::createHasher(m_gameFolder.filePath(file.path), ResourceProvider::CurseForge);
    // The lambda holds a copy of `file`, since the result arrives after the caller's temporary is
    // gone. Files with equal contents have the same fingerprint, so the last result replaces the
    // entry of the others.
    connect(hasher.get(), &Hashing::Hasher::resultsReady, this,
            [this, file](const QString& fingerprint) { m_pendingFiles.insert(fingerprint, file); });
    return hasher;
}

void FlamePackExportTask::makeApiRequest()
{
    // In this case `m_projectFiles` has only entries made from metadata, which got their names
    // there, so both requests can be left out.
    if (m_pendingFiles.isEmpty()) {
        writePackArchive();
        return;
    }
    setStatus(tr("Finding versions for hashes..."));
    setProgress(2, 5);
    QList<uint> fingerprints;
    // The map keys are decimal text, while the request takes numbers.
    for (const QString& fingerprint : m_pendingFiles.keys())
        fingerprints += fingerprint.toUInt();
    const auto request = FlameAPI::matchFingerprints(fingerprints);
    // The closures hold a plain pointer, as a shared one would keep the request alive for as long
    // as they exist. They may only be called while the request lives.
    const auto readAnswer = [this, request = request.get()] {
        readMatches(request->answer());
        getProjectsInfo();
    };
    // An unreadable answer ends the export. After any other failure it goes on with the files
    // known from metadata, and the pending ones stay out of the manifest.
    const auto handleFailure = [this, request = request.get()] {
        if (request->isUnreadable())
            emitFailed(request->failReason());
        else
            getProjectsInfo();
    };
    runStep(request, readAnswer, handleFailure);
}

/// Files that CurseForge does not know are packed into the archive.
void FlamePackExportTask::readMatches(const QJsonDocument& answer)
{
    FlameMod::readMatches(answer, [this](const QString& fingerprint, const QJsonObject& file) {
        // The answer may name a fingerprint that is not pending; returning false reports it as not
        // used.
        const auto pending = m_pendingFiles.constFind(fingerprint);
        if (pending == m_pendingFiles.constEnd())
            return false;
        setStatus(tr("Parsing API response from CurseForge for '%1'...").arg(pending->name));
        // A file that is known but no longer available is not listed in the manifest. The new
        // entry has no name, slug or authors, and the empty slug is what makes `getProjectsInfo()`
        // ask for them.
        if (file["isAvailable"].toBool())
            m_projectFiles.insert(pending->path,
                                  {Json::requireIsType<int>(file, "modId"), Json::requireIsType<int>(file, "id"),
                                   pending->isEnabled, pending->isMod});
        return true;
    });
}

void FlamePackExportTask::getProjectsInfo()
{
    setStatus(tr("Finding project info from CurseForge..."));
    setProgress(3, 5);
    QStringList ids;
    for (const ProjectFile& file : std::as_const(m_projectFiles)) {
        if (file.slug.isEmpty())
            ids += QString::number(file.projectId);
    }
    if (ids.isEmpty()) {
        writePackArchive();
        return;
    }
    const ResourceAPI& api = ResourceAPI::of(ResourceProvider::CurseForge);
    // Ids are not made unique: two files of one project give two equal ids, and so take the
    // request for several projects.
    const auto request = ids.size() == 1 ? api.getProject(ids.first(), true) : api.getProjects(ids);
    runStep(request, [this, request = request.get()] {
        readProjects(ResourceAPI::entriesOf(request->answer()));
        writePackArchive();
    });
}

void FlamePackExportTask::readProjects(const QJsonArray& projects)
{
    for (const QJsonValue& value : projects) {
        ModPlatform::IndexedPack project;
        try {
            FlameMod::loadIndexedPack(project, Json::requireIsType<QJsonObject>(value));
        } catch (const Json::JsonException& e) {
            // One bad entry does not stop the export. Its files stay in the manifest, which needs
            // only their ids, but have no name in the HTML list.
            qDebug() << e.what() << value;
            continue;
        }
        setStatus(tr("Parsing API response from CurseForge for '%1'...").arg(project.name));
        QStringList authors;
        for (const ModPlatform::ProjectAuthor& author : std::as_const(project.authors))
            authors += author.name;
        // Goes through all files without stopping at a match, because several files can belong to
        // the same project.
        for (ProjectFile& file : m_projectFiles) {
            if (file.projectId != project.projectId.toInt())
                continue;
            file.name = project.name;
            file.slug = project.slug;
            file.authors = authors.join(", ");
        }
    }
}

void FlamePackExportTask::writePackArchive()
{
    setProgress(4, 5);
    buildZip({{"manifest.json", generateIndex()}, {"modlist.html", generateHTML()}}, m_projectFiles.keys());
}

QByteArray FlamePackExportTask::generateIndex() const
{
    QJsonObject game{{"modLoaders", generateLoaders()}};
    // The key is left out rather than written empty when no game version is known.
    if (!m_gameVersion.isEmpty())
        game["version"] = m_gameVersion;
    if (m_options.recommendedRam > 0)
        game["recommendedRam"] = m_options.recommendedRam;

    QJsonArray files;
    // With `optionalFiles`, an enabled file is required and a disabled one is not. Without it,
    // every file is written as required, including the disabled ones.
    for (const ProjectFile& file : m_projectFiles)
        files += QJsonObject{{"projectID", file.projectId},
                             {"fileID", file.fileId},
                             {"required", file.isEnabled || !m_options.optionalFiles}};
    const QJsonObject manifest{
        {"manifestType", "minecraftModpack"},
        {"manifestVersion", 1},
        {"name", m_options.name},
        {"version", m_options.version},
        {"author", m_options.author},
        {"overrides", "overrides"},
        {"minecraft", game},
        {"files", files},
    };
    return QJsonDocument(manifest).toJson(QJsonDocument::Compact);
}

/// Only contains the first loader, as a pack can have only one.
QJsonArray FlamePackExportTask::generateLoaders() const
{
    if (m_loaders.isEmpty())
        return {};
    const auto& [loader, version] = m_loaders.first();
    // NeoForge for 1.20.1 has the game version in its id: version 47.1.99 gives the loader's name
    // and "-1.20.1-47.1.99", while 20.4.80 for a later game gives the name and "-20.4.80".
    const bool namesGame = loader->type == ModPlatform::NeoForge && m_gameVersion == "1.20.1";
    const QString id = QString(loader->name) + (namesGame ? "-1.20.1-" : "-") + version;
    return {QJsonObject{{"id", id}, {"primary", true}}};
}

QByteArray FlamePackExportTask::generateHTML() const
{
    QString html = "<ul>";
    for (const ProjectFile& file : m_projectFiles) {
        if (!file.isMod)
            continue;
        const QString url = ModPlatform::getMetaURL(ResourceProvider::CurseForge, file.projectId);
        // Stays empty without authors, so that no bare "(by )" is shown.
        const QString authors = file.authors.isEmpty() ? QString() : QString(" (by %1)").arg(file.authors);
        // The texts come from metadata or the service, so they are escaped; a "<" or "&" in a name
        // would otherwise be read as markup.
        html += QString("<li><a href=\"{url}\">{name}{authors}</a></li>\n")
                    .replace("{name}", file.name.toHtmlEscaped())
                    .replace("{url}", url.toHtmlEscaped())
                    .replace("{authors}", authors.toHtmlEscaped());
    }
    return (html + "</ul>").toUtf8();
}
