// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

/// Whether OpenGL is available. Without it, Qt Quick would end the whole program.
bool hasOpenGL();
