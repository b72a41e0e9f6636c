// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/CurseForgeService.h"

#include "formats/MurmurHash2.h"
#include "kit/ModPlatforms.h"

namespace {

const QMap<QString, int> classIds = {
    {"mod", 6}, {"resourcepack", 12}, {"shader", 6552}, {"datapack", 6945}, {"modpack", 4471}};
const QMap<QString, int> relationTypes = {{"wants", 2}, {"needs", 3}, {"breaks", 5}, {"includes", 6}, {"offers", 6}};
/// The index is the loader's number in the API. 0 means any loader.
const QStringList loaderNames = {"", "Forge", "Cauldron", "LiteLoader", "Fabric", "Quilt", "NeoForge"};

quint32 fingerprint(const QByteArray& content)
{
    class BytesReader : public Murmur2::Reader
    {
    public:
        explicit BytesReader(const QByteArray& bytes) : m_bytes(bytes) {}
        int read(char* buffer, int maxCount) override
        {
            const QByteArray piece = m_bytes.mid(m_position, maxCount);
            std::copy(piece.begin(), piece.end(), buffer);
            m_position += piece.size();
            return int(piece.size());
        }
        bool atEnd() override { return m_position == m_bytes.size(); }
        void rewind() override { m_position = 0; }
        void close() override {}

    private:
        const QByteArray m_bytes;
        qsizetype m_position = 0;
    } reader(content);
    return Murmur2::hash(reader, 4096,
                         [](quint8 byte) { return byte == '\t' || byte == '\n' || byte == '\r' || byte == ' '; });
}

} // namespace

int CurseForgeService::fileId(const OfferedProject& project, const QString& fileName)
{
    int id = project.curseForgeId * 100;
    for (const OfferedVersion& version : project.versions) {
        for (const OfferedFile& file : version.files) {
            ++id;
            if (file.name == fileName)
                return id;
        }
    }
    return 0;
}

CurseForgeService::CurseForgeService(HttpServer& server, const QJsonObject& addresses,
                                     const QList<OfferedProject>& projects)
    : PlatformService(server, host, addresses, projects)
{
    for (const OfferedProject& project : projects) {
        if (project.curseForgeId == 0)
            continue;
        for (const OfferedVersion& version : project.versions) {
            for (const OfferedFile& file : version.files)
                m_files.prepend(describe(project, version, file));
        }
        m_projects.append(describe(project));
    }
}

QJsonObject CurseForgeService::describe(const OfferedProject& project, const OfferedVersion& version,
                                        const OfferedFile& file)
{
    QStringList fitsTo = words(version.games);
    for (const QString& name : loaderNames) {
        if (file.loaders.contains(name.toLower()))
            fitsTo.append(name);
    }
    if (!project.is(OfferedProject::OnlyForServers))
        fitsTo.append("Client");
    if (!project.is(OfferedProject::OnlyForClients))
        fitsTo.append("Server");

    QJsonArray dependencies;
    for (const QString& relation : version.relations) {
        if (const int other = projectCalled(words(relation)[1]).curseForgeId)
            dependencies.append(QJsonObject{{"modId", other}, {"relationType", relationTypes[words(relation)[0]]}});
    }

    // Browsers can download every file from the project's page, also those without a "downloadUrl".
    const int id = fileId(project, file.name);
    const QString number = QString::number(id);
    const QString address = offer("/files/" + number + '/' + file.name, Answer(file.content));
    offer(curseForgePath(project) + "/download/" + number,
          Answer(file.content).with("Content-Disposition", "attachment; filename=\"" + file.name.toLatin1() + '"'));

    const QJsonArray hashes{QJsonObject{{"value", digest(file.content, QCryptographicHash::Sha1)}, {"algo", 1}},
                            QJsonObject{{"value", digest(file.content, QCryptographicHash::Md5)}, {"algo", 2}}};
    return {{"id", id},
            {"gameId", 432},
            {"modId", project.curseForgeId},
            {"isAvailable", true},
            {"displayName", project.title + ' ' + version.number},
            {"fileName", file.name},
            {"releaseType", 1 + QStringList{"release", "beta", "alpha"}.indexOf(version.type)},
            {"hashes", hashes},
            {"fileDate", version.date},
            {"fileLength", file.content.size()},
            {"downloadUrl", version.isShared ? address : QJsonValue()},
            {"gameVersions", QJsonArray::fromStringList(fitsTo)},
            {"dependencies", dependencies.isEmpty() ? QJsonValue(QJsonValue::Undefined) : dependencies},
            {"fileFingerprint", qint64(fingerprint(file.content))}};
}

QJsonObject CurseForgeService::describe(const OfferedProject& project)
{
    const int id = project.curseForgeId;
    const bool isBare = project.is(OfferedProject::Bare);
    offerPage("/projects/" + QString::number(id), project);
    offerPage("/projects/" + project.slug, project);
    offerPage(curseForgePath(project), project);
    QJsonObject links{{"websiteUrl", curseForgePage(project)}, {"wikiUrl", ""}, {"sourceUrl", {}}};
    if (!isBare)
        links.insert("issuesUrl", "https://issues.example.org/" + project.slug + '/');
    if (project.is(OfferedProject::WellLinked)) {
        links.insert("wikiUrl", "https://wiki.example.org/" + project.slug);
        links.insert("sourceUrl", "https://code.example.org/" + project.slug);
    }

    const QString picture = offerPicture(project);
    const QJsonObject logo{
        {"title", project.slug + ".png"}, {"thumbnailUrl", project.kind == "mod" ? picture : ""}, {"url", picture}};
    const QJsonObject author{{"id", 77}, {"name", "Robin"}, {"url", "https://people.example.org/robin"}};
    const QJsonArray latestFiles = project.versions.isEmpty() ? QJsonArray() : QJsonArray{m_files.first()};
    return {{"id", id},
            {"gameId", 432},
            {"name", project.title},
            {"slug", project.slug},
            {"links", links},
            {"summary", project.summary},
            {"status", 4},
            {"downloadCount", 1'000'000 - 1000 * m_projects.size()},
            {"categories", QJsonArray{categoryOf(project)}},
            {"classId", classIds[project.kind]},
            {"authors", isBare ? QJsonArray() : QJsonArray{author}},
            {"logo", isBare ? QJsonValue() : logo},
            {"latestFiles", latestFiles},
            {"dateModified", latestFiles.isEmpty() ? project.date : latestFiles[0]["fileDate"]},
            {"allowModDistribution", !project.is(OfferedProject::Unshared)}};
}

/// Each link appears twice: direct, and as a relative link to the site's page that warns of leaving the site.
QString CurseForgeService::description(const QJsonObject& project) const
{
    QString text = "<h2>What it does</h2><p>" + project["summary"].toString().toHtmlEscaped() + "</p>";
    if (project["logo"].isObject())
        text += "<p><img src=\"" + project["logo"]["url"].toString() + "\"></p>";
    for (const Link& link : linksOf(projectCalled(project["slug"].toString()))) {
        const QByteArray target = QUrl::toPercentEncoding(QUrl::toPercentEncoding(link.address));
        text += QString("<p><a href=\"%1\">%3</a> (<a href=\"/linkout?remoteUrl=%2\">with a warning</a>)</p>")
                    .arg(link.address, QString(target), link.text.toHtmlEscaped());
    }
    return text;
}

QJsonObject CurseForgeService::categoryOf(const OfferedProject& project)
{
    const int classId = classIds[project.kind];
    for (const QJsonObject& category : m_categories) {
        if (category["name"] == project.category && category["classId"] == classId)
            return category;
    }
    m_categories.append(
        {{"id", 400 + m_categories.size()}, {"gameId", 432}, {"name", project.category}, {"classId", classId}});
    return m_categories.last();
}

Answer CurseForgeService::answer(const HttpRequest& request) const
{
    if (request.header("x-api-key") != ModPlatforms::curseForgeKey)
        return Answer(403, "Forbidden");

    const Question question(request);
    const QString address = question.path.join('/');
    if (address == "categories")
        return data(withAny(m_categories, "classId", {question.text("classId")}));
    if (address == "fingerprints")
        return matches(texts(question.body["fingerprints"]));
    if (address == "mods")
        return data(withAny(m_projects, "id", texts(question.body["modIds"])));
    if (address == "mods/files")
        return data(withAny(m_files, "id", texts(question.body["fileIds"])));
    if (address == "mods/search")
        return search(question);

    const Objects projects = withAny(m_projects, "id", {question.path.value(1)});
    return projects.isEmpty() ? Answer(404) : answerOfProject(projects.first(), question);
}

/// Answers "mods/ID" and the paths below it.
Answer CurseForgeService::answerOfProject(const QJsonObject& project, const Question& question) const
{
    const QString subject = question.path.value(2);
    if (subject.isEmpty())
        return data(project);
    if (subject == "description")
        return data(description(project));

    const Objects files = selected(m_files, [&](const QJsonObject& file) {
        return file["modId"] == project["id"] &&
               fits(file, question.text("gameVersion"), {question.text("modLoaderType")});
    });
    if (question.path.size() == 3)
        return page(files, question, 2); // the real limit is 50; with 2, a few files fill several pages
    const Objects wanted = withAny(files, "id", {question.path[3]});
    if (wanted.isEmpty())
        return Answer(404);
    if (question.path.size() == 4)
        return data(wanted.first());
    return data("<ul><li>Works with " + wanted.first()["gameVersions"][0].toString() + "</li></ul> <img src=\"" +
                project["logo"]["url"].toString() + "\">");
}

Answer CurseForgeService::search(const Question& question) const
{
    const QStringList loaders = question.list("modLoaderTypes");
    const QStringList categories = question.list("categoryIds");
    const QString game = question.text("gameVersion");
    const bool isForAnyGame = game.isEmpty() && loaders.isEmpty();
    Objects found = selected(m_projects, [&](const QJsonObject& project) {
        return project["classId"] == question.number("classId", 6) &&
               mentions(project, question.text("searchFilter")) &&
               (categories.isEmpty() || categories.contains(project["categories"][0]["id"].toVariant().toString())) &&
               (isForAnyGame || std::any_of(m_files.begin(), m_files.end(), [&](const QJsonObject& file) {
                    return file["modId"] == project["id"] && fits(file, game, loaders);
                }));
    });
    static const QMap<int, QString> sortKeys = {{3, "dateModified"}, {4, "name"}};
    sortDown(found, sortKeys.value(question.number("sortField", 0), "downloadCount"));
    if (question.text("sortOrder") == "asc")
        std::reverse(found.begin(), found.end());
    return page(found, question, 50);
}

bool CurseForgeService::fits(const QJsonObject& file, const QString& game, const QStringList& loaders)
{
    const QStringList fitsTo = texts(file["gameVersions"]);
    return (game.isEmpty() || fitsTo.contains(game)) &&
           (loaders.isEmpty() || std::any_of(loaders.begin(), loaders.end(), [&](const QString& loader) {
                return loader.toInt() == 0 || fitsTo.contains(loaderNames.value(loader.toInt()));
            }));
}

Answer CurseForgeService::matches(const QStringList& fingerprints) const
{
    QJsonArray matches;
    for (const QJsonObject& file : withAny(m_files, "fileFingerprint", fingerprints))
        matches.append(QJsonObject{{"id", file["modId"]}, {"file", file}, {"latestFiles", QJsonArray{file}}});
    return data(QJsonObject{{"isCacheBuilt", true}, {"exactMatches", matches}, {"unmatchedFingerprints", {}}});
}

Answer CurseForgeService::page(const Objects& objects, const Question& question, int most)
{
    const int index = question.number("index", 0);
    const int size = std::min(question.number("pageSize", 50), most);
    const Objects some = objects.mid(index, size);
    const QJsonObject pagination{
        {"index", index}, {"pageSize", size}, {"resultCount", some.size()}, {"totalCount", objects.size()}};
    return json(QJsonObject{{"data", toArray(some)}, {"pagination", pagination}});
}
