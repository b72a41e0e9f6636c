// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/SkinOpenGLWindow.h"

#include "core/BuildConfig.h"
#include "core/Rainbow.h"
#include "ui/common/HasOpenGL.h"
#include "ui/skins/PlayerModel.h"

#include <QMouseEvent>
#include <QOpenGLFunctions>
#include <QOpenGLShaderProgram>
#include <QtMath>

namespace {

// Draws the player in front of a chessboard and turns mouse input into movements of the camera.
// `initializeGL` creates `m_graphics` from the provider's skin and cape; until then the update
// methods have nothing to change and return. Later they make the context current, change the scene
// and request a frame. The mouse handlers change only the angles and the distance, from which
// `view` builds a matrix for each frame, while `resizeGL` sets the projection.
constexpr float nearestDistance = 16;
// Has to stay below `nearestDistance`, or zooming in would cut off the player's centre.
constexpr float nearPlane = 15;
constexpr double fieldOfView = 45; // from top to bottom, in degrees
const QVector3D playerCentre(0, -8, 0);

bool isDark(const QColor& color)
{
    return Rainbow::luma(color) < 0.5;
}

// `onDark` describes the base colour of the board, not `color`, so that both shades move in the
// same direction.
QColor chessboardShade(const QColor& color, bool onDark)
{
    return onDark ? Rainbow::lighten(color, 0.05F, 1) : Rainbow::darken(color, 0.45F, 1);
}

} // namespace

/// The objects that belong to the OpenGL context.
struct SkinOpenGLWindow::Graphics
{
    // Needs a current context, as the members create textures and buffers in it.
    Graphics(const QImage& chessboard, const QImage& skin, bool slim, const QImage& cape) : scene(skin, slim, cape)
    {
        opengl::updateTexture(background, chessboard);
    }

    QOpenGLShaderProgram modelProgram;
    QOpenGLShaderProgram backgroundProgram;
    QOpenGLTexture background{QOpenGLTexture::Target2D};
    opengl::BoxGeometry plane = opengl::BoxGeometry::Plane();
    opengl::Scene scene;
};

SkinOpenGLWindow::SkinOpenGLWindow(SkinProvider* provider, const QColor& color)
    : m_provider(provider), m_baseColor(color)
{
    // The format has to be set before the window is created, as later changes have no effect.
    QSurfaceFormat format = QSurfaceFormat::defaultFormat();
    format.setDepthBufferSize(24);
    setFormat(format);
    setFlag(Qt::WindowDoesNotAcceptFocus); // keys stay with the widgets around it
}

SkinOpenGLWindow::~SkinOpenGLWindow()
{
    // OpenGL objects can be freed only while their context is current. Left to the member's own
    // destructor, they would go after `doneCurrent`.
    makeCurrent();
    m_graphics.reset();
    doneCurrent();
}

bool SkinOpenGLWindow::hasOpenGL()
{
    const QString offSwitch = BuildConfig.envName + "_DISABLE_GLVULKAN";
    // An unset or empty variable leaves the preview on, and any other value, even "0", turns it
    // off. Without the `::`, the method would call itself.
    return qEnvironmentVariableIsEmpty(qPrintable(offSwitch)) && ::hasOpenGL();
}

void SkinOpenGLWindow::updateScene(const SkinModel* skin)
{
    if (!skin || !m_graphics)
        return;
    // Qt makes the context current only around its own OpenGL callbacks. This is called from the
    // dialog, so it has to do so itself before textures change.
    makeCurrent();
    m_graphics->scene.setMode(skin->getModel() == SkinModel::SLIM);
    m_graphics->scene.setSkin(skin->getTexture());
    update();
}

void SkinOpenGLWindow::updateCape(const QImage& cape)
{
    if (!m_graphics)
        return;
    makeCurrent();
    // A null picture hides the cape.
    m_graphics->scene.setCapeVisible(!cape.isNull());
    m_graphics->scene.setCape(cape);
    update();
}

void SkinOpenGLWindow::setElytraVisible(bool visible)
{
    // Requests no frame, so callers follow it with `updateCape`.
    if (m_graphics)
        m_graphics->scene.setElytraVisible(visible);
}

void SkinOpenGLWindow::mousePressEvent(QMouseEvent* event)
{
    m_lastMousePosition = event->position().toPoint();
    m_isDragging = true;
}

void SkinOpenGLWindow::mouseReleaseEvent(QMouseEvent*)
{
    m_isDragging = false;
}

void SkinOpenGLWindow::mouseMoveEvent(QMouseEvent* event)
{
    // Any button starts a drag, but it goes on only while the left one is held. This also ends a
    // drag whose release never reached the window.
    m_isDragging = m_isDragging && event->buttons().testFlag(Qt::LeftButton);
    if (!m_isDragging)
        return;
    const QPoint position = event->position().toPoint();
    const QPoint moved = position - m_lastMousePosition;
    m_lastMousePosition = position;

    // Half a degree per pixel: from 350, a move of 40 pixels to the right gives 370, which wraps
    // to 10.
    m_yaw += float(moved.x()) / 2;
    if (m_yaw > 360)
        m_yaw -= 360;
    else if (m_yaw < 0)
        m_yaw += 360;
    m_pitch += float(moved.y()) / 2;
    update();
}

void SkinOpenGLWindow::wheelEvent(QWheelEvent* event)
{
    // A usual wheel step of 120 brings the camera 1.2 units nearer, down to 16. There is no limit
    // in the other direction.
    m_distance = std::max(m_distance - float(event->angleDelta().y()) / 100, nearestDistance);
    update();
}

void SkinOpenGLWindow::initializeGL()
{
    QImage skin;
    QImage cape;
    bool slim = false;
    if (const SkinModel* selected = m_provider ? m_provider->getSelectedSkin() : nullptr) {
        skin = selected->getTexture();
        cape = m_provider->capes().value(selected->getCapeId());
        slim = selected->getModel() == SkinModel::SLIM;
    }
    m_graphics = std::make_unique<Graphics>(generateChessboardImage(32, 32, 1, m_baseColor), skin, slim, cape);
    buildProgram(m_graphics->modelProgram, "vshader_skin_model.glsl");
    buildProgram(m_graphics->backgroundProgram, "vshader_skin_background.glsl");
}

// Both programs share the fragment shader. The first step that fails skips the others and closes
// the window.
void SkinOpenGLWindow::buildProgram(QOpenGLShaderProgram& program, const QString& vertexShader)
{
    const QString folder = ":/shaders/";
    const bool isBuilt = program.addCacheableShaderFromSourceFile(QOpenGLShader::Vertex, folder + vertexShader) &&
                         program.addCacheableShaderFromSourceFile(QOpenGLShader::Fragment, folder + "fshader.glsl") &&
                         program.link();
    if (!isBuilt)
        close();
}

void SkinOpenGLWindow::resizeGL(int width, int height)
{
    // About 2.41 for 45 degrees. Dividing it by the aspect keeps the player's proportions: a
    // window of 800x400 has an aspect of 2 and scales x by about 1.21. The lower bound of 1 avoids
    // a division by zero.
    const double scale = 1 / std::tan(qDegreesToRadians(fieldOfView / 2));
    const double aspect = double(width) / std::max(height, 1);
    // A projection without a far plane: the depth falls towards 0 with the distance.
    m_projection = QMatrix4x4(float(scale / aspect), 0, 0, 0, //
                              0, float(scale), 0, 0,          //
                              0, 0, 0, nearPlane,             //
                              0, 0, -1, 0);
    update(); // Qt does not repaint a window that has become smaller
}

void SkinOpenGLWindow::paintGL()
{
    QOpenGLFunctions* gl = context()->functions();
    // The viewport counts physical pixels: a window of 300x400 at a ratio of 1.5 needs 450x600.
    const QSize pixels = (QSizeF(size()) * devicePixelRatio()).toSize();
    gl->glViewport(0, 0, pixels.width(), pixels.height());
    gl->glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    gl->glEnable(GL_BLEND);
    // Half-transparent parts of the skin must not make the window transparent, as Wayland would show what is behind it.
    gl->glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);

    // While the test is off, no depth is written either, so the background leaves the buffer as it
    // was cleared.
    gl->glDisable(GL_DEPTH_TEST);
    m_graphics->backgroundProgram.bind();
    m_graphics->background.bind();
    // The number of the texture unit, not of the texture. `bind` has used unit 0.
    m_graphics->backgroundProgram.setUniformValue("texture", 0);
    m_graphics->plane.draw(&m_graphics->backgroundProgram);
    m_graphics->background.release();

    gl->glEnable(GL_DEPTH_TEST);
    m_graphics->modelProgram.bind();
    m_graphics->modelProgram.setUniformValue("mvp_matrix", m_projection * view());
    m_graphics->scene.draw(&m_graphics->modelProgram);
    m_graphics->modelProgram.release();

    // Requests one more frame after the first. Clearing the flag keeps this from repeating
    // forever.
    if (std::exchange(m_isFirstFrame, false))
        update();
}

QMatrix4x4 SkinOpenGLWindow::view() const
{
    // The camera circles the player's centre. At the start, with a yaw of 90 and a pitch of 0, it
    // stands at about (0, -8, 48).
    const float yaw = qDegreesToRadians(m_yaw);
    const float pitch = qDegreesToRadians(m_pitch + 0.01F); // never exactly from above, as `lookAt` needs an "up"
    const QVector3D direction(std::cos(pitch) * std::cos(yaw), std::sin(pitch), std::cos(pitch) * std::sin(yaw));
    QMatrix4x4 matrix;
    matrix.lookAt(playerCentre + direction * m_distance, playerCentre, {0, 1, 0});
    return matrix;
}

QImage generateChessboardImage(int width, int height, int tileSize, const QColor& baseColor)
{
    const bool onDark = isDark(baseColor);
    // The second shade is shifted twice, first to contrast with the base colour and then like the
    // first shade, so the tiles differ.
    const QRgb shades[] = {chessboardShade(baseColor, onDark).rgb(),
                           chessboardShade(calculateContrastingColor(baseColor), onDark).rgb()};
    QImage image(width, height, QImage::Format_RGB888);
    for (int y = 0; y < height; y++) {
        // Integer division gives the tile's column and row, and an odd sum takes the second shade:
        // with tiles of 2, the pixel (3, 0) gives 1 + 0.
        for (int x = 0; x < width; x++)
            image.setPixel(x, y, shades[(x / tileSize + y / tileSize) % 2]);
    }
    return image;
}

QColor calculateContrastingColor(const QColor& color)
{
    return isDark(color) ? Rainbow::lighten(color, 0.05F, 1) : Rainbow::darken(color, 0.2F, 1);
}
