// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/XboxSteps.h"

#include "accounts/Parsers.h"
#include "core/BuildConfig.h"

#include <QJsonDocument>
#include <QJsonObject>

namespace {

// Trades the sign-in token for Xbox tokens in two stages: `XboxUserStep` turns `msaToken` into
// `xboxUserToken`, and `XboxAuthorizationStep` turns that into a token for one relying party,
// stored in `m_target`. Both fill a JSON template, post it and parse the response into a local
// token, so the account changes only after the checks have passed. The user step has to succeed
// first, as the second one sends its token and compares its user hash. If the authorization fails,
// `failureText` chooses the message for the player.
const QList<Net::RawHeader> xboxHeaders = {{"x-xbl-contract-version", "1"}};

// The placeholders have no quotes around them, because `quoted` supplies these together with the
// escaping. A value inserted without it would make the JSON invalid.
constexpr auto userBody = R"(
{
    "Properties": {
        "AuthMethod": "RPS",
        "SiteName": %1,
        "RpsTicket": %2
    },
    "RelyingParty": %3,
    "TokenType": "JWT"
}
)";

constexpr auto authorizationBody = R"(
{
    "Properties": {
        "SandboxId": "RETAIL",
        "UserTokens": [
            %1
        ]
    },
    "RelyingParty": %2,
    "TokenType": "JWT"
}
)";

QString linkTo(const QString& page)
{
    return QString(R"(<a href="%1">%2</a>)").arg(page, QUrl(page).host());
}

} // namespace

QString XboxUserStep::describe() const
{
    return tr("Logging in as an Xbox user.");
}

void XboxUserStep::perform()
{
    const QString address = BuildConfig.xboxUserAuthenticateURL;
    // All values go into one call of `arg`, which replaces the placeholders in a single pass. With
    // chained calls, a "%2" inside an inserted value would be taken for a placeholder. The site
    // name is the host of the address itself, so the two cannot differ.
    const QString body = QString(userBody).arg(quoted(QUrl(address).host()), quoted("d=" + m_data->msaToken.token),
                                               quoted(BuildConfig.xboxUserRelyingParty));
    postJson(address, body, xboxHeaders);
    qDebug() << "First layer of Xbox auth ... commencing.";
}

void XboxUserStep::onRequestDone(const QByteArray& reply)
{
    if (!m_request->wasSuccessful()) {
        finishWithError(tr("Xbox user authentication failed: %1").arg(m_request->failReason()));
        return;
    }
    // Parsed into a local token, as a failed parse may leave it partly filled and must not damage
    // the one in the account.
    Token token;
    if (!Parsers::parseXTokenResponse(reply, token, "UToken")) {
        qWarning() << "Could not parse user authentication response...";
        emit finished(AccountTaskState::SoftFailure, tr("Xbox user authentication response could not be understood."));
        return;
    }
    m_data->xboxUserToken = token;
    emit finished(AccountTaskState::Working, tr("Got Xbox user token"));
}

QString XboxAuthorizationStep::describe() const
{
    return tr("Getting authorization to access %1 services.").arg(m_serviceName);
}

void XboxAuthorizationStep::perform()
{
    // One call with both values here too, so that a percent sign in the token is not taken for a
    // placeholder.
    const QString body = QString(authorizationBody).arg(quoted(m_data->xboxUserToken.token), quoted(m_relyingParty));
    postJson(BuildConfig.xstsAuthorizeURL, body, xboxHeaders);
    qDebug() << "Getting authorization token for" << m_relyingParty;
}

void XboxAuthorizationStep::onRequestDone(const QByteArray& reply)
{
    if (!m_request->wasSuccessful()) {
        finishWithError(failureText(reply));
        return;
    }
    Token token;
    if (!Parsers::parseXTokenResponse(reply, token, m_serviceName)) {
        emit finished(AccountTaskState::SoftFailure,
                      tr("Could not parse authorization response for access to %1 services.").arg(m_serviceName));
        return;
    }
    // A missing key gives an invalid `QVariant`. The validity is tested separately, because two
    // missing hashes would compare as equal and pass as a match.
    const QVariant userHash = token.extra.value("uhs");
    if (!userHash.isValid() || userHash != m_data->xboxUserToken.extra.value("uhs")) {
        emit finished(
            AccountTaskState::SoftFailure,
            tr("Server has changed %1 authorization user hash in the reply. Something is wrong.").arg(m_serviceName));
        return;
    }
    *m_target = token;
    emit finished(AccountTaskState::Working, tr("Got authorization to access %1").arg(m_relyingParty));
}

QString XboxAuthorizationStep::failureText(const QByteArray& reply) const
{
    // Qt reports HTTP 401 as this error. Only then is the response searched for the reason of the
    // refusal; the other failures are described by the request's own error text.
    if (m_request->error() == QNetworkReply::AuthenticationRequiredError)
        return refusalText(reply);
    // `finishWithError` chooses the state of the step with the same test, so the text and the
    // state agree.
    if (isUnreachable())
        return tr("Failed to get authorization for %1 services: %2").arg(m_serviceName, m_request->failReason());
    return tr("Unknown STS error for %1 services: %2").arg(m_serviceName, m_request->failReason());
}

/// Explains why the account may not sign in, from the error number of the service.
QString XboxAuthorizationStep::refusalText(const QByteArray& reply) const
{
    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(reply, &error);
    if (error.error != QJsonParseError::NoError) {
        qWarning() << "Cannot parse error XSTS response as JSON:" << error.errorString();
        return tr("Cannot parse %1 authorization error response as JSON: %2").arg(m_serviceName, error.errorString());
    }
    // The codes do not fit into a signed 32-bit integer: 0x8015DC09 is 2148916233, above the limit
    // of 2147483647. The variable that the `switch` tests therefore has 64 bits.
    qint64 reason = 0;
    if (!Parsers::getNumber(document.object().value("XErr"), reason))
        return tr("XErr element is missing from %1 authorization error response.").arg(m_serviceName);

    switch (reason) {
    case 0x8015DC03:
        return tr("This Microsoft account was banned by Xbox for violating one or more Community Standards for Xbox "
                  "and is unable to be used.");
    case 0x8015DC05:
        return tr("This Microsoft account is currently restricted and your guardian has not given you permission to "
                  "play online. Login to %1 and have your guardian change your permissions.")
            .arg(linkTo(BuildConfig.microsoftFamilyPageURL));
    case 0x8015DC09:
        return tr("This Microsoft account does not have an Xbox Live profile. Buy the game on %1 first.")
            .arg(linkTo(BuildConfig.gameStorePageURL));
    case 0x8015DC0A:
        return tr("This Microsoft account has not accepted Xbox's Terms of Service. Please login and accept them.");
    case 0x8015DC0B:
        return tr("Xbox Live is not available in your country. You've been blocked.");
    case 0x8015DC0C:
        return tr("This Microsoft account requires proof of age to play. Please login to %1 to provide proof of age.")
            .arg(linkTo(BuildConfig.microsoftLoginPageURL));
    case 0x8015DC0D:
        return tr("This Microsoft account has reached its limit for playtime. This Microsoft account has been blocked "
                  "from logging in.");
    case 0x8015DC0E:
        return tr("This Microsoft account is underaged and is not linked to a family.\n\nPlease set up your account "
                  "according to %1.")
            .arg(linkTo(BuildConfig.childAccountHelpPageURL));
    // The number is shown in decimal, unlike the cases above: 0x8015DC10 would appear as
    // 2148916240.
    default:
        return tr("XSTS authentication ended with unrecognized error(s):\n\n%1").arg(reason);
    }
}
