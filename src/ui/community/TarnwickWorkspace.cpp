// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickWorkspace.h"

#include "ui/common/BasePage.h"
#include "ui/common/PageScrollArea.h"
#include "ui/community/PlayPageButton.h"
#include "ui/community/TarnwickAppearance.h"
#include "ui/community/TarnwickSitePage.h"
#include "ui/community/TarnwickWordmark.h"

#include <QButtonGroup>
#include <QEvent>
#include <QLabel>
#include <QScrollBar>
#include <QStackedWidget>
#include <QStyle>
#include <QVBoxLayout>

namespace {

/// The icon and title of a page's button. With an empty title, the button has the title of the page.
struct PageLook
{
    const char* icon;
    Bilingual::Wording title;
};

// Keyed by page id. For an id that isn't listed, `value` gives an empty PageLook, so workspaceIcon
// and name() fall back to what the page itself supplies.
const QMap<QString, PageLook> pageLooks = {
    {"home", {"launch", {"Jouer", "Play"}}},
    {"news", {"news", {"Actualités", "News"}}},
    {"map", {"worlds", {}}},
    {"wiki", {"notes", {}}},
    {"console", {"log", {"Journaux du jeu", "Game logs"}}},
    {"version", {"packages", {"Versions", "Versions"}}},
    {"mods", {"loadermods", {"Mods", "Mods"}}},
    {"resourcepacks", {"resourcepacks", {"Packs de ressources", "Resource packs"}}},
    {"shaderpacks", {"shaderpacks", {"Packs de shaders", "Shader packs"}}},
    {"screenshots", {"screenshots", {"Captures d'écran", "Screenshots"}}},
    {"worlds", {"minecraft", {"Mondes", "Worlds"}}},
    {"servers", {"server", {"Serveurs", "Servers"}}},
    {"settings", {"instance-settings", {"Réglages du jeu", "Game settings"}}},
    {"notes", {"rename", {"Notes", "Notes"}}},
    {"logs", {"log", {"Autres journaux", "Other logs"}}},
    {"Other-Logs", {"log", {"Autres journaux", "Other logs"}}},
    {"launcher-settings", {"settings", {"Général", "General"}}},
    {"language-settings", {"language", {"Langue", "Language"}}},
    {"appearance-settings", {"appearance", {"Apparence", "Appearance"}}},
    {"java-settings", {"java", {"Java et mémoire", "Java and memory"}}},
    {"minecraft-settings", {"minecraft", {"Minecraft", "Minecraft"}}},
    {"accounts", {"accounts", {"Comptes Microsoft", "Microsoft accounts"}}},
    {"apis", {"packages", {"Services de contenu", "Content services"}}},
    {"external-tools", {"externaltools", {"Outils externes", "External tools"}}},
    {"proxy-settings", {"proxy", {"Réseau", "Network"}}},
};

// Every page must also be a QWidget: for any other page the cast gives null, and the callers need
// a real widget.
QWidget* workspaceWidget(BasePage* page)
{
    return dynamic_cast<QWidget*>(page);
}

QIcon workspaceIcon(const BasePage* page)
{
    const char* const icon = pageLooks.value(page->id()).icon;
    return icon ? QIcon(QString(":/icons/flat/scalable/%1.svg").arg(icon)) : page->icon();
}

bool isHome(const QString& pageId)
{
    return pageId == "home" || pageId == "setup";
}

} // namespace

// "setup" counts as home in isHome but not as a community page, so removeInstancePages deletes it
// and its button goes to the "game" group.
bool TarnwickWorkspace::isCommunityPage(const QString& pageId)
{
    return QStringList{"home", "news", "map", "wiki"}.contains(pageId);
}

TarnwickWorkspace::TarnwickWorkspace(QWidget* parent, bool standalone)
    : QWidget(parent), m_isStandalone(standalone), m_buttons(new QButtonGroup(this))
{
    setObjectName("tarnwickWorkspace");
    setAttribute(Qt::WA_StyledBackground);
    new TarnwickAppearance::PaletteWatcher(this, [this] { applyAppearance(); });

    auto* columns = new QHBoxLayout(this);
    columns->setContentsMargins(22, standalone ? 18 : 6, 22, 18);
    columns->setSpacing(6);
    columns->addLayout(createNavigation());

    m_feedback = new QLabel;
    m_feedback->setObjectName("workspaceFeedback");
    m_feedback->setWordWrap(true);
    m_feedback->hide();
    m_stack = new QStackedWidget;

    auto* content = new QVBoxLayout;
    content->addWidget(createHeader());
    content->addWidget(m_feedback);
    content->addWidget(m_stack, 1);
    columns->addLayout(content, 1);
    // Must follow createHeader: it writes to both header buttons and, through updateToolbar, to
    // m_title and m_header, which have no value before that.
    setFrench(true);
}

TarnwickWorkspace::~TarnwickWorkspace()
{
    // Runs while the page still exists, as the QWidget destructor deletes the child widgets only
    // after this body. The pointer is cleared first, so selectedPage() already returns null while
    // the page handles closed().
    if (m_currentPage)
        std::exchange(m_currentPage, nullptr)->closed();
}

QLayout* TarnwickWorkspace::createNavigation()
{
    auto* content = new QWidget;
    m_navigation = new QVBoxLayout(content);
    m_navigation->setContentsMargins(0, 10, 10, 0);
    m_navigation->setSpacing(2);
    // Stays the last item and pushes the buttons to the top. Later items go in at count() - 1,
    // just above it: with the stretch and one group, count() is 2 and the next group gets index 1.
    m_navigation->addStretch();

    auto* scrollArea = new PageScrollArea;
    scrollArea->setWidget(content);
    scrollArea->setFixedWidth(210);
    scrollArea->setFocusPolicy(Qt::NoFocus);
    connect(scrollArea->verticalScrollBar(), &QScrollBar::rangeChanged, this, [this](int, int maximum) {
        m_navigation->setContentsMargins(0, 10, maximum > 0 ? 2 : 10, 0); // makes room for the scroll bar
    });

    auto* column = new QVBoxLayout;
    if (m_isStandalone) {
        auto* wordmark = new TarnwickWordmark(this, 200);
        wordmark->setObjectName("workspaceWordmark");
        column->addWidget(wordmark, 0, Qt::AlignLeft | Qt::AlignTop);
    }
    column->addWidget(scrollArea, 1);
    return column;
}

QWidget* TarnwickWorkspace::createHeader()
{
    m_title = new QLabel;
    m_title->setObjectName("workspaceTitle");
    m_title->setTextFormat(Qt::PlainText);
    m_homeButton = new QPushButton;
    m_homeButton->setObjectName("workspaceHome");
    connect(m_homeButton, &QPushButton::clicked, this, &TarnwickWorkspace::requestClose);
    m_saveButton = new QPushButton;
    m_saveButton->setObjectName("workspaceSave");
    // Stays on the page and emits settingsApplied in both modes, whereas requestClose emits it
    // only for the settings.
    connect(m_saveButton, &QPushButton::clicked, this, [this] {
        if (saveAll())
            emit settingsApplied();
    });

    m_header = new QWidget;
    auto* row = new QHBoxLayout(m_header);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(m_title);
    row->addStretch();
    row->addWidget(m_homeButton);
    row->addWidget(m_saveButton);
    return m_header;
}

void TarnwickWorkspace::setPages(const QList<BasePage*>& pages, bool settingsMode)
{
    m_isForSettings = settingsMode;
    // The groups must exist before appendPages, as createButton looks them up by name. In settings
    // mode there are none, and the buttons go straight into the column.
    if (!settingsMode) {
        m_navigation->setSpacing(10);
        addNavigationGroup("community");
        addNavigationGroup("game");
    }
    appendPages(pages);
}

void TarnwickWorkspace::addNavigationGroup(const QString& name)
{
    auto* frame = new QFrame(m_navigation->parentWidget());
    frame->setObjectName(name + "Group");
    frame->setProperty("navGroup", name);
    auto* layout = new QVBoxLayout(frame);
    layout->setContentsMargins(4, 4, 4, 4);
    layout->setSpacing(1);
    m_navigationGroups.insert(name, layout);
    m_navigation->insertWidget(m_navigation->count() - 1, frame);
}

void TarnwickWorkspace::setConnectionButton(QPushButton* button)
{
    // Set before the button joins the workspace, because Qt doesn't match style sheet rules again
    // when a dynamic property changes later.
    button->setProperty("navGroup", "connection");
    m_navigation->insertWidget(0, button);
    button->setFocus(); // new players begin with this button
}

void TarnwickWorkspace::appendPages(const QList<BasePage*>& pages)
{
    for (BasePage* page : pages) {
        // Also skips a second page with the same id within this list, as the first is in m_entries
        // by then.
        if (getPage(page->id()))
            continue;
        m_entries.append({page, createButton(page)});
        page->setParentContainer(this);
        // Pages use this to add text to their title: "Mods" and " (3)" give "Mods (3)". Text from
        // a page in the background is dropped.
        page->headerInfoHandler = [this, page](const QString&, const QString& text) {
            if (page == m_currentPage)
                updateTitle(name(page) + text);
        };
        if (isCommunityPage(page->id())) // in French or English; all others are in the launcher's language
            workspaceWidget(page)->setLayoutDirection(Qt::LeftToRight);
        // Makes the stack the page's parent, and so its owner. The first page added becomes
        // visible in the stack at once, but it isn't the current page until open() has run.
        m_stack->addWidget(workspaceWidget(page));
    }
    updateTabOrder();
    refreshContainer();
    // Gives the new pages and buttons the current language, and updates the toolbar now that a
    // "home" page may exist. As the language is the same, the title keeps any text added by the
    // page.
    setFrench(isFrench());
}

/// Sets the tab order: the column of buttons, the buttons above the page, and then the page.
void TarnwickWorkspace::updateTabOrder()
{
    // On the first pass this is still null, and setTabOrder then does nothing.
    QWidget* previous = nullptr;
    for (const PageEntry& entry : std::as_const(m_entries)) {
        setTabOrder(previous, entry.button);
        previous = entry.button;
    }
    setTabOrder(previous, m_homeButton);
    setTabOrder(m_homeButton, m_saveButton);
}

QPushButton* TarnwickWorkspace::createButton(BasePage* page)
{
    const QString id = page->id();
    auto* button = id == "home" ? new PlayPageButton(name(page), this) : new QPushButton(name(page), this);
    button->setObjectName("nav-" + id);
    button->setIcon(workspaceIcon(page));
    button->setIconSize({16, 16});
    button->setProperty("nav", true);
    button->setCheckable(true);
    // The group is exclusive, so checking one button unchecks the previous one.
    m_buttons->addButton(button);

    const QString group = isCommunityPage(id) ? "community" : "game";
    if (QLayout* layout = m_navigationGroups.value(group)) {
        button->setProperty("navGroup", group);
        layout->addWidget(button);
    } else {
        m_navigation->insertWidget(m_navigation->count() - 1, button);
    }
    button->setFocusPolicy(Qt::ClickFocus);
    // Listens to `toggled`, not `clicked`, so that checking a button from code takes the same path
    // as a click. It captures the id, as selectPage can look that up even after the page is gone.
    connect(button, &QPushButton::toggled, this, [this, id, button](bool isChecked) {
        button->setFocusPolicy(isChecked ? Qt::StrongFocus : Qt::ClickFocus); // Tab skips the buttons of other pages
        if (isChecked)
            selectPage(id);
    });
    return button;
}

void TarnwickWorkspace::removeInstancePages()
{
    // Goes backwards, so that takeAt doesn't shift the entries still to be visited.
    for (qsizetype i = m_entries.size() - 1; i >= 0; --i) {
        if (isCommunityPage(m_entries.at(i).page->id()))
            continue;
        const PageEntry entry = m_entries.takeAt(i);
        // Cleared without apply() or closed(), since the page is about to be deleted. The
        // refreshContainer call at the end then finds no current page and opens the first one that
        // can be shown.
        if (entry.page == m_currentPage)
            m_currentPage = nullptr;
        delete entry.page;
        m_buttons->removeButton(entry.button);
        entry.button->hide();
        entry.button->deleteLater(); // deleted later, as a click on the button may have led here
    }
    refreshContainer();
}

BasePage* TarnwickWorkspace::getPage(const QString& pageId)
{
    const PageEntry* const entry = findEntry(pageId);
    return entry ? entry->page : nullptr;
}

// The pointer leads into m_entries and is valid only until that list changes. Look it up again
// after any call that may add or remove pages.
TarnwickWorkspace::PageEntry* TarnwickWorkspace::findEntry(const QString& pageId)
{
    const auto entry = std::find_if(m_entries.begin(), m_entries.end(),
                                    [&pageId](const PageEntry& candidate) { return candidate.page->id() == pageId; });
    return entry == m_entries.end() ? nullptr : &*entry;
}

// Applies the current page before leaving it, then closes it and opens the wanted one. Returns
// false, and stays, if the wanted page is unknown or not to be displayed, or if the current page
// refuses to apply.
bool TarnwickWorkspace::selectPage(const QString& pageId)
{
    const BasePage* const wanted = getPage(pageId);
    if (!wanted || !wanted->shouldDisplay())
        return false;
    // Also ends a loop: open() checks the page's button, whose `toggled` signal calls selectPage
    // again with the same id.
    if (wanted == m_currentPage)
        return true;

    const bool mayLeave = !m_currentPage || m_currentPage->apply();
    PageEntry* const entry = findEntry(pageId); // the page may have been deleted during `apply`
    if (!mayLeave || !entry) {
        // A click has already checked the other button by now. This checks the current page's
        // button again, and the exclusive group unchecks the one that was clicked.
        if (m_currentPage)
            findEntry(m_currentPage->id())->button->setChecked(true);
        return false;
    }
    if (m_currentPage)
        m_currentPage->closed();
    open(*entry);
    return true;
}

void TarnwickWorkspace::open(PageEntry& entry)
{
    // Must be set before setChecked below, or the signal from the button would start another page
    // change.
    m_currentPage = entry.page;
    // From now on saveAll applies this page too.
    entry.isVisited = true;
    m_stack->setCurrentWidget(workspaceWidget(entry.page));
    entry.button->setChecked(true);
    if (focusWidget() && focusWidget()->property("nav").toBool())
        entry.button->setFocus(); // moves the focus from the previous page's button
    updateTitle(name(entry.page));
    updateToolbar();
    showFeedback({});
    // Comes last, so that text which the page adds to its title while opening isn't overwritten by
    // updateTitle above.
    m_currentPage->opened();
}

// Shows or hides each button by shouldDisplay(), hides groups without a shown button, and moves on
// if the current page may no longer be displayed. Call it whenever the answer of a page may have
// changed.
void TarnwickWorkspace::refreshContainer()
{
    BasePage* first = nullptr;
    for (const PageEntry& entry : std::as_const(m_entries)) {
        const bool isShown = entry.page->shouldDisplay();
        entry.button->setVisible(isShown);
        if (isShown && !first)
            first = entry.page;
    }
    for (QLayout* group : std::as_const(m_navigationGroups)) {
        bool isUsed = false;
        // Uses isHidden(), as isVisible() is false for every button while the group or the window
        // isn't shown, and a hidden group could then never come back.
        for (int i = 0; i < group->count(); ++i)
            isUsed |= !group->itemAt(i)->widget()->isHidden();
        group->parentWidget()->setVisible(isUsed);
    }
    if (first && !(m_currentPage && m_currentPage->shouldDisplay()))
        selectPage(first->id());
}

bool TarnwickWorkspace::requestClose()
{
    if (!saveAll())
        return false;
    if (m_isForSettings)
        emit settingsApplied();
    emit homeRequested();
    return true;
}

bool TarnwickWorkspace::saveAll()
{
    for (qsizetype i = 0; i < m_entries.size(); ++i) { // not a range-based loop, as `apply` may remove pages
        const PageEntry entry = m_entries.at(i);
        // Copied before `apply`, as the page may delete itself there and its id is still needed
        // afterwards.
        const QString id = entry.page->id();
        // The order matters: pages never opened are not applied, and getPage runs after `apply`,
        // so a page that is gone by then doesn't count as a failure.
        if (!entry.isVisited || entry.page->apply() || !getPage(id))
            continue;
        selectPage(id);
        // Follows selectPage, because open() clears the feedback.
        showFeedback(text("Vérifiez les réglages de cette page.", "Check the settings on this page."));
        return false;
    }
    showFeedback({});
    return true;
}

void TarnwickWorkspace::showFeedback(const QString& text)
{
    m_feedback->setText(text);
    m_feedback->setVisible(!text.isEmpty());
}

// A page without a title of its own in pageLooks, such as "map", uses displayName() instead.
QString TarnwickWorkspace::name(const BasePage* page) const
{
    const Wording title = pageLooks.value(page->id()).title;
    return title.french ? text(title) : page->displayName();
}

QString TarnwickWorkspace::currentTitle() const
{
    return m_title->text();
}

// The label keeps the title even while updateToolbar hides it, so currentTitle() also works for a
// window that shows the title itself. An equal title emits nothing.
void TarnwickWorkspace::updateTitle(const QString& title)
{
    if (m_title->text() == title)
        return;
    m_title->setText(title);
    emit titleChanged();
}

// In a standalone workspace with a "home" page, "mods" shows the title and the save button, and
// "news" only the title. Without `standalone`, "news" needs none of the three, so the whole header
// is hidden.
void TarnwickWorkspace::updateToolbar()
{
    const QString id = m_currentPage ? m_currentPage->id() : QString();
    const bool showsTitle = m_isStandalone && !isHome(id);
    const bool showsHome = m_isForSettings || !getPage("home");
    const bool showsSave = !isHome(id) && !isCommunityPage(id);
    m_title->setVisible(showsTitle);
    m_homeButton->setVisible(showsHome);
    m_saveButton->setVisible(showsSave);
    m_header->setVisible(!isHome(id) && (showsTitle || showsHome || showsSave));
}

void TarnwickWorkspace::showHomeButtonAsBack()
{
    m_isHomeButtonBack = true;
    setFrench(isFrench());
}

void TarnwickWorkspace::setFrench(bool french)
{
    // Stores the new language before the texts below are chosen, and remembers whether it differs
    // from the old one.
    const bool isOther = french != std::exchange(m_isFrench, french);
    m_homeButton->setText(m_isHomeButtonBack ? text("Retour", "Back") : text("Accueil", "Home"));
    m_saveButton->setText(text("Enregistrer", "Save"));
    for (const PageEntry& entry : std::as_const(m_entries)) {
        if (auto* site = dynamic_cast<TarnwickSitePage*>(entry.page))
            site->setFrench(french);
        entry.button->setText(name(entry.page));
    }
    if (m_currentPage && isOther) // otherwise keeps the text that the page has added to the title
        updateTitle(name(m_currentPage));
    updateToolbar();
}

void TarnwickWorkspace::setPlayReady(bool ready)
{
    const PageEntry* const home = findEntry("home");
    if (!home || home->button->property("playReady") == ready) // an unset property equals neither value
        return;
    home->button->setProperty("playReady", ready);
    // Makes Qt match the style sheet again, as the rule for playReady="false" would otherwise not
    // follow the new value.
    home->button->style()->unpolish(home->button);
    home->button->style()->polish(home->button);
    // The cast holds because createButton makes a PlayPageButton for the id "home".
    static_cast<PlayPageButton*>(home->button)->updateAnimation(home->button->underMouse());
}

// Home, setup and news stay usable throughout. With only the game running, "console" stays enabled
// and "mods" doesn't; while the pack is busy, both are disabled.
void TarnwickWorkspace::setGameBusy(bool packBusy, bool gameRunning)
{
    m_saveButton->setEnabled(!packBusy && !gameRunning);
    for (const PageEntry& entry : std::as_const(m_entries)) {
        const QString id = entry.page->id();
        if (isHome(id) || id == "news")
            continue;
        const bool canBeUsed =
            !packBusy && (!gameRunning || QStringList{"console", "logs", "screenshots"}.contains(id));
        workspaceWidget(entry.page)->setEnabled(canBeUsed);
        entry.button->setEnabled(canBeUsed);
    }
}

void TarnwickWorkspace::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::LanguageChange) {
        // Comes before retranslate(), so that text which the page adds to its title there is kept.
        // The names from displayName() are the ones that can change here; French or English is set
        // by setFrench.
        if (m_currentPage)
            updateTitle(name(m_currentPage));
        for (const PageEntry& entry : std::as_const(m_entries)) {
            entry.page->retranslate();
            entry.button->setText(name(entry.page));
        }
    }
    QWidget::changeEvent(event);
}
