// SPDX-License-Identifier: GPL-3.0-or-later
// The state of the official pack. Installing and updating are in `TarnwickPackUpdate.cpp`.
#include "ui/community/TarnwickPack.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "instances/InstanceList.h"
#include "ui/common/VisibilityTimer.h"
#include "ui/community/Bilingual.h"
#include "ui/community/DisabledMods.h"
#include "ui/community/TarnwickSite.h"

#include <QCryptographicHash>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QRegularExpression>
#include <QTimer>
#include <QWidget>

#include <chrono>

using namespace std::chrono_literals;

namespace {
// Keeps track of the installed official pack: which instance holds it, whether its files are
// intact and whether the site offers another version. loadStateAndVerify() reads the saved state
// and schedules a verification, whose result verify() stores in m_isVerified. checkForUpdate()
// relies on that flag and runs after the first verification and then on a five-minute timer. It
// fetches the manifest, and onManifestReceived() compares its hash with the saved one. Methods
// that change what is displayed emit changed(), and isBusy() keeps these checks out of the way of
// a running update.
constexpr qint64 maxManifestSize = 65536;
}

TarnwickPack::TarnwickPack(QWidget* window) : QObject(window), m_window(window)
{
    const InstanceList* const instances = AppServices::instance()->instances();
    connect(instances, &InstanceList::rowsInserted, this, &TarnwickPack::onInstancesChanged);
    connect(instances, &InstanceList::rowsRemoved, this, &TarnwickPack::onInstancesChanged);

    auto* const checkTimer = new VisibilityTimer(window, 5min);
    connect(checkTimer, &VisibilityTimer::timeout, this, &TarnwickPack::checkForUpdate);
    checkTimer->start();
    loadStateAndVerify();
}

// Asks for the chosen language on each call, so new texts follow a change of language.
QString TarnwickPack::text(const char* french, const char* english)
{
    return Bilingual(Bilingual::isFrenchChosen()).text(french, english);
}

BaseInstance* TarnwickPack::instance() const
{
    const AppServices* const app = AppServices::instance();
    const QString id = app->settings()->get("TarnwickInstanceId").toString();
    const QString uuid = app->settings()->get("TarnwickInstanceUuid").toString();
    if (id.isEmpty())
        return nullptr;
    BaseInstance* instance = app->instances()->getInstanceById(id);
    // The UUID decides when one is saved: if another instance has taken over the old ID, its UUID
    // differs and it is not mistaken for the pack. Without a saved UUID, the ID alone counts.
    if (!uuid.isEmpty() && (!instance || instance->uuid() != uuid))
        instance = app->instances()->getInstanceById(uuid); // its folder was renamed
    // Saves the current ID after a rename, so that the next lookup finds the instance directly.
    if (instance)
        saveInstanceId(*instance);
    return instance;
}

QString TarnwickPack::status() const
{
    return m_status.isEmpty() ? text("Installer le pack officiel depuis le site Tarnwick",
                                     "Install the official pack from the Tarnwick website")
                              : m_status;
}

void TarnwickPack::saveInstanceId(const BaseInstance& instance) const
{
    SettingsObject* const settings = AppServices::instance()->settings();
    for (const auto& [id, value] :
         {std::pair("TarnwickInstanceId", instance.id()), {"TarnwickInstanceUuid", instance.uuid()}}) {
        // instance() comes through here on every successful lookup, so unchanged values are not
        // written again.
        if (settings->get(id).toString() != value)
            settings->set(id, value);
    }
}

void TarnwickPack::verify(const QObject* context, FaultHandler done)
{
    const BaseInstance* const pack = instance();
    const QString root = pack ? pack->gameRoot() : QString();
    const QByteArray hash = AppServices::instance()->settings()->get("TarnwickPackHash").toString().toLatin1();
    // The folder, hash and language are copied into the check, so it needs neither the instance
    // nor the settings while it runs.
    const auto check = [root, hash, french = Bilingual::isFrenchChosen()](const IsAborted& isAborted) {
        const QString fault = verifyTools(root, french);
        return fault.isEmpty() ? verifyManagedFiles(root, hash, french, isAborted) : fault;
    };
    auto* const task = new WorkerTask<QString>(check);
    task->setParent(this);
    // If the context is destroyed first, Qt drops this connection: done is not called and
    // m_isVerified stays as it was. The task still deletes itself when it finishes.
    connect(task, &Task::succeeded, context, [this, task, done = std::move(done)] {
        const QString& fault = task->result();
        m_isVerified = fault.isEmpty();
        if (!m_isVerified)
            setStatus(fault);
        done(fault);
    });
    connect(task, &Task::finished, task, &QObject::deleteLater);
    task->start();
}

/// Called when instances were added or removed: the pack may have been deleted, or its disk connected again.
void TarnwickPack::onInstancesChanged()
{
    // Instances other than the pack come and go without effect, because only a different result of
    // the lookup triggers a reload.
    if (!isBusy() && instance() != m_knownInstance)
        loadStateAndVerify();
}

void TarnwickPack::loadStateAndVerify()
{
    SettingsObject* const settings = AppServices::instance()->settings();
    BaseInstance* const pack = instance();
    m_knownInstance = pack;
    m_version = settings->get("TarnwickPackVersion").toString();
    m_manifestHash = settings->get("TarnwickPackHash").toString().toLatin1();
    // Destroys the context of a first verification that may still be running, so its outdated
    // result is ignored.
    m_initialCheck.reset();
    if (pack)
        DisabledMods::fromJournal(pack->gameRoot()).disableAgain();
    // Provisional: a pack with a saved hash counts as verified until verify() reports a fault.
    m_isVerified = pack && !m_manifestHash.isEmpty();
    if (m_isVerified)
        QTimer::singleShot(0, this, &TarnwickPack::runInitialVerification); // after the window is shown
    setStatus(m_isVerified ? text("Vérification des fichiers du pack…", "Checking the files of the pack…") : QString());
}

void TarnwickPack::runInitialVerification()
{
    // This runs later from the event loop, when an update may have begun or the pack may be gone.
    if (isBusy() || !m_knownInstance)
        return;
    m_initialCheck = std::make_unique<QObject>();
    verify(m_initialCheck.get(), [this](const QString& fault) {
        if (fault.isEmpty())
            setStatus(text("Pack vérifié localement", "Pack verified locally"));
        // Also called after a fault, but then m_isVerified is false and it returns at once.
        checkForUpdate();
    });
}

QNetworkReply* TarnwickPack::requestManifest(QObject* parent)
{
    QNetworkRequest request(TarnwickSite::url("/distribution/packwiz/stable/pack.toml"));
    request.setTransferTimeout(30000);
    request.setRawHeader("Cache-Control", "no-cache");
    // Bypasses the local cache, while the header above asks caches on the way to revalidate. An
    // old manifest would hide an update.
    request.setAttribute(QNetworkRequest::CacheLoadControlAttribute, QNetworkRequest::AlwaysNetwork);
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::SameOriginRedirectPolicy);
    QNetworkReply* const reply = TarnwickSite::get(AppServices::instance()->network(), request, maxManifestSize);
    reply->setParent(parent);
    return reply;
}

/// Returns the permanent URL of the manifest if the site names one, or else the requested URL.
QUrl TarnwickPack::manifestAddress(const QNetworkReply& reply)
{
    const QByteArray location = reply.rawHeader("Content-Location");
    // A relative location is resolved against the reply's URL. Without the header the "stable" URL
    // remains, which parseManifest() refuses, unless a redirect has already led to a permanent
    // path.
    return location.isEmpty() ? reply.url() : reply.url().resolved(QUrl::fromEncoded(location, QUrl::StrictMode));
}

QString TarnwickPack::parseManifest(const QByteArray& manifest, const QUrl& address)
{
    // Matches a whole line, such as version = "beta.042", and captures beta.042. With only two
    // digits, beta.42 does not match.
    static const QRegularExpression versionLine(R"re(^version\s*=\s*"(beta\.[0-9]{3,})"\s*$)re",
                                                QRegularExpression::MultilineOption);
    static const QRegularExpression lastingPath(
        QRegularExpression::anchoredPattern("/distribution/packwiz/channels/[0-9a-f]{40}/pack\\.toml"));
    const bool isOurs = TarnwickSite::isOurs(address) && !address.hasQuery() && !address.hasFragment() &&
                        lastingPath.match(address.path(QUrl::FullyDecoded)).hasMatch();
    // An unexpected address, an oversized manifest and a missing version line all give an empty
    // string.
    return isOurs && manifest.size() <= maxManifestSize ? versionLine.match(QString::fromUtf8(manifest)).captured(1)
                                                        : QString();
}

std::optional<QString> TarnwickPack::availableUpdate(const QByteArray& manifest, const QUrl& address,
                                                     const QByteArray& expectedHash)
{
    const QString version = parseManifest(manifest, address);
    // There are three outcomes: no value if the manifest cannot be judged, an empty string if the
    // pack is current, and otherwise the version on offer.
    if (expectedHash.isEmpty() || version.isEmpty())
        return std::nullopt;
    // The hash decides, not the version, so a manifest that changed under the same version number
    // is still an update. toHex() writes lower case, so the saved hash must too.
    return QCryptographicHash::hash(manifest, QCryptographicHash::Sha256).toHex() == expectedHash ? QString() : version;
}

void TarnwickPack::checkForUpdate()
{
    // A pending m_checkReply keeps a second request from starting beside the first.
    if (!m_isVerified || isBusy() || m_checkReply || !instance())
        return;
    m_checkReply = requestManifest(this);
    connect(m_checkReply, &QNetworkReply::finished, this, &TarnwickPack::onManifestReceived);
}

void TarnwickPack::onManifestReceived()
{
    // Cleared before any early return, or no later check could start.
    QNetworkReply* const reply = std::exchange(m_checkReply, nullptr);
    reply->deleteLater();
    // The pack may have been removed or found faulty while the request was under way.
    if (!m_isVerified || !instance())
        return;
    const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (reply->error() != QNetworkReply::NoError || status != 200) {
        qWarning().noquote() << "Could not look for a newer official pack:" << status << reply->errorString();
        return;
    }
    const std::optional<QString> version = availableUpdate(reply->readAll(), manifestAddress(*reply), m_manifestHash);
    if (!version) {
        qWarning() << "The manifest of the official pack does not count";
    } else if (*version != m_availableVersion) {
        // An empty version withdraws an earlier offer once the pack is current.
        m_availableVersion = *version;
        emit changed();
    }
}

void TarnwickPack::cancel()
{
    if (isBusy())
        m_update->abort();
}

void TarnwickPack::setStatus(const QString& status)
{
    m_status = status;
    emit changed();
}

void TarnwickPack::setProgress(qint64 current, qint64 total)
{
    // Multiplies before dividing, as integer division would otherwise give 0 until the end: 50 of
    // 200 gives 25. An unknown total gives -1.
    const int percent = total > 0 ? int(current * 100 / total) : -1;
    // Signals only when the whole percentage changes, not for every block of data received.
    if (std::exchange(m_progress, percent) != percent)
        emit changed();
}
