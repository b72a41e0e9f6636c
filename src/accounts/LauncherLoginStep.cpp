// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/LauncherLoginStep.h"

#include "accounts/Parsers.h"
#include "core/BuildConfig.h"

namespace {

constexpr auto loginBody = R"(
{
    "xtoken": %1,
    "platform": "PC_LAUNCHER"
}
)";

} // namespace

QString LauncherLoginStep::describe() const
{
    return tr("Fetching Minecraft access token");
}

void LauncherLoginStep::perform()
{
    const Token& xboxToken = m_data->xboxSecurityToken;
    const QString identity = QString("XBL3.0 x=%1;%2").arg(xboxToken.extra.value("uhs").toString(), xboxToken.token);
    const QString body = QString(loginBody).arg(quoted(identity));
    postJson(BuildConfig.gameServicesBaseURL + "/launcher/login", body);
    qDebug() << "Getting Minecraft access token...";
}

void LauncherLoginStep::onRequestDone(const QByteArray& reply)
{
    if (!m_request->wasSuccessful()) {
        finishWithError(tr("Failed to get Minecraft access token: %1").arg(m_request->failReason()));
        return;
    }
    Token token = m_data->gameServicesToken;
    if (!Parsers::parseMojangResponse(reply, token)) {
        qWarning() << "Could not parse login_with_xbox response...";
        emit finished(AccountTaskState::SoftFailure, tr("Failed to parse the Minecraft access token response."));
        return;
    }
    m_data->gameServicesToken = token;
    emit finished(AccountTaskState::Working, tr("Got Minecraft access token"));
}
