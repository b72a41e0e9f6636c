// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QTextBrowser>

class VariableSizedImageObject;

/// The description of a mod or modpack, with images from the network. After each new text comes `flush()`.
class ProjectDescriptionPage : public QTextBrowser
{
    Q_OBJECT

public:
    explicit ProjectDescriptionPage(QWidget* parent = nullptr);

    /// The base folder of the cache that the images go to.
    void setMetaEntry(const QString& base);

public slots:
    void flush();

private:
    VariableSizedImageObject* const m_images;
};
