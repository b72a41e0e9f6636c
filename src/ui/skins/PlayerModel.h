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

/// The 3D model of a player, made of boxes. One unit is one pixel of the skin. All functions need a current OpenGL
/// context, even destructors.
namespace opengl {

struct BoxVertex
{
    QVector4D position;
    QVector2D texturePosition;
};

/// A box with its part of a texture, in the layout of the game's skins. Copies share their buffers.
class BoxGeometry
{
public:
    /// `uv` is the corner of the box's part of the texture, `geometrySize` the size of the box in texture pixels.
    BoxGeometry(const QVector3D& size, const QVector3D& position, const QPoint& uv, const QVector3D& geometrySize,
                const QSize& textureSize);
    /// A rectangle that fills the window with the whole texture, if the shader does not transform positions.
    static BoxGeometry Plane();

    // The transformation that is added last is applied first.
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
    /// `skin` has the current layout of 64x64 pixels. A null `cape` is not shown.
    Scene(const QImage& skin, bool slim, const QImage& cape);

    void draw(QOpenGLShaderProgram* program);

    void setSkin(const QImage& skin);
    void setMode(bool slim) { m_isSlim = slim; }
    void setCape(const QImage& cape);
    void setCapeVisible(bool visible) { m_isCapeVisible = visible; }
    /// Shows wings in place of the cape.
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

/// The texture coordinates of a box: four for each side, in the order of its vertices.
std::vector<QVector2D> getCubeUVs(const QPoint& uv, const QVector3D& geometrySize, const QSize& textureSize);
/// Loads the image into the texture, without smoothing. For a null image, only deletes the old texture.
void updateTexture(QOpenGLTexture& texture, const QImage& image);

} // namespace opengl
