// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/SkinServices.h"

#include "core/Json.h"
#include "kit/JsonText.h"

#include <QCryptographicHash>

namespace {

// Imitates the web services that tell a client who a player is and how they look, by registering
// answers at a given `HttpServer`. The constructor publishes Steve's painted skin first, as its
// address is the default, then the capes, his profile and the answers about others. JSON answers
// refer to pictures by their full address. A change of skin or cape only alters `m_skin`,
// `m_variant` or `m_capeId`, from which `profile()` builds its answer anew.
const struct
{
    const char* id;
    const char* name;
    const char* color;
    const char* emblem;
} capes[] = {
    {"3f1c2a90-5b7e-4d21-8c64-0a9be7d51f32", "Harbour", "#20406b", "#e8e4d8"},
    {"9d84b7c6-1e0f-4a53-b2d8-76c3f05a1e94", "Lantern", "#7a2020", "#f2b632"},
};

const PaintedSkin steve{"Steve", false, "#4a301b", "#c4916c", "#008888", "#3a3a8c"};
const PaintedSkin others[] = {
    {"Kim", true, "#d98a2b", "#f0c8a4", "#7a4fa0", "#33373d"},
    {"Robin", false, "#141414", "#7d4f33", "#c9a227", "#30492e", "#c0392b"},
};

QString idOf(const PaintedSkin& player)
{
    // The id depends on the name alone: 32 hex digits without dashes. So the lookup by name and
    // the session path agree.
    return QCryptographicHash::hash(player.name.toLatin1(), QCryptographicHash::Md5).toHex();
}

Answer say(const QJsonObject& reply)
{
    return Answer(Json::toText(reply)).with("Content-Type", "application/json");
}

} // namespace

// `publish` uses `m_server`, so that member must stay declared before `m_defaultSkin`.
SkinServices::SkinServices(HttpServer& server) : m_server(server), m_defaultSkin(publish(paintSkin(steve)))
{
    for (const auto& cape : capes)
        server.on(QByteArray("/cape/") + cape.id, Answer(paintCape(cape.color, cape.emblem)));
    server.forget("/minecraft/profile"); // the fixed profile of `SignInServer`
    // Runs for each request, so it shows the latest changes. It captures `this`, which must
    // therefore outlive such requests.
    server.offer("/minecraft/profile", [this] { return profile(); });
    acceptChanges();
    offerOthers();
}

QStringList SkinServices::otherPlayers()
{
    QStringList names;
    for (const PaintedSkin& player : others)
        names += player.name;
    return names;
}

QJsonObject SkinServices::sessionProfile(const QJsonObject& player, const QString& skinUrl, bool isSlim)
{
    QJsonObject skin{{"url", skinUrl}};
    // A skin without metadata counts as the wide model.
    if (isSlim)
        skin.insert("metadata", QJsonObject{{"model", "slim"}});
    // The textures travel as JSON inside a string, in base64.
    const QByteArray textures = Json::toText({{"textures", QJsonObject{{"SKIN", skin}}}}).toBase64();
    const QJsonObject property{{"name", "textures"}, {"value", QString(textures)}};
    return with(player, {{"properties", QJsonArray{property}}});
}

QString SkinServices::publish(const QByteArray& picture)
{
    // The same bytes give the same path, so publishing a picture twice is harmless.
    const QByteArray path = "/texture/" + QCryptographicHash::hash(picture, QCryptographicHash::Sha256).toHex();
    m_server.on(path, Answer(picture).with("Content-Type", "image/png"));
    return m_server.url(path).toString();
}

void SkinServices::acceptChanges()
{
    m_server.answerBelow("/minecraft/profile/skins", [this](const HttpRequest& request) {
        // The order of the parts matters: first the picture, then the variant. `value` gives empty
        // bytes for a missing part.
        const QList<QByteArray> form = request.formParts();
        const bool isNew = request.method == "POST";
        // Every method but POST brings back the default skin.
        m_skin = isNew ? publish(form.value(0)) : m_defaultSkin;
        m_variant = isNew ? QString(form.value(1)).toUpper() : "CLASSIC";
        return profile();
    });
    m_server.answerBelow("/minecraft/profile/capes/active", [this](const HttpRequest& request) {
        // A body without "capeId", such as an empty one, leaves an empty id. It matches no cape,
        // so all become inactive.
        m_capeId = QJsonDocument::fromJson(request.body)["capeId"].toString();
        return profile();
    });
}

Answer SkinServices::profile() const
{
    const QJsonObject skin{{"id", "skin"}, {"state", "ACTIVE"}, {"url", m_skin}, {"variant", m_variant}};
    QJsonArray ownCapes;
    for (const auto& cape : capes)
        ownCapes.append(QJsonObject{{"id", cape.id},
                                    {"state", m_capeId == cape.id ? "ACTIVE" : "INACTIVE"},
                                    {"url", m_server.url(QByteArray("/cape/") + cape.id).toString()},
                                    {"alias", cape.name}});
    return say({{"id", "0123456789abcdef0123456789abcdef"},
                {"name", steve.name},
                {"skins", QJsonArray{skin}},
                {"capes", ownCapes}});
}

void SkinServices::offerOthers()
{
    for (const PaintedSkin& player : others) {
        const QJsonObject who{{"id", idOf(player)}, {"name", player.name}};
        m_server.on("/minecraft/profile/lookup/name/" + player.name.toLatin1(), say(who));
        m_server.on("/session/minecraft/profile/" + idOf(player).toLatin1(),
                    say(sessionProfile(who, publish(paintSkin(player)), player.isSlim)));
    }
}
