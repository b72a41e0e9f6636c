// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/MinecraftAccount.h"

#include "accounts/AuthSession.h"
#include "core/ForeignPicture.h"

#include <QCryptographicHash>
#include <QPainter>

#include <utility>

namespace {

constexpr qint64 hour = 3600;
constexpr int faceSize = 8;

QString randomId()
{
    return QUuid::createUuid().toString(QUuid::Id128);
}

/// Returns null when the bytes are no skin.
QPixmap drawFace(const QByteArray& skinBytes)
{
    const QImage skin = ForeignPicture::read(skinBytes, ForeignPicture::Formats::Png);
    if (skin.isNull())
        return {};
    QPixmap face(faceSize, faceSize);
    face.fill(Qt::transparent);
    QPainter painter(&face);
    painter.drawImage(0, 0, skin, 8, 8, faceSize, faceSize);
    if (MinecraftAccount::hasOuterHead(skin))
        painter.drawImage(0, 0, skin, 40, 8, faceSize, faceSize);
    return face;
}

} // namespace

MinecraftAccount::MinecraftAccount(QObject* parent) : QObject(parent)
{
    m_data.internalId = randomId();
}

MinecraftAccount::~MinecraftAccount()
{
    if (const auto flow = detachFlow())
        flow->abort();
}

MinecraftAccount::Ptr MinecraftAccount::createBlankMSA()
{
    return makeShared<MinecraftAccount>();
}

MinecraftAccount::Ptr MinecraftAccount::createOffline(const QString& username)
{
    auto account = makeShared<MinecraftAccount>();
    AccountData& data = account->m_data;
    data.type = AccountType::Offline;

    data.gameServicesToken.token = "0";
    data.gameServicesToken.issuedAt = QDateTime::currentDateTimeUtc();
    data.gameServicesToken.extra = {{"userName", username}, {"clientToken", randomId()}};
    data.gameServicesToken.validity = Validity::Certain;

    data.profile.id = uuidFromUsername(username).toString(QUuid::Id128);
    data.profile.name = username;
    data.profile.validity = Validity::Certain;
    return account;
}

MinecraftAccount::Ptr MinecraftAccount::loadFromJsonV3(const QJsonObject& object)
{
    auto account = makeShared<MinecraftAccount>();
    return account->m_data.resumeStateFromV3(object) ? account : nullptr;
}

QUuid MinecraftAccount::uuidFromUsername(const QString& username)
{
    QByteArray id = QCryptographicHash::hash("OfflinePlayer:" + username.toUtf8(), QCryptographicHash::Md5);
    id[6] = char((id[6] & 0x0f) | 0x30); // UUID version 3
    id[8] = char((id[8] & 0x3f) | 0x80); // the variant of RFC 4122
    return QUuid::fromRfc4122(id);
}

bool MinecraftAccount::hasOuterHead(const QImage& skin)
{
    if (skin.size() != QSize(64, 32))
        return true;
    for (int y = 0; y < 32; ++y) {
        for (int x = 32; x < 64; ++x) {
            if (qAlpha(skin.pixel(x, y)) < 128)
                return true;
        }
    }
    return false;
}

bool MinecraftAccount::needsAttention() const
{
    switch (m_data.accountState) {
    case AccountState::Unchecked:
    case AccountState::Offline:
    case AccountState::Working:
    case AccountState::Ready:
        return false;
    case AccountState::Disabled:
    case AccountState::Errored:
    case AccountState::Expired:
    case AccountState::Gone:
        break;
    }
    return true;
}

QString MinecraftAccount::displayName() const
{
    return (needsAttention() ? "⚠ " : "") + m_data.profileName();
}

QPixmap MinecraftAccount::getFace(int width, int height) const
{
    if (m_faceSource != m_data.profile.skin.data) {
        m_faceSource = m_data.profile.skin.data;
        m_face = drawFace(m_faceSource);
    }
    return m_face.isNull() ? m_face : m_face.scaled(width, height, Qt::KeepAspectRatio, Qt::FastTransformation);
}

QIcon MinecraftAccount::icon(int size) const
{
    const QPixmap face = getFace(size, size);
    return face.isNull() ? QIcon::fromTheme("noaccount") : QIcon(face);
}

AuthFlow::Ptr MinecraftAccount::login(bool useDeviceCode)
{
    return createFlow(useDeviceCode ? AuthFlow::Action::DeviceCode : AuthFlow::Action::Login);
}

AuthFlow::Ptr MinecraftAccount::refresh()
{
    return m_currentTask ? m_currentTask : createFlow(AuthFlow::Action::Refresh);
}

Task::Ptr MinecraftAccount::createSharedRefresh()
{
    return makeShared<SharedTask>(m_sharedRefresh, [this] { return refresh(); });
}

AuthFlow::Ptr MinecraftAccount::createFlow(AuthFlow::Action action)
{
    if (m_currentTask)
        m_currentTask->abort();
    const auto flow = makeShared<AuthFlow>(&m_data, action);
    m_currentTask = flow;
    connect(flow.get(), &Task::succeeded, this, &MinecraftAccount::authSucceeded);
    connect(flow.get(), &Task::failed, this, &MinecraftAccount::authFailed);
    connect(flow.get(), &Task::aborted, this, &MinecraftAccount::authFailed);
    emit activityChanged(true);
    return flow;
}

AuthFlow::Ptr MinecraftAccount::detachFlow()
{
    if (m_currentTask)
        m_currentTask->disconnect(this);
    return std::exchange(m_currentTask, {});
}

void MinecraftAccount::authSucceeded()
{
    if (!detachFlow())
        return;
    emit changed();
    emit activityChanged(false);
}

void MinecraftAccount::authFailed()
{
    const auto flow = detachFlow();
    if (!flow)
        return;
    switch (flow->taskState()) {
    case AccountTaskState::Working: // aborted
        m_data.accountState = AccountState::Unchecked;
        break;
    case AccountTaskState::SessionExpired:
        if (m_data.type == AccountType::MSA) {
            m_data.msaToken.token.clear();
            m_data.msaToken.refreshToken.clear();
            m_data.msaToken.validity = Validity::None;
        } else {
            m_data.gameServicesToken.token.clear();
            m_data.gameServicesToken.validity = Validity::None;
        }
        [[fallthrough]];
    case AccountTaskState::AccountGone:
        m_data.validity = Validity::None;
        emit changed();
        break;
    default:
        break;
    }
    emit activityChanged(false);
}

bool MinecraftAccount::shouldRefresh() const
{
    if (isInUse() || m_data.validity == Validity::None)
        return false;
    if (m_data.validity == Validity::Assumed)
        return true;
    const Token& token = m_data.gameServicesToken;
    const QDateTime end = token.expiresAt.isValid() ? token.expiresAt : token.issuedAt.addSecs(24 * hour);
    return QDateTime::currentDateTimeUtc().secsTo(end) < 12 * hour;
}

void MinecraftAccount::fillSession(const std::shared_ptr<AuthSession>& session)
{
    const bool isOnline = session->launchMode == LaunchMode::Normal;
    session->accessToken = isOnline ? m_data.accessToken() : m_data.gameServicesToken.token;
    session->playerName = m_data.profileName();
    session->uuid = m_data.profileId();
    if (session->uuid.isEmpty())
        session->uuid = uuidFromUsername(session->playerName).toString(QUuid::Id128);
    session->userType = m_data.type == AccountType::MSA ? "msa" : "offline";
    session->session =
        session->accessToken.isEmpty() ? "-" : "token:" + session->accessToken + ":" + m_data.profileId();
}

void MinecraftAccount::incrementUses()
{
    Usable::incrementUses();
    if (m_useCount != 1)
        return;
    emit changed();
    qWarning() << "Profile" << m_data.profileId() << "is now in use.";
}

void MinecraftAccount::decrementUses()
{
    Usable::decrementUses();
    if (m_useCount != 0)
        return;
    emit changed();
    qWarning() << "Profile" << m_data.profileId() << "is no longer in use.";
}
