// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/community/Bilingual.h"

#include <QJsonObject>
#include <QWidget>

class QLabel;
class TarnwickPostPhoto;

/// A post of the community. A click on its heading shows or hides the details.
class TarnwickPost : public QWidget, public Bilingual
{
    Q_OBJECT

public:
    /// `kind` is the same as for `TarnwickFeed`.
    TarnwickPost(const QString& kind, const QJsonObject& entry, bool french, QWidget* parent);

    /// Returns the beginning of a long text, as its layout would take too long. The whole text is on the site.
    static QString shorten(const QString& text);

    const QString& id() const { return m_id; }
    const QString& author() const { return m_author; }
    /// The label for the author's face, at first with the first letter of the name. Null when the post shows no face.
    QLabel* face() const { return m_face; }
    /// Null when the post has none.
    TarnwickPostPhoto* photo() const { return m_photo; }

    void setTabOrderAfter(QWidget* previous);
    QWidget* lastTabStop() const;

    bool isOpen() const { return m_isOpen; }
    void setOpen(bool open);
    /// Sets the texts with links again, as they contain the colours of the links.
    void updateLinks();

signals:
    /// Emitted when the player clicks the heading.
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
