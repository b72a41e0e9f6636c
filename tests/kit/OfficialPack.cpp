// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/OfficialPack.h"

#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/TestArchive.h"

#include <QCryptographicHash>

namespace {

// Plays the site of a packwiz modpack with two releases, and offers an instance with the installer
// for download. `offer` puts the files of a release on the server, in a folder of its own, while
// the fixed address of the stable channel is answered by a function. There, stableManifest hands
// out the first release until one of its mods has been fetched and a minute has passed, and then
// turns to the next.
const QString bootstrapJar = "packwiz-installer-bootstrap.jar";
const QString installerJar = "packwiz-installer.jar";

// `more` is put between the file name and [download], so it may open a table of its own but has to
// end with a line break. A mod is part of the releases up to `lastVersion`: "old-paths", with 1,
// is gone from release 2.
struct PackMod
{
    QByteArray slug;
    QByteArray title;
    QByteArray more; ///< further lines of the metadata file
    int lastVersion = 2;
};

const QList<PackMod> packMods = {
    {"guard", "Guard of the Server", "side = \"server\"\n"},
    {"lanterns", "Lanterns", "[option]\noptional = true\ndefault = true\n"},
    {"minimap", "Minimap", "[option]\noptional = true\ndefault = false\n"},
    {"old-paths", "Old Paths", "[option]\noptional = true\ndefault = true\n", 1},
    {"tarnwick", "Tarnwick", "side = \"client\"\n"},
};

QByteArray hexOf(const QByteArray& content, QCryptographicHash::Algorithm algorithm)
{
    return QCryptographicHash::hash(content, algorithm).toHex();
}

QByteArray jarOf(const PackMod& mod, int version)
{
    return archiveOf({{"fabric.mod.json", Json::toText({{"schemaVersion", 1},
                                                        {"id", QString(mod.slug)},
                                                        {"version", QString("%1.0").arg(version)},
                                                        {"name", QString(mod.title)}})}});
}

// Only "sha256" and "sha512" may be passed: any other name would be written out beside a SHA-256
// hash.
QByteArray hashLines(const QByteArray& format, const QByteArray& content)
{
    const auto algorithm = format == "sha512" ? QCryptographicHash::Sha512 : QCryptographicHash::Sha256;
    return "hash-format = \"" + format + "\"\nhash = \"" + hexOf(content, algorithm) + "\"\n";
}

QByteArray indexEntry(const QByteArray& path, const QByteArray& content)
{
    return "\n[[files]]\nfile = \"" + path + "\"\n" + hashLines("sha256", content);
}

// The address is just the file name, as the jar lies in the same folder as its metadata file.
QByteArray metadataOf(const PackMod& mod, const QByteArray& jarName, const QByteArray& jar)
{
    return "name = \"" + mod.title + "\"\nfilename = \"" + jarName + "\"\n" + mod.more + "\n[download]\nurl = \"" +
           jarName + "\"\n" + hashLines("sha512", jar);
}

QJsonObject componentOf(const QString& uid, const QString& version)
{
    return {{"uid", uid}, {"version", version}};
}

/// An instance as the launcher exports it, with both programs of the installer.
QByteArray exportedPack(const QString& jarFolder)
{
    const QJsonArray components{componentOf("net.minecraft", "1.21.4"),
                                componentOf("net.fabricmc.intermediary", "1.21.4"),
                                componentOf("net.fabricmc.fabric-loader", "0.16.9")};
    QList<ArchivedEntry> entries = {
        {"instance.cfg", "[General]\nInstanceType=OneSix\nname=Tarnwick\n"},
        {"bwr-pack.json", Json::toText({{"formatVersion", 1}, {"components", components}})}};
    for (const QString& jar : {bootstrapJar, installerJar})
        entries.append({"minecraft/" + jar.toLatin1(), FS::read(jarFolder + '/' + jar)});
    return archiveOf(entries);
}

} // namespace

// The handler keeps `this`, so the object must stay where it is for as long as the server may call
// it. The archive is made once, here, so the jars have to be in `jarFolder` by then.
OfficialPack::OfficialPack(HttpServer& server, const QString& jarFolder, const QByteArray& address)
    : m_server(server), m_address(address)
{
    server.on("/downloads/tarnwick-korvel.zip", Answer(exportedPack(jarFolder)));
    server.answerBelow("/distribution/packwiz/stable/pack.toml",
                       [this](const HttpRequest&) { return stableManifest(); });
}

Answer OfficialPack::stableManifest()
{
    const QByteArray firstMod = QByteArray(m_first.path).replace("pack.toml", "mods/tarnwick-1.0.jar");
    // The minute starts with the first request for the manifest after the jar was downloaded, not
    // with the download itself, since the hits are only looked at here.
    if (!m_sinceInstalled.isValid() && m_server.hits(firstMod) > 0)
        m_sinceInstalled.start();
    if (m_sinceInstalled.isValid() && m_sinceInstalled.hasExpired(60000))
        publishNext();
    const Version& version = m_isNextOut ? m_next : m_first;
    return Answer(version.manifest).with("Content-Location", m_address + version.path);
}

// Each step needs the one before: the jar's hash goes into the metadata file, that file's hash
// into the index, the index's into the manifest, and the manifest's into the name of the folder. A
// change to any file therefore moves the release to another folder.
OfficialPack::Version OfficialPack::offer(int version)
{
    QMap<QByteArray, QByteArray> files{
        {"config/tarnwick.properties", "welcome=Version " + QByteArray::number(version) + '\n'}};
    QByteArray index = "hash-format = \"sha256\"\n" + indexEntry(files.firstKey(), files.first());
    for (const PackMod& mod : packMods) {
        if (mod.lastVersion < version)
            continue;
        const QByteArray jar = "mods/" + mod.slug + '-' + QByteArray::number(version) + ".0.jar";
        const QByteArray key = "mods/" + mod.slug + ".pw.toml";
        files[jar] = jarOf(mod, version);
        files[key] = metadataOf(mod, jar.mid(5), files[jar]);
        // The index lists the metadata files, not the jars, which are found through them.
        // "metafile" belongs to the entry just written, so it has to follow directly.
        index += indexEntry(key, files[key]) + "metafile = true\n";
    }
    files["index.toml"] = index;

    const QByteArray manifest = "name = \"Tarnwick Beta\"\nversion = \"beta.00" + QByteArray::number(version) +
                                "\"\npack-format = \"packwiz:1.1.0\"\n\n[index]\nfile = \"index.toml\"\n" +
                                hashLines("sha256", index) + "\n[versions]\nminecraft = \"1.21.4\"\n";
    files["pack.toml"] = manifest;
    const QByteArray folder = "/distribution/packwiz/channels/" + hexOf(manifest, QCryptographicHash::Sha1) + '/';
    for (auto file = files.begin(); file != files.end(); ++file)
        m_server.on(folder + file.key(), Answer(file.value()));
    return {manifest, folder + "pack.toml"};
}

// Reads the same two jars that exportedPack puts into the archive, so the digests match it as long
// as the folder does not change in between.
QJsonObject OfficialPack::digests(const QString& jarFolder)
{
    const auto digest = [&jarFolder](const QString& jar) {
        return QString(hexOf(FS::read(jarFolder + '/' + jar), QCryptographicHash::Sha256));
    };
    return {{"packBootstrapSHA256", digest(bootstrapJar)}, {"packInstallerSHA256", digest(installerJar)}};
}
