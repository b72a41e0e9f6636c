// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/ModPlatforms.h"

#include "core/Json.h"
#include "formats/MurmurHash2.h"
#include "kit/HttpServer.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QUrlQuery>

namespace {

using Files = QMap<QString, QByteArray>;

const QString curseForgeHost = "127.0.0.1";
const QString modrinthHost = "localhost";

/// A request, taken apart as the services do it.
struct Question
{
    explicit Question(const HttpRequest& request)
        : isPost(request.method == "POST"), body(QJsonDocument::fromJson(request.body).object())
    {
        const QByteArray address = request.target.split('?').first();
        for (const QByteArray& part : address.split('/').mid(2)) // without "/v1"
            path.append(QUrl::fromPercentEncoding(part));
        // In a query "+" is a blank.
        query.setQuery(QString(request.target.mid(address.size() + 1)).replace('+', "%20"));
    }

    QString text(const QString& name) const { return query.queryItemValue(name, QUrl::FullyDecoded); }
    int number(const QString& name, int otherwise) const
    {
        return query.hasQueryItem(name) ? text(name).toInt() : otherwise;
    }
    QJsonArray array(const QString& name) const { return QJsonDocument::fromJson(text(name).toUtf8()).array(); }

    bool isPost;
    QStringList path;
    QUrlQuery query;
    QJsonObject body;
};

Answer json(const QJsonDocument& document)
{
    return Answer(document.toJson(QJsonDocument::Compact)).with("Content-Type", "application/json");
}

QStringList texts(const QJsonValue& array)
{
    return array.toVariant().toStringList();
}

QStringList words(const QString& text)
{
    return text.split(' ', Qt::SkipEmptyParts);
}

QJsonArray toArray(const QList<QJsonObject>& objects)
{
    QJsonArray array;
    for (const QJsonObject& object : objects)
        array.append(object);
    return array;
}

bool overlap(const QStringList& some, const QStringList& others)
{
    return std::any_of(some.begin(), some.end(), [&](const QString& text) { return others.contains(text); });
}

template <typename Predicate>
QList<QJsonObject> selected(const QList<QJsonObject>& objects, Predicate predicate)
{
    QList<QJsonObject> some;
    std::copy_if(objects.begin(), objects.end(), std::back_inserter(some), predicate);
    return some;
}

/// Those whose member has one of the values.
QList<QJsonObject> withAny(const QList<QJsonObject>& objects, const QString& member, const QStringList& values)
{
    return selected(objects,
                    [&](const QJsonObject& object) { return values.contains(object[member].toVariant().toString()); });
}

/// The largest number, the latest date or the last name first.
void sortDown(QList<QJsonObject>& objects, const QString& member)
{
    std::stable_sort(objects.begin(), objects.end(), [&](const QJsonObject& one, const QJsonObject& other) {
        const QJsonValue value = one[member];
        return value.isDouble() ? value.toDouble() > other[member].toDouble()
                                : value.toString() > other[member].toString();
    });
}

/// Whether each of the words stands somewhere.
bool mentions(const QJsonObject& project, const QString& text)
{
    QString description;
    for (const char* member : {"name", "title", "slug", "summary", "description"})
        description += project[member].toString() + '\n';
    const QStringList all = words(text);
    return std::all_of(all.begin(), all.end(),
                       [&](const QString& word) { return description.contains(word, Qt::CaseInsensitive); });
}

QString digest(const QByteArray& content, QCryptographicHash::Algorithm algorithm)
{
    return QCryptographicHash::hash(content, algorithm).toHex();
}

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
    return Murmur2::hash(reader, 4096, [](quint8 byte) { return QByteArray("\t\n\r ").contains(char(byte)); });
}

/// The loaders of each file.
QList<QStringList> loadersOfFiles(const OfferedVersion& version)
{
    QList<QStringList> groups;
    for (const QString& group : version.loaders.split(", "))
        groups.append(words(group));
    return groups;
}

/// What the words in the table are to the services.
struct Relation
{
    int curseForge;
    QString modrinth;
};

Relation relationOf(const QString& relation)
{
    static const QMap<QString, Relation> relations = {
        {"needs", {3, "required"}}, {"wants", {2, "optional"}}, {"breaks", {5, "incompatible"}}};
    return relations[relation.section(' ', 0, 0)];
}

/// What both services have in common: a home, from which they serve files, pictures and pages.
class Service
{
protected:
    Service(HttpServer& server, const QString& host, const QList<OfferedProject>& projects)
        : m_offered(projects), m_server(server), m_home(server.url("/", host))
    {
    }

    /// Returns the address.
    QString offer(const QString& path, const Answer& answer)
    {
        const QByteArray encoded = QUrl::toPercentEncoding(path, "/");
        m_server.on(encoded, answer);
        return m_home.resolved(QUrl::fromEncoded(encoded)).toString(QUrl::FullyEncoded);
    }

    QString offerPicture(const OfferedProject& project)
    {
        return offer("/pictures/" + project.slug + ".png", Answer(drawPicture(project.slug)));
    }

    QString offerPage(const QString& path, const OfferedProject& project)
    {
        const QString page = QString("<!DOCTYPE html><title>%1</title><h1>%1</h1><p>%2</p>")
                                 .arg(project.title.toHtmlEscaped(), project.summary.toHtmlEscaped());
        return offer(path, Answer(page.toUtf8()).with("Content-Type", "text/html; charset=utf-8"));
    }

    const OfferedProject& projectCalled(const QString& slug) const
    {
        const auto found = std::find_if(m_offered.begin(), m_offered.end(),
                                        [&](const OfferedProject& project) { return project.slug == slug; });
        if (found == m_offered.end())
            qFatal("No project is called %s", qPrintable(slug));
        return *found;
    }

    const QList<OfferedProject> m_offered;

private:
    HttpServer& m_server;
    const QUrl m_home;
};

class CurseForge : Service
{
public:
    CurseForge(HttpServer& server, const QList<OfferedProject>& projects, const Files& files);

    Answer answer(const HttpRequest& request) const;

private:
    QJsonObject describe(const OfferedProject& project);
    QJsonObject describeFile(const OfferedProject& project, const OfferedVersion& version, const QStringList& loaders,
                             const QByteArray& content, int id);

    Answer answerOf(const QJsonObject& project, const Question& question) const;
    Answer search(const Question& question) const;
    Answer matches(const QStringList& fingerprints) const;
    Answer categories(int classId) const;

    QList<QJsonObject> m_projects;
    QList<QJsonObject> m_files; ///< of each project the newest first
};

const QMap<QString, int> classIds = {{"mod", 6}, {"resourcepack", 12}, {"shader", 6552}, {"datapack", 6945}};
const QStringList loaderNames = {"", "Forge", "Cauldron", "LiteLoader", "Fabric", "Quilt", "NeoForge"};

QString pagePath(const OfferedProject& project)
{
    return "/minecraft/mc-mods/" + project.slug;
}

int categoryId(const OfferedProject& project)
{
    const QStringList names = {"Adventure", "Challenge", "Decoration", "Library", "Realistic", "Simple", "Technology"};
    return classIds[project.kind] * 10 + int(names.indexOf(project.category));
}

/// Loaders come as numbers, of which 0 is any.
bool fits(const QJsonObject& file, const QString& game, const QStringList& loaders)
{
    const QStringList fitsTo = texts(file["gameVersions"]);
    return (game.isEmpty() || fitsTo.contains(game)) &&
           (loaders.isEmpty() || std::any_of(loaders.begin(), loaders.end(), [&](const QString& loader) {
                return loader.toInt() == 0 || fitsTo.contains(loaderNames.value(loader.toInt()));
            }));
}

/// Nearly every answer lies in an object.
Answer data(const QJsonValue& value)
{
    return json(QJsonDocument(QJsonObject{{"data", value}}));
}

/// The part of the list that was asked for.
Answer page(const QList<QJsonObject>& all, const Question& question)
{
    const int index = question.number("index", 0);
    const int size = question.number("pageSize", 50);
    const QList<QJsonObject> some = all.mid(index, size);
    const QJsonObject pagination{
        {"index", index}, {"pageSize", size}, {"resultCount", some.size()}, {"totalCount", all.size()}};
    return json(QJsonDocument(QJsonObject{{"data", toArray(some)}, {"pagination", pagination}}));
}

CurseForge::CurseForge(HttpServer& server, const QList<OfferedProject>& projects, const Files& files)
    : Service(server, curseForgeHost, projects)
{
    for (const OfferedProject& project : projects) {
        int fileId = project.curseForgeId * 100;
        if (fileId == 0)
            continue;
        for (const OfferedVersion& version : project.versions) {
            for (const QStringList& loaders : loadersOfFiles(version))
                m_files.prepend(
                    describeFile(project, version, loaders, files[fileName(project, version, loaders)], ++fileId));
        }
        m_projects.append(describe(project));
    }
}

QJsonObject CurseForge::describeFile(const OfferedProject& project, const OfferedVersion& version,
                                     const QStringList& loaders, const QByteArray& content, int id)
{
    QStringList fitsTo = words(version.games);
    for (const QString& name : loaderNames) {
        if (loaders.contains(name.toLower()))
            fitsTo.append(name);
    }
    if (!project.is(OfferedProject::OnlyForServers))
        fitsTo.append("Client");
    if (!project.is(OfferedProject::OnlyForClients))
        fitsTo.append("Server");

    QJsonArray dependencies;
    for (const QString& relation : version.relations)
        dependencies.append(QJsonObject{{"modId", projectCalled(relation.section(' ', 1, 1)).curseForgeId},
                                        {"relationType", relationOf(relation).curseForge}});

    const QString name = fileName(project, version, loaders);
    const QString number = QString::number(id);
    const QString address = offer("/files/" + number + '/' + name, Answer(content));
    // For players who fetch it by hand.
    offer(pagePath(project) + "/download/" + number,
          Answer(content).with("Content-Disposition", "attachment; filename=\"" + name.toLatin1() + '"'));
    const QJsonArray hashes{QJsonObject{{"value", digest(content, QCryptographicHash::Sha1)}, {"algo", 1}},
                            QJsonObject{{"value", digest(content, QCryptographicHash::Md5)}, {"algo", 2}}};
    return {{"id", id},
            {"gameId", 432},
            {"modId", project.curseForgeId},
            {"isAvailable", true},
            {"displayName", project.title + ' ' + version.number},
            {"fileName", name},
            {"releaseType", 1 + QStringList{"release", "beta", "alpha"}.indexOf(version.type)},
            {"fileStatus", 4},
            {"hashes", hashes},
            {"fileDate", version.date},
            {"fileLength", content.size()},
            {"downloadCount", id % 100 * 1000},
            {"downloadUrl", project.is(OfferedProject::Unshared) ? QJsonValue() : address},
            {"gameVersions", QJsonArray::fromStringList(fitsTo)},
            {"dependencies", dependencies.isEmpty() ? QJsonValue(QJsonValue::Undefined) : dependencies},
            {"fileFingerprint", qint64(fingerprint(content))}};
}

QJsonObject CurseForge::describe(const OfferedProject& project)
{
    const int id = project.curseForgeId;
    const bool isBare = project.is(OfferedProject::Bare);
    const QString picture = offerPicture(project);
    offerPage("/projects/" + QString::number(id), project);

    QJsonObject links{{"websiteUrl", offerPage(pagePath(project), project)}, {"wikiUrl", ""}, {"sourceUrl", {}}};
    if (!isBare)
        links.insert("issuesUrl", "https://issues.example.org/" + project.slug + '/');
    const QJsonObject logo{{"id", id},
                           {"modId", id},
                           {"title", project.slug + ".png"},
                           {"thumbnailUrl", project.kind == "mod" ? picture : ""},
                           {"url", picture}};
    const QJsonObject author{{"id", 77}, {"name", "Robin"}, {"url", "https://people.example.org/robin"}};
    const int classId = classIds[project.kind];
    const QJsonObject category{
        {"id", categoryId(project)}, {"gameId", 432}, {"name", project.category}, {"classId", classId}};
    return {{"id", id},
            {"gameId", 432},
            {"name", project.title},
            {"slug", project.slug},
            {"links", links},
            {"summary", project.summary},
            {"status", 4},
            {"downloadCount", 1'000'000 - 1000 * m_projects.size()},
            {"isFeatured", false},
            {"categories", QJsonArray{category}},
            {"classId", classId},
            {"authors", isBare ? QJsonArray() : QJsonArray{author}},
            {"logo", isBare ? QJsonValue() : logo},
            {"latestFiles", QJsonArray{m_files.first()}},
            {"dateModified", m_files.first()["fileDate"]},
            {"allowModDistribution", !project.is(OfferedProject::Unshared)}};
}

Answer CurseForge::answer(const HttpRequest& request) const
{
    if (request.header("x-api-key") != ModPlatforms::curseForgeKey)
        return Answer(403, "Forbidden");

    const Question question(request);
    const QString address = question.path.join('/');
    if (address == "categories")
        return categories(question.number("classId", 0));
    if (address == "fingerprints")
        return matches(texts(question.body["fingerprints"]));
    if (address == "mods/files")
        return data(toArray(withAny(m_files, "id", texts(question.body["fileIds"]))));
    if (address == "mods")
        return data(toArray(withAny(m_projects, "id", texts(question.body["modIds"]))));
    if (address == "mods/search")
        return search(question);

    const QList<QJsonObject> projects = withAny(m_projects, "id", {question.path.value(1)});
    return projects.isEmpty() ? Answer(404) : answerOf(projects.first(), question);
}

/// "mods/ID/..."
Answer CurseForge::answerOf(const QJsonObject& project, const Question& question) const
{
    const QString subject = question.path.value(2);
    if (subject.isEmpty())
        return data(project);
    if (subject == "description")
        return data("<h2>What it does</h2><p>" + project["summary"].toString().toHtmlEscaped() + "</p>");
    if (subject != "files")
        return Answer(404);

    const QList<QJsonObject> files = selected(m_files, [&](const QJsonObject& file) {
        return file["modId"] == project["id"] &&
               fits(file, question.text("gameVersion"), {question.text("modLoaderType")});
    });
    if (question.path.size() == 3)
        return page(files, question);
    const QList<QJsonObject> wanted = withAny(files, "id", {question.path[3]});
    if (wanted.isEmpty())
        return Answer(404);
    if (question.path.size() == 4)
        return data(wanted.first());
    return data("<ul><li>Works with " + wanted.first()["gameVersions"][0].toString() + "</li></ul>");
}

Answer CurseForge::search(const Question& question) const
{
    static const QMap<int, QString> sortKeys = {{3, "dateModified"}, {4, "name"}};
    const QStringList loaders = texts(question.array("modLoaderTypes"));
    const QStringList categories = texts(question.array("categoryIds"));

    QList<QJsonObject> found = selected(m_projects, [&](const QJsonObject& project) {
        return project["classId"] == question.number("classId", 6) &&
               mentions(project, question.text("searchFilter")) &&
               (categories.isEmpty() || categories.contains(project["categories"][0]["id"].toVariant().toString())) &&
               std::any_of(m_files.begin(), m_files.end(), [&](const QJsonObject& file) {
                   return file["modId"] == project["id"] && fits(file, question.text("gameVersion"), loaders);
               });
    });
    sortDown(found, sortKeys.value(question.number("sortField", 0), "downloadCount"));
    return page(found, question);
}

Answer CurseForge::matches(const QStringList& fingerprints) const
{
    QJsonArray matches;
    QJsonArray matched;
    for (const QJsonObject& file : withAny(m_files, "fileFingerprint", fingerprints)) {
        matches.append(QJsonObject{{"id", file["modId"]}, {"file", file}, {"latestFiles", QJsonArray{file}}});
        matched.append(file["fileFingerprint"]);
    }
    return data(QJsonObject{{"isCacheBuilt", true},
                            {"exactMatches", matches},
                            {"exactFingerprints", matched},
                            {"partialMatches", QJsonArray()},
                            {"unmatchedFingerprints", QJsonValue()}});
}

Answer CurseForge::categories(int classId) const
{
    QMap<int, QJsonValue> categories;
    for (const QJsonObject& project : m_projects) {
        const QJsonValue category = project["categories"][0];
        if (category["classId"] == classId)
            categories.insert(category["id"].toInt(), category);
    }
    QJsonArray array;
    for (const QJsonValue& category : categories)
        array.append(category);
    return data(array);
}

class Modrinth : Service
{
public:
    Modrinth(HttpServer& server, const QList<OfferedProject>& projects, const Files& files);

    Answer answer(const HttpRequest& request) const;

private:
    QJsonObject describe(const OfferedProject& project);
    QJsonObject describeVersion(const OfferedProject& project, const OfferedVersion& version, const Files& files);

    Answer answerByHash(const Question& question) const;
    Answer search(const Question& question) const;
    Answer categories() const;

    QList<QJsonObject> versionWithFile(const QString& algorithm, const QString& hash) const;
    QList<QJsonObject> versionsOf(const QJsonValue& projectId, const QStringList& games,
                                  const QStringList& loaders) const;

    QList<QJsonObject> m_projects;
    QList<QJsonObject> m_versions; ///< of each project the newest first
};

QString versionId(const OfferedProject& project, const QString& number)
{
    const auto version = std::find_if(project.versions.begin(), project.versions.end(),
                                      [&](const OfferedVersion& one) { return one.number == number; });
    return project.modrinthId.left(6) + QString::number(10 + (version - project.versions.begin()));
}

QString licenseOf(const OfferedProject& project)
{
    return project.is(OfferedProject::ClosedSource) ? "LicenseRef-All-Rights-Reserved" : "MIT";
}

Answer sayJson(const QJsonObject& object)
{
    return json(QJsonDocument(object));
}

Answer sayJson(const QList<QJsonObject>& objects)
{
    return json(QJsonDocument(toArray(objects)));
}

Answer firstOf(const QList<QJsonObject>& objects)
{
    return objects.isEmpty()
               ? Answer(404, R"({"error":"not_found","description":"the requested route does not exist"})")
               : sayJson(objects.first());
}

Modrinth::Modrinth(HttpServer& server, const QList<OfferedProject>& projects, const Files& files)
    : Service(server, modrinthHost, projects)
{
    for (const OfferedProject& project : projects) {
        if (project.modrinthId.isEmpty())
            continue;
        for (const OfferedVersion& version : project.versions)
            m_versions.prepend(describeVersion(project, version, files));
        m_projects.append(describe(project));
    }
}

QJsonObject Modrinth::describeVersion(const OfferedProject& project, const OfferedVersion& version, const Files& files)
{
    const QString id = versionId(project, version.number);
    QJsonArray itsFiles;
    for (const QStringList& loaders : loadersOfFiles(version)) {
        const QString name = fileName(project, version, loaders);
        const QByteArray content = files[name];
        const QJsonObject hashes{{"sha1", digest(content, QCryptographicHash::Sha1)},
                                 {"sha512", digest(content, QCryptographicHash::Sha512)}};
        itsFiles.append(
            QJsonObject{{"hashes", hashes},
                        {"url", offer("/data/" + project.modrinthId + "/versions/" + id + '/' + name, Answer(content))},
                        {"filename", name},
                        {"primary", itsFiles.isEmpty()},
                        {"size", content.size()},
                        {"file_type", {}}});
    }

    QJsonArray dependencies;
    for (const QString& relation : version.relations) {
        const OfferedProject& other = projectCalled(relation.section(' ', 1, 1));
        const QString number = relation.section(' ', 2, 2);
        dependencies.append(QJsonObject{{"project_id", number.isEmpty() ? other.modrinthId : QJsonValue()},
                                        {"version_id", number.isEmpty() ? QJsonValue() : versionId(other, number)},
                                        {"file_name", {}},
                                        {"dependency_type", relationOf(relation).modrinth}});
    }

    const QStringList loaders = words(QString(version.loaders).remove(','));
    return {{"id", id},
            {"project_id", project.modrinthId},
            {"author_id", "RobinRob"},
            {"featured", false},
            {"name", project.title + ' ' + version.number},
            {"version_number", version.number},
            {"changelog", "- Works with **" + words(version.games).first() + "**"},
            {"date_published", version.date},
            {"downloads", 1000},
            {"version_type", version.type},
            {"status", "listed"},
            {"files", itsFiles},
            {"dependencies", dependencies},
            {"game_versions", QJsonArray::fromStringList(words(version.games))},
            {"loaders", loaders.isEmpty() ? QJsonArray{"minecraft"} : QJsonArray::fromStringList(loaders)}};
}

QJsonObject Modrinth::describe(const OfferedProject& project)
{
    QStringList games;
    QStringList loaders;
    QStringList ids;
    for (const QJsonObject& version : versionsOf(project.modrinthId, {}, {})) {
        games += texts(version["game_versions"]);
        loaders += texts(version["loaders"]);
        ids += version["id"].toString();
    }
    games.removeDuplicates();
    loaders.removeDuplicates();

    offerPage("/mod/" + project.slug, project);
    offerPage("/mod/" + project.modrinthId, project);
    const QJsonObject donation{{"id", "ko-fi"}, {"platform", "Ko-fi"}, {"url", "https://donations.example.org/robin"}};
    QJsonObject object{{"id", project.modrinthId},
                       {"slug", project.slug},
                       {"project_type", project.kind},
                       {"team", "TeamRobi"},
                       {"title", project.title},
                       {"description", project.summary},
                       {"body", "## What it does\n\n" + project.summary + "<br>\nIt is *small*."},
                       {"published", project.versions.first().date},
                       {"updated", project.versions.last().date},
                       {"status", "approved"},
                       {"license", QJsonObject{{"id", licenseOf(project)}, {"name", ""}, {"url", {}}}},
                       {"client_side", project.is(OfferedProject::OnlyForServers) ? "unsupported" : "required"},
                       {"server_side", project.is(OfferedProject::OnlyForClients) ? "unsupported" : "required"},
                       {"downloads", 1'000'000 - 1000 * m_projects.size()},
                       {"followers", 100 + 10 * m_projects.size()},
                       {"categories", QJsonArray{project.category.toLower()}},
                       {"game_versions", QJsonArray::fromStringList(games)},
                       {"loaders", QJsonArray::fromStringList(loaders)},
                       {"versions", QJsonArray::fromStringList(ids)},
                       {"icon_url", {}},
                       {"issues_url", {}},
                       {"source_url", {}},
                       {"wiki_url", {}},
                       {"discord_url", {}}};
    if (!project.is(OfferedProject::Bare)) {
        object["icon_url"] = offerPicture(project);
        object["issues_url"] = "https://issues.example.org/" + project.slug + '/';
        object["donation_urls"] = QJsonArray{donation};
    }
    return object;
}

Answer Modrinth::answer(const HttpRequest& request) const
{
    const Question question(request);
    const QStringList& path = question.path;
    if (path[0] == "search")
        return search(question);
    if (path[0] == "tag")
        return categories();
    if (path[0] == "projects")
        return sayJson(withAny(m_projects, "id", texts(question.array("ids"))));
    if (path[0] == "version")
        return firstOf(withAny(m_versions, "id", {path.value(1)}));
    if (path[0].startsWith("version_file"))
        return answerByHash(question);
    if (path[0] != "project")
        return firstOf({});

    const QList<QJsonObject> project =
        withAny(m_projects, "id", {path.value(1)}) + withAny(m_projects, "slug", {path.value(1)});
    if (path.size() == 2 || project.isEmpty())
        return firstOf(project);
    QList<QJsonObject> versions =
        versionsOf(project.first()["id"], texts(question.array("game_versions")), texts(question.array("loaders")));
    if (question.text("include_changelog") == "false") {
        for (QJsonObject& version : versions)
            version.remove("changelog");
    }
    return sayJson(versions);
}

/// One or many files, the versions that they belong to or the newest ones of their projects.
Answer Modrinth::answerByHash(const Question& question) const
{
    const QJsonObject& body = question.body;
    const auto find = [&](const QString& algorithm, const QString& hash) {
        const QList<QJsonObject> owner = versionWithFile(algorithm, hash);
        if (owner.isEmpty() || question.path.last() != "update")
            return owner;
        return versionsOf(owner.first()["project_id"], texts(body["game_versions"]), texts(body["loaders"]));
    };
    if (question.path[0] == "version_file")
        return firstOf(find(question.text("algorithm"), question.path.value(1)));

    QJsonObject found;
    for (const QString& hash : texts(body["hashes"])) {
        if (const QList<QJsonObject> versions = find(body["algorithm"].toString(), hash); !versions.isEmpty())
            found.insert(hash, versions.first());
    }
    return sayJson(found);
}

QList<QJsonObject> Modrinth::versionWithFile(const QString& algorithm, const QString& hash) const
{
    return selected(m_versions, [&](const QJsonObject& version) {
        const QJsonArray files = version["files"].toArray();
        return std::any_of(files.begin(), files.end(),
                           [&](const QJsonValue& file) { return file["hashes"][algorithm] == hash; });
    });
}

/// Without a filter where a list is empty.
QList<QJsonObject> Modrinth::versionsOf(const QJsonValue& projectId, const QStringList& games,
                                        const QStringList& loaders) const
{
    return selected(m_versions, [&](const QJsonObject& version) {
        return version["project_id"] == projectId &&
               (games.isEmpty() || overlap(games, texts(version["game_versions"]))) &&
               (loaders.isEmpty() || overlap(loaders, texts(version["loaders"])));
    });
}

/// What a search can ask for: "categories:fabric", "versions:1.20.1" and so on.
QStringList facetsOf(const QJsonObject& project)
{
    QStringList facets = {"open_source:" + QVariant(project["license"]["id"] == "MIT").toString()};
    for (const char* member : {"project_type", "client_side", "server_side"})
        facets.append(QString("%1:%2").arg(member, project[member].toString()));
    for (const QString& category : texts(project["categories"]) + texts(project["loaders"]))
        facets.append("categories:" + category);
    for (const QString& game : texts(project["game_versions"]))
        facets.append("versions:" + game);
    return facets;
}

/// Other members than the project itself has.
QJsonObject hitOf(const QJsonObject& project)
{
    QJsonObject hit{
        {"project_id", project["id"]},
        {"author", "Robin"},
        {"categories", QJsonArray::fromStringList(texts(project["categories"]) + texts(project["loaders"]))},
        {"versions", project["game_versions"]},
        {"follows", project["followers"]},
        {"date_created", project["published"]},
        {"date_modified", project["updated"]},
        {"license", project["license"]["id"]}};
    for (const char* same :
         {"project_type", "slug", "title", "description", "downloads", "icon_url", "client_side", "server_side"})
        hit.insert(same, project[same]);
    return hit;
}

Answer Modrinth::search(const Question& question) const
{
    static const QMap<QString, QString> sortKeys = {
        {"follows", "followers"}, {"newest", "published"}, {"updated", "updated"}};
    const QJsonArray groups = question.array("facets");
    QList<QJsonObject> found = selected(m_projects, [&](const QJsonObject& project) {
        const QStringList facets = facetsOf(project);
        return mentions(project, question.text("query")) &&
               std::all_of(groups.begin(), groups.end(),
                           [&](const QJsonValue& group) { return overlap(texts(group), facets); });
    });
    sortDown(found, sortKeys.value(question.text("index"), "downloads"));

    const int offset = question.number("offset", 0);
    const int limit = question.number("limit", 10);
    QJsonArray hits;
    for (const QJsonObject& project : found.mid(offset, limit))
        hits.append(hitOf(project));
    return sayJson({{"hits", hits}, {"offset", offset}, {"limit", limit}, {"total_hits", found.size()}});
}

Answer Modrinth::categories() const
{
    QMap<QString, QJsonObject> categories;
    for (const QJsonObject& project : m_projects) {
        const QString name = project["categories"][0].toString();
        const QString kind = project["project_type"].toString();
        categories.insert(kind + name,
                          {{"icon", "<svg/>"}, {"name", name}, {"project_type", kind}, {"header", "categories"}});
    }
    return sayJson(categories.values());
}

} // namespace

ModPlatforms::ModPlatforms(HttpServer& server)
{
    const QList<OfferedProject> projects = offeredProjects();
    for (const OfferedProject& project : projects) {
        for (const OfferedVersion& version : project.versions) {
            for (const QStringList& loaders : loadersOfFiles(version))
                m_files.insert(fileName(project, version, loaders), makeFile(project, version, loaders));
        }
    }

    server.answerBelow("/v1/", [curseForge = std::make_shared<CurseForge>(server, projects, m_files)](
                                   const HttpRequest& request) { return curseForge->answer(request); });
    server.answerBelow("/v2/", [modrinth = std::make_shared<Modrinth>(server, projects, m_files)](
                                   const HttpRequest& request) { return modrinth->answer(request); });

    const auto at = [&server](const QString& host, const QByteArray& path) {
        return server.url(path, host).toString();
    };
    m_addresses = {{"flameAPIKey", QString(curseForgeKey)},
                   {"flameAPIBaseURL", at(curseForgeHost, "/v1")},
                   {"flameCDNHost", curseForgeHost},
                   {"flameSiteBaseURL", at(curseForgeHost, "")},
                   {"modrinthProductionURL", at(modrinthHost, "/v2")},
                   {"modrinthCDNHost", modrinthHost},
                   {"modrinthSiteBaseURL", at(modrinthHost, "")}};
}
