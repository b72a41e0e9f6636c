// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/IconList.h"
#include "core/DisabledName.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "core/Json.h"
#include "instances/InstanceList.h"
#include "instances/NullInstance.h"
#include "kit/FileListing.h"
#include "kit/LogCapture.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/OfficialPack.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "net/HttpMetaCache.h"
#include "ui/community/DisabledMods.h"
#include "ui/community/TarnwickPack.h"

#include <QApplication>
#include <QDialog>
#include <QNetworkProxy>
#include <QPlainTextEdit>
#include <QStandardPaths>
#include <QTest>
#include <QWidget>

#include <csignal>

#include <unistd.h>

namespace {

// The name is reserved for tests and leads nowhere. Requests of the launcher reach the test server
// through TestServices, and those of the installer through the script from writeJava or through a
// proxy.
const QByteArray siteAddress = "http://tarnwick.test";
const QString invitation = "Install the official pack from the Tarnwick website";
const QString unavailable = "The update channel is unavailable. Please retry.";
const QByteArray archivePath = "/downloads/tarnwick-korvel.zip";
// The launcher asks here for the current pack, but a manifest is only accepted from an address
// below "channels", as readsManifests shows.
const QByteArray stablePath = "/distribution/packwiz/stable/pack.toml";

QString jarFolder()
{
    // The sample programs lie beside the test's executable, so they are found whatever the current
    // folder is.
    return QFileInfo("/proc/self/exe").canonicalPath() + "/sample";
}

// The name in here is that of the pack, so an instance with these settings looks like the pack to
// the player even when it is not.
const QByteArray instanceSettings = "[General]\nConfigVersion=1.3\nname=Tarnwick Beta\n";

/// The file of the installer with its record of a disabled mod.
const QByteArray notes = R"({"cachedFiles": {
    "mods/lamp.pw.toml": {"cachedLocation": "mods/lamp.jar", "isOptional": true, "optionValue": true, "linkedFileHash":
    {"type": "sha256", "value": "ca978112ca1bbdcafac231b39a23dc4da786eff8147c4e72b9807785afee48bb"}}}})";

/// The installer only reads one record in a line, so it ignores this one.
const QByteArray forged = R"({"cachedFiles": {"a": {"cachedLocation": "mods/evil.jar"}}})";

/// Records the calls of `TarnwickPack`.
class PackInstance : public NullInstance
{
public:
    using NullInstance::NullInstance;
    QString gameRoot() const override { return instanceRoot() + "/minecraft"; }
    void saveNow() override { m_calls += "save"; }
    void reloadComponents() override { m_calls += "read again"; }

    // The order matters: an installation has to save the instance before the installer changes it,
    // and read its components again afterwards.
    QStringList m_calls;
};

} // namespace

/// Runs the real programs of the installer in a real Java.
class tst_TarnwickPack : public QObject
{
    Q_OBJECT

private slots:
    void init();
    void cleanup();

    void readsManifests_data();
    void readsManifests();
    void installsAndUpdates();
    void knowsItsInstance();
    void adoptsAnInstance_data();
    void adoptsAnInstance();
    void saysWhenItCannotLookForUpdates();
    void cancels_data();
    void cancels();
    void tellsWhatIsWrong_data();
    void tellsWhatIsWrong();
    void takesAJavaOfTheLauncher();
    void goesThroughTheProxy();
    void tellsOfAModThatStaysEnabled();
    void leavesARequiredModEnabled();
    void goesOnAfterALauncherThatWasKilled();
    void endsTheInstallerWithTheLauncher_data();
    void endsTheInstallerWithTheLauncher();

private:
    // Members are destroyed in the reverse order of their declaration, so the window and the
    // instances go before the server, the services and the temporary folder they depend on.
    struct Setup
    {
        Setup();
        /// Writes a script that runs Java, with the site's address in the arguments replaced by the test server's.
        void writeJava(const QString& path) const;

        TemporaryData m_data;
        TestServices m_services;
        HttpMetaCache m_cache;
        IconList m_icons{QStringList(), "icons"};
        HttpServer m_server;
        OfficialPack m_site{m_server, jarFolder(), siteAddress};
        std::unique_ptr<InstanceList> m_instances;
        QWidget m_window;
    };

    // The folder is fixed. It is not the pack's own folder when the pack was installed beside an
    // existing instance as "Tarnwick Beta(1)". Without an argument the path ends with a slash.
    QString game(const QString& path = {}) const
    {
        return m_setup->m_data.path("instances/Tarnwick Beta/minecraft/" + path);
    }
    /// Adds an imported instance with a disabled mod.
    void addInstance();
    // Stands for a start of the launcher. When a pack already exists, the new one is constructed
    // before the old one is destroyed, so both exist for a moment.
    void start() { m_pack = std::make_unique<TarnwickPack>(&m_setup->m_window); }
    /// Returns the final status.
    QString install();
    QString installWithoutSystemJava();
    /// Starts an update, and waits until the installer hangs. `wish` tells the installer how: see "PackInstaller.java".
    void installUntil(const QString& wish);

    std::unique_ptr<Setup> m_setup;
    // Declared after the setup, so that it is destroyed first even without `cleanup`.
    std::unique_ptr<TarnwickPack> m_pack;
};

tst_TarnwickPack::Setup::Setup()
{
    // Requests to any host are answered by the test server from now on. Setting this to null later
    // takes the connection away.
    m_services.m_network.m_internet = &m_server;
    m_cache.addBase("general", m_data.path("cache"));
    m_services.m_metacache = &m_cache;
    m_services.m_icons = &m_icons;
    // The tests compare English texts, so the language must not depend on the machine.
    m_services.settings()->set("Language", "en");
    m_services.settings()->set("JavaPath", m_data.path("my java"));
    // Relative paths such as this one and "my java" mean the same places as m_data.path(), so the
    // current folder has to be the temporary one.
    QDir().mkdir("instances");
    // The list creates a PackInstance for each folder, which is why a test may cast the pack's
    // instance to that type to read the recorded calls.
    const auto make = [](SettingsObject* global, std::unique_ptr<SettingsObject> own, const QString& root) {
        return std::make_unique<PackInstance>(global, std::move(own), root);
    };
    m_instances = std::make_unique<InstanceList>(m_services.settings(), m_data.path("instances"), nullptr, make);
    m_services.m_instances = m_instances.get();
    writeJava("my java");
}

void tst_TarnwickPack::Setup::writeJava(const QString& path) const
{
    // Looked up once, during the first setup, while PATH is intact. installWithoutSystemJava
    // empties PATH later, but the script has the full path of Java in it by then.
    static const QByteArray java = QStandardPaths::findExecutable("java").toLocal8Bit();
    // In the shell's replacement a plain slash ends the pattern, so the slashes of the addresses
    // are escaped.
    const QByteArray here = m_server.url("").toString().toLatin1().replace("/", "\\/");
    // The quoted "${@//…}" changes each argument and still keeps them apart, even when they
    // contain spaces. With `exec` Java takes the place of the shell, so the process id that the
    // launcher knows is that of Java itself.
    FS::write(path, "#!/bin/bash\nexec " + java + " \"${@//http:\\/\\/tarnwick.test/" + here + "}\"\n");
    QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

void tst_TarnwickPack::init()
{
    m_setup = std::make_unique<Setup>();
}

void tst_TarnwickPack::cleanup()
{
    // The pack goes first, because it was given the setup's window and works with its services.
    m_pack.reset();
    m_setup.reset();
    // The proxy belongs to the whole application, so it has to be reset here for the next test
    // even if this one has failed halfway.
    QNetworkProxy::setApplicationProxy(QNetworkProxy::NoProxy);
}

void tst_TarnwickPack::addInstance()
{
    FS::write(m_setup->m_data.path("instances/Tarnwick Beta/instance.cfg"), instanceSettings);
    QDir().mkpath(game());
    for (const char* jar : {"packwiz-installer-bootstrap.jar", "packwiz-installer.jar"})
        QVERIFY(QFile::copy(jarFolder() + '/' + jar, game(jar)));
    FS::write(game("packwiz.json"), notes);
    // The content has to match the hash in the notes. With "b" instead, the launcher reports a
    // modified mod, as tellsWhatIsWrong shows.
    FS::write(game("mods/lamp.jar.disabled"), "a");
    // With this setting the launcher takes the folder for its pack at once, without asking the
    // player.
    m_setup->m_services.settings()->set("TarnwickInstanceId", "Tarnwick Beta");
    // The list reads the folders only now, so all files must be in place before.
    m_setup->m_instances->loadList();
}

QString tst_TarnwickPack::install()
{
    m_pack->installOrUpdate();
    // On failure the macro returns without a value, which a function returning QString does not
    // allow, so it runs in a lambda. The limit is a minute because a real Java has to start.
    [this] { QTRY_VERIFY_WITH_TIMEOUT(!m_pack->isBusy(), 60000); }();
    return m_pack->status();
}

QString tst_TarnwickPack::installWithoutSystemJava()
{
    const QByteArray path = qgetenv("PATH");
    // With an empty PATH no Java can be found there, so only the one in the settings or the
    // launcher's own remains. PATH is restored before the result is compared, so a failed
    // comparison cannot leave it empty.
    qputenv("PATH", "");
    const QString status = install();
    qputenv("PATH", path);
    return status;
}

void tst_TarnwickPack::installUntil(const QString& wish)
{
    // The installer reads its wish from this file and reports it back, which proves that it is
    // running and has reached the point where it hangs.
    FS::write(game("installer.txt"), wish.toLatin1());
    m_pack->installOrUpdate();
    // The status is cut at 300 characters: a wish of 400 exclamation marks is shown as "Told to "
    // and 292 of them.
    QTRY_COMPARE_WITH_TIMEOUT(m_pack->status(), ("Told to " + wish).left(300), 60000);
}

void tst_TarnwickPack::readsManifests_data()
{
    // The good address has 40 lowercase hexadecimal digits as its folder. The bad addresses
    // further down are derived from it.
    const QString channel = "http://tarnwick.test/distribution/packwiz/channels/" + QString(40, 'a') + "/pack.toml";
    // Fills the manifest up to an exact size with number signs, which begin a comment in TOML. It
    // is used for both sides of the limit: 65536 bytes are read, 65537 are refused.
    const auto upTo = [](int size) { return QByteArray("version = \"beta.012\"\n").leftJustified(size, '#'); };
    QTest::addColumn<QByteArray>("manifest");
    QTest::addColumn<QString>("address");
    QTest::addColumn<QString>("version");
    // Blanks around the equals sign are optional, and those at the end of the line are ignored.
    QTest::newRow("good") << QByteArray("name = \"a\"\nversion=\"beta.1234\" \r\n") << channel << "beta.1234";
    QTest::newRow("largest") << upTo(65536) << channel << "beta.012";
    QTest::newRow("too large") << upTo(65537) << channel << QString();
    // Two digits are too few, while the rows above pass with three and four.
    QTest::newRow("two digits") << QByteArray("version = \"beta.12\"") << channel << QString();
    // The key only counts at the beginning of a line.
    QTest::newRow("inner version") << QByteArray("a = 1 version = \"beta.123\"") << channel << QString();
    // Each address breaks one rule: an uppercase digit, a query, a fragment, a longer path,
    // another scheme, another host, or the stable address itself. The manifest is good in each
    // case, so the address alone causes the refusal.
    for (const QString& address :
         {QString(channel).replace("aa/", "aA/"), channel + "?a", channel + "#a", channel + "/a",
          QString(channel).replace("http:", "https:"), QString(channel).replace(".test", ".com"),
          "http://tarnwick.test" + QString(stablePath)})
        QTest::newRow(qPrintable(address)) << upTo(100) << address << QString();
}

void tst_TarnwickPack::readsManifests()
{
    QFETCH(QByteArray, manifest);
    QFETCH(QString, address);
    QFETCH(QString, version);
    QCOMPARE(TarnwickPack::parseManifest(manifest, QUrl(address)), version);
    // The installed version "other" differs from each version in the table, so a readable manifest
    // counts as an update. No update is turned into an empty string, to be compared with the same
    // column.
    QCOMPARE(TarnwickPack::availableUpdate(manifest, QUrl(address), "other").value_or(""), version);
}

void tst_TarnwickPack::installsAndUpdates()
{
    start();
    QVERIFY(!m_pack->instance());
    QCOMPARE(m_pack->status(), invitation);
    // Without a connection the first attempt must fail in a way that lets the same object try
    // again.
    m_setup->m_services.m_network.m_internet = nullptr;
    QVERIFY2(install().startsWith(unavailable), qPrintable(m_pack->status()));
    m_setup->m_services.m_network.m_internet = &m_setup->m_server;
    {
        const LogCapture log;
        QCOMPARE(install(), "Official pack verified · beta.001");
        for (const char* line :
             {"guard.pw.toml has nothing to install here", "minimap.pw.toml is optional, and not chosen"})
            QVERIFY2(log.contains(line), line);
    }
    QVERIFY(m_pack->isVerified());
    QVERIFY(!m_pack->instance()->isBeingUpdated());
    QCOMPARE(m_pack->progress(), 100);
    QCOMPARE(m_pack->instance()->name(), "Tarnwick Beta");
    QCOMPARE(m_setup->m_instances->getInstanceGroup("Tarnwick Beta"), "Tarnwick");
    // The cast is valid because the setup's factory creates nothing but PackInstance.
    QCOMPARE(static_cast<PackInstance*>(m_pack->instance())->m_calls, QStringList({"save", "read again"}));
    // Neither "guard" nor "minimap" has left a file, in line with the two messages in the log.
    QCOMPARE(QDir(game("mods")).entryList(QDir::Files),
             QStringList({"lanterns-1.0.jar", "old-paths-1.0.jar", "tarnwick-1.0.jar"}));

    // The launcher starts again some days later.
    for (const char* mod : {"mods/lanterns-1.0.jar", "mods/old-paths-1.0.jar"})
        QVERIFY(QFile::rename(game(mod), game(mod) + ".disabled"));
    // The new version no longer contains "old-paths" and brings another file for "lanterns", which
    // the player has disabled like the first.
    m_setup->m_site.publishNext();
    start();
    QCOMPARE(m_pack->status(), "Checking the files of the pack…");
    QVERIFY(m_pack->isVerified()); // known from the last start
    // The answer of the site comes through the event loop, while the two checks before this one
    // hold right after the start.
    QTRY_COMPARE(m_pack->availableVersion(), "beta.002");
    QCOMPARE(m_pack->status(), "Pack verified locally");

    const LogCapture log;
    QCOMPARE(install(), "Official pack verified · beta.002");
    QVERIFY(log.contains("old-paths.pw.toml was disabled, and is no longer there"));
    QCOMPARE(m_pack->availableVersion(), "");
    // The player's choice follows the mod and not the file: "lanterns" is disabled again under its
    // new name, and "old-paths" leaves nothing behind.
    const QStringList files{"lanterns-2.0.jar.disabled", "tarnwick-2.0.jar"};
    QCOMPARE(QDir(game("mods")).entryList(QDir::Files), files);

    // Required files: the pack's own mod, and one without a metadata file
    for (const char* file : {"mods/tarnwick-2.0.jar", "config/tarnwick.properties"})
        QVERIFY(QFile::rename(game(file), disabledName(game(file))));
    // The version is already installed, but required files that were disabled have to come back
    // all the same.
    QCOMPARE(install(), "Official pack verified · beta.002");
    QCOMPARE(QDir(game("mods")).entryList(QDir::Files), files);
    QCOMPARE(QDir(game("config")).entryList(QDir::Files), QStringList("tarnwick.properties"));

    // The check before each game
    QString fault = "not asked";
    const auto verify = [&] {
        // An empty text means that no fault was found, so the variable first gets a text that
        // shows whether the answer has arrived at all.
        fault = "not answered";
        m_pack->verify(this, [&fault](const QString& found) { fault = found; });
    };
    verify();
    QTRY_COMPARE(fault, "");
    FS::write(game("mods/tarnwick-2.0.jar"), "mine");
    verify();
    QTRY_COMPARE(fault, "Managed file missing or modified: mods/tarnwick-2.0.jar");
    QVERIFY(!m_pack->isVerified()); // so that the home offers to repair the pack
    start();
    // At first the pack still counts as verified from the last start. That ends when the check of
    // the files finds the changed mod.
    QTRY_VERIFY(!m_pack->isVerified());
    QCOMPARE(m_pack->status(), fault);
}

void tst_TarnwickPack::knowsItsInstance()
{
    SettingsObject* const settings = m_setup->m_services.settings();
    InstanceList* const instances = m_setup->m_instances.get();
    // This instance has the pack's name and folder but is not recorded as the pack, so the
    // installation has to go beside it.
    FS::write(m_setup->m_data.path("instances/Tarnwick Beta/instance.cfg"), instanceSettings);
    instances->loadList();
    // Holding the archive back keeps the import unfinished while another instance is committed
    // below.
    m_setup->m_server.holdBack(archivePath);
    start();
    m_pack->installOrUpdate();
    QTRY_COMPARE(m_setup->m_server.hits(archivePath), 1);
    // The player may create an instance during the import. The pack must not take that one for its
    // own, so the setting stays empty.
    emit instances->instanceCommitted("made by the player");
    QCOMPARE(settings->get("TarnwickInstanceId").toString(), "");
    m_setup->m_server.release();
    QTRY_VERIFY_WITH_TIMEOUT(!m_pack->isBusy(), 60000);
    // The folder name was taken, so the new instance got the next free one.
    QCOMPARE(settings->get("TarnwickInstanceId").toString(), "Tarnwick Beta(1)");

    const QString newPlace = m_setup->m_data.path("instances/Ours");
    // The player renames the folder outside the launcher. After the list is read again, the pack
    // has to be found in its new place and the setting has to follow.
    QVERIFY(QDir().rename(m_pack->instance()->instanceRoot(), newPlace));
    instances->loadList();
    QVERIFY(m_pack->instance());
    QCOMPARE(m_pack->instance()->instanceRoot(), newPlace);
    QCOMPARE(settings->get("TarnwickInstanceId").toString(), "Ours");
    QVERIFY(m_pack->isVerified());
    QTRY_COMPARE(m_pack->status(), "Pack verified locally");

    // Another instance in the old folder is not the pack.
    QVERIFY(QDir(newPlace).removeRecursively());
    // The folder and the name in the settings are the same as before, so neither of them is enough
    // to be recognized as the pack.
    FS::write(newPlace + "/instance.cfg", instanceSettings);
    instances->loadList();
    QVERIFY(!m_pack->instance());
    QVERIFY(!m_pack->isVerified());
    QCOMPARE(m_pack->status(), invitation);
}

void tst_TarnwickPack::adoptsAnInstance_data()
{
    QTest::addColumn<QByteArray>("settings");
    QTest::addColumn<QString>("mod");
    QTest::addColumn<QByteArray>("notes");
    QTest::addColumn<QString>("shown");
    QTest::addColumn<bool>("isTaken");
    const QByteArray command = "OverrideCommands=true\nPreLaunchCommand=touch pwned\n";
    // These settings about Java belong to the first case, where nothing is shown: they are
    // accepted without a question.
    const QByteArray java = "OverrideJavaLocation=true\nJavaPath=/a/java\nAutomaticJava=true\n";
    QTest::newRow("as it was installed") << java << "" << notes << "" << true;
    // Each suspicious case is run twice, once with a player who accepts what is listed and once
    // with one who declines.
    for (const bool isTaken : {true, false}) {
        const QByteArray end = isTaken ? ", taken" : ", declined";
        QTest::newRow("command" + end) << command << "" << notes << "Commands and settings\ntouch pwned" << isTaken;
        QTest::newRow("mod" + end) << QByteArray() << "mods/1.21/evil.jar" << notes << "Mods\nmods/1.21/evil.jar"
                                   << isTaken;
        // Seen from the game's folder this path leads up into the instance, so the question lists
        // it as "patches/own.json".
        QTest::newRow("version file" + end)
            << QByteArray() << "../patches/own.json" << notes << "Version files\npatches/own.json" << isTaken;
        QTest::newRow("forged notes" + end)
            << QByteArray() << "mods/evil.jar" << forged << "Mods\nmods/evil.jar" << isTaken;
    }
}

void tst_TarnwickPack::adoptsAnInstance()
{
    QFETCH(QByteArray, settings);
    QFETCH(QString, mod);
    QFETCH(QByteArray, notes);
    QFETCH(QString, shown);
    QFETCH(bool, isTaken);
    addInstance();
    const QString folder = m_setup->m_data.path("instances/Tarnwick Beta");
    FS::write(folder + "/instance.cfg", instanceSettings + settings);
    FS::write(game("packwiz.json"), notes);
    // The forged notes do not mention the disabled mod, so it would be listed as an unknown mod
    // along with the evil one.
    if (notes == forged)
        QVERIFY(QFile::remove(game("mods/lamp.jar.disabled")));
    if (!mod.isEmpty())
        FS::write(game(mod), "evil");
    // Without the setting the launcher has to find the instance by itself and judge what is in it.
    m_setup->m_services.settings()->reset("TarnwickInstanceId");
    const QStringList before = listingOf(folder);

    start();
    MessageBoxAnswerer player;
    // Where nothing is to be shown, no dialog is expected, and the pack has to be taken without a
    // question.
    if (!shown.isEmpty())
        player.expectDialog("Is this your pack?", [&](QDialog& dialog) {
            QCOMPARE(dialog.findChild<QPlainTextEdit*>()->toPlainText(), shown);
            // While the question is open the instance is not yet the pack, but it is already
            // marked as being updated.
            QVERIFY(!m_pack->instance());
            QVERIFY(m_setup->m_instances->at(0)->isBeingUpdated());
            isTaken ? dialog.accept() : dialog.reject();
        });
    QCOMPARE(install(), "Official pack verified · beta.001");
    // Declining does not stop the installation, which then creates a second instance.
    QCOMPARE(m_pack->instance()->id(), isTaken ? "Tarnwick Beta" : "Tarnwick Beta(1)");
    // An instance that was declined must be left exactly as it was, except in the case of the
    // forged notes, which is not held to this.
    QVERIFY(isTaken || notes == forged || listingOf(folder) == before);
}

void tst_TarnwickPack::saysWhenItCannotLookForUpdates()
{
    addInstance();
    start();
    QCOMPARE(install(), "Official pack verified · beta.001");
    QCOMPARE(install(), "Official pack verified · beta.001"); // while the first check is running
    // The capture begins after both installations, so only a message from the failing check below
    // is found.
    const LogCapture log;
    m_setup->m_server.on(stablePath, Answer(500));
    // An earlier check may still be running.
    QTRY_VERIFY((m_pack->checkForUpdate(), log.contains("Could not look for a newer official pack")));
    // A failed check is only written to the log. The pack remains verified, and the player's
    // status is not replaced.
    QVERIFY(m_pack->isVerified());
    QCOMPARE(m_pack->status(), "Official pack verified · beta.001");
}

void tst_TarnwickPack::cancels_data()
{
    QTest::addColumn<QString>("moment");
    QTest::addColumn<QString>("status");
    const QString stopped = "Synchronization cancelled. Retry to verify the pack.";
    QTest::newRow("import") << "import"
                            << "Installation cancelled.";
    QTest::newRow("imported") << "imported"
                              << "Installation cancelled.";
    QTest::newRow("after the import") << "after the import"
                                      << "Operation cancelled.";
    QTest::newRow("programs are checked") << "check"
                                          << "Operation cancelled.";
    QTest::newRow("channel") << "channel"
                             << "Synchronization cancelled.";
    // This text is longer than the 300 characters that a status may have, so it also covers the
    // shortening in installUntil.
    QTest::newRow("installer with much to say") << QString(400, '!') << stopped;
    // This installer does not end when it is asked to, so it has to be killed.
    QTest::newRow("installer that goes on") << "deaf" << stopped;
}

void tst_TarnwickPack::cancels()
{
    QFETCH(QString, moment);
    QFETCH(QString, status);
    HttpServer& server = m_setup->m_server;
    // True for the three moments during or after an import, which start without an instance. The
    // others need one to update.
    const bool isNew = moment.contains("import");
    if (!isNew)
        addInstance();
    start();
    const auto cancel = [this] { m_pack->cancel(); };
    QMetaObject::Connection cancelling;

    if (moment == "import") {
        server.holdBack(archivePath);
        m_pack->installOrUpdate();
        QTRY_COMPARE(server.hits(archivePath), 1);
        cancel();
    } else if (isNew) {
        // A direct connection cancels inside the signal itself, before the emitting code goes on.
        // A queued one cancels when the event loop runs next, after the import has returned. The
        // expected statuses differ accordingly.
        const auto when = moment == "imported" ? Qt::DirectConnection : Qt::QueuedConnection;
        cancelling = connect(m_setup->m_instances.get(), &InstanceList::instanceCommitted, m_pack.get(), cancel, when);
        m_pack->installOrUpdate();
    } else if (moment == "channel") {
        server.holdBack(stablePath);
        m_pack->installOrUpdate();
        QTRY_COMPARE(server.hits(stablePath), 1);
        cancel();
    } else {
        // Here the cancellation follows at once, with no event loop in between, so the operation
        // has only just begun.
        if (moment == "check")
            m_pack->installOrUpdate();
        else
            installUntil(moment);
        cancel();
        // The deaf installer would be killed only after the usual grace period. Restarting the
        // active single-shot timers with half a second shortens the test.
        for (auto* timer : m_pack->findChildren<QTimer*>()) {
            if (timer->isSingleShot() && timer->isActive())
                timer->start(500); // kills the installer sooner
        }
    }
    QTRY_VERIFY_WITH_TIMEOUT(!m_pack->isBusy(), 60000);
    QCOMPARE(m_pack->status(), status);
    QVERIFY(!m_pack->isVerified());
    // Whatever the moment, the instance must not stay marked as being updated, because nothing
    // would clear the mark later.
    QVERIFY(!m_pack->instance() || !m_pack->instance()->isBeingUpdated());
    QVERIFY(isNew || QFileInfo::exists(game("mods/lamp.jar.disabled")));

    // What held the first attempt up is now removed, including the connection that would cancel
    // the second import as well. For moments without such a connection, disconnecting has no
    // effect.
    server.release();
    disconnect(cancelling);
    QFile::remove(game("installer.txt"));
    QCOMPARE(install(), "Official pack verified · beta.001");
    // A cancelled import leaves no instance behind, so the retry does not create a second one.
    QCOMPARE(m_setup->m_instances->count(), 1);
}

void tst_TarnwickPack::tellsWhatIsWrong_data()
{
    QTest::addColumn<std::function<void()>>("spoil");
    QTest::addColumn<QString>("status");
    const auto row = [](const char* name, std::function<void()> spoil, const QString& status) {
        QTest::newRow(name) << std::move(spoil) << status;
    };
    // QTest builds the rows before `init` has made a setup. The functions therefore only capture
    // `this` and use m_setup when the test calls them.
    const auto site = [this](const Answer& answer) {
        return [this, answer] { m_setup->m_server.on(stablePath, answer); };
    };
    const auto write = [this](const QString& path, const QByteArray& text) {
        return [=, this] { FS::write(game(path), text); };
    };
    row(
        "game", [this] { m_setup->m_services.m_updatesAreAllowed = false; },
        "Close the game before updating the pack.");
    row("program", write("packwiz-installer.jar", "other"),
        "The official installer does not match the expected hashes: packwiz-installer.jar");
    row("server", site(Answer(500)), unavailable);
    // Far more than the 65536 bytes that a manifest may have.
    row("size", site(Answer(QByteArray(1'000'000, '#'))), unavailable);
    // The text is a good manifest, but it comes straight from the stable address and not from one
    // below "channels".
    row("manifest", site(Answer("version = \"beta.001\"\n")),
        "The Tarnwick channel did not return a recognized immutable Beta manifest.");
    // The path is a folder, so it cannot be started as Java.
    row(
        "no Java", [this] { m_setup->m_services.settings()->set("JavaPath", m_setup->m_data.path()); },
        "Choose a Java executable in launcher settings.");
    row("broken Java", [] { FS::write("my java", "text"); }, "Java could not start to prepare the pack.");
    row("mod", write("mods/lamp.jar.disabled", "b"), "A disabled optional mod has been modified: mods/lamp.jar");
    row("installer", write("installer.txt", "fail"), "Pack synchronization failed. Please retry.");
}

void tst_TarnwickPack::tellsWhatIsWrong()
{
    QFETCH(std::function<void()>, spoil);
    QFETCH(QString, status);
    addInstance();
    start();
    // The damage is done after the start, so the installation itself has to notice it.
    spoil();
    // Without PATH the launcher cannot fall back on the system's Java, which would hide the fault
    // in the row "no Java".
    QCOMPARE(installWithoutSystemJava(), status);
    QVERIFY(!m_pack->isVerified());
    // A failed attempt must leave the optional mod as the player had it: disabled, with no enabled
    // copy beside it.
    QVERIFY(QFileInfo::exists(game("mods/lamp.jar.disabled")));
    QVERIFY(!QFileInfo::exists(game("mods/lamp.jar")));
    // No hash may be recorded for a pack that was not verified, since the launcher would otherwise
    // rely on it at the next start.
    QCOMPARE(m_setup->m_services.settings()->get("TarnwickPackHash").toString(), "");
}

void tst_TarnwickPack::takesAJavaOfTheLauncher()
{
    m_setup->m_services.settings()->reset("JavaPath");
    // PATH is empty and no path is set, so this one in the launcher's own folder is the only Java
    // left to find.
    m_setup->writeJava(m_setup->m_services.javaPath() + "/java-17/bin/java");
    addInstance();
    start();
    QCOMPARE(installWithoutSystemJava(), "Official pack verified · beta.001");
}

/// Only the proxy knows the site's name.
void tst_TarnwickPack::goesThroughTheProxy()
{
    const QUrl proxy = m_setup->m_server.url("");
    QNetworkProxy::setApplicationProxy({QNetworkProxy::HttpProxy, proxy.host(), quint16(proxy.port())});
    // This is the system's Java and not the script, so the site's address reaches the installer
    // unchanged and can only be resolved by the proxy.
    m_setup->m_services.settings()->set("JavaPath", "java");
    addInstance();
    start();
    QStringList statuses;
    connect(m_pack.get(), &TarnwickPack::changed, this, [&] { statuses += m_pack->status(); });
    // Java reports on its error output that it has picked up this variable. That line must not
    // appear as a status, while the option itself has to stay in force: it puts "Mine" at the
    // beginning of the User-Agent.
    qputenv("JAVA_TOOL_OPTIONS", "-Dhttp.agent=Mine");
    const QString status = install();
    qunsetenv("JAVA_TOOL_OPTIONS");
    QCOMPARE(status, "Official pack verified · beta.001");
    QVERIFY2(statuses.filter("JAVA_TOOL_OPTIONS").isEmpty(), qPrintable(statuses.join('\n')));
    const QList<HttpRequest> requests = m_setup->m_server.requests();
    const auto ofInstaller = std::find_if(requests.begin(), requests.end(), [](const HttpRequest& request) {
        return request.header("User-Agent").startsWith("Mine"); // the player's own options are kept
    });
    QVERIFY(ofInstaller != requests.end());

    // The proxy now refuses the one address that the installer was seen to ask for, so the
    // launcher's own requests still succeed and the failure happens in the installer.
    const Answer refusal = Answer(407).with("Proxy-Authenticate", "Basic realm=\"proxy\"");
    m_setup->m_server.on(ofInstaller->target, refusal);
    QCOMPARE(install(), "Pack synchronization failed. Please retry.");
    // Only when a password is set for the proxy does the message name it as the cause. Before, the
    // same refusal gave the general text.
    QNetworkProxy::setApplicationProxy(
        {QNetworkProxy::HttpProxy, proxy.host(), quint16(proxy.port()), "Steve", "secret"});
    QCOMPARE(install(), "Pack synchronization failed: the proxy requires a password, which the pack's installer cannot "
                        "use. Please retry on another network.");
}

void tst_TarnwickPack::tellsOfAModThatStaysEnabled()
{
    addInstance();
    start();
    installUntil("hang");
    // While the installer runs, the mod is enabled as "lamp.jar". Another file now occupies its
    // disabled name, so it cannot be renamed back.
    FS::write(game("mods/lamp.jar.disabled"), "another");
    m_pack->cancel();
    QTRY_VERIFY(!m_pack->isBusy());
    QCOMPARE(m_pack->status(), "Could not restore disabled optional mods. Check the Mods tab before playing.");
    // Neither file is overwritten: the mod keeps its content and stays enabled, which is why the
    // player is warned.
    QCOMPARE(contentOf(game("mods/lamp.jar")), "a");
}

void tst_TarnwickPack::leavesARequiredModEnabled()
{
    addInstance();
    DisabledMods mods(game());
    QVERIFY(mods.enable());
    // Stands for an update that turns the optional mod into a required one between the two calls.
    FS::write(game("packwiz.json"), QByteArray(notes).replace("\"isOptional\": true", "\"isOptional\": false"));
    // Success is reported although the mod is not disabled, because leaving a required mod enabled
    // is the right outcome.
    QVERIFY(mods.disableAgain());
    QCOMPARE(QDir(game("mods")).entryList(QDir::Files), QStringList("lamp.jar"));
}

void tst_TarnwickPack::goesOnAfterALauncherThatWasKilled()
{
    addInstance();
    start();
    installUntil("hang");
    // The folder is copied while the installer hangs, which preserves the state that a kill would
    // leave. Destroying the pack tidies up the original, so the copy then takes its place.
    const QString left = m_setup->m_data.path("as it was left");
    // FS::copy only describes the operation; the second pair of parentheses carries it out.
    QVERIFY(FS::copy(game(), left)());
    m_pack.reset();
    QVERIFY(QDir(game()).removeRecursively());
    QVERIFY(QDir().rename(left, game()));
    // Otherwise the next installer would read the same wish and hang again.
    QVERIFY(QFile::remove(game("installer.txt")));
    QVERIFY(QFileInfo::exists(game("mods/lamp.jar")));

    start();
    // The start alone has to disable the mod again, before any installation. The next line checks
    // that no other JSON file remains beside the notes.
    QCOMPARE(QDir(game("mods")).entryList({"lamp*"}), QStringList("lamp.jar.disabled"));
    QCOMPARE(QDir(game()).entryList({"*.json"}), QStringList("packwiz.json"));
    QCOMPARE(install(), "Official pack verified · beta.001");
}

void tst_TarnwickPack::endsTheInstallerWithTheLauncher_data()
{
    QTest::addColumn<QString>("installer");
    QTest::newRow("polite") << "hang";
    QTest::newRow("deaf") << "deaf";
}

void tst_TarnwickPack::endsTheInstallerWithTheLauncher()
{
    QFETCH(QString, installer);
    addInstance();
    start();
    installUntil(installer);
    QVERIFY(QFileInfo::exists(game("mods/lamp.jar")));
    // The instance belongs to the list and outlives the pack, so its mark can still be checked
    // after the pack is gone.
    const QPointer<BaseInstance> instance = m_pack->instance();
    QVERIFY(instance->isBeingUpdated());
    // The id has to be read before the pack destroys its process object.
    const auto process = pid_t(m_pack->findChild<QProcess*>()->processId());
    // Signal 0 is not delivered; the call only tells whether the process exists, with 0 for yes
    // and -1 for no.
    QCOMPARE(::kill(process, 0), 0);
    m_pack.reset();
    // There is no waiting here, so the destructor must already have ended the installer and
    // collected its exit status. A process that has ended but was not collected would still be
    // found.
    QCOMPARE(::kill(process, 0), -1);
    QVERIFY(!instance->isBeingUpdated());
    QVERIFY(QFileInfo::exists(game("mods/lamp.jar.disabled")));
}

/// The digests of the installer's programs are only known after the build, and `BuildConfig` is read before `main`. So
/// the test writes the digests into a services file, and starts itself again with that.
int main(int argc, char** argv)
{
    const QByteArray program = QFileInfo("/proc/self/exe").canonicalFilePath().toLocal8Bit();
    const QByteArray services = program + ".json";
    // The first run finds another value or none, writes the file and starts again. The second run
    // finds its own path in the variable and goes on to the tests, so this happens only once.
    if (qgetenv("TARNWICKLAUNCHER_SERVICES") != services) {
        QJsonObject fields = OfficialPack::digests(jarFolder());
        fields.insert("siteBaseURL", QString(siteAddress));
        Json::write(fields, services);
        qputenv("TARNWICKLAUNCHER_SERVICES", services);
        // Replaces the running process and passes the arguments on, so a choice of single tests on
        // the command line is kept.
        execv(program, argv);
    }
    const QApplication app(argc, argv);
    tst_TarnwickPack test;
    return QTest::qExec(&test, argc, argv);
}

#include "tst_TarnwickPack.moc"
