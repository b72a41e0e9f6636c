// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/community/Bilingual.h"

#include <QJsonObject>
#include <QWidget>

class QLabel;
class TarnwickPostPhoto;

/// A post of the community: a heading, which opens and closes it, and its details.
class TarnwickPost : public QWidget, public Bilingual
{
    Q_OBJECT

public:
    /// `kind` is that of the feed.
    TarnwickPost(const QString& kind, const QJsonObject& entry, bool french, QWidget* parent);

    /// The beginning of a text, short enough to be laid out at once. The rest is on the site.
    static QString shorten(const QString& text);

    const QString& id() const { return m_id; }
    const QString& author() const { return m_author; }
    /// With the first letter of the author until there is a picture. Null when the kind shows none.
    QLabel* face() const { return m_face; }
    /// Null when the post has none.
    TarnwickPostPhoto* photo() const { return m_photo; }

    void setTabOrderAfter(QWidget* previous);
    QWidget* lastTabStop() const;

    bool isOpen() const { return m_isOpen; }
    void setOpen(bool open);
    /// The colours of links are part of their texts.
    void drawLinks();

signals:
    /// The player wants to open or close it.
    void toggled();
    void linkRequested(const QUrl& url);

private:
    class WrappedLabel;
    class LinkLabel;

    QLabel* createFace();
    LinkLabel* createHeading(const QString& title);
    QWidget* createDetails(const QString& body, int indent);
    LinkLabel* createLink();

    const QString m_id;
    const QString m_author;
    bool m_isOpen = false;
    LinkLabel* m_heading = nullptr;
    QLabel* m_face = nullptr;
    QWidget* m_details = nullptr;
    LinkLabel* m_link = nullptr;
    TarnwickPostPhoto* m_photo = nullptr;
};
