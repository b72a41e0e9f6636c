// SPDX-License-Identifier: GPL-3.0-or-later
// The functions of `TarnwickPack` that install and update the official pack.
#include "ui/community/TarnwickPack.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/INIFile.h"
#include "core/ProcessGroup.h"
#include "core/SettingsObject.h"
#include "core/StringUtils.h"
#include "instances/InstanceCommands.h"
#include "instances/InstanceImportTask.h"
#include "instances/InstanceList.h"
#include "java/JavaUtils.h"
#include "resources/ManagedFiles.h"
#include "ui/common/ReviewDialog.h"
#include "ui/community/Bilingual.h"
#include "ui/community/DisabledMods.h"
#include "ui/community/TarnwickSite.h"

#include <QCryptographicHash>
#include <QNetworkProxy>
#include <QNetworkReply>
#include <QTimer>

#include <chrono>

using namespace std::chrono_literals;

namespace {

// Brings the official pack to its published state in a chain of asynchronous steps, each of which
// starts the next one or ends the task. An instance is found or imported and locked. Then the
// installer jars are hashed, the manifest is fetched, disabled mods are enabled, the Java
// installer runs, the mods are disabled again and the resulting files are hashed. Version and
// manifest hash are held in the owning `TarnwickPack` meanwhile, and reach the settings only on
// success. Worker threads get copies of what they need, as the instance can be deleted between two
// steps.
const QString packName = QStringLiteral("Tarnwick Beta");
const QString bootstrapJar = QStringLiteral("packwiz-installer-bootstrap.jar");
// Every JVM reads this variable at its start and prints a "Picked up" notice about it, which
// `showInstallerOutput` filters out.
constexpr const char* javaOptions = "JAVA_TOOL_OPTIONS";

/// Returns the Java that the player has chosen, that of the system, or one that the launcher has installed.
QString findInstallerJava()
{
    const QStringList chosen = {AppServices::instance()->settings()->get("JavaPath").toString(),
                                JavaUtils::javaExecutable};
    for (const QString& path : chosen + getKorvelJavaBundle()) {
        // A candidate that does not resolve is skipped, so an outdated path in the settings falls
        // through to the next Java.
        if (const QString java = FS::ResolveExecutable(path); !java.isEmpty())
            return java;
    }
    return {};
}

/// Returns Java options for the proxy, as Java ignores that of the system. There are none for a user name and password:
/// other users of the computer could read them.
QStringList proxyOptions()
{
    const QNetworkProxy proxy = QNetworkProxy::applicationProxy();
    // Stays empty for the other proxy types, and then no options are returned.
    QStringList protocols;
    if (proxy.type() == QNetworkProxy::Socks5Proxy)
        protocols = {"socksProxy"};
    else if (proxy.type() == QNetworkProxy::HttpProxy || proxy.type() == QNetworkProxy::HttpCachingProxy)
        protocols = {"http.proxy", "https.proxy"};
    QStringList options;
    // Java has one pair of properties for SOCKS, but separate pairs for HTTP and HTTPS. An HTTP
    // proxy `cache` with port 3128 gives `-Dhttp.proxyHost=cache -Dhttp.proxyPort=3128`, and the
    // same two again for `https`.
    for (const QString& protocol : std::as_const(protocols))
        options << "-D" + protocol + "Host=" + proxy.hostName()
                << "-D" + protocol + "Port=" + QString::number(proxy.port());
    return options;
}

/// For the pack's installer. The player's own Java options come last, so they take precedence.
QProcessEnvironment installerEnvironment()
{
    QProcessEnvironment environment = CleanEnviroment();
    // Without proxy options, the variable stays as `CleanEnviroment` returns it.
    if (const QStringList options = proxyOptions(); !options.isEmpty())
        environment.insert(javaOptions, options.join(' ') + ' ' + qEnvironmentVariable(javaOptions));
    return environment;
}

// Runs after the installer and before the verification, so the log can explain why a file of the
// pack is not there. A file that is both unchosen and without a location is logged once, as not
// chosen.
void logSkippedFiles(const QString& gameRoot)
{
    const ManagedFiles managed(gameRoot);
    for (const ManagedFiles::File& file : managed.files()) {
        if (file.isOptional && !file.isChosen)
            qInfo().noquote() << "Official pack:" << file.key << "is optional, and not chosen";
        else if (file.location.isEmpty())
            qInfo().noquote() << "Official pack:" << file.key << "has nothing to install here";
    }
}

/// Returns the commands, mods and version files of an instance that are not from the pack's installer.
QList<ReviewDialog::Entry> additionsOf(const BaseInstance& instance, const Bilingual& words)
{
    QList<ReviewDialog::Entry> additions;
    INIFile settings;
    settings.loadFile(FS::PathCombine(instance.instanceRoot(), "instance.cfg"));
    // Works on a copy in memory: disabled commands are not shown to the player, and `instance.cfg`
    // is not written here.
    InstanceCommands::removeDisabled(settings);
    for (const InstanceCommand& command : InstanceCommands::of(settings))
        additions.append({words.text("Commandes et réglages", "Commands and settings"), command.text});
    for (const QString& mod : ManagedFiles(instance.gameRoot()).unmanagedMods())
        additions.append({words.text("Mods", "Mods"), mod});
    const QDir versionFiles(FS::PathCombine(instance.instanceRoot(), "patches")); // they can start any program
    // Hidden files are included, as `entryList` would otherwise leave them out and the player
    // would not hear of them. A missing folder gives an empty list.
    for (const QString& file : versionFiles.entryList({"*.json"}, QDir::Files | QDir::Hidden))
        additions.append({words.text("Fichiers de version", "Version files"), "patches/" + file});
    return additions;
}

} // namespace

/// One installation or update. Its last status tells the player how it ended.
class TarnwickPack::Update : public Task
{
public:
    explicit Update(TarnwickPack& pack);
    ~Update() override;

    bool canAbort() const override { return true; }
    bool abort() override;

protected:
    void executeTask() override;

private:
    // Each of these steps starts the next one, or ends the task.
    void findOrImportInstance();
    void confirmAdoptingInstance(std::function<void()> next);
    void importInstance();
    void useImportedInstance();
    void synchronize();
    void readManifest();
    void findDisabledMods(const QUrl& manifest);
    void startInstaller(const QUrl& manifest);
    void installerFailed(QProcess::ProcessError error);
    void installerFinished(int exitCode, QProcess::ExitStatus status);
    void succeed();
    void fail(const QString& reason);

    /// Runs `work` on the thread pool, and then `next`. If `work` returns an error message, the task fails with it.
    void check(std::function<QString(const IsAborted&)> work, std::function<void()> next);
    void reserve(BaseInstance* instance);
    /// Whether the update uses an instance that only becomes the pack at the end, if the player agrees.
    bool isAdoptingInstance() const { return m_instance && m_instance != m_pack.instance(); }
    void showInstallerOutput();
    static QString unavailableText();

    // The parent of this task. The destructor must not use it: when the pack is deleted, its
    // children go last, after its own members.
    TarnwickPack& m_pack;
    // Becomes null when the instance is deleted, so each step has to test it again after waiting.
    QPointer<BaseInstance> m_instance; ///< reserved for this update
    // Kept between the two questions of one update, so that the second one shows only what is new.
    QStringList m_accepted;            ///< the additions that the player has accepted
    QStringList m_declined;            ///< the uuids of the instances that the player has declined
    QString m_committedId;             ///< the id of the instance that was added last
    DisabledMods m_disabledMods;
    // Makes `fail` end the task as aborted instead of failed.
    bool m_isAborted = false;
    QPointer<Task> m_import;
    Task::Ptr m_check; ///< the latest check
    QPointer<QNetworkReply> m_manifestReply;
    ProcessGroup m_installer{this};
    QTimer m_killTimer{this};
};

TarnwickPack::Update::Update(TarnwickPack& pack) : m_pack(pack)
{
    setParent(&pack);
    // Unlocks the instance however the task ends. This is connected before `installOrUpdate`
    // connects its own slots, so the instance is already unlocked when `onUpdateFinished` runs.
    connect(this, &Task::finished, this, [this] { reserve(nullptr); });
    m_installer.endChildWithLauncher();
    // `readAll` would otherwise return only the standard output, and error messages would not
    // reach the status.
    m_installer.setProcessChannelMode(QProcess::MergedChannels);
    connect(&m_installer, &QProcess::readyRead, this, &Update::showInstallerOutput);
    connect(&m_installer, &QProcess::errorOccurred, this, &Update::installerFailed);
    connect(&m_installer, &QProcess::finished, this, &Update::installerFinished);
    m_killTimer.setSingleShot(true);
    // Time that the installer gets to end by itself after `abort` before it is killed.
    m_killTimer.setInterval(10s);
    connect(&m_killTimer, &QTimer::timeout, &m_installer, &ProcessGroup::kill);
}

TarnwickPack::Update::~Update()
{
    // Must come first: the waiting below would otherwise call `installerFinished` on an object
    // that is being destroyed.
    m_installer.disconnect(this);
    if (m_installer.state() != QProcess::NotRunning) {
        m_installer.terminate();
        // The installer has to be gone before the mods are disabled again, as it could still write
        // to them. It gets 3 seconds to end by itself, and is then killed.
        if (!m_installer.waitForFinished(3000)) {
            m_installer.kill();
            m_installer.waitForFinished();
        }
    }
    // Needed here because `installerFinished`, which normally does this, was disconnected above.
    m_disabledMods.disableAgain();
    reserve(nullptr);
}

/// Locks an instance, so that nobody else can play or change it, and unlocks the previous one. Null only unlocks.
void TarnwickPack::Update::reserve(BaseInstance* instance)
{
    // The member is changed before the old instance is unlocked, so code that reacts to the
    // unlocking already sees the new one. Reserving the same instance again unlocks and relocks
    // it, and it ends locked.
    if (const QPointer<BaseInstance> old = std::exchange(m_instance, instance))
        old->setBeingUpdated(false);
    if (instance)
        instance->setBeingUpdated(true);
}

// Runs again, without a new `start`, when the player declines an instance. `reserve` then also
// unlocks the declined one.
void TarnwickPack::Update::executeTask()
{
    setStatus(text("Téléchargement du pack officiel…", "Downloading the official pack…"));
    reserve(m_pack.instance());
    if (m_instance)
        synchronize();
    else
        findOrImportInstance();
}

/// Looks for an instance of the pack that is not in the settings, as after a change of the data folder or a killed
/// launcher. Imports a new one if there is none.
void TarnwickPack::Update::findOrImportInstance()
{
    const InstanceList* const instances = AppServices::instance()->instances();
    for (int row = 0; row < instances->count(); ++row) {
        BaseInstance* const instance = instances->at(row);
        // The name has to match exactly and the bootstrap jar has to exist. Declined instances are
        // skipped, which is what ends the cycle of questions: with candidates A and B, declining A
        // asks about B, and declining B leads to an import.
        if (instance->name() != packName || m_declined.contains(instance->uuid()) ||
            !QFileInfo(FS::PathCombine(instance->gameRoot(), bootstrapJar)).isFile())
            continue;
        // What was accepted for one instance says nothing about the next, even if a mod has the
        // same name.
        m_accepted.clear();
        reserve(instance); // also locked while the player is asked
        confirmAdoptingInstance([this] { synchronize(); });
        return;
    }
    importInstance();
}

/// Shows the player what the instance contains besides the official files, as any archive can contain an instance that
/// looks like the pack. Calls `next` when the player accepts, or at once if there is nothing new to show.
void TarnwickPack::Update::confirmAdoptingInstance(std::function<void()> next)
{
    const Bilingual words(Bilingual::isFrenchChosen());
    QList<ReviewDialog::Entry> entries = additionsOf(*m_instance, words);
    // Entries are compared by their text alone. If `a.jar` was accepted before the installer ran
    // and `b.jar` appeared since, the second question lists only `b.jar`.
    entries.removeIf([this](const ReviewDialog::Entry& entry) { return m_accepted.contains(entry.text); });
    if (entries.isEmpty()) {
        next();
        return;
    }
    const QString question = words.text(
        "Une instance « %1 » est déjà là, avec l'installateur officiel. Elle contient aussi ce qui suit, "
        "qui ne vient pas du pack officiel et peut tout faire sur votre ordinateur.\n\n"
        "Ne l'utilisez que si vous savez d'où cela vient. Sinon, le pack sera installé à côté d'elle.",
        "There is already an instance \"%1\" with the official installer. It also has the following, which is "
        "not from the official pack and can do anything on your computer.\n\n"
        "Only use it if you know where this comes from. Otherwise the pack is installed beside it.");
    auto* const dialog =
        new ReviewDialog(words.text("Est-ce votre pack ?", "Is this your pack?"), question.arg(packName), entries,
                         words.text("Utiliser cette instance", "Use This Instance"),
                         words.text("Installer à neuf", "Install Anew"), m_pack.m_window);
    // The entries are copied, so exactly what was shown is recorded as accepted, not what the
    // instance contains by the time of the answer.
    const auto answered = [this, entries, next = std::move(next)](int answer) {
        if (!isRunning()) // cancelled meanwhile
            return;
        if (answer == QDialog::Accepted) {
            for (const ReviewDialog::Entry& entry : entries)
                m_accepted += entry.text;
            next();
            return;
        }
        // The instance may have been deleted while the dialog was open.
        if (m_instance)
            m_declined += m_instance->uuid();
        executeTask(); // starts again without the declined one
    };
    connect(dialog, &QDialog::finished, this, answered);
    dialog->setLayoutDirection(Qt::LeftToRight);
    // Returns at once. The update goes on in `answered`.
    dialog->open();
}

void TarnwickPack::Update::importInstance()
{
    auto import = std::make_unique<InstanceImportTask>(TarnwickSite::url("/downloads/tarnwick-korvel.zip"), true,
                                                       m_pack.m_window, QMap<QString, QString>());
    // Moving the pointer passes on the ownership but leaves the object where it is, so the failure
    // handler can still ask it for its kind.
    const InstanceImportTask& source = *import;
    import->setCommandsTrusted();
    import->setKeepsSelection(true);
    import->setName({packName, {}});
    import->setIconKey("default");
    import->setGroupName("Tarnwick");
    InstanceList* const instances = AppServices::instance()->instances();
    // Has to be connected before the import starts, as `useImportedInstance` finds the new
    // instance by this id.
    connect(instances, &InstanceList::instanceCommitted, this, [this](const QString& id) { m_committedId = id; });
    m_import = instances->wrapInstanceTask(std::move(import)).release();
    m_import->setParent(this);
    connect(m_import, &Task::progress, this, &Task::setProgress);
    connect(m_import, &Task::failed, this, [this, &source](const QString& reason) {
        // While the kind is unknown, no archive has been recognized, so the player is told that
        // the channel is unavailable, with the reason added. Later failures are about the archive
        // itself and show their reason alone.
        const bool isThere = source.kind() != PackKind::Unknown;
        fail(isThere ? reason : StringUtils::withReason(unavailableText(), reason));
    });
    // If the import was aborted without a call to `abort` of this task, `fail` reports a failure,
    // not an abort.
    connect(m_import, &Task::aborted, this, [this] { fail(text("Installation annulée.", "Installation cancelled.")); });
    connect(m_import, &Task::succeeded, this, &Update::useImportedInstance);
    m_import->start();
}

void TarnwickPack::Update::useImportedInstance()
{
    // Saved even if the player has cancelled, so that the next installation uses this instance.
    AppServices::instance()->settings()->set("TarnwickInstanceId", m_committedId);
    AppServices::instance()->settings()->reset("TarnwickInstanceUuid");
    // Has to follow the settings above, which name the imported instance. The result can be null,
    // which is handled below.
    reserve(m_pack.instance());
    if (m_isAborted)
        fail(text("Installation annulée.", "Installation cancelled."));
    else if (m_instance)
        synchronize();
    else
        fail(text("Le profil importé n'a pas été retrouvé.", "The imported profile could not be found."));
}

void TarnwickPack::Update::synchronize()
{
    // The instance may have been deleted while the player was asked about it.
    if (!m_instance) {
        fail({});
        return;
    }
    // Mods that an interrupted update left enabled are disabled again before `findDisabledMods`
    // looks for disabled ones. The player's choice would otherwise be lost.
    DisabledMods::fromJournal(m_instance->gameRoot()).disableAgain();
    const auto verify = [root = m_instance->gameRoot(), french = Bilingual::isFrenchChosen()](const IsAborted&) {
        return verifyTools(root, french);
    };
    // The jars are hashed in each update, also for an imported or adopted instance, and before the
    // manifest is requested. No jar is started unless this check succeeds.
    check(verify, [this] {
        setProgress(0, 0);
        setStatus(text("Vérification du canal Tarnwick Update…", "Checking the Tarnwick Update channel…"));
        m_manifestReply = requestManifest(this);
        connect(m_manifestReply, &QNetworkReply::finished, this, &Update::readManifest);
    });
}

void TarnwickPack::Update::readManifest()
{
    QNetworkReply* const reply = m_manifestReply;
    // The reply is still emitting its signal and is read below, so it can't be deleted directly.
    reply->deleteLater();
    // Tested before the error, as an aborted reply also finishes with one and would be reported as
    // an unavailable channel.
    if (m_isAborted) {
        fail(text("Synchronisation annulée.", "Synchronization cancelled."));
        return;
    }
    // The lack of an error is not enough: a 204 reply has none, but brings no manifest either.
    if (reply->error() != QNetworkReply::NoError ||
        reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt() != 200) {
        qWarning().noquote() << "Could not fetch the manifest of the official pack:" << reply->errorString();
        fail(unavailableText());
        return;
    }
    const QByteArray manifest = reply->readAll();
    const QUrl address = manifestAddress(*reply);
    const QString version = parseManifest(manifest, address);
    if (version.isEmpty()) {
        fail(text("Le canal Tarnwick n'a pas fourni un manifeste Beta immuable reconnu.",
                  "The Tarnwick channel did not return a recognized immutable Beta manifest."));
        return;
    }
    // Held only in memory until `succeed`, so the settings keep describing the last verified
    // update if a later step fails.
    m_pack.m_version = version;
    // Taken from the bytes as received, as 64 hexadecimal digits. `verifyManagedFiles` compares
    // with it after the installer, which fetches the manifest again by itself.
    m_pack.m_manifestHash = QCryptographicHash::hash(manifest, QCryptographicHash::Sha256).toHex();
    findDisabledMods(address);
}

void TarnwickPack::Update::findDisabledMods(const QUrl& manifest)
{
    if (!m_instance) {
        fail(text("Profil Tarnwick absent.", "Tarnwick profile missing."));
        return;
    }
    // Shared by both functions below: the worker fills it, and this thread reads it only after the
    // worker has succeeded.
    const auto mods = std::make_shared<DisabledMods>();
    const QString fault =
        text("Un mod facultatif désactivé a été modifié : %1", "A disabled optional mod has been modified: %1");
    const auto findMods = [mods, fault, root = m_instance->gameRoot()](const IsAborted&) {
        *mods = DisabledMods(root);
        // A modified mod ends the update here, before any mod is enabled or the installer runs.
        return mods->modified().isEmpty() ? QString() : fault.arg(mods->modified());
    };
    check(findMods, [this, mods, manifest] {
        m_disabledMods = *mods;
        startInstaller(manifest);
    });
}

void TarnwickPack::Update::startInstaller(const QUrl& manifest)
{
    // Needed because `saveNow` can lead to the deletion of this task. After that only this local
    // pointer may be used, so it is tested before `isRunning`.
    const QPointer<Task> alive(this);
    if (m_instance)
        m_instance->saveNow();  // a later save would overwrite what the installer writes
    if (!alive || !isRunning()) // `saveNow` also saves open pages, which may ask something
        return;
    if (!m_instance) {
        fail(text("Profil Tarnwick absent.", "Tarnwick profile missing."));
        return;
    }
    // Looked up before the mods are enabled, so that a missing Java leaves nothing to undo.
    const QString java = findInstallerJava();
    if (java.isEmpty()) {
        fail(text("Choisissez un exécutable Java dans les réglages du launcher.",
                  "Choose a Java executable in launcher settings."));
        return;
    }
    // Some mods may already be enabled when this fails, so they are all put back. After a success,
    // `installerFinished` or `installerFailed` does that.
    if (!m_disabledMods.enable()) {
        m_disabledMods.disableAgain();
        fail(text("Impossible de conserver le choix d'un mod facultatif.",
                  "Could not preserve an optional mod selection."));
        return;
    }
    setStatus(text("Synchronisation du pack · %1", "Synchronizing pack · %1").arg(m_pack.m_version));
    const QString root = m_instance->gameRoot();
    m_installer.setWorkingDirectory(root);
    m_installer.setProcessEnvironment(installerEnvironment());
    // The arguments are a list, so paths with spaces need no quoting. `--bootstrap-no-update`
    // keeps the bootstrap from replacing the main jar whose hash was just checked. `-g` runs it
    // without a window, and `-s client` selects the files for the client.
    m_installer.start(java, {"-jar", FS::PathCombine(root, bootstrapJar), "--bootstrap-main-jar",
                             FS::PathCombine(root, "packwiz-installer.jar"), "--bootstrap-no-update", "-g", "-s",
                             "client", "--pack-folder", root, "--bellweir-folder", m_instance->instanceRoot(),
                             manifest.toString(QUrl::FullyEncoded)});
}

void TarnwickPack::Update::showInstallerOutput()
{
    // Only the last line of what has arrived is shown: "A\nB\n" gives "B". Splitting an empty text
    // gives one empty line, which is tested below so that it does not clear the status.
    QStringList lines = QString::fromUtf8(m_installer.readAll()).trimmed().split('\n');
    lines.removeIf([](const QString& line) { return line.startsWith(QString("Picked up ") + javaOptions); });
    if (!lines.isEmpty() && !lines.last().isEmpty())
        setStatus(lines.last().left(300));
}

void TarnwickPack::Update::installerFailed(QProcess::ProcessError error)
{
    // A process that fails to start never emits `finished`, so only this case has to clean up
    // here. A crash emits both signals and would end the task twice.
    if (error != QProcess::FailedToStart) // `installerFinished` handles the others
        return;
    m_disabledMods.disableAgain();
    fail(text("Impossible de démarrer Java pour préparer le pack.", "Java could not start to prepare the pack."));
}

void TarnwickPack::Update::installerFinished(int exitCode, QProcess::ExitStatus status)
{
    // Comes before all tests, as the mods have to be disabled again whether the installer
    // succeeded, failed or was cancelled.
    const bool choicesAreKept = m_disabledMods.disableAgain();
    if (m_instance)
        m_instance->reloadComponents();

    // Tested first, even before a cancellation, as the player has to act on it before playing.
    if (!choicesAreKept) {
        fail(text("Impossible de rétablir les mods facultatifs désactivés. Vérifiez l'onglet Mods avant de jouer.",
                  "Could not restore disabled optional mods. Check the Mods tab before playing."));
    } else if (m_isAborted) {
        fail(text("Synchronisation annulée. Réessayez pour vérifier le pack.",
                  "Synchronization cancelled. Retry to verify the pack."));
    } else if (exitCode != 0 && !QNetworkProxy::applicationProxy().user().isEmpty()) {
        fail(text("La synchronisation du pack a échoué : le proxy exige un mot de passe, que l'installateur du pack ne "
                  "peut pas utiliser. Réessayez sur un autre réseau.",
                  "Pack synchronization failed: the proxy requires a password, which the pack's installer cannot use. "
                  "Please retry on another network."));
    } else if (exitCode != 0 || status != QProcess::NormalExit || !m_instance) {
        fail(text("La synchronisation du pack a échoué. Réessayez.", "Pack synchronization failed. Please retry."));
    } else {
        const auto verify = [root = m_instance->gameRoot(), hash = m_pack.m_manifestHash,
                             french = Bilingual::isFrenchChosen()](const IsAborted& isAborted) {
            logSkippedFiles(root);
            return verifyManagedFiles(root, hash, french, isAborted);
        };
        check(verify, [this] {
            // Asks again about an adopted instance, as something may have been added since the
            // first question. If nothing was, `succeed` is called at once.
            if (isAdoptingInstance())
                confirmAdoptingInstance([this] { succeed(); });
            else
                succeed();
        });
    }
}

void TarnwickPack::Update::succeed()
{
    SettingsObject* const settings = AppServices::instance()->settings();
    // Has to be tested before `saveInstanceId`, which makes this instance the pack's.
    if (isAdoptingInstance()) {
        // The player was not asked about an automatically chosen Java. It is reset, as it could be any program.
        SettingsObject* const own = m_instance->settings();
        if (own->get("AutomaticJava").toBool()) {
            for (const char* id : {"OverrideJavaLocation", "JavaPath", "AutomaticJava"})
                own->reset(id);
        }
        m_pack.saveInstanceId(*m_instance);
    }
    // Reached only after `verifyManagedFiles` found no fault, so version and hash always belong to
    // files that were checked.
    settings->set("TarnwickPackVersion", m_pack.m_version);
    settings->set("TarnwickPackHash", QString::fromLatin1(m_pack.m_manifestHash));
    setStatus(text("Pack officiel vérifié · %1", "Official pack verified · %1").arg(m_pack.m_version));
    emitSucceeded();
}

void TarnwickPack::Update::fail(const QString& reason)
{
    // Set before the task ends, as the ending runs the slots connected to `finished`.
    setStatus(reason);
    if (m_isAborted)
        emitAborted();
    else
        emitFailed(reason);
}

bool TarnwickPack::Update::abort()
{
    // Set first, as aborting the reply can call `readManifest` before `abort` returns, and that
    // tests it.
    m_isAborted = true;
    if (m_import && m_import->isRunning()) {
        m_import->abort();
    } else if (m_manifestReply && m_manifestReply->isRunning()) {
        m_manifestReply->abort();
    } else if (m_installer.state() != QProcess::NotRunning) {
        m_installer.terminate();
        // A second call does not restart the timer, so repeated clicks can't postpone the killing.
        // The task ends in `installerFinished`, after the mods are disabled again.
        if (!m_killTimer.isActive())
            m_killTimer.start();
    } else {
        // Here a check is running or the player is being asked, so no handler of a stopped step
        // would end the task. It ends at once, and a later answer in the dialog is ignored.
        m_check.reset();
        fail(text("Opération annulée.", "Operation cancelled."));
    }
    return true;
}

void TarnwickPack::Update::check(std::function<QString(const IsAborted&)> work, std::function<void()> next)
{
    // `work` runs on another thread and must use only what it has captured. An empty text from it
    // leads to `next`, any other to `fail`, both on the thread of this task.
    m_check = makeShared<FallibleTask>(std::move(work));
    connect(m_check.get(), &Task::succeeded, this, std::move(next));
    connect(m_check.get(), &Task::failed, this, &Update::fail);
    m_check->start();
}

QString TarnwickPack::Update::unavailableText()
{
    return text("Le canal de mise à jour est indisponible. Réessayez.",
                "The update channel is unavailable. Please retry.");
}

void TarnwickPack::installOrUpdate()
{
    if (isBusy())
        return;
    const BaseInstance* const pack = instance();
    if (!AppServices::instance()->updatesAreAllowed() || (pack && pack->isRunning())) {
        setStatus(text("Fermez le jeu avant de mettre à jour le pack.", "Close the game before updating the pack."));
        return;
    }
    // The files are about to change, so the result of a check that is still running would be
    // outdated.
    m_initialCheck.reset();
    delete m_checkReply;
    // Stays false until `onUpdateFinished` sees a success, so a failed or cancelled update leaves
    // the pack unverified.
    m_isVerified = false;
    m_progress = -1;
    m_update = new Update(*this);
    // Connected before the start, as the task may set its status or even end during it.
    connect(m_update, &Task::status, this, &TarnwickPack::setStatus);
    connect(m_update, &Task::progress, this, &TarnwickPack::setProgress);
    connect(m_update, &Task::finished, this, &TarnwickPack::onUpdateFinished);
    m_update->start();
}

void TarnwickPack::onUpdateFinished()
{
    // Deletion is deferred, as the task is still emitting `finished` and is asked for its result
    // below.
    m_update->deleteLater();
    m_knownInstance = instance();
    m_isVerified = m_update->wasSuccessful();
    m_progress = m_isVerified ? 100 : -1;
    if (m_isVerified)
        m_availableVersion.clear();
    emit changed();
    // `installOrUpdate` has deleted any check for updates that was under way, so a new one is
    // started, also after a failure.
    checkForUpdate();
}
