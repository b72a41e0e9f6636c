// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QOpenGLContext>

#include <dlfcn.h>

/// For the start of a test that draws with OpenGL. The software driver loses some bytes. It would be unloaded before
/// leaks are looked for, so that no suppression could name it. Kept loaded, it is named as the place of these leaks.
inline void keepOpenGLDriver()
{
    QOpenGLContext().create(); // loads it
    dlopen("libgallium_dri.so", RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
}
