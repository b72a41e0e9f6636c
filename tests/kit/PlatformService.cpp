// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/PlatformService.h"

#include "core/Json.h"

// Does the work that both mod platforms have in common: it takes requests apart, registers
// pictures, pages and files with the server, and filters and sorts JSON objects. A derived class
// turns a request into a `Question`, narrows its objects down with helpers such as `withAny` and
// `mentions`, and wraps the result with `json`. Projects refer to each other by slug, which
// `projectCalled` resolves in the list given at construction.
PlatformService::Question::Question(const HttpRequest& request) : body(QJsonDocument::fromJson(request.body).object())
{
    const QByteArray address = request.target.split('?').first();
    // "/v2/project/abc" splits into "", "v2", "project" and "abc", of which the first two are
    // dropped. Decoding comes after splitting, so an encoded slash stays inside its part.
    for (const QByteArray& part : address.split('/').mid(2))
        path.append(QUrl::fromPercentEncoding(part));
    // Without a query, the position is past the end and the result is empty. An encoded plus sign,
    // "%2B", is not affected by the replacement.
    query.setQuery(QString(request.target.mid(address.size() + 1)).replace('+', "%20")); // in a query, "+" is a space
}

int PlatformService::Question::number(const QString& name, int otherwise) const
{
    // The default applies only when the parameter is absent. One that is present but not a number
    // gives 0.
    return query.hasQueryItem(name) ? text(name).toInt() : otherwise;
}

QStringList PlatformService::Question::list(const QString& name) const
{
    // Text that is not a JSON list gives an empty list.
    return texts(QJsonDocument::fromJson(text(name).toUtf8()).array());
}

PlatformService::PlatformService(HttpServer& server, const QString& host, const QJsonObject& addresses,
                                 const QList<OfferedProject>& projects)
    : m_server(server)
    , m_home(server.url("/", host))
    , m_curseForge(addresses["flameSiteBaseURL"].toString())
    , m_formerCurseForge(addresses["flameFormerSiteBaseURL"].toString())
    , m_modrinth(addresses["modrinthSiteBaseURL"].toString())
    , m_offered(projects)
{
}

const OfferedProject& PlatformService::projectCalled(const QString& slug) const
{
    const auto found = std::find_if(m_offered.begin(), m_offered.end(),
                                    [&](const OfferedProject& project) { return project.slug == slug; });
    if (found == m_offered.end())
        qFatal("No project is called %s", qPrintable(slug));
    return *found;
}

QString PlatformService::offer(const QString& path, const Answer& answer)
{
    // The same encoded path is registered and returned, so that both agree: "/files/a b.jar"
    // becomes "/files/a%20b.jar". Slashes are kept as separators.
    const QByteArray encoded = QUrl::toPercentEncoding(path, "/");
    m_server.offer(encoded, [answer] { return answer; });
    return m_home.resolved(QUrl::fromEncoded(encoded)).toString(QUrl::FullyEncoded);
}

QString PlatformService::offerPicture(const OfferedProject& project)
{
    return offer("/pictures/" + project.slug + ".png", Answer(project.picture));
}

void PlatformService::offerPage(const QString& path, const OfferedProject& project)
{
    // Both texts are passed in one call of `arg`, so a "%2" within a title is not taken for a
    // placeholder.
    const QString page = QString("<!DOCTYPE html><title>%1</title><h1>%1</h1><p>%2</p>")
                             .arg(project.title.toHtmlEscaped(), project.summary.toHtmlEscaped());
    offer(path, Answer(page.toUtf8()).with("Content-Type", "text/html; charset=utf-8"));
}

QString PlatformService::curseForgePath(const OfferedProject& project)
{
    static const QMap<QString, QString> folders = {{"mod", "mc-mods"},
                                                   {"resourcepack", "texture-packs"},
                                                   {"shader", "customization"},
                                                   {"datapack", "data-packs"},
                                                   {"modpack", "modpacks"}};
    // A kind that is not in the map gives an empty folder name, so new kinds must be added above.
    return "/minecraft/" + folders[project.kind] + '/' + project.slug;
}

QString PlatformService::modrinthPath(const OfferedProject& project)
{
    // Only shaders have a folder that differs from their kind. A mod is at "/mod/" and its slug.
    return '/' + (project.kind == "shader" ? "shaders" : project.kind) + '/' + project.slug;
}

QList<PlatformService::Link> PlatformService::linksOf(const OfferedProject& project) const
{
    if (project.related.isEmpty())
        return {};
    // A related slug that is not among the offered projects ends the process here.
    const OfferedProject& related = projectCalled(project.related);
    QList<Link> links;
    if (!related.modrinthId.isEmpty())
        links.append({related.title + " on Modrinth", m_modrinth + modrinthPath(related)});
    // An ID of 0 means that the project is not on CurseForge. Otherwise it gets two links, and the
    // former address needs no folder for the kind.
    if (related.curseForgeId != 0) {
        links.append({related.title + " on CurseForge", curseForgePage(related)});
        links.append({related.title + " where it was before", m_formerCurseForge + "/projects/" + related.slug});
    }
    return links;
}

Answer PlatformService::json(const QJsonObject& object)
{
    return Answer(Json::toText(object)).with("Content-Type", "application/json");
}

Answer PlatformService::json(const Objects& objects)
{
    return Answer(QJsonDocument(toArray(objects)).toJson()).with("Content-Type", "application/json");
}

QJsonArray PlatformService::toArray(const Objects& objects)
{
    QJsonArray array;
    for (const QJsonObject& object : objects)
        array.append(object);
    return array;
}

QString PlatformService::digest(const QByteArray& content, QCryptographicHash::Algorithm algorithm)
{
    return QCryptographicHash::hash(content, algorithm).toHex();
}

PlatformService::Objects PlatformService::withAny(const Objects& objects, const QString& member,
                                                  const QStringList& values)
{
    // Going through a variant turns numbers into text, so an ID of 42 matches the value "42". A
    // missing member counts as an empty text.
    return selected(objects,
                    [&](const QJsonObject& object) { return values.contains(object[member].toVariant().toString()); });
}

bool PlatformService::overlap(const QStringList& some, const QStringList& others)
{
    // If either list is empty, the result is false.
    return std::any_of(some.begin(), some.end(), [&](const QString& text) { return others.contains(text); });
}

bool PlatformService::mentions(const QJsonObject& project, const QString& text)
{
    QString description;
    for (const char* member : {"name", "title", "slug", "summary", "description"})
        description += project[member].toString() + '\n';
    const QStringList all = words(text);
    // A text without words matches every project, as an empty search should.
    return std::all_of(all.begin(), all.end(),
                       [&](const QString& word) { return description.contains(word, Qt::CaseInsensitive); });
}

void PlatformService::sortDown(Objects& objects, const QString& member)
{
    // The sort is stable, so objects with equal values keep their order. The comparison must stay
    // strict, because the algorithm requires that equal values compare as false.
    std::stable_sort(objects.begin(), objects.end(), [&](const QJsonObject& one, const QJsonObject& other) {
        const QJsonValue value = one[member];
        // The first value's type decides for both, so a member should have one type in all
        // objects. Dates are compared as text, which is right for ISO dates of the same format.
        return value.isDouble() ? value.toDouble() > other[member].toDouble()
                                : value.toString() > other[member].toString();
    });
}
