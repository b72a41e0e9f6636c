// SPDX-License-Identifier: GPL-3.0-or-later
// How the official pack comes onto this machine, and up to date.
#include "ui/community/TarnwickPack.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/INIFile.h"
#include "core/SettingsObject.h"
#include "core/StringUtils.h"
#include "instances/InstanceCommands.h"
#include "instances/InstanceImportTask.h"
#include "instances/InstanceList.h"
#include "java/JavaUtils.h"
#include "resources/ManagedFiles.h"
#include "ui/common/ReviewDialog.h"
#include "ui/community/Bilingual.h"
#include "ui/community/TarnwickSite.h"

#include <QCryptographicHash>
#include <QNetworkProxy>
#include <QNetworkReply>

namespace {

const QString packName = QStringLiteral("Tarnwick Beta");
const QString bootstrapJar = QStringLiteral("packwiz-installer-bootstrap.jar");
constexpr const char* javaOptions = "JAVA_TOOL_OPTIONS";

/// The Java that the player chose, that of the system, or one that the launcher has installed.
QString findJavaForPack()
{
    const QStringList chosen = {AppServices::instance()->settings()->get("JavaPath").toString(),
                                JavaUtils::javaExecutable};
    for (const QString& path : chosen + getKorvelJavaBundle()) {
        if (const QString java = FS::ResolveExecutable(path); !java.isEmpty())
            return java;
    }
    return {};
}

/// Java looks for no proxy by itself. None of its options has the name and the password for one.
QStringList proxyOptions(const QUrl& address)
{
    QNetworkProxy proxy = AppServices::instance()->network()->proxy();
    if (proxy.type() == QNetworkProxy::DefaultProxy) // as the system says
        proxy = QNetworkProxyFactory::proxyForQuery(QNetworkProxyQuery(address)).value(0);

    QStringList protocols;
    if (proxy.type() == QNetworkProxy::Socks5Proxy)
        protocols = {"socksProxy"};
    else if (proxy.type() == QNetworkProxy::HttpProxy || proxy.type() == QNetworkProxy::HttpCachingProxy)
        protocols = {"http.proxy", "https.proxy"};
    QStringList options;
    for (const QString& protocol : std::as_const(protocols))
        options << "-D" + protocol + "Host=" + proxy.hostName()
                << "-D" + protocol + "Port=" + QString::number(proxy.port());
    return options;
}

/// For the pack's installer. What the player has among Java's options stays there, and counts more.
QProcessEnvironment installerEnvironment(const QUrl& address)
{
    QProcessEnvironment environment = CleanEnviroment();
    if (const QStringList options = proxyOptions(address); !options.isEmpty())
        environment.insert(javaOptions, options.join(' ') + ' ' + qEnvironmentVariable(javaOptions));
    return environment;
}

void logWhatWasLeftOut(const QString& gameRoot)
{
    const ManagedFiles managed(gameRoot);
    for (const ManagedFiles::File& file : managed.files()) {
        if (file.isOptional && !file.isChosen)
            qInfo().noquote() << "Official pack:" << file.key << "is optional, and not chosen";
        else if (file.location.isEmpty())
            qInfo().noquote() << "Official pack:" << file.key << "has nothing to install here";
    }
}

/// What an instance runs that the pack's installer has not put there.
QList<ReviewDialog::Entry> additionsOf(const BaseInstance& instance, const Bilingual& words)
{
    QList<ReviewDialog::Entry> additions;
    INIFile settings;
    settings.loadFile(FS::PathCombine(instance.instanceRoot(), "instance.cfg"));
    InstanceCommands::removeUnused(settings);
    for (const InstanceCommand& command : InstanceCommands::of(settings))
        additions.append({words.text("Commandes et réglages", "Commands and settings"), command.text});
    for (const QString& mod : ManagedFiles(instance.gameRoot()).unmanagedMods())
        additions.append({words.text("Mods", "Mods"), mod});
    const QDir versionFiles(FS::PathCombine(instance.instanceRoot(), "patches")); // they can name any game to run
    for (const QString& file : versionFiles.entryList({"*.json"}, QDir::Files | QDir::Hidden))
        additions.append({words.text("Fichiers de version", "Version files"), "patches/" + file});
    return additions;
}

} // namespace

TarnwickPack::~TarnwickPack()
{
    m_installer.disconnect(this);
    if (m_installer.state() != QProcess::NotRunning) {
        m_installer.terminate();
        if (!m_installer.waitForFinished(3000)) {
            m_installer.kill();
            m_installer.waitForFinished();
        }
    }
    m_disabledMods.disableAgain();
    reserve(nullptr);
}

BaseInstance* TarnwickPack::target() const
{
    return m_candidate ? m_candidate.get() : instance();
}

/// Nobody else may play or change a reserved instance.
void TarnwickPack::reserve(BaseInstance* instance)
{
    if (const QPointer<BaseInstance> old = std::exchange(m_reserved, instance))
        old->setBeingUpdated(false);
    if (instance)
        instance->setBeingUpdated(true);
}

void TarnwickPack::installOrUpdate()
{
    if (m_isBusy)
        return;
    const BaseInstance* const pack = instance();
    if (!AppServices::instance()->updatesAreAllowed() || (pack && pack->isRunning())) {
        showStatus(text("Fermez le jeu avant de mettre à jour le pack.", "Close the game before updating the pack."));
        return;
    }

    m_isBusy = true;
    m_isCancelled = false;
    m_isVerified = false;
    m_progress = -1;
    ++m_operation;
    if (const QPointer<QNetworkReply> check = std::exchange(m_checkReply, nullptr))
        check->abort();
    showStatus(downloadingText());
    m_declined.clear();
    if (pack)
        synchronize();
    else
        adoptInstance();
}

/// The pack can be there from another data folder, or from a launcher that was killed. Without it, this imports a new
/// one.
void TarnwickPack::adoptInstance()
{
    const InstanceList* const instances = AppServices::instance()->instances();
    for (int row = 0; row < instances->count(); ++row) {
        BaseInstance* const instance = instances->at(row);
        if (instance->name() != packName || m_declined.contains(instance->uuid()) ||
            !QFileInfo(FS::PathCombine(instance->gameRoot(), bootstrapJar)).isFile())
            continue;
        m_candidate = instance;
        m_accepted.clear();
        reserve(instance); // also while the player thinks about it
        askAboutCandidate([this] { synchronize(); });
        return;
    }
    importInstance();
}

/// Any archive can bring an instance that looks like the pack. The player sees what it would run beside the official
/// files, once; without anything new of that kind, it goes on at once.
void TarnwickPack::askAboutCandidate(std::function<void()> next)
{
    const Bilingual words(Bilingual::isFrenchChosen());
    QList<ReviewDialog::Entry> entries = additionsOf(*m_candidate, words);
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
                         words.text("Installer à neuf", "Install Anew"), m_window);
    const auto answered = [this, entries, next = std::move(next), operation = m_operation](int answer) {
        if (operation != m_operation) // cancelled meanwhile
            return;
        if (answer == QDialog::Accepted) {
            for (const ReviewDialog::Entry& entry : entries)
                m_accepted += entry.text;
            next();
            return;
        }
        reserve(nullptr);
        if (const QPointer<BaseInstance> declined = std::exchange(m_candidate, nullptr))
            m_declined += declined->uuid();
        showStatus(downloadingText());
        adoptInstance();
    };
    connect(dialog, &QDialog::finished, this, answered);
    dialog->open();
}

QString TarnwickPack::downloadingText()
{
    return text("Téléchargement du pack officiel…", "Downloading the official pack…");
}

QString TarnwickPack::unavailableText()
{
    return text("Le canal de mise à jour est indisponible. Réessayez.",
                "The update channel is unavailable. Please retry.");
}

void TarnwickPack::importInstance()
{
    auto import = std::make_unique<InstanceImportTask>(TarnwickSite::url("/downloads/tarnwick-korvel.zip"), true,
                                                       m_window, QMap<QString, QString>());
    const QPointer<InstanceImportTask> source(import.get());
    import->trustCommands();
    import->setInBackground(true);
    import->setName({packName, {}});
    import->setIconKey("default");
    import->setGroupName("Tarnwick");
    Task* const task = AppServices::instance()->instances()->wrapInstanceTask(std::move(import)).release();
    task->setParent(this);
    connect(task, &Task::finished, task, &QObject::deleteLater);
    connect(task, &Task::progress, this, &TarnwickPack::showProgress);
    connect(task, &Task::failed, this, [this, source](const QString& reason) {
        const bool isThere = source && source->kind() != PackKind::Unknown;
        fail(isThere ? reason : StringUtils::withReason(unavailableText(), reason));
    });
    connect(task, &Task::aborted, this, [this] { fail(text("Installation annulée.", "Installation cancelled.")); });
    connect(task, &Task::succeeded, this, &TarnwickPack::importSucceeded);
    m_import = task;
    m_isImporting = true;
    task->start();
}

void TarnwickPack::importSucceeded()
{
    m_isImporting = false;
    // Whether or not the player has cancelled by now, the next installation goes on with this instance.
    AppServices::instance()->settings()->set("TarnwickInstanceId", m_committedId);
    AppServices::instance()->settings()->reset("TarnwickInstanceUuid");
    if (m_isCancelled) {
        fail(text("Installation annulée.", "Installation cancelled."));
        return;
    }
    QTimer::singleShot(0, this, [this, operation = m_operation] {
        if (operation != m_operation)
            return;
        if (!instance())
            AppServices::instance()->instances()->loadList();
        if (!instance()) {
            fail(text("Le profil importé n'a pas été retrouvé.", "The imported profile could not be found."));
            return;
        }
        emit instanceReady();
        synchronize();
    });
}

void TarnwickPack::synchronize()
{
    BaseInstance* const pack = target();
    if (!pack) {
        fail({});
        return;
    }
    m_known = instance();
    reserve(pack);
    DisabledMods::leftEnabled(pack->gameRoot()).disableAgain();
    const auto check = [root = pack->gameRoot(), french = Bilingual::isFrenchChosen()](const IsAborted&) {
        QString fault;
        verifyTools(root, french, &fault);
        return fault;
    };
    checkFiles(check, this, goOnWith([this] { fetchManifest(); }));
}

void TarnwickPack::fetchManifest()
{
    m_progress = -1;
    showStatus(text("Vérification du canal Tarnwick Update…", "Checking the Tarnwick Update channel…"));
    m_manifestReply = requestManifest();
    connect(m_manifestReply, &QNetworkReply::finished, this,
            [this, reply = m_manifestReply.get()] { readManifest(reply); });
}

void TarnwickPack::readManifest(QNetworkReply* reply)
{
    reply->deleteLater();
    if (m_isCancelled) {
        fail(text("Synchronisation annulée.", "Synchronization cancelled."));
        return;
    }
    if (reply->error() != QNetworkReply::NoError ||
        reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt() != 200) {
        qWarning().noquote() << "Could not fetch the manifest of the official pack:" << reply->errorString();
        fail(unavailableText());
        return;
    }
    const QByteArray manifest = reply->readAll();
    const QUrl address = manifestAddress(*reply);
    QString error;
    if (parseManifest(manifest, address, &m_version, &error))
        runInstaller(manifest, address);
    else
        fail(error);
}

void TarnwickPack::runInstaller(const QByteArray& manifest, const QUrl& address)
{
    const BaseInstance* const pack = target();
    if (!pack) {
        fail(text("Profil Tarnwick absent.", "Tarnwick profile missing."));
        return;
    }
    const QString java = findJavaForPack();
    if (java.isEmpty()) {
        fail(text("Choisissez un exécutable Java dans les réglages du launcher.",
                  "Choose a Java executable in launcher settings."));
        return;
    }
    m_manifestHash = QCryptographicHash::hash(manifest, QCryptographicHash::Sha256).toHex();

    const auto mods = std::make_shared<DisabledMods>();
    const QString fault =
        text("Un mod facultatif désactivé a été modifié : %1", "A disabled optional mod has been modified: %1");
    const auto check = [mods, fault, root = pack->gameRoot()](const IsAborted&) {
        *mods = DisabledMods(root);
        return mods->modified().isEmpty() ? QString() : fault.arg(mods->modified());
    };
    checkFiles(check, this, goOnWith([this, mods, java, address] {
                   m_disabledMods = *mods;
                   startInstaller(java, address);
               }));
}

void TarnwickPack::startInstaller(const QString& java, const QUrl& manifest)
{
    const int operation = m_operation;
    if (BaseInstance* const pack = target())
        pack->saveNow();          // saved later, changes would overwrite what the installer writes
    if (operation != m_operation) // open pages are saved, too, and may ask something
        return;
    const BaseInstance* const pack = target();
    if (!pack) {
        fail(text("Profil Tarnwick absent.", "Tarnwick profile missing."));
        return;
    }
    if (!m_disabledMods.enable()) {
        m_disabledMods.disableAgain();
        fail(text("Impossible de conserver le choix d'un mod facultatif.",
                  "Could not preserve an optional mod selection."));
        return;
    }
    showStatus(text("Synchronisation du pack · %1", "Synchronizing pack · %1").arg(m_version));
    const QString root = pack->gameRoot();
    m_installer.setWorkingDirectory(root);
    m_installer.setProcessEnvironment(installerEnvironment(manifest));
    m_installer.start(java, {"-jar", FS::PathCombine(root, bootstrapJar), "--bootstrap-main-jar",
                             FS::PathCombine(root, "packwiz-installer.jar"), "--bootstrap-no-update", "-g", "-s",
                             "client", "--pack-folder", root, "--bellweir-folder", pack->instanceRoot(),
                             manifest.toString(QUrl::FullyEncoded)});
}

void TarnwickPack::showInstallerOutput()
{
    QStringList lines = QString::fromUtf8(m_installer.readAll()).trimmed().split('\n');
    lines.removeIf([](const QString& line) { return line.startsWith(QString("Picked up ") + javaOptions); });
    if (!lines.isEmpty() && !lines.last().isEmpty())
        showStatus(lines.last().left(300));
}

void TarnwickPack::installerFailed(QProcess::ProcessError error)
{
    if (error != QProcess::FailedToStart) // `installerFinished` deals with the others
        return;
    m_disabledMods.disableAgain();
    fail(text("Impossible de démarrer Java pour préparer le pack.", "Java could not start to prepare the pack."));
}

void TarnwickPack::installerFinished(int exitCode, QProcess::ExitStatus status)
{
    m_killTimer.stop();
    const bool choicesAreKept = m_disabledMods.disableAgain();
    BaseInstance* const pack = target();
    if (pack)
        pack->filesReplaced();

    if (!choicesAreKept) {
        fail(text("Impossible de rétablir les mods facultatifs désactivés. Vérifiez l'onglet Mods avant de jouer.",
                  "Could not restore disabled optional mods. Check the Mods tab before playing."));
    } else if (m_isCancelled) {
        fail(text("Synchronisation annulée. Réessayez pour vérifier le pack.",
                  "Synchronization cancelled. Retry to verify the pack."));
    } else if (exitCode != 0 || status != QProcess::NormalExit || !pack) {
        fail(text("La synchronisation du pack a échoué. Réessayez.", "Pack synchronization failed. Please retry."));
    } else {
        const auto check = [root = pack->gameRoot(), hash = m_manifestHash,
                            french = Bilingual::isFrenchChosen()](const IsAborted& isAborted) {
            logWhatWasLeftOut(root);
            QString fault;
            verifyManagedFiles(root, hash, french, &fault, isAborted);
            return fault;
        };
        checkFiles(check, this, goOnWith([this] {
                       if (m_candidate)
                           askAboutCandidate([this] { succeed(); });
                       else
                           succeed();
                   }));
    }
}

void TarnwickPack::adoptCandidate()
{
    BaseInstance* const pack = std::exchange(m_candidate, nullptr);
    // A Java that was chosen automatically was no reason to ask. It is chosen anew, as it could be any program.
    SettingsObject* const settings = pack->settings();
    if (settings->get("AutomaticJava").toBool()) {
        for (const char* id : {"OverrideJavaLocation", "JavaPath", "AutomaticJava"})
            settings->reset(id);
    }
    setInstance(*pack);
    m_known = pack;
}

void TarnwickPack::succeed()
{
    if (m_candidate)
        adoptCandidate();
    SettingsObject* const settings = AppServices::instance()->settings();
    settings->set("TarnwickPackVersion", m_version);
    settings->set("TarnwickPackHash", QString::fromLatin1(m_manifestHash));
    ++m_operation;
    m_isBusy = false;
    m_isVerified = true;
    m_availableVersion.clear();
    m_progress = 100;
    reserve(nullptr);
    showStatus(text("Pack officiel vérifié · %1", "Official pack verified · %1").arg(m_version));
    emit instanceReady();
    checkForUpdate();
}

void TarnwickPack::fail(const QString& reason)
{
    ++m_operation;
    m_isBusy = false;
    m_isVerified = false;
    m_isImporting = false;
    m_progress = -1;
    m_candidate.clear();
    reserve(nullptr);
    showStatus(reason);
}

void TarnwickPack::cancel()
{
    if (!m_isBusy)
        return;
    m_isCancelled = true;
    if (m_isImporting && m_import) {
        m_import->abort();
    } else if (m_manifestReply && m_manifestReply->isRunning()) {
        m_manifestReply->abort();
    } else if (m_installer.state() != QProcess::NotRunning) {
        m_installer.terminate();
        if (!m_killTimer.isActive())
            m_killTimer.start();
    } else {
        fail(text("Opération annulée.", "Operation cancelled."));
    }
}

void TarnwickPack::showStatus(const QString& status)
{
    m_status = status;
    emit changed();
}

void TarnwickPack::showProgress(qint64 current, qint64 total)
{
    const int percent = total > 0 ? int(current * 100 / total) : -1;
    if (std::exchange(m_progress, percent) != percent)
        emit changed();
}
