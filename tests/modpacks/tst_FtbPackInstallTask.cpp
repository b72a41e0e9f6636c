// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FtbPackInstallTask.h"

#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/JsonText.h"
#include "kit/ModPlatforms.h"
#include "modpacks/PackInstallation.h"

#include <QCryptographicHash>
#include <QTest>

namespace {

// Installs FTB packs from a manifest offered by a test server. The helpers build the manifest's
// parts, offer() publishes them as version 72 of pack 7, and install() runs a task from makeTask()
// for the version of a given name. Files come either from an address or from CurseForge by project
// and file number, where some are withheld and the player has to supply them. The tests compare
// the finished instance, the reason for a failure and the requests that reached the server.
QJsonObject target(const QString& type, const QString& name, const QString& version)
{
    return {{"id", 1}, {"type", type}, {"name", name}, {"version", version}, {"updated", 1}};
}

/// A file of a pack. `members` contain its source.
QJsonObject packFile(const QString& path, const QString& name, const QJsonObject& members)
{
    // Neither a url nor a CurseForge entry is among the defaults, so a file made without further
    // members has no source at all. The row "nobody has it" relies on this.
    const QJsonObject file{{"id", 1},       {"type", "mod"},    {"path", path},        {"name", name},
                           {"version", ""}, {"sha1", ""},       {"clientonly", false}, {"serveronly", false},
                           {"updated", 1},  {"optional", false}};
    return with(file, members);
}

QJsonObject onCurseForge(int project, int file)
{
    return {{"curseforge", QJsonObject{{"project", project}, {"file", file}}}};
}

} // namespace

class tst_FtbPackInstallTask : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_launcher = std::make_unique<PackInstallation>();
        // The launcher has to exist by now, as server() reaches through it.
        m_platforms = std::make_unique<ModPlatforms>(server());
        m_platforms->serve(m_launcher->services());
        server().on("/config", Answer("a=1"));
        server().on("/other", Answer("b=1"));
        // Version "1.0" of the pack has the id 71 and is listed, but its manifest cannot be
        // fetched.
        server().on("/v1/modpacks/public/modpack/7/71", Answer(404));
    }
    void cleanup()
    {
        // Released before the launcher, whose server it was built on.
        m_platforms.reset();
        m_launcher.reset();
    }

    void installsAPack()
    {
        // This is the file that the platform withholds as 90010802, already in the player's
        // downloads.
        makeFiles("downloads", {"rune-stones-1.1.jar"});
        // The digest of what /config answers, so this file passes the check of its checksum.
        const QString digest = QCryptographicHash::hash("a=1", QCryptographicHash::Sha1).toHex();
        // Each file takes another way. The one from jarmods becomes a component instead of a file
        // in the game folder, the one for servers is skipped, and shared.jar is downloaded through
        // its numbers. Of the two withheld ones only the first is supplied; the second is left
        // out, and the installation still succeeds.
        offer({packFile("./config/deep", "a.cfg", {{"url", address("/config")}, {"sha1", digest}, {"optional", true}}),
               packFile("./jarmods", "hud.zip", {{"url", address("/config")}}),
               packFile("./mods", "only-for-servers.jar", {{"url", address("/config")}, {"serveronly", true}}),
               packFile("./mods", "shared.jar", onCurseForge(900108, 90010801)),
               packFile("./mods/extra", "withheld.jar", onCurseForge(900108, 90010802)),
               packFile("./mods", "withheld too.jar", onCurseForge(900106, 90010601))},
              {target("game", "minecraft", "1.20.1"), target("modloader", "fabric", "1"),
               target("modloader", "unheard-of", "2"), target("runtime", "java", "17")});
        QCOMPARE(install(), "");

        const MinecraftInstance* const instance = m_launcher->installed("Stones 2.0");
        QVERIFY(instance);
        // The supplied file keeps the name it has in the downloads, not the manifest's
        // withheld.jar, but goes to the manifest's folder, mods/extra.
        QCOMPARE(listingOf(instance->instanceRoot() + "/.minecraft"),
                 QStringList({"config/", "config/deep/", "config/deep/a.cfg", "mods/", "mods/extra/",
                              "mods/extra/rune-stones-1.1.jar", "mods/shared.jar"}));
        // A file downloaded by its numbers is saved under the manifest's name, although the
        // platform calls it rune-stones-1.0.jar.
        QCOMPARE(FS::read(instance->gameRoot() + "/mods/shared.jar"), m_platforms->files()["rune-stones-1.0.jar"]);
        // Only the game is marked important here. The unknown mod loader and the Java runtime add
        // no component, and the jar mod has no version, hence the space at the end.
        QCOMPARE(componentsOf(*instance),
                 "net.minecraft 1.20.1 important, net.fabricmc.fabric-loader 1, custom.jarmod ");
        QCOMPARE(instance->iconKey(), "ftb_stones");
        // Two versions are called 2.0, with the ids 72 and 73; the recorded 72 proves that the
        // first was taken.
        QCOMPARE(packOf(*instance), "ftb, 7, Stones, 72, 2.0");
        QVERIFY(QFile::exists("libraries/x/game/1/game-1.jar")); // so the game starts offline

        QCOMPARE(m_launcher->player().asked.size(), 3);
        QCOMPARE(m_launcher->player().asked[0], "Blocked files found");
        // The player is told the file's number and checksum, by which the right download can be
        // recognised.
        QVERIFY(m_launcher->player().asked[1].contains("/download/90010802 sha1 "));
        // The supplied file is copied, so the player's own one stays.
        QVERIFY(QFile::exists("downloads/rune-stones-1.1.jar"));
    }

    void endsWithoutAnInstance_data()
    {
        QTest::addColumn<QJsonObject>("file");
        QTest::addColumn<QString>("version");
        QTest::addColumn<QString>("reason");
        // The task fails before it needs a manifest, and the next row cannot fetch one, so an
        // empty file will do for both.
        QTest::newRow("no such version") << QJsonObject() << "3.0"
                                         << "Failed to find pack version 3.0";
        QTest::newRow("manifest is gone") << QJsonObject() << "1.0"
                                          << "api.feed-the-beast.com reported an error (HTTP 404).";
        // With only an id, reading stops at the missing type.
        QTest::newRow("not understood") << QJsonObject{{"id", 1}} << "2.0"
                                        << "Could not understand pack manifest:\n"
                                           "'type's parent does not contain 'type'";
        QTest::newRow("nobody has it") << packFile("mods", "a.jar", {}) << "2.0"
                                       << "Invalid manifest: There's no information available to download the file "
                                          "'a.jar'!";
        QTest::newRow("leads out") << packFile("../..", "a.jar", {{"url", address("/config")}}) << "2.0"
                                   << "One of the files has a path that leads to an arbitrary location (../../a.jar). "
                                      "This is a security risk and isn't allowed.";
        // Takes /other rather than /config, because the test expects no request for /config in any
        // row.
        QTest::newRow("damaged") << packFile("mods", "a.jar", {{"url", address("/other")}, {"sha1", QString(40, '0')}})
                                 << "2.0"
                                 << "Arrived damaged: other";
        // The file is withheld and the player supplies nothing, which counts as an abort, not as a
        // failure with a message of its own.
        QTest::newRow("not supplied") << packFile("mods", "a.jar", onCurseForge(900108, 90010802)) << "2.0"
                                      << "Aborted";
    }
    void endsWithoutAnInstance()
    {
        QFETCH(const QJsonObject, file);
        QFETCH(const QString, version);
        offer({file}, {target("game", "minecraft", "1.20.1")});
        // Matters to the last row, the only one that gets as far as asking for a file.
        m_launcher->player().suppliesFiles = false;
        QTEST(install(version), "reason");
        // For the row "leads out" this shows that the path is checked before the download starts.
        QCOMPARE(server().hits("/config"), 0);
        // Apart from "other", no folder may be left in the list. Hidden folders would not be
        // noticed, as the filter does not ask for them.
        QCOMPARE(QDir("instances").entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList("other"));
    }

    void downloadsOneFileAtATime()
    {
        offer({packFile("mods", "a.jar", {{"url", address("/config")}}),
               packFile("mods", "b.jar", {{"url", address("/other")}})},
              {target("game", "minecraft", "1.20.1")});
        const auto task = m_launcher->wrap(makeTask());
        // Aborts while the answer for the first file is still held back. If the files were fetched
        // side by side, /other could already have been requested by then.
        server().holdBack("/config", [&] { QVERIFY(task->abort()); });
        runToEnd(*task);
        QVERIFY(task->wasAborted());
        QCOMPARE(server().hits("/other"), 0);
        QVERIFY(!m_launcher->installed("Stones 2.0"));
    }

private:
    HttpServer& server() { return m_launcher->server(); }
    // The server is told its answers by path alone; the host plays no part in choosing one.
    QString address(const QByteArray& path) { return "https://files.example" + path; }

    /// Offers these files as version "2.0" of the pack.
    void offer(const QJsonArray& files, const QJsonArray& targets)
    {
        const QJsonObject version{
            {"id", 72},           {"parent", 7},
            {"name", "2.0"},      {"type", "release"},
            {"installs", 1},      {"plays", 1},
            {"updated", 1},       {"specs", QJsonObject{{"id", 1}, {"minimum", 4096}, {"recommended", 6144}}},
            {"targets", targets}, {"files", files}};
        // The path must agree with the pack's id in makeTask() and with the id 72 that "2.0" gets
        // there.
        server().on("/v1/modpacks/public/modpack/7/72", Answer(Json::toText(version)));
    }

    static InstanceTask* makeTask(const QString& version = "2.0")
    {
        FTB::Modpack pack;
        pack.id = 7;
        pack.name = "Stones";
        for (const char* name : {"1.0", "2.0", "2.0"}) { // the first version with a name is used
            FTB::VersionSummary summary;
            // The size is read before the version is appended, so the ids are 71, 72 and 73.
            summary.id = 71 + int(pack.versions.size());
            summary.name = name;
            pack.versions.append(summary);
        }
        auto* const task = new FTB::PackInstallTask(pack, version, nullptr);
        task->setName(InstanceName("Stones", version));
        task->setIconKey("ftb_stones");
        return task;
    }
    QString install(const QString& version = "2.0") { return m_launcher->install(makeTask(version)); }

    // Declared before m_platforms and therefore destroyed after it, should cleanup() not have run.
    std::unique_ptr<PackInstallation> m_launcher;
    std::unique_ptr<ModPlatforms> m_platforms;
};

QTEST_GUILESS_MAIN(tst_FtbPackInstallTask)
#include "tst_FtbPackInstallTask.moc"
