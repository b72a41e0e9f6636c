// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/NetworkManager.h"

#include <QNetworkReply>

namespace {

/// Returns the host name with some letters in upper case, others for each `number`. To Qt, these are names of different
/// certificates, so their requests share no connections. To the check of the certificate, they are the same name.
QString certificateName(const QUrl& url, int number)
{
    if (url.scheme() == "http") // no certificate
        return QString::number(number);
    QString name = url.host();
    for (QChar& letter : name) {
        if (!letter.isLetter())
            continue;
        if (number % 2 != 0)
            letter = letter.toUpper();
        number /= 2;
    }
    return name;
}

} // namespace

NetworkManager::NetworkManager(QObject* parent) : QNetworkAccessManager(parent)
{
    setRedirectPolicy(QNetworkRequest::ManualRedirectPolicy);
}

QNetworkReply* NetworkManager::createRequest(Operation operation, const QNetworkRequest& original, QIODevice* body)
{
    QNetworkRequest request = original;
    request.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);
    if (m_timeouts > 0)
        request.setPeerVerifyName(certificateName(request.url(), m_timeouts));
    QNetworkReply* reply = QNetworkAccessManager::createRequest(operation, request, body);
    connect(reply, &QNetworkReply::errorOccurred, this,
            [this, timeouts = m_timeouts](QNetworkReply::NetworkError error) {
                const bool isTimeout =
                    error == QNetworkReply::OperationCanceledError || error == QNetworkReply::TimeoutError;
                if (isTimeout && timeouts == m_timeouts) // else the connection was not one of the newest
                    ++m_timeouts;
            });
    return reply;
}
