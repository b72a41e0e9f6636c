// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QImage>
#include <QMatrix4x4>
#include <QOpenGLBuffer>
#include <QOpenGLFunctions>
#include <QOpenGLTexture>

class QOpenGLShaderProgram;

/// The player as the game draws him, out of boxes. One unit is one pixel of the skin. All of it needs the OpenGL
/// context to be current, also when it goes.
namespace opengl {

class Scene : protected QOpenGLFunctions
{
public:
    /// The skin in today's layout. A null cape is not shown.
    Scene(const QImage& skin, bool slim, const QImage& cape);
    ~Scene();

    void draw(QOpenGLShaderProgram* program);

    void setSkin(const QImage& skin);
    void setMode(bool slim);
    void setCape(const QImage& cape);
    void setCapeVisible(bool visible);
    /// Wings in place of the cape.
    void setElytraVisible(bool visible);
};

} // namespace opengl
