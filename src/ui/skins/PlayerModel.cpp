// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/PlayerModel.h"

#include <QOpenGLFunctions>
#include <QOpenGLShaderProgram>

namespace {

// Six sides with four corners each. The sides cannot share corners, because each has its own
// texture coordinates.
constexpr int cubeCorners = 24;

/// Front, left, back, right, bottom and top of the player. The corners of each side, seen from outside: lower left,
/// lower right, upper left, upper right.
constexpr float cube[cubeCorners][3] = {
    {-0.5, -0.5, 0.5},  {0.5, -0.5, 0.5},   {-0.5, 0.5, 0.5},  {0.5, 0.5, 0.5},   //
    {0.5, -0.5, 0.5},   {0.5, -0.5, -0.5},  {0.5, 0.5, 0.5},   {0.5, 0.5, -0.5},  //
    {0.5, -0.5, -0.5},  {-0.5, -0.5, -0.5}, {0.5, 0.5, -0.5},  {-0.5, 0.5, -0.5}, //
    {-0.5, -0.5, -0.5}, {-0.5, -0.5, 0.5},  {-0.5, 0.5, -0.5}, {-0.5, 0.5, 0.5},  //
    {-0.5, -0.5, -0.5}, {0.5, -0.5, -0.5},  {-0.5, -0.5, 0.5}, {0.5, -0.5, 0.5},  //
    {-0.5, 0.5, 0.5},   {0.5, 0.5, 0.5},    {-0.5, 0.5, -0.5}, {0.5, 0.5, -0.5},
};

/// One triangle strip for all sides, which are joined by repeated corners.
const std::vector<GLushort> cubeStrip = {0,  1,  2,  3,  3,  4,  4,  5,  6,  7,  7,  8,  8,  9,  10, 11, 11,
                                         12, 12, 13, 14, 15, 15, 16, 16, 17, 18, 19, 19, 20, 20, 21, 22, 23};

constexpr QSize skinSize(64, 64);
// Texture positions are divided by this size and not by that of the image, so a cape of 128x64
// with the same layout fits too.
constexpr QSize capeSize(64, 32);

/// With the outer layer last, so that the skin shows through it.
std::vector<opengl::BoxGeometry> makePlayer(bool slim)
{
    // The arms touch the body, whose sides are at x = -4 and 4. A slim arm has its centre at 4 +
    // 1.5 = 5.5 and reaches from 4 to 7.
    const float arm = slim ? 3 : 4;
    const struct
    {
        QVector3D size;
        // The centre of the box. The head reaches from y = 0 to 8, the body from -12 to 0 and the
        // legs from -24 to -12, so the origin is at the neck.
        QVector3D position;
        QPoint skin;
        QPoint outerSkin;
        // Added to the whole size, so half of it appears on each side: the outer head is 9 wide
        // and stands out by 0.5.
        float outerGrowth;
    } parts[] = {
        {{8, 8, 8}, {0, 4, 0}, {0, 0}, {32, 0}, 1},                     // head
        {{8, 12, 4}, {0, -6, 0}, {16, 16}, {16, 32}, 0.5},              // body
        {{4, 12, 4}, {-1.9F, -18, -0.1F}, {0, 16}, {0, 32}, 0.5},       // right leg
        {{4, 12, 4}, {1.9F, -18, -0.1F}, {16, 48}, {0, 48}, 0.5},       // left leg
        {{arm, 12, 4}, {-4 - arm / 2, -6, 0}, {40, 16}, {40, 32}, 0.5}, // right arm
        {{arm, 12, 4}, {4 + arm / 2, -6, 0}, {32, 48}, {48, 48}, 0.5},  // left arm
    };

    std::vector<opengl::BoxGeometry> boxes;
    const auto add = [&boxes](const auto& part, const QPoint& skin, float growth) {
        // Depends on the order of the calls: the first box grows by 0 and the twelfth by an extra
        // 0.022.
        growth += 0.002F * float(boxes.size()); // overlapping sides would flicker
        // The size without growth selects the part of the texture, which must stay in whole
        // pixels.
        boxes.emplace_back(part.size + QVector3D(growth, growth, growth), part.position, skin, part.size, skinSize);
    };
    for (const auto& part : parts)
        add(part, part.skin, 0);
    for (const auto& part : parts)
        add(part, part.outerSkin, part.outerGrowth);
    return boxes;
}

opengl::BoxGeometry makeCapeGeometry()
{
    opengl::BoxGeometry cape({10, 16, 1}, {0, -8, 2.5}, {0, 0}, {10, 16, 1}, capeSize);
    // Applied after the half turn below, which moves the centre from z = 2.5 to -2.5, behind the
    // body. The tilt around the neck then swings the lower end about 3 units further back.
    cape.rotate(10.8F, {1, 0, 0});
    cape.rotate(180, {0, 1, 0}); // to the player's back
    return cape;
}

opengl::BoxGeometry makeWingGeometry(bool mirrored)
{
    // The box is one unit larger on every side than its part of the texture, which is stretched
    // over it.
    opengl::BoxGeometry wing({12, 22, 4}, {0, -13, -2}, {22, 0}, {10, 20, 2}, capeSize);
    // Added before the rotations and so applied after them. This mirrors the finished wing,
    // including its tilt.
    if (mirrored)
        wing.scale({-1, 1, 1});
    wing.rotate(15, {1, 0, 0});
    wing.rotate(15, {0, 0, 1});
    wing.rotate(1, {1, 0, 0});
    return wing;
}

// `texturePositions` needs one entry for each corner, in the order of `cube`.
std::vector<opengl::BoxVertex> cubeVertices(const QVector3D& size, const QVector3D& position,
                                            const std::vector<QVector2D>& texturePositions)
{
    std::vector<opengl::BoxVertex> vertices;
    for (int i = 0; i < cubeCorners; i++) {
        const QVector3D corner(cube[i][0], cube[i][1], cube[i][2]);
        // The product is taken for each component. For the head, the corner (0.5, 0.5, 0.5)
        // becomes (4, 4, 4) and, with the position added, (4, 8, 4).
        vertices.push_back({QVector4D(position + size * corner, 1), texturePositions[i]});
    }
    return vertices;
}

void drawBoxes(QOpenGLShaderProgram* program, QOpenGLTexture& texture, std::vector<opengl::BoxGeometry>& boxes)
{
    // After updateTexture with a null image there is no storage, and the boxes are left out.
    if (!texture.isStorageAllocated())
        return;
    texture.bind();
    // The number of the texture unit, not the id of the texture.
    program->setUniformValue("texture", 0);
    for (opengl::BoxGeometry& box : boxes)
        box.draw(program);
    texture.release();
}

} // namespace

// The type of the indices must match GL_UNSIGNED_SHORT in `draw`.
opengl::BoxGeometry::BoxGeometry(const std::vector<BoxVertex>& vertices, const std::vector<GLushort>& indices)
    : m_indexCount(int(indices.size()))
{
    m_vertices.create();
    m_vertices.bind();
    m_vertices.allocate(vertices.data(), int(vertices.size() * sizeof(BoxVertex)));
    m_indices.create();
    m_indices.bind();
    m_indices.allocate(indices.data(), int(indices.size() * sizeof(GLushort)));
}

opengl::BoxGeometry::BoxGeometry(const QVector3D& size, const QVector3D& position, const QPoint& uv,
                                 const QVector3D& geometrySize, const QSize& textureSize)
    : BoxGeometry(cubeVertices(size, position, getCubeUVs(uv, geometrySize, textureSize)), cubeStrip)
{
}

opengl::BoxGeometry opengl::BoxGeometry::Plane()
{
    return BoxGeometry({{{-1, -1, -0.5, 1}, {0, 0}},
                        {{1, -1, -0.5, 1}, {1, 0}},
                        {{-1, 1, -0.5, 1}, {0, 1}},
                        {{1, 1, -0.5, 1}, {1, 1}}},
                       {0, 1, 2, 3});
}

void opengl::BoxGeometry::draw(QOpenGLShaderProgram* program)
{
    program->setUniformValue("model_matrix", m_matrix);
    // Must be bound before setAttributeBuffer, which refers to the vertex buffer bound at that
    // time.
    m_vertices.bind();
    m_indices.bind();
    program->enableAttributeArray("a_position");
    program->setAttributeBuffer("a_position", GL_FLOAT, offsetof(BoxVertex, position), 4, sizeof(BoxVertex));
    program->enableAttributeArray("a_texcoord");
    program->setAttributeBuffer("a_texcoord", GL_FLOAT, offsetof(BoxVertex, texturePosition), 2, sizeof(BoxVertex));
    // With an index buffer bound, the last argument is an offset into it, so null means its start.
    QOpenGLContext::currentContext()->functions()->glDrawElements(GL_TRIANGLE_STRIP, m_indexCount, GL_UNSIGNED_SHORT,
                                                                  nullptr);
}

// Both player models are built here, so setMode only switches a flag. The first cape decides
// whether capes are visible. A later setCape does not change that, but setCapeVisible does.
opengl::Scene::Scene(const QImage& skin, bool slim, const QImage& cape)
    : m_classicPlayer(makePlayer(false))
    , m_slimPlayer(makePlayer(true))
    , m_cape{makeCapeGeometry()}
    , m_elytra{makeWingGeometry(false), makeWingGeometry(true)}
    , m_isSlim(slim)
    , m_isCapeVisible(!cape.isNull())
{
    setSkin(skin);
    setCape(cape);
}

void opengl::Scene::draw(QOpenGLShaderProgram* program)
{
    drawBoxes(program, m_skinTexture, m_isSlim ? m_slimPlayer : m_classicPlayer);
    // The wings use the cape's texture too, so without a cape image neither is drawn.
    if (m_isCapeVisible)
        drawBoxes(program, m_capeTexture, m_isElytraVisible ? m_elytra : m_cape);
}

void opengl::Scene::setSkin(const QImage& skin)
{
    updateTexture(m_skinTexture, skin);
}

void opengl::Scene::setCape(const QImage& cape)
{
    updateTexture(m_capeTexture, cape);
}

std::vector<QVector2D> opengl::getCubeUVs(const QPoint& uv, const QVector3D& geometrySize, const QSize& textureSize)
{
    const auto [width, height, depth] = std::array{geometrySize.x(), geometrySize.y(), geometrySize.z()};
    // The sides of the unfolded box, in the order of `cube`. For a head of 8x8x8 at (0, 0), the
    // front starts at (8, 8), the left side at (16, 8), the back at (24, 8), the right side at (0,
    // 8) and the top at (8, 0). The negative height of the bottom swaps its upper and lower
    // corners.
    const QRectF sides[] = {
        {depth, depth, width, height},             //
        {depth + width, depth, depth, height},     //
        {2 * depth + width, depth, width, height}, //
        {0, depth, depth, height},                 //
        {depth + width, depth, width, -depth},     // the bottom, as seen from above
        {depth, 0, width, depth},
    };

    std::vector<QVector2D> positions;
    for (const QRectF& side : sides) {
        const QRectF part = side.translated(uv);
        // The corners must come in the same order as in `cube`. The vertical axis is flipped to
        // match the mirrored image in updateTexture: the lower left corner of the head's front,
        // pixel (8, 16), becomes (0.125, 0.75).
        for (const QPointF& corner : {part.bottomLeft(), part.bottomRight(), part.topLeft(), part.topRight()})
            positions.emplace_back(float(corner.x()) / textureSize.width(),
                                   1 - float(corner.y()) / textureSize.height());
    }
    return positions;
}

void opengl::updateTexture(QOpenGLTexture& texture, const QImage& image)
{
    // The size and format of a texture are fixed once its storage is allocated, so a new image
    // needs a new texture.
    texture.destroy();
    if (image.isNull())
        return;
    texture.create();
    texture.setData(image.mirrored()); // OpenGL stores the bottom row first
    texture.setMinMagFilters(QOpenGLTexture::Nearest, QOpenGLTexture::Nearest);
}
