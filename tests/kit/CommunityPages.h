// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class HttpServer;

/// The pages of the community's site that the launcher shows in a web view, in French and English: the wiki, which also
/// greets guests, and the live map, which takes a session of the site. That is had for a ticket of the launcher.
void offerCommunityPages(HttpServer& server);
