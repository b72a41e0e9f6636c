// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/ProfileSteps.h"

#include "accounts/Parsers.h"
#include "core/BuildConfig.h"
#include "net/Download.h"

namespace {

// Asks the game services for the account's licences and profile, with the bearer token from
// `gameServicesToken`, and then downloads the skin. Each step sends its request in `perform`, and
// `onRequestDone` stores the result in the shared `m_data` and finishes the step. `GetSkinStep`
// takes its address from `profile.skin.url`, so it has to run after the profile step has filled
// it.
QList<Net::RawHeader> credentials(const AccountData& account)
{
    return {{"Authorization", "Bearer " + account.gameServicesToken.token.toUtf8()}};
}

} // namespace

QString EntitlementsStep::describe() const
{
    return tr("Determining game ownership.");
}

void EntitlementsStep::perform()
{
    const QString requestId = QUuid::createUuid().toString(QUuid::WithoutBraces);
    const QString address = BuildConfig.gameServicesBaseURL + "/entitlements/license?requestId=" + requestId;
    getJson(address, credentials(*m_data));
    qDebug() << "Getting entitlements...";
}

void EntitlementsStep::onRequestDone(const QByteArray& reply)
{
    // After a failed request the account keeps the entitlement it had. The parser's result is not
    // needed, as the step finishes in the same way in both cases.
    if (m_request->wasSuccessful())
        Parsers::parseMinecraftEntitlements(reply, m_data->entitlement);
    emit finished(AccountTaskState::Working, tr("Got entitlements"));
}

QString MinecraftProfileStep::describe() const
{
    return tr("Fetching the Minecraft profile.");
}

void MinecraftProfileStep::perform()
{
    getJson(BuildConfig.gameServicesBaseURL + "/minecraft/profile", credentials(*m_data));
}

void MinecraftProfileStep::onRequestDone(const QByteArray& reply)
{
    // Qt reports HTTP 404 as this error. It has to be tested before the general failure below,
    // which would finish the step with an error.
    if (m_request->error() == QNetworkReply::ContentNotFoundError) {
        m_data->profile = {};
        emit finished(AccountTaskState::Working, tr("Account has no Minecraft profile."));
        return;
    }
    if (!m_request->wasSuccessful()) {
        qWarning() << "Error getting profile:";
        qWarning() << " HTTP Status       :" << m_request->replyStatusCode();
        qWarning() << " Internal error no.:" << m_request->error();
        qWarning() << " Error string      :" << m_request->failReason();
        qWarning() << " Response:";
        qWarning().noquote() << QString::fromUtf8(Parsers::masked(reply));
        finishWithError(tr("Minecraft Java profile acquisition failed: %1").arg(m_request->failReason()));
        return;
    }
    if (!Parsers::parseMinecraftProfile(reply, m_data->profile)) {
        // A failed parse may have filled a part of the profile, so it is emptied instead of being
        // left as a mixture.
        m_data->profile = {};
        emit finished(AccountTaskState::SoftFailure, tr("Minecraft Java profile response could not be parsed"));
        return;
    }
    emit finished(AccountTaskState::Working, tr("Got Minecraft profile"));
}

QString GetSkinStep::describe() const
{
    return tr("Getting skin.");
}

void GetSkinStep::perform()
{
    send(Net::Download::makeByteArray(QUrl(m_data->profile.skin.url)));
}

void GetSkinStep::onRequestDone(const QByteArray& reply)
{
    // Without a new image, the data already in the account stays.
    if (m_request->wasSuccessful())
        m_data->profile.skin.data = reply;
    emit finished(AccountTaskState::Working, tr("Got skin"));
}
