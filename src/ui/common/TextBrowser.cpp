// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/TextBrowser.h"

#include "core/DesktopServices.h"
#include "ui/common/VariableSizedImageObject.h"

#include <QAbstractTextDocumentLayout>

TextBrowser::TextBrowser(QWidget* parent) : QTextBrowser(parent), m_images(new VariableSizedImageObject(this))
{
    document()->documentLayout()->registerHandler(QTextFormat::ImageObject, m_images);
    QTextBrowser::setOpenLinks(false);
    connect(this, &QTextBrowser::anchorClicked, this, &TextBrowser::openLink);
}

void TextBrowser::setMetaEntry(const QString& base)
{
    m_images->setMetaEntry(base);
}

void TextBrowser::flush()
{
    m_images->flush();
}

/// The text may name files as images and style sheets. Without an answer, the document reads them itself.
QVariant TextBrowser::loadResource(int, const QUrl&)
{
    return QByteArray("");
}

void TextBrowser::openLink(const QUrl& link)
{
    if (m_linkHandler && m_linkHandler(link))
        return;
    if (link.toString(QUrl::RemoveFragment).isEmpty())
        scrollToAnchor(link.fragment());
    else
        DesktopServices::openLink(link);
}
