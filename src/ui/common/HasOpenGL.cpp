// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/HasOpenGL.h"

#include <QOpenGLContext>

// Tries to create a temporary OpenGL context, and reports whether that worked.
bool hasOpenGL()
{
    return QOpenGLContext().create();
}
