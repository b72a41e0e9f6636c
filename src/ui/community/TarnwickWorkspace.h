// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePageContainer.h"
#include "ui/community/Bilingual.h"

#include <QWidget>

class QButtonGroup;
class QLabel;
class QLayout;
class QPushButton;
class QStackedWidget;
class QVBoxLayout;

/// Pages beside a column of buttons that lead to them: those of the community and of its pack, or the launcher's
/// settings.
class TarnwickWorkspace : public QWidget, public BasePageContainer, public Bilingual
{
    Q_OBJECT

public:
    /// A workspace that does not stand alone leaves wordmark and title to its surroundings.
    explicit TarnwickWorkspace(QWidget* parent = nullptr, bool standalone = true);
    ~TarnwickWorkspace() override;

    /// `removePages` keeps these pages.
    static bool isOfCommunity(const QString& pageId);

    bool selectPage(const QString& pageId) override;
    BasePage* selectedPage() const override { return m_currentPage; }
    BasePage* getPage(const QString& pageId) override;
    void refreshContainer() override;
    /// Saves all pages and asks for the home.
    bool requestClose() override;

    /// To be called once. The workspace owns the pages from then on.
    void setPages(const QList<BasePage*>& pages, bool settingsMode);
    /// Adds the pages that are not there yet. The caller keeps the others.
    void appendPages(const QList<BasePage*>& pages);
    /// Deletes the pages of an instance that has gone, without asking them to save.
    void removePages();
    void setConnectionButton(QPushButton* button);

    /// Labels the home button "Back".
    void setLeadingBack();
    void setFrench(bool french);
    void setPlayReady(bool ready);
    void setGameBusy(bool packBusy, bool gameRunning);

    /// The title of the page, with what the page adds to it.
    QString currentTitle() const;
    /// Asks every page that the player has seen. One that refuses is shown.
    bool saveAll();

signals:
    void homeRequested();
    void settingsApplied();
    void titleChanged();

protected:
    void changeEvent(QEvent* event) override;

private:
    struct Place
    {
        BasePage* page;
        QPushButton* button;
        bool isVisited = false;
    };

    void applyAppearance();
    QLayout* createNavigation();
    QWidget* createHeader();
    void addNavigationGroup(const QString& name);
    QPushButton* createButton(BasePage* page);
    void orderForKeyboard();
    Place* findPlace(const QString& pageId);
    void open(Place& place);

    QString name(const BasePage* page) const;
    void updateTitle(const QString& title);
    void updateToolbar();
    void showFeedback(const QString& text);

    const bool m_isStandalone;
    bool m_isForSettings = false;
    bool m_isLeadingBack = false;
    QList<Place> m_places;
    BasePage* m_currentPage = nullptr;

    QButtonGroup* m_buttons;
    QVBoxLayout* m_navigation;
    QMap<QString, QLayout*> m_navigationGroups;
    QWidget* m_header;
    QLabel* m_title;
    QPushButton* m_homeButton;
    QPushButton* m_saveButton;
    QLabel* m_feedback;
    QStackedWidget* m_stack;
};
