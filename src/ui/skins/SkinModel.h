// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDateTime>
#include <QDir>
#include <QImage>
#include <QJsonObject>

/// One skin of the skins folder: a PNG file, and what the folder's index tells of it. It is copied freely.
class SkinModel
{
public:
    enum Model {
        CLASSIC, ///< arms of 4 pixels
        SLIM     ///< arms of 3 pixels
    };

    explicit SkinModel(const QString& path);
    /// Of an entry of the folder's index.
    SkinModel(const QDir& folder, const QJsonObject& entry);

    bool operator==(const SkinModel& other) const = default;

    /// Of the file, without its last suffix.
    QString name() const;
    /// Renames the file. False when that cannot be done; nothing has changed then.
    bool rename(const QString& newName);
    QJsonObject toJSON() const;
    bool isValid() const { return isSkinSize(m_texture.size()); }
    static bool isSkinSize(const QSize& size);
    /// Only a PNG file is one, whatever it is called: it is uploaded as it is. Looks at the size first, as large
    /// pictures take long to read.
    static bool isSkin(const QString& file);
    /// Whether the file is still as it was read.
    bool isUpToDate() const;
    /// Reads the file again.
    void refresh();

    QString getPath() const { return m_path; }
    /// In the layout of today: what the player model wears.
    QImage getTexture() const { return m_texture; }
    /// The player from the front and from the back.
    QImage getPreview() const { return m_preview; }

    Model getModel() const { return m_model; }
    /// As the game services write it.
    QString getModelString() const;
    void setModel(Model model);
    /// "SLIM", or anything else for classic arms.
    static Model modelOf(const QString& text) { return text == "SLIM" ? SLIM : CLASSIC; }

    /// Empty for none.
    QString getCapeId() const { return m_capeId; }
    void setCapeId(const QString& capeId) { m_capeId = capeId; }

    /// At the game's texture service. Empty as long as no player wore it.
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
