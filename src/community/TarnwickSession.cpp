// SPDX-License-Identifier: GPL-3.0-or-later
#include "community/TarnwickSession.h"

// Keeps the network manager that is passed in and starts without a link, as the access token is
// empty. `validProfile()` accepts an object with at least one entry, and `TarnwickHome` relies on
// it before it stores a profile.
TarnwickSession::TarnwickSession(QNetworkAccessManager* network, QObject* parent) : QObject(parent), m_network(network)
{
}

bool TarnwickSession::validProfile(const QJsonObject& profile)
{
    return !profile.isEmpty();
}

void TarnwickSession::restore(const QString&) {}
void TarnwickSession::start() {}
void TarnwickSession::refresh() {}
void TarnwickSession::disconnectAccount() {}

QNetworkReply* TarnwickSession::feed(const QString&, bool)
{
    return nullptr;
}

QNetworkReply* TarnwickSession::photo(const QString&)
{
    return nullptr;
}

QNetworkReply* TarnwickSession::mapTicket()
{
    return nullptr;
}

QNetworkReply* TarnwickSession::residents()
{
    return nullptr;
}
