// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDateTime>
#include <QDir>
#include <QImage>
#include <QJsonObject>

/// A skin in the skins folder: a PNG file, and its entry in the folder's index. Cheap to copy.
class SkinModel
{
public:
    enum Model {
        CLASSIC, ///< arms of 4 pixels
        SLIM     ///< arms of 3 pixels
    };

    explicit SkinModel(const QString& path);
    /// Loads the skin of an entry in the folder's index.
    SkinModel(const QDir& folder, const QJsonObject& entry);

    bool operator==(const SkinModel& other) const = default;

    /// The name of the file, without its last suffix.
    QString name() const;
    /// Renames the file. Returns false, and changes nothing, if that is not possible.
    bool rename(const QString& newName);
    QJsonObject toJSON() const;
    bool isValid() const { return isSkinSize(m_texture.size()); }
    static bool isSkinSize(const QSize& size);
    /// Requires PNG data, whatever the file's name, as the file is uploaded unchanged. Checks the size first, as large
    /// pictures take long to read.
    static bool isSkin(const QString& file);
    /// Whether the file is unchanged since it was read.
    bool isFileUnchanged() const;
    /// Reads the file again.
    void refresh();

    QString getPath() const { return m_path; }
    /// The texture of the 3D model, in the current layout.
    QImage getTexture() const { return m_texture; }
    /// The player from the front and from the back.
    QImage getPreview() const { return m_preview; }

    Model getModel() const { return m_model; }
    /// "SLIM" or "CLASSIC", as the game services expect.
    QString getModelString() const;
    void setModel(Model model);
    /// Any text except "SLIM" means classic arms.
    static Model modelOf(const QString& text) { return text == "SLIM" ? SLIM : CLASSIC; }

    /// Empty for no cape.
    QString getCapeId() const { return m_capeId; }
    void setCapeId(const QString& capeId) { m_capeId = capeId; }

    /// The URL at the game's texture service. Empty if the skin was never worn.
    QString getURL() const { return m_url; }
    void setURL(const QString& url) { m_url = url; }

private:
    QString m_path;
    QDateTime m_fileTime;
    qint64 m_fileSize = 0;
    QImage m_texture;
    QImage m_preview;
    QString m_capeId;
    Model m_model = CLASSIC;
    QString m_url;
};
