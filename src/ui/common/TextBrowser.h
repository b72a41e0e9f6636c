// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QTextBrowser>

#include <functional>

class VariableSizedImageObject;

/// Shows HTML and Markdown from outside: descriptions, change logs, news. It reads no file of the player, and links
/// open with `DesktopServices::openLink`.
class TextBrowser : public QTextBrowser
{
    Q_OBJECT

public:
    explicit TextBrowser(QWidget* parent = nullptr);

    /// The base folder of the cache that the images go to. Without one there are no images.
    void setMetaEntry(const QString& base);

    /// Gets each clicked link first, and returns whether it took it.
    void setLinkHandler(std::function<bool(const QUrl& link)> handler) { m_linkHandler = std::move(handler); }

    // Qt would open the links itself, without the handler and `DesktopServices`.
    void setOpenLinks(bool) = delete;
    void setOpenExternalLinks(bool) = delete;

    QVariant loadResource(int type, const QUrl& name) override;

public slots:
    void setText(const QString& text);
    void setHtml(const QString& text);
    /// Drops the images that are still being loaded for the text before. Each new text does that by itself.
    void flush();

private:
    void openLink(const QUrl& link);

    VariableSizedImageObject* const m_images;
    std::function<bool(const QUrl& link)> m_linkHandler;
};

/// The same for a text that the player edits: notes, which may have come with an instance. What is pasted becomes plain
/// text.
class TextEditor : public QTextEdit
{
    Q_OBJECT

public:
    explicit TextEditor(QWidget* parent = nullptr);

    QVariant loadResource(int type, const QUrl& name) override;

    /// As markup where it looks like that.
    void setText(const QString& text);
};
