// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFrame>
#include <QPointer>

#include <memory>

class DataPack;
class Dialog;
class Mod;
class QLabel;
class Resource;
class ResourcePack;
class TexturePack;
namespace Ui {
class InfoFrame;
}

/// Shows details of a list's current row: picture, name, description, licence and issue tracker. Hidden while there are
/// none. Long texts are shortened, with a link to the whole text.
class InfoFrame : public QFrame
{
    Q_OBJECT

public:
    explicit InfoFrame(QWidget* parent = nullptr);
    ~InfoFrame() override;

    // These take HTML: callers escape texts from outside. An empty text hides its line.
    void setName(const QString& html = {});
    void setDescription(const QString& html = {});
    void setLicense(const QString& html = {});
    void setIssueTracker(const QString& html = {});
    /// A null `image` hides the picture.
    void setImage(const QPixmap& image = {});
    void clear();

    void updateWithMod(const Mod& mod);
    void updateWithResource(const Resource& resource);
    void updateWithResourcePack(const ResourcePack& pack);
    void updateWithTexturePack(const TexturePack& pack);
    void updateWithDataPack(const DataPack& pack);

    /// Converts the game's formatting codes, such as "§a", to HTML. Does not escape the text.
    static QString renderColorCodes(const QString& text);

private:
    void resetScroll();
    void updateHiddenState();
    void setLine(QLabel* label, const QString& html);
    void openFullText(const QString& html);

    const std::unique_ptr<Ui::InfoFrame> m_ui;
    // The whole texts of the lines that are shortened; otherwise empty.
    QString m_fullDescription;
    QString m_fullLicense;
    QPointer<Dialog> m_currentBox;
};
