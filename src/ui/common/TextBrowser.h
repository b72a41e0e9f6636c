// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QTextBrowser>

#include <functional>

class VariableSizedImageObject;

/// Shows HTML and Markdown from outside: descriptions, change logs, news. Never reads local files, and opens links with
/// `DesktopServices::openLink`.
class TextBrowser : public QTextBrowser
{
    Q_OBJECT

public:
    explicit TextBrowser(QWidget* parent = nullptr);

    /// Sets the folder of `HttpMetaCache` for the images. Without one, no images are loaded.
    void setMetaEntry(const QString& base);

    /// The handler is called first for each clicked link, and returns whether it has handled the link.
    void setLinkHandler(std::function<bool(const QUrl& link)> handler) { m_linkHandler = std::move(handler); }

    // Qt would open the links itself, without the handler and `DesktopServices`.
    void setOpenLinks(bool) = delete;
    void setOpenExternalLinks(bool) = delete;

    QVariant loadResource(int type, const QUrl& name) override;

public slots:
    void setText(const QString& text);
    void setHtml(const QString& text);
    /// Aborts the loading of images. `setText` and `setHtml` do this for the previous text.
    void flush();

private:
    void openLink(const QUrl& link);

    VariableSizedImageObject* const m_images;
    std::function<bool(const QUrl& link)> m_linkHandler;
};

/// An editor for notes, which may have come with an instance: like `TextBrowser`, it never reads local files. Pasted
/// text becomes plain text.
class TextEditor : public QTextEdit
{
    Q_OBJECT

public:
    explicit TextEditor(QWidget* parent = nullptr);

    QVariant loadResource(int type, const QUrl& name) override;

    /// A text that looks like HTML is shown as HTML.
    void setText(const QString& text);
};
