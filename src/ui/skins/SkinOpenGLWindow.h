// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/skins/SkinModel.h"

#include <QColor>
#include <QMatrix4x4>
#include <QOpenGLWindow>

#include <memory>

class QOpenGLShaderProgram;

/// Provides the first skin and cape of the preview.
class SkinProvider
{
public:
    virtual ~SkinProvider() = default;

    /// Null when no skin is selected.
    virtual SkinModel* getSelectedSkin() = 0;
    /// The pictures of all capes, by their ids.
    virtual QHash<QString, QImage> capes() = 0;
};

/// A 3D preview of a player with the skin. Dragging turns the player, and the mouse wheel zooms.
class SkinOpenGLWindow : public QOpenGLWindow
{
    Q_OBJECT

public:
    /// `color` is the background of the widgets around the window. `provider` has to outlive the window.
    SkinOpenGLWindow(SkinProvider* provider, const QColor& color);
    ~SkinOpenGLWindow() override;

    /// Whether this system can show the preview.
    static bool hasOpenGL();

    // These do nothing before the window is shown, as it then asks the provider.
    void updateScene(const SkinModel* skin);
    /// Null for no cape.
    void updateCape(const QImage& cape);
    /// Shows wings in place of the cape, from the next `updateCape` on.
    void setElytraVisible(bool visible);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

    void initializeGL() override;
    void resizeGL(int width, int height) override;
    void paintGL() override;

private:
    struct Graphics;

    void buildProgram(QOpenGLShaderProgram& program, const QString& vertexShader);
    QMatrix4x4 view() const;

    SkinProvider* const m_provider;
    const QColor m_baseColor;
    std::unique_ptr<Graphics> m_graphics; ///< null before the window shows
    bool m_isFirstFrame = true;

    QMatrix4x4 m_projection;
    float m_distance = 48;
    float m_yaw = 90; ///< in degrees, like the pitch
    float m_pitch = 0;
    QPoint m_lastMousePosition;
    bool m_isDragging = false;
};

/// A chessboard in two shades that match the colour.
QImage generateChessboardImage(int width, int height, int tileSize, const QColor& baseColor);
QColor calculateContrastingColor(const QColor& color);
