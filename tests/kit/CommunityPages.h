// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class HttpServer;

/// Offers the pages of the community's site that the launcher shows in a web view, in French and English: the wiki,
/// also open to guests, and the live map, which needs a session cookie, given in exchange for a ticket.
void offerCommunityPages(HttpServer& server);
