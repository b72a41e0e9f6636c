// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/SkinModel.h"

#include "accounts/MinecraftAccount.h"
#include "core/FileSystem.h"
#include "core/ForeignPicture.h"

#include <QPainter>

#include <utility>

namespace {

// Turns skin files into textures of one 64x64 layout and draws a flat preview from them. `refresh`
// notes the file's time and size, reads the texture and renders the preview for the current arms,
// so the model has to be set before it runs. Pictures of other sizes are kept as they are, which
// makes `isValid` false. The index holds only a name, which `skinPath` turns into a path and
// `name` turns back.
void setAlpha(QImage& image, const QRect& area, int alpha)
{
    for (int y = area.top(); y <= area.bottom(); ++y) {
        // The cast needs 32 bits per pixel, so `readTexture` converts the image before it calls
        // this.
        auto* const line = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = area.left(); x <= area.right(); ++x)
            line[x] = (line[x] & RGB_MASK) | uint(alpha) << 24;
    }
}

/// Converts an old skin, which has only one leg and one arm. The others are their mirror images.
QImage convertLegacySkin(const QImage& oldSkin)
{
    struct Face
    {
        QRect source;
        QPoint target;
    };
    // Six faces of the leg, then six of the arm. Mirroring swaps the two sides, so the leg's
    // column 0 goes to 24 and 8 goes to 16, while 4 and 12 keep their order at 20 and 28.
    static constexpr Face faces[] = {
        {{4, 16, 4, 4}, {20, 48}},   {{8, 16, 4, 4}, {24, 48}},   {{0, 20, 4, 12}, {24, 52}},
        {{4, 20, 4, 12}, {20, 52}},  {{8, 20, 4, 12}, {16, 52}},  {{12, 20, 4, 12}, {28, 52}},
        {{44, 16, 4, 4}, {36, 48}},  {{48, 16, 4, 4}, {40, 48}},  {{40, 20, 4, 12}, {40, 52}},
        {{44, 20, 4, 12}, {36, 52}}, {{48, 20, 4, 12}, {32, 52}}, {{52, 20, 4, 12}, {44, 52}},
    };
    // Copying beyond the old picture fills rows 32 to 63 with transparent pixels.
    QImage skin = oldSkin.copy(0, 0, 64, 64);
    for (const auto& [source, target] : faces) {
        for (int y = 0; y < source.height(); ++y) {
            // Reads each row from right to left: for the face at column 4, x = 0 takes column 7
            // and x = 3 takes column 4.
            for (int x = 0; x < source.width(); ++x)
                skin.setPixel(target.x() + x, target.y() + y, oldSkin.pixel(source.right() - x, source.top() + y));
        }
    }
    return skin;
}

QImage readTexture(const QString& path)
{
    QImage image = ForeignPicture::readFile(path, ForeignPicture::Formats::Png);
    if (!SkinModel::isSkinSize(image.size()))
        return image;
    image.setDevicePixelRatio(1); // "name@2x.png" has a ratio of 2
    image.convertTo(QImage::Format_ARGB32);
    if (image.height() == 32) {
        // Asked before the conversion, while the picture still has its old size. The cleared area
        // includes rows 16 to 31 of the inner layer, which the loop below makes opaque again, so
        // it has to come second.
        const bool hasOuterHead = MinecraftAccount::hasOuterHead(image);
        image = convertLegacySkin(image);
        if (!hasOuterHead)
            setAlpha(image, {32, 0, 32, 32}, 0);
    }
    for (const QRect& innerLayer : {QRect(0, 0, 32, 16), QRect(0, 16, 64, 16), QRect(16, 48, 32, 16)})
        setAlpha(image, innerLayer, 255);
    return image;
}

QImage renderPreview(const QImage& texture, bool slim)
{
    struct Piece
    {
        QRect inner;
        QPoint outer; ///< the corner in the outer layer
        QPoint target;
    };
    const int arm = slim ? 3 : 4;
    // Slim arms are one pixel narrower and move towards the body: the first starts at column 1
    // instead of 0 and still ends at column 4, where the body begins.
    const int less = 4 - arm;
    const Piece pieces[] = {
        // From the front: head, body, legs, arms
        {{8, 8, 8, 8}, {40, 8}, {4, 2}},
        {{20, 20, 8, 12}, {20, 36}, {4, 10}},
        {{4, 20, 4, 12}, {4, 36}, {4, 22}},
        {{20, 52, 4, 12}, {4, 52}, {8, 22}},
        {{44, 20, arm, 12}, {44, 36}, {less, 10}},
        {{36, 52, arm, 12}, {52, 52}, {12, 10}},
        // From the back
        {{24, 8, 8, 8}, {56, 8}, {24, 2}},
        {{32, 20, 8, 12}, {32, 36}, {24, 10}},
        {{12, 20, 4, 12}, {12, 36}, {24, 22}},
        {{28, 52, 4, 12}, {12, 52}, {28, 22}},
        {{52 - less, 20, arm, 12}, {52 - less, 36}, {20 + less, 10}},
        {{44 - less, 52, arm, 12}, {60 - less, 52}, {32, 10}},
    };
    QImage preview(36, 36, QImage::Format_ARGB32);
    preview.fill(Qt::transparent);
    QPainter painter(&preview);
    for (const auto& [inner, outer, target] : pieces) {
        // The outer layer is drawn second, so that the inner one shows through its transparent
        // pixels.
        painter.drawImage(target, texture, inner);
        painter.drawImage(target, texture, QRect(outer, inner.size()));
    }
    return preview;
}

/// Returns an empty text when the name leads out of the folder.
QString skinPath(const QDir& folder, const QString& name)
{
    return FS::isFileName(name) ? folder.absoluteFilePath(name + ".png") : QString();
}

} // namespace

SkinModel::SkinModel(const QString& path) : m_path(path)
{
    refresh();
}

SkinModel::SkinModel(const QDir& folder, const QJsonObject& entry)
    : m_path(skinPath(folder, entry["name"].toString()))
    , m_capeId(entry["capeId"].toString())
    , m_model(modelOf(entry["model"].toString()))
    , m_url(entry["url"].toString())
{
    refresh();
}

// Only the last suffix goes: "red.cap.png" gives "red.cap", from which `skinPath` makes the same
// file again.
QString SkinModel::name() const
{
    return QFileInfo(m_path).completeBaseName();
}

// Takes a name without suffix. An existing file is never replaced, so the skin's current name is
// refused too. The path changes only after the file has moved.
bool SkinModel::rename(const QString& newName)
{
    const QString path = skinPath(QFileInfo(m_path).dir(), newName);
    if (path.isEmpty() || QFile::exists(path) || !FS::move(m_path, path))
        return false;
    m_path = path;
    return true;
}

// The keys have to match those read by the constructor that takes an entry.
QJsonObject SkinModel::toJSON() const
{
    return {{"name", name()}, {"capeId", m_capeId}, {"url", m_url}, {"model", getModelString()}};
}

bool SkinModel::isSkinSize(const QSize& size)
{
    return size == QSize(64, 64) || size == QSize(64, 32);
}

bool SkinModel::isSkin(const QString& file)
{
    // The right size does not prove that the pixels can be read, so the whole file is loaded as
    // well.
    return isSkinSize(ForeignPicture::sizeOfFile(file, ForeignPicture::Formats::Png)) && SkinModel(file).isValid();
}

bool SkinModel::isFileUnchanged() const
{
    const QFileInfo file(m_path);
    return file.lastModified() == m_fileTime && file.size() == m_fileSize;
}

void SkinModel::refresh()
{
    // Noted before reading, so that a change during the read makes `isFileUnchanged` return false
    // later.
    const QFileInfo file(m_path);
    m_fileTime = file.lastModified();
    m_fileSize = file.size();
    m_texture = readTexture(m_path);
    m_preview = renderPreview(m_texture, m_model == SLIM);
}

QString SkinModel::getModelString() const
{
    return m_model == SLIM ? "SLIM" : "CLASSIC";
}

void SkinModel::setModel(Model model)
{
    // The arms affect only the preview, so the file is not read again, and nothing is drawn if the
    // model stays the same.
    if (std::exchange(m_model, model) != model)
        m_preview = renderPreview(m_texture, model == SLIM);
}
