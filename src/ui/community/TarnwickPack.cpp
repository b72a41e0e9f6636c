// SPDX-License-Identifier: GPL-3.0-or-later
// What is known of the official pack. TarnwickPackUpdate.cpp changes it.
#include "ui/community/TarnwickPack.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "instances/InstanceList.h"
#include "ui/common/SeenTimer.h"
#include "ui/community/Bilingual.h"
#include "ui/community/TarnwickSite.h"

#include <QCryptographicHash>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QRegularExpression>
#include <QWidget>

#include <chrono>

using namespace std::chrono_literals;

namespace {
constexpr qint64 maxManifestSize = 65536;
}

TarnwickPack::TarnwickPack(QWidget* window) : QObject(window), m_window(window)
{
    const InstanceList* const instances = AppServices::instance()->instances();
    connect(instances, &InstanceList::instanceCommitted, this, [this](const QString& id) { m_committedId = id; });
    connect(instances, &InstanceList::rowsInserted, this, &TarnwickPack::followInstance);
    connect(instances, &InstanceList::rowsRemoved, this, &TarnwickPack::followInstance);

    m_installer.endWithLauncher();
    m_installer.setProcessChannelMode(QProcess::MergedChannels);
    connect(&m_installer, &QProcess::readyRead, this, &TarnwickPack::showInstallerOutput);
    connect(&m_installer, &QProcess::errorOccurred, this, &TarnwickPack::installerFailed);
    connect(&m_installer, &QProcess::finished, this, &TarnwickPack::installerFinished);
    m_killTimer.setSingleShot(true);
    m_killTimer.setInterval(10s);
    connect(&m_killTimer, &QTimer::timeout, &m_installer, &ProcessGroup::kill);

    auto* const checks = new SeenTimer(window, 5min);
    connect(checks, &SeenTimer::timeout, this, &TarnwickPack::checkForUpdate);
    checks->start();
    meetInstance();
}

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
    if (!uuid.isEmpty() && (!instance || instance->uuid() != uuid))
        instance = app->instances()->getInstanceById(uuid); // its folder was renamed
    if (instance)
        setInstance(*instance);
    return instance;
}

QString TarnwickPack::status() const
{
    return m_status.isEmpty() ? text("Installer le pack officiel depuis le site Tarnwick",
                                     "Install the official pack from the Tarnwick website")
                              : m_status;
}

void TarnwickPack::setInstance(const BaseInstance& instance) const
{
    SettingsObject* const settings = AppServices::instance()->settings();
    for (const auto& [id, value] :
         {std::pair("TarnwickInstanceId", instance.id()), {"TarnwickInstanceUuid", instance.uuid()}}) {
        if (settings->get(id).toString() != value)
            settings->set(id, value);
    }
}

void TarnwickPack::checkFiles(std::function<QString(const IsAborted&)> check, const QObject* context, FaultHandler done)
{
    auto* const task = new WorkerTask<QString>(std::move(check));
    task->setParent(this);
    connect(task, &Task::succeeded, context, [task, done = std::move(done)] { done(task->result()); });
    connect(task, &Task::finished, task, &QObject::deleteLater);
    task->start();
}

TarnwickPack::FaultHandler TarnwickPack::goOnWith(std::function<void()> next)
{
    return [this, next = std::move(next), operation = m_operation](const QString& fault) {
        if (operation != m_operation) // cancelled, and maybe started again
            return;
        if (fault.isEmpty())
            next();
        else
            fail(fault);
    };
}

void TarnwickPack::verify(const QObject* context, FaultHandler done)
{
    const BaseInstance* const pack = instance();
    const QString root = pack ? pack->gameRoot() : QString();
    const QByteArray hash = AppServices::instance()->settings()->get("TarnwickPackHash").toString().toLatin1();
    const auto check = [root, hash, french = Bilingual::isFrenchChosen()](const IsAborted& isAborted) {
        QString fault;
        if (verifyTools(root, french, &fault))
            verifyManagedFiles(root, hash, french, &fault, isAborted);
        return fault;
    };
    checkFiles(check, context, std::move(done));
}

/// The instance can be deleted, or be missing until its disk is connected again.
void TarnwickPack::followInstance()
{
    if (!m_isBusy && instance() != m_known)
        meetInstance();
}

void TarnwickPack::meetInstance()
{
    SettingsObject* const settings = AppServices::instance()->settings();
    BaseInstance* const pack = instance();
    m_known = pack;
    m_version = settings->get("TarnwickPackVersion").toString();
    m_manifestHash = settings->get("TarnwickPackHash").toString().toLatin1();
    ++m_operation; // a check that still runs is about the instance before
    if (pack)
        DisabledMods::leftEnabled(pack->gameRoot()).disableAgain();
    m_isVerified = pack && !m_manifestHash.isEmpty();
    if (m_isVerified)
        QTimer::singleShot(0, this, &TarnwickPack::verifyFirst); // when the window shows
    showStatus(m_isVerified ? text("Vérification des fichiers du pack…", "Checking the files of the pack…")
                            : QString());
}

void TarnwickPack::verifyFirst()
{
    if (m_isBusy || !m_known)
        return;
    verify(this, goOnWith([this] {
               showStatus(text("Pack vérifié localement", "Pack verified locally"));
               checkForUpdate();
           }));
}

QNetworkReply* TarnwickPack::requestManifest()
{
    QNetworkRequest request(TarnwickSite::url("/distribution/packwiz/stable/pack.toml"));
    request.setTransferTimeout(30000);
    request.setRawHeader("Cache-Control", "no-cache");
    request.setAttribute(QNetworkRequest::CacheLoadControlAttribute, QNetworkRequest::AlwaysNetwork);
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::SameOriginRedirectPolicy);
    QNetworkReply* const reply = AppServices::instance()->network()->get(request);
    reply->setParent(this);
    reply->setReadBufferSize(maxManifestSize + 1);
    TarnwickSite::cutLongAnswer(reply, maxManifestSize);
    return reply;
}

/// The site tells under which lasting address it keeps the manifest of today.
QUrl TarnwickPack::manifestAddress(const QNetworkReply& reply)
{
    const QByteArray location = reply.rawHeader("Content-Location");
    return location.isEmpty() ? reply.url() : reply.url().resolved(QUrl::fromEncoded(location, QUrl::StrictMode));
}

bool TarnwickPack::parseManifest(const QByteArray& manifest, const QUrl& address, QString* version, QString* error)
{
    static const QRegularExpression versionLine(R"re(^version\s*=\s*"(beta\.[0-9]{3,})"\s*$)re",
                                                QRegularExpression::MultilineOption);
    static const QRegularExpression lastingPath(
        QRegularExpression::anchoredPattern("/distribution/packwiz/channels/[0-9a-f]{40}/pack\\.toml"));
    const QRegularExpressionMatch found = versionLine.match(QString::fromUtf8(manifest));
    if (found.hasMatch() && TarnwickSite::isOurs(address) &&
        lastingPath.match(address.path(QUrl::FullyDecoded)).hasMatch() && !address.hasQuery() &&
        !address.hasFragment() && manifest.size() <= maxManifestSize) {
        *version = found.captured(1);
        return true;
    }
    *error = text("Le canal Tarnwick n'a pas fourni un manifeste Beta immuable reconnu.",
                  "The Tarnwick channel did not return a recognized immutable Beta manifest.");
    return false;
}

std::optional<QString> TarnwickPack::availableUpdate(const QByteArray& manifest, const QUrl& address,
                                                     const QByteArray& expectedHash)
{
    QString version;
    QString error;
    if (expectedHash.isEmpty() || !parseManifest(manifest, address, &version, &error))
        return std::nullopt;
    return QCryptographicHash::hash(manifest, QCryptographicHash::Sha256).toHex() == expectedHash ? QString() : version;
}

void TarnwickPack::checkForUpdate()
{
    if (!m_isVerified || m_isBusy || m_checkReply || !instance())
        return;
    m_checkReply = requestManifest();
    connect(m_checkReply, &QNetworkReply::finished, this,
            [this, reply = m_checkReply.get()] { compareManifest(reply); });
}

void TarnwickPack::compareManifest(QNetworkReply* reply)
{
    reply->deleteLater();
    if (reply != m_checkReply)
        return;
    m_checkReply.clear();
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
        m_availableVersion = *version;
        emit changed();
    }
}
