// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QImage>
#include <QMatrix4x4>
#include <QOpenGLBuffer>
#include <QOpenGLTexture>
#include <QVector2D>
#include <QVector3D>
#include <QVector4D>

#include <vector>

class QOpenGLShaderProgram;

/// The player as the game draws him, out of boxes. One unit is one pixel of the skin. All of it needs the OpenGL
/// context to be current, also when it goes.
namespace opengl {

struct BoxVertex
{
    QVector4D position;
    QVector2D texturePosition;
};

/// A box with a part of a texture around it, in the way of the game's skins. Copies share their buffers.
class BoxGeometry
{
public:
    /// `uv` is where its part of the texture begins. `geometrySize` is how many pixels of that its sides take.
    BoxGeometry(const QVector3D& size, const QVector3D& position, const QPoint& uv, const QVector3D& geometrySize,
                const QSize& textureSize);
    /// The whole texture on the whole window, when the shader leaves positions as they are.
    static BoxGeometry Plane();

    // What is called last is done first.
    void rotate(float angle, const QVector3D& axis) { m_matrix.rotate(angle, axis); }
    void scale(const QVector3D& factors) { m_matrix.scale(factors); }

    void draw(QOpenGLShaderProgram* program);

private:
    BoxGeometry(const std::vector<BoxVertex>& vertices, const std::vector<GLushort>& indices);

    QOpenGLBuffer m_vertices{QOpenGLBuffer::VertexBuffer};
    QOpenGLBuffer m_indices{QOpenGLBuffer::IndexBuffer};
    int m_indexCount;
    QMatrix4x4 m_matrix;
};

class Scene
{
public:
    /// The skin in today's layout. A null cape is not shown.
    Scene(const QImage& skin, bool slim, const QImage& cape);

    void draw(QOpenGLShaderProgram* program);

    void setSkin(const QImage& skin);
    void setMode(bool slim) { m_isSlim = slim; }
    void setCape(const QImage& cape);
    void setCapeVisible(bool visible) { m_isCapeVisible = visible; }
    /// Wings in place of the cape.
    void setElytraVisible(bool visible) { m_isElytraVisible = visible; }

private:
    std::vector<BoxGeometry> m_classicPlayer;
    std::vector<BoxGeometry> m_slimPlayer;
    std::vector<BoxGeometry> m_cape;
    std::vector<BoxGeometry> m_elytra;
    QOpenGLTexture m_skinTexture{QOpenGLTexture::Target2D};
    QOpenGLTexture m_capeTexture{QOpenGLTexture::Target2D};
    bool m_isSlim;
    bool m_isCapeVisible;
    bool m_isElytraVisible = false;
};

/// Where the corners of a box lie in the texture: four for each side, in the order of its vertices.
std::vector<QVector2D> getCubeUVs(const QPoint& uv, const QVector3D& geometrySize, const QSize& textureSize);
/// Shows every pixel as a square. A null image leaves nothing to draw.
void updateTexture(QOpenGLTexture& texture, const QImage& image);

} // namespace opengl
