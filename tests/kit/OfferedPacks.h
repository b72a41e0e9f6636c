// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/OfferedProjects.h"

class HttpServer;

/// Makes the files of the modpacks among the projects. Those for Modrinth say where on the server the mods are.
void makePacks(QList<OfferedProject>& projects, const HttpServer& server);
