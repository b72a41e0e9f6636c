// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/ModrinthService.h"

#include <QJsonDocument>

namespace {

// Turns the offered projects into Modrinth's JSON documents once, in the constructor, and
// afterwards answers requests by filtering these lists. Versions are described before their
// project, whose document sums up their IDs, games and loaders. `answer()` chooses by the first
// part of the path between search, categories, lookups by ID, lookups by file hash and the
// versions of a project. Newer versions stand in front of older ones, and the lookups that want
// the newest version rely on that.
const QMap<QString, QString> dependencyTypes = {{"needs", "required"},
                                                {"wants", "optional"},
                                                {"breaks", "incompatible"},
                                                {"includes", "embedded"},
                                                {"offers", "embedded"}};

} // namespace

// The ID is made of the project's first six characters and the version's position plus 10: the
// third version of "AbCdEfGh" is "AbCdEf12". Starting at 10 keeps the number at two digits for up
// to 90 versions. It depends on nothing but the project's data, so a dependency can name a version
// that is not described yet. Inserting a version before others changes their IDs.
QString ModrinthService::versionId(const OfferedProject& project, const QString& number)
{
    const auto version = std::find_if(project.versions.begin(), project.versions.end(),
                                      [&](const OfferedVersion& one) { return one.number == number; });
    return project.modrinthId.left(6) + QString::number(10 + (version - project.versions.begin()));
}

// Tests that ask for a path get the one under which `describe()` offers the file, as both come
// from here. For example: "/data/AbCdEfGh/versions/AbCdEf12/a.jar".
QString ModrinthService::pathOf(const OfferedProject& project, const OfferedVersion& version, const OfferedFile& file)
{
    return "/data/" + project.modrinthId + "/versions/" + versionId(project, version.number) + '/' + file.name;
}

ModrinthService::ModrinthService(HttpServer& server, const QJsonObject& addresses,
                                 const QList<OfferedProject>& projects)
    : PlatformService(server, host, addresses, projects)
{
    // Projects without a Modrinth ID are not on this platform.
    for (const OfferedProject& project : projects) {
        if (project.modrinthId.isEmpty())
            continue;
        // Prepending reverses the project's list, which runs from old to new. It also leaves this
        // project's versions at the front of `m_versions`, where the next call expects them, so
        // nothing may be prepended in between.
        for (const OfferedVersion& version : project.versions)
            m_versions.prepend(describe(project, version));
        m_projects.append(describe(project));
    }
}

QJsonObject ModrinthService::describe(const OfferedProject& project, const OfferedVersion& version)
{
    const QString id = versionId(project, version.number);
    QJsonArray files;
    QStringList loaders;
    for (const OfferedFile& file : version.files) {
        const QJsonObject hashes{{"sha1", digest(file.content, QCryptographicHash::Sha1)},
                                 {"sha512", digest(file.content, QCryptographicHash::Sha512)}};
        // "primary" is worked out before the file is appended, so it is true for the first file
        // and false for the others.
        files.append(QJsonObject{{"hashes", hashes},
                                 {"url", offer(pathOf(project, version, file), Answer(file.content))},
                                 {"filename", file.name},
                                 {"primary", files.isEmpty()},
                                 {"size", file.content.size()},
                                 {"file_type", {}}});
        loaders += file.loaders;
    }

    QJsonArray dependencies;
    // The words of a relation are its type, the other project and, optionally, a version number,
    // as in "needs some-lib 2.0.0".
    for (const QString& relation : version.relations) {
        const OfferedProject& other = projectCalled(words(relation)[1]);
        // A project that is missing on this platform cannot be referred to, so the dependency is
        // dropped.
        if (other.modrinthId.isEmpty())
            continue;
        const QString number = words(relation).value(2);
        QJsonObject dependency{{"project_id", other.modrinthId}, {"version_id", {}}, {"file_name", {}}};
        // A dependency names either a project or one exact version. With a number, the project's
        // ID therefore becomes null and the version's ID takes its place.
        if (!number.isEmpty()) {
            dependency["project_id"] = {};
            dependency["version_id"] = versionId(other, number);
        }
        dependency["dependency_type"] = dependencyTypes[words(relation)[0]];
        dependencies.append(dependency);
    }

    // The changelog names the first game version, so each offered version needs at least one. A
    // version whose files name no loader, such as a resource pack, gets the loader "minecraft".
    return {{"id", id},
            {"project_id", project.modrinthId},
            {"author_id", "RobinRob"},
            {"featured", false},
            {"name", project.title + ' ' + version.number},
            {"version_number", version.number},
            {"changelog", "- Works with **" + words(version.games)[0] + "**\n\n![](" + offerPicture(project) + ')'},
            {"date_published", version.date},
            {"downloads", 1000},
            {"version_type", version.type},
            {"status", "listed"},
            {"files", files},
            {"dependencies", dependencies},
            {"game_versions", QJsonArray::fromStringList(words(version.games))},
            {"loaders", loaders.isEmpty() ? QJsonArray{"minecraft"} : QJsonArray::fromStringList(loaders)}};
}

QJsonObject ModrinthService::describe(const OfferedProject& project)
{
    QStringList ids;
    QStringList games;
    QStringList loaders;
    for (const QJsonObject& version : m_versions.mid(0, project.versions.size())) { // the project's own are in front
        ids += version["id"].toString();
        games += texts(version["game_versions"]);
        loaders += texts(version["loaders"]);
    }
    // Several versions usually share games and loaders, but the project should list each once. The
    // first occurrence stays, so those of the newest version lead.
    games.removeDuplicates();
    loaders.removeDuplicates();

    const QJsonObject category{{"icon", "<svg/>"},
                               {"name", project.category.toLower()},
                               {"project_type", project.kind},
                               {"header", "categories"}};
    // The whole object is compared, so one name used by two kinds of project gives two categories.
    if (!m_categories.contains(category))
        m_categories.append(category);

    // The page can be opened through the slug as well as the ID below "/mod/", whatever the kind
    // of project.
    for (const QString& path : {modrinthPath(project), "/mod/" + project.slug, "/mod/" + project.modrinthId})
        offerPage(path, project);
    const QString license = project.is(OfferedProject::ClosedSource) ? "LicenseRef-All-Rights-Reserved" : "MIT";
    // `m_projects` does not contain this project yet, so its size is the project's position. The
    // first has 1,000,000 downloads and 100 followers, the second 999,000 and 110. The two numbers
    // run in opposite directions, so sorting by one or the other gives visibly different results.
    QJsonObject object{{"id", project.modrinthId},
                       {"slug", project.slug},
                       {"project_type", project.kind},
                       {"team", "TeamRobi"},
                       {"title", project.title},
                       {"description", project.summary},
                       {"body", description(project)},
                       {"published", project.date},
                       {"updated", project.versions.isEmpty() ? project.date : project.versions.last().date},
                       {"status", project.is(OfferedProject::Archived) ? "archived" : "approved"},
                       {"license", QJsonObject{{"id", license}, {"name", ""}, {"url", {}}}},
                       {"client_side", project.is(OfferedProject::OnlyForServers) ? "unsupported" : "required"},
                       {"server_side", project.is(OfferedProject::OnlyForClients) ? "unsupported" : "required"},
                       {"downloads", 1'000'000 - 1000 * m_projects.size()},
                       {"followers", 100 + 10 * m_projects.size()},
                       {"categories", QJsonArray{category["name"]}},
                       {"game_versions", QJsonArray::fromStringList(games)},
                       {"loaders", QJsonArray::fromStringList(loaders)},
                       {"versions", QJsonArray::fromStringList(ids)},
                       {"icon_url", {}},
                       {"issues_url", {}},
                       {"source_url", {}},
                       {"wiki_url", {}},
                       {"discord_url", {}}};
    // A bare project keeps the null links from above and has no member "donation_urls" at all.
    if (!project.is(OfferedProject::Bare)) {
        object["icon_url"] = offerPicture(project);
        object["issues_url"] = "https://issues.example.org/" + project.slug + '/';
        object["donation_urls"] = QJsonArray{
            QJsonObject{{"id", "other"}, {"platform", "Other"}, {"url", "https://donations.example.org/robin"}}};
    }
    if (project.is(OfferedProject::WellLinked)) {
        object["wiki_url"] = "https://wiki.example.org/" + project.slug;
        object["source_url"] = "https://code.example.org/" + project.slug;
        object["discord_url"] = "https://chat.example.org/" + project.slug;
    }
    return object;
}

QString ModrinthService::description(const OfferedProject& project)
{
    QString text = "## What it does\n\n" + project.summary + "<br>\nIt is *small*.";
    if (!project.is(OfferedProject::Bare))
        text += "\n\n![](" + offerPicture(project) + ')';
    // Both values are passed in one call of `arg()`, so a "%2" inside a link's text is not
    // replaced in turn.
    for (const Link& link : linksOf(project))
        text += QString("\n\n[%1](%2)").arg(link.text, link.address);
    return text;
}

Answer ModrinthService::answer(const HttpRequest& request) const
{
    const Question question(request);
    const QString kind = question.path[0];
    const QString id = question.path.value(1);
    if (kind == "search")
        return search(question);
    if (kind == "tag")
        return json(m_categories);
    if (kind == "projects")
        return json(withAny(m_projects, "id", question.list("ids")));
    if (kind == "version")
        return first(withAny(m_versions, "id", {id}));
    if (kind == "version_file" || kind == "version_files")
        return answerByHash(question);

    // What follows "project" may be an ID or a slug. Matches by ID come first and so take
    // precedence.
    const Objects projects = withAny(m_projects, "id", {id}) + withAny(m_projects, "slug", {id});
    // "project/ID" has two parts and gives the document, or 404 when there is none; a longer path
    // asks about the project's versions. The check for an empty list has to come first, as it
    // guards `projects[0]`.
    return projects.isEmpty() || question.path.size() == 2 ? first(projects) : answerOfProject(projects[0], question);
}

/// Answers "project/ID/version".
Answer ModrinthService::answerOfProject(const QJsonObject& project, const Question& question) const
{
    // Filters that the request leaves out arrive as empty lists, which match everything.
    Objects versions = versionsOf(project["id"], question.list("game_versions"), question.list("loaders"));
    if (question.text("include_changelog") == "false") {
        for (QJsonObject& version : versions)
            version.remove("changelog");
    }
    return json(versions);
}

/// Finds the versions that one or many hashed files belong to, or with "update" the newest versions of their projects.
Answer ModrinthService::answerByHash(const Question& question) const
{
    const QJsonObject& body = question.body;
    // Shared by the requests for one hash and for many. The path ends in "update" in both
    // "version_file/HASH/update" and "version_files/update". In that case the file's owner only
    // tells the project, and the result is that project's versions for the wanted games and
    // loaders.
    const auto find = [&](const QString& algorithm, const QString& hash) {
        const Objects owners = versionsWithFile(algorithm, hash);
        if (owners.isEmpty() || question.path.last() != "update")
            return owners;
        return versionsOf(owners[0]["project_id"], texts(body["game_versions"]), texts(body["loaders"]));
    };
    // One hash stands in the path, its algorithm is a parameter, and an unknown hash gives 404.
    if (question.path[0] == "version_file")
        return first(find(question.text("algorithm"), question.path.value(1)));

    // Many hashes come in the body, and the answer maps each to one version. Unknown hashes are
    // left out, so the result may be an empty object but is not an error.
    QJsonObject found;
    for (const QString& hash : texts(body["hashes"])) {
        if (const Objects versions = find(body["algorithm"].toString(), hash); !versions.isEmpty())
            found.insert(hash, versions.first());
    }
    return json(found);
}

PlatformService::Objects ModrinthService::versionsWithFile(const QString& algorithm, const QString& hash) const
{
    // One matching file is enough, so secondary files lead to their version too.
    return selected(m_versions, [&](const QJsonObject& version) {
        const QJsonArray files = version["files"].toArray();
        return std::any_of(files.begin(), files.end(),
                           [&](const QJsonValue& file) { return file["hashes"][algorithm] == hash; });
    });
}

PlatformService::Objects ModrinthService::versionsOf(const QJsonValue& projectId, const QStringList& games,
                                                     const QStringList& loaders) const
{
    // Nothing is sorted here: callers that take the first result as the newest depend on the order
    // of `m_versions`.
    return selected(m_versions, [&](const QJsonObject& version) {
        return version["project_id"] == projectId &&
               (games.isEmpty() || overlap(games, texts(version["game_versions"]))) &&
               (loaders.isEmpty() || overlap(loaders, texts(version["loaders"])));
    });
}

Answer ModrinthService::search(const Question& question) const
{
    // A project matches when it has at least one term of each group.
    const QJsonArray groups = QJsonDocument::fromJson(question.text("facets").toUtf8()).array();
    // The facets [["categories:fabric"], ["versions:1.20", "versions:1.20.1"]] ask for Fabric and
    // either of the two games. Missing or unreadable facets give no groups, and then `all_of` is
    // true for every project.
    Objects found = selected(m_projects, [&](const QJsonObject& project) {
        const QStringList terms = termsFor(project);
        return mentions(project, question.text("query")) &&
               std::all_of(groups.begin(), groups.end(),
                           [&](const QJsonValue& group) { return overlap(texts(group), terms); });
    });
    static const QMap<QString, QString> sortKeys = {
        {"follows", "followers"}, {"newest", "published"}, {"updated", "updated"}};
    // Any other "index", or none, sorts by downloads.
    sortDown(found, sortKeys.value(question.text("index"), "downloads"));

    const int offset = question.number("offset", 0);
    const int limit = question.number("limit", 10);
    QJsonArray hits;
    // `mid()` copes with a page beyond the end. With 25 matches, offset 20 and limit 10 there are
    // 5 hits, while "total_hits" stays 25 so that a client knows when to stop.
    for (const QJsonObject& project : found.mid(offset, limit))
        hits.append(toHit(project));
    return json({{"hits", hits}, {"offset", offset}, {"limit", limit}, {"total_hits", found.size()}});
}

/// The terms that a search can ask for: "categories:fabric", "versions:1.20.1" and so on.
QStringList ModrinthService::termsFor(const QJsonObject& project)
{
    QStringList terms;
    for (const char* member : {"project_type", "client_side", "server_side"})
        terms.append(QString("%1:%2").arg(member, project[member].toString()));
    // Loaders have no prefix of their own: a search asks for them as categories.
    for (const QString& category : texts(project["categories"]) + texts(project["loaders"]))
        terms.append("categories:" + category);
    for (const QString& game : texts(project["game_versions"]))
        terms.append("versions:" + game);
    // "MIT" is the license that `describe()` gives to all projects that are not closed source.
    terms.append(project["license"]["id"] == "MIT" ? "open_source:true" : "open_source:false");
    return terms;
}

/// Search results have other members than the project's own document.
QJsonObject ModrinthService::toHit(const QJsonObject& project)
{
    // Some names change their meaning here: "versions" holds game versions, not version IDs,
    // "categories" includes the loaders, and "license" is just the license's ID.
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
