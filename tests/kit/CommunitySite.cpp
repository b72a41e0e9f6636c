// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/CommunitySite.h"

#include "kit/HttpServer.h"

CommunitySite::CommunitySite(HttpServer& server, const QString& address)
{
    const QString own = server.url("").toString();
    m_addresses = {{"siteBaseURL", address.isEmpty() ? own : address}, {"playerFacesBaseURL", own + "/faces"}};
}
