// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "community/Bilingual.h"

#include <QWidget>

class QLabel;
class QNetworkAccessManager;
class TarnwickSession;

/// The strip above the community's pages: the wordmark, the title of the page, and who of the residents is online.
class TarnwickResidents : public QWidget, public Bilingual
{
    Q_OBJECT

public:
    TarnwickResidents(TarnwickSession* session, QNetworkAccessManager* network, QWidget* parent = nullptr);

    void setPageTitle(const QString& title);
    void setFrench(bool french);
    void reload();

private:
    TarnwickSession* const m_session;
    QNetworkAccessManager* const m_network;
    QLabel* m_title = nullptr;
};
