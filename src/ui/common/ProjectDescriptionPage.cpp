// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/ProjectDescriptionPage.h"

#include "ui/common/VariableSizedImageObject.h"

#include <QAbstractTextDocumentLayout>

// Draws the images of its document through an object of its own, registered as the layout's image
// handler, and hands the cache folder and each flush on to it.
ProjectDescriptionPage::ProjectDescriptionPage(QWidget* parent)
    : QTextBrowser(parent), m_images(new VariableSizedImageObject(this))
{
    document()->documentLayout()->registerHandler(QTextFormat::ImageObject, m_images);
}

void ProjectDescriptionPage::setMetaEntry(const QString& base)
{
    m_images->setMetaEntry(base);
}

void ProjectDescriptionPage::flush()
{
    m_images->flush();
}
