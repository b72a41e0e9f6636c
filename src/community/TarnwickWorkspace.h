// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "community/Bilingual.h"
#include "ui/common/BasePageContainer.h"

#include <QWidget>

class QPushButton;

/// Pages beside a column of buttons that lead to them: those of the community and of its pack, or the launcher's
/// settings.
class TarnwickWorkspace : public QWidget, public BasePageContainer, public Bilingual
{
    Q_OBJECT

public:
    /// One that does not stand alone leaves wordmark and title to its surroundings.
    explicit TarnwickWorkspace(QWidget* parent = nullptr, bool standalone = true);
    ~TarnwickWorkspace() override;

    bool selectPage(const QString& pageId) override;
    BasePage* selectedPage() const override;
    BasePage* getPage(const QString& pageId) override;
    void refreshContainer() override;
    /// Saves all pages and asks for the home.
    bool requestClose() override;

    /// Once, and owns them from then on.
    void setPages(const QList<BasePage*>& pages, bool settingsMode);
    /// Those that are not there yet.
    void appendPages(const QList<BasePage*>& pages);
    /// Deletes the pages of an instance that has gone, without asking them to save.
    void removePages();
    void setConnectionButton(QPushButton* button);

    void setFrench(bool french);
    void setPlayReady(bool ready);
    void setGameBusy(bool packBusy, bool gameRunning);

    QString currentTitle() const;
    /// Asks every page that the player has seen. One that refuses is shown.
    bool saveAll();

signals:
    void homeRequested();
    void settingsApplied();
    void titleChanged();
};
