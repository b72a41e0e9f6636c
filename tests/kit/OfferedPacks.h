// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/OfferedProjects.h"

class HttpServer;

/// Fills in the files of the modpacks. Those for Modrinth contain the mods' addresses on the server.
void makePacks(QList<OfferedProject>& projects, const HttpServer& server);
