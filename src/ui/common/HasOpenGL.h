// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

/// Whether anything can be drawn with OpenGL here. Qt Quick ends the whole program where it cannot.
bool hasOpenGL();
