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

/// Shows one of several pages, with a column of buttons to select them. There is one workspace for the pages of the
/// community and its pack, and one for the launcher's settings.
class TarnwickWorkspace : public QWidget, public BasePageContainer, public Bilingual
{
    Q_OBJECT

public:
    /// Without `standalone`, the window around the workspace shows the wordmark and the title.
    explicit TarnwickWorkspace(QWidget* parent = nullptr, bool standalone = true);
    ~TarnwickWorkspace() override;

    /// Whether this is a page of the community, which `removeInstancePages` keeps.
    static bool isCommunityPage(const QString& pageId);

    bool selectPage(const QString& pageId) override;
    BasePage* selectedPage() const override { return m_currentPage; }
    BasePage* getPage(const QString& pageId) override;
    void refreshContainer() override;
    /// Saves all pages, and emits `homeRequested`.
    bool requestClose() override;

    /// Must be called once. Takes ownership of the pages.
    void setPages(const QList<BasePage*>& pages, bool settingsMode);
    /// Takes ownership of the pages whose ids are new. The caller still owns the others.
    void appendPages(const QList<BasePage*>& pages);
    /// Deletes the pages of a deleted instance, without saving them.
    void removeInstancePages();
    void setConnectionButton(QPushButton* button);

    /// Changes the text of the home button to "Back".
    void showHomeButtonAsBack();
    void setFrench(bool french);
    void setPlayReady(bool ready);
    void setGameBusy(bool packBusy, bool gameRunning);

    /// The title of the current page, with the text that the page adds to it.
    QString currentTitle() const;
    /// Saves every page that the player has opened. If one cannot be saved, shows that page and returns false.
    bool saveAll();

signals:
    void homeRequested();
    void settingsApplied();
    void titleChanged();

protected:
    void changeEvent(QEvent* event) override;

private:
    struct PageEntry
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
    void updateTabOrder();
    PageEntry* findEntry(const QString& pageId);
    void open(PageEntry& entry);

    QString name(const BasePage* page) const;
    void updateTitle(const QString& title);
    void updateToolbar();
    void showFeedback(const QString& text);

    const bool m_isStandalone;
    bool m_isForSettings = false;
    bool m_isHomeButtonBack = false;
    QList<PageEntry> m_entries;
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
