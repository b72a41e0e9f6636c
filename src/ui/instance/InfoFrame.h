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

/// What a list tells about its current row: a picture, a name, a description, a licence and where to report issues.
/// Hidden while it has nothing to say. Long texts are cut, and shown whole in a window of their own.
class InfoFrame : public QFrame
{
    Q_OBJECT

public:
    explicit InfoFrame(QWidget* parent = nullptr);
    ~InfoFrame() override;

    // These take HTML: whatever comes from outside is escaped before. An empty text hides its line.
    void setName(const QString& html = {});
    void setDescription(const QString& html = {});
    void setLicense(const QString& html = {});
    void setIssueTracker(const QString& html = {});
    /// A null picture hides it.
    void setImage(const QPixmap& image = {});
    void clear();

    void updateWithMod(const Mod& mod);
    void updateWithResource(const Resource& resource);
    void updateWithResourcePack(const ResourcePack& pack);
    void updateWithTexturePack(const TexturePack& pack);
    void updateWithDataPack(const DataPack& pack);

    /// HTML for the codes with which the game formats its texts, such as "§a". It escapes nothing.
    static QString renderColorCodes(const QString& text);

private:
    void resetScroll();
    void updateHiddenState();
    void setLine(QLabel* label, const QString& html);
    void openFullText(const QString& html);

    const std::unique_ptr<Ui::InfoFrame> m_ui;
    // What was cut; empty while the whole text is there.
    QString m_fullDescription;
    QString m_fullLicense;
    QPointer<Dialog> m_currentBox;
};
