// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/community/Bilingual.h"

#include <QDeadlineTimer>
#include <QHash>
#include <QMap>
#include <QPixmap>
#include <QPointer>
#include <QSet>
#include <QWidget>

#include <chrono>
#include <optional>

class QHBoxLayout;
class QLabel;
class QNetworkAccessManager;
class QNetworkReply;
class TarnwickSession;

/// The bar above the community's pages, with the wordmark, the title of the page, and the faces of the residents.
class TarnwickResidents : public QWidget, public Bilingual
{
    Q_OBJECT

public:
    TarnwickResidents(TarnwickSession* session, QNetworkAccessManager* network, QWidget* parent = nullptr);

    void setPageTitle(const QString& title);
    void setFrench(bool french);
    /// Requests the residents. Also called by a timer.
    void reload();

    /// How long to wait before a refused face is requested again. Doubles each time, until any request succeeds.
    static inline std::chrono::milliseconds s_faceRetryDelay = std::chrono::minutes(1);

private:
    enum State { Unlinked, Loading, Loaded, Unavailable };
    /// Whether each resident is online, by name in lower case.
    using Residents = QMap<QString, bool>;
    struct Refusals
    {
        int count = 0;
        QDeadlineTimer pause;
    };

    QWidget* createFaceRow();
    void onCredentialsChanged();
    void readAnswer(QNetworkReply* reply);
    /// Returns nothing when a part of the answer is invalid.
    static std::optional<Residents> parse(const QByteArray& answer);

    void render();
    QString summary() const;
    void addTile(const QString& name, bool online);
    QPixmap faceOf(const QString& name) const;
    void showOwnAccountFaces();
    void requestFace(const QString& name);
    void displayFace(QLabel* tile, const QPixmap& face, bool online) const;

    TarnwickSession* const m_session;
    QNetworkAccessManager* const m_network;
    QLabel* const m_title;
    QLabel* const m_summary;
    QHBoxLayout* m_row = nullptr;

    QPointer<QNetworkReply> m_reply;
    State m_state = Unlinked;
    Residents m_residents;
    QHash<QString, QLabel*> m_tiles;
    QHash<QString, QPixmap> m_faces;
    QSet<QString> m_pendingFaces;
    QHash<QString, Refusals> m_refusedFaces;
};
