// SPDX-License-Identifier: GPL-3.0-or-later
#include "sample/SampleServices.h"

#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/MetadataTree.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QCryptographicHash>
#include <QImage>

namespace {

QString sha1(const QByteArray& content)
{
    return QCryptographicHash::hash(content, QCryptographicHash::Sha1).toHex();
}

/// Brown hair, a face, a blue shirt.
QByteArray drawSkin()
{
    QImage skin(64, 64, QImage::Format_ARGB32);
    skin.fill(Qt::transparent);
    const auto fill = [&skin](const QRect& area, QRgb color) {
        for (int x = area.left(); x <= area.right(); ++x) {
            for (int y = area.top(); y <= area.bottom(); ++y)
                skin.setPixel(x, y, color);
        }
    };
    fill({0, 0, 32, 16}, qRgb(74, 48, 27));
    fill({8, 10, 8, 6}, qRgb(196, 145, 108));
    for (const int x : {9, 13}) {
        fill({x, 12, 2, 1}, qRgb(255, 255, 255));
        fill({x == 9 ? 10 : 13, 12, 1, 1}, qRgb(72, 58, 137));
    }
    fill({10, 14, 4, 1}, qRgb(106, 64, 48));
    fill({16, 16, 40, 16}, qRgb(0, 136, 136));
    QByteArray file;
    QBuffer buffer(&file);
    skin.save(&buffer, "PNG");
    return file;
}

} // namespace

SampleServices::SampleServices(const QString& gameJar, const QString& gameArguments)
{
    offerGame(gameJar, gameArguments);
    offerFace();
}

QJsonObject SampleServices::offer(const QByteArray& path, const QByteArray& content)
{
    m_server.on(path, Answer(content));
    return {{"url", m_server.url(path).toString()}, {"sha1", sha1(content)}, {"size", content.size()}};
}

void SampleServices::offerGame(const QString& gameJar, const QString& gameArguments)
{
    const QByteArray sound = "no real sound";
    const QString hash = sha1(sound);
    offer("/assets/" + hash.left(2).toLatin1() + '/' + hash.toLatin1(), sound);
    const QJsonObject object{{"hash", hash}, {"size", sound.size()}};
    QJsonObject assets = offer("/indexes/sample.json",
                               Json::toText({{"objects", QJsonObject{{"minecraft/sounds/ambient/cave.ogg", object}}}}));
    assets.insert("id", "sample");
    assets.insert("totalSize", sound.size());

    const QJsonObject game = offer("/game.jar", FS::read(gameJar));
    const QString arguments = "--username ${auth_player_name} --version ${version_name} --gameDir ${game_directory} "
                              "--assetIndex ${assets_index_name} --userType ${user_type} " +
                              gameArguments;

    MetadataTree tree;
    tree.add("org.lwjgl3", "3.3.3", {{"name", "LWJGL 3"}});
    const auto addGame = [&](const QString& version, const QString& type) {
        const QJsonObject jar{{"name", "com.mojang:minecraft:" + version + ":client"},
                              {"downloads", QJsonObject{{"artifact", game}}}};
        tree.add("net.minecraft", version,
                 {{"name", "Minecraft"},
                  {"type", type},
                  {"recommended", type == "release"},
                  {"requires", MetadataTree::needs({"org.lwjgl3 ~ 3.3.3"})},
                  {"mainClass", "SampleGame"},
                  {"minecraftArguments", arguments.trimmed()},
                  {"mainJar", jar},
                  {"assetIndex", assets}});
    };
    for (const char* version : {"1.7.10", "1.12.2", "1.16.5", "1.18.2", "1.19.4", "1.20.1", "1.21.4"})
        addGame(version, "release");
    addGame("25w02a", "snapshot");

    const auto addLoader = [&](const QString& uid, const QString& name, const QString& version, const QString& needs) {
        tree.add(uid, version,
                 {{"name", name}, {"requires", MetadataTree::needs({needs})}, {"mainClass", "SampleGame"}});
    };
    addLoader("net.minecraftforge", "Forge", "10.13.4.1614", "net.minecraft == 1.7.10");
    addLoader("net.minecraftforge", "Forge", "47.3.0", "net.minecraft == 1.20.1");
    addLoader("net.minecraftforge", "Forge", "54.0.6", "net.minecraft == 1.21.4");
    addLoader("net.neoforged", "NeoForge", "21.4.10-beta", "net.minecraft == 1.21.4");
    addLoader("net.neoforged", "NeoForge", "21.4.50", "net.minecraft == 1.21.4");
    addLoader("com.mumfrey.liteloader", "LiteLoader", "1.12.2-SNAPSHOT", "net.minecraft == 1.12.2");
    for (const char* version : {"1.16.5", "1.18.2", "1.19.4", "1.20.1", "1.21.4"})
        addLoader("net.fabricmc.intermediary", "Intermediary Mappings", version,
                  QString("net.minecraft == ") + version);
    for (const char* version : {"0.15.11", "0.16.9"})
        addLoader("net.fabricmc.fabric-loader", "Fabric Loader", version, "net.fabricmc.intermediary");
    addLoader("org.quiltmc.quilt-loader", "Quilt Loader", "0.27.1", "net.fabricmc.intermediary");
    tree.serve(m_server);
}

void SampleServices::offerFace()
{
    m_server.on("/texture/1", Answer(drawSkin()));
    m_server.say("/minecraft/profile", {{"id", "0123456789abcdef0123456789abcdef"},
                                        {"name", "Steve"},
                                        {"skins", QJsonArray{QJsonObject{{"id", "skin"},
                                                                         {"state", "ACTIVE"},
                                                                         {"url", m_server.url("/texture/1").toString()},
                                                                         {"variant", "CLASSIC"}}}},
                                        {"capes", QJsonArray()}});
}

QByteArray SampleServices::addresses() const
{
    const QString root = m_server.url("").toString();
    return Json::toText({
        {"metaURL", root + "/meta/"},
        {"resourceBaseURL", root + "/assets/"},
        {"libraryBaseURL", root + "/libraries/"},
        {"translationFilesURL", root + "/translations/"},
        {"msaClientID", "sample"},
        {"msaTokenURL", root + "/consumers/oauth2/v2.0/token"},
        {"msaDeviceCodeURL", root + "/consumers/oauth2/v2.0/devicecode"},
        {"xboxUserAuthenticateURL", root + "/user/authenticate"},
        {"xstsAuthorizeURL", root + "/xsts/authorize"},
        {"gameServicesBaseURL", root},
        {"sessionServerBaseURL", root},
        {"textureServerBaseURL", root},
    });
}
