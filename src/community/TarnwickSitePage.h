// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "community/Bilingual.h"
#include "ui/common/BasePage.h"

#include <QWidget>

class TarnwickSession;

/// A section of the community's site in a web view. The live map takes a link with Discord, the wiki is public.
class TarnwickSitePage : public QWidget, public BasePage, public Bilingual
{
    Q_OBJECT

public:
    enum Section { Map, Wiki };

    TarnwickSitePage(Section section, TarnwickSession* session, QWidget* parent = nullptr);

    QString id() const override { return m_section == Map ? "map" : "wiki"; }
    QString displayName() const override { return m_section == Map ? text("Carte", "Map") : QString("Wiki"); }
    QIcon icon() const override { return QIcon(":/tarnwick/icon.png"); }
    void openedImpl() override;
    void closedImpl() override;

    void setFrench(bool french);
    void reload();

private:
    const Section m_section;
    TarnwickSession* const m_session;
};
