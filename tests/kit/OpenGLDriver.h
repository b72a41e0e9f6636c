// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QOpenGLContext>

#include <dlfcn.h>

/// Call this first in a test that draws with OpenGL. The software driver leaves some memory allocated, which the leak
/// check reports once the driver is unloaded. So this keeps the driver loaded until the process ends.
inline void keepOpenGLDriver()
{
    QOpenGLContext().create(); // loads it
    dlopen("libgallium_dri.so", RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
}
