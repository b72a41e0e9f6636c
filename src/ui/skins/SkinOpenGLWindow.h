// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/skins/SkinModel.h"

#include <QColor>
#include <QMatrix4x4>
#include <QOpenGLWindow>

#include <memory>

class QOpenGLShaderProgram;

/// Where the preview finds what it begins with.
class SkinProvider
{
public:
    virtual ~SkinProvider() = default;

    /// Null when there is none.
    virtual SkinModel* getSelectedSkin() = 0;
    /// By their ids.
    virtual QHash<QString, QImage> capes() = 0;
};

/// A player who wears the skin, in 3D: dragging turns him, the wheel brings him nearer.
class SkinOpenGLWindow : public QOpenGLWindow
{
    Q_OBJECT

public:
    /// The colour is that of the widgets around it. The provider has to outlive the window.
    SkinOpenGLWindow(SkinProvider* provider, const QColor& color);
    ~SkinOpenGLWindow() override;

    /// Whether there can be one on this system.
    static bool hasOpenGL();

    // Before the window shows these do nothing: it then asks the provider.
    void updateScene(const SkinModel* skin);
    /// Null for no cape.
    void updateCape(const QImage& cape);
    /// Wings in place of the cape. They show with the next `updateCape`.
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
    float m_yaw = 90; ///< in degrees, as the pitch
    float m_pitch = 0;
    QPoint m_lastMousePosition;
    bool m_isDragging = false;
};

/// Squares in two shades that go with the colour.
QImage generateChessboardImage(int width, int height, int tileSize, const QColor& baseColor);
QColor calculateContrastingColor(const QColor& color);
