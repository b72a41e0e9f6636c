// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickHome.h"

#include "ui/common/PlainToolTips.h"
#include "ui/common/VisibilityTimer.h"
#include "ui/community/HomeView.h"
#include "ui/community/TarnwickAppearance.h"
#include "ui/community/TarnwickFeed.h"
#include "ui/community/TarnwickSession.h"

#include <QAction>
#include <QComboBox>
#include <QDateTime>
#include <QLabel>
#include <QLayout>
#include <QProgressBar>
#include <QPushButton>
#include <QStackedWidget>
#include <QStyle>
#include <QTimer>

#include <utility>

using namespace std::chrono_literals;

namespace {

// Keeps the widgets of the home in step with one `HomeState`. Setters such as `setPackState` store
// their values in `m_state` and call `refresh`, which builds a `HomeView` and applies its items,
// by object name, to the widgets and actions in `m_items`. The constructor must therefore build
// the widgets before it collects and connects them; its last call does the first refresh. Since
// `refresh` runs often, `change` writes a property only if the value differs, and its result tells
// `applyItem` whether the widget needs a new style.
bool change(QObject* object, const char* property, const QVariant& value)
{
    if (object->property(property) == value)
        return false;
    object->setProperty(property, value);
    return true;
}

void applyItem(QAction* action, const HomeView::Item& item)
{
    action->setText(item.text);
    action->setEnabled(item.isEnabled);
    action->setChecked(item.isChecked);
}

// A widget without a `text` property gets no text, because `setProperty` would silently add a
// dynamic property of that name.
void applyItem(QWidget* widget, const HomeView::Item& item)
{
    const auto* label = qobject_cast<QLabel*>(widget);
    if (label && label->textFormat() == Qt::RichText) // the colours of links are part of their texts
        change(widget, "text", TarnwickAppearance::resolveStyleSheet(item.text));
    else if (widget->metaObject()->indexOfProperty("text") >= 0)
        change(widget, "text", item.text);
    change(widget, "toolTip", PlainToolTips::toolTip(item.toolTip));
    change(widget, "accessibleName", item.accessibleName);
    widget->setEnabled(item.isEnabled);
    widget->setVisible(item.isVisible);

    // `|=` does not short-circuit, so `change` runs for each entry even after one has differed.
    bool isNewStyle = false;
    for (auto it = item.style.begin(); it != item.style.end(); ++it)
        isNewStyle |= change(widget, it.key().toLatin1(), it.value());
    // Qt evaluates style sheet selectors for dynamic properties when it polishes a widget, so a
    // changed property has no visible effect before this.
    if (isNewStyle) {
        widget->style()->unpolish(widget);
        widget->style()->polish(widget);
    }
}

void updateProgressBar(QProgressBar* bar, const HomeView& view)
{
    const bool isBusy = view.items.at("installationProgress").isVisible;
    // A range from 0 to 0 makes Qt show a busy indicator. With a visible installation, progress -1
    // gives this range, and progress 40 gives 40 of 100. Without one, -1 gives an empty bar.
    bar->setRange(0, isBusy && view.progress < 0 ? 0 : 100);
    bar->setValue(qMax(0, view.progress));
    bar->setFormat(view.progressFormat);
}

} // namespace

TarnwickHome::TarnwickHome(QWidget* parent, View view) : QWidget(parent), m_installTimer(new QTimer(this))
{
    // Must come before `buildUi`, which asks for the view.
    m_state.view = view;
    setObjectName("tarnwickHome");
    // Until the widgets have been collected, `m_items` is empty and `refresh` would look for
    // widgets that do not exist yet.
    new TarnwickAppearance::PaletteWatcher(this, [this] {
        applyAppearance();
        if (!m_items.isEmpty())
            refresh();
    });
    buildUi();
    // Includes objects that Qt itself has named. They do no harm, since `refresh` looks up only
    // the names from `HomeView`.
    for (QObject* item : findChildren<QObject*>()) {
        if (!item->objectName().isEmpty())
            m_items.insert(item->objectName(), item);
    }
    connectButtons();

    if (view == MainHome) {
        auto* clock = new VisibilityTimer(this, 5s); // short, so that the time is soon correct after standby
        connect(clock, &VisibilityTimer::timeout, this, &TarnwickHome::refreshClock);
        clock->start();
    }
    m_installTimer->setObjectName("installation");
    m_installTimer->setInterval(150);
    connect(m_installTimer, &QTimer::timeout, this, &TarnwickHome::advanceFakeInstallation);
    // Besides the margins, this does the first `refresh`, so it has to follow the filling of
    // `m_items`.
    setEmbedded(false);
}

// Adds what `m_state` does not hold: whether the connection button still exists, and whether the
// fake installation is running. Code that depends on either must call this instead of reading
// `m_state`.
HomeState TarnwickHome::state() const
{
    HomeState state = m_state;
    state.hasConnectionButton = m_connectionButton;
    if (state.demo)
        state.demo->isInstalling = m_installTimer->isActive();
    return state;
}

void TarnwickHome::refresh()
{
    const bool isComplete = state().isSetupComplete();
    if (isComplete != m_isSetupComplete) {
        // Stored before the signal, so that a slot which calls a setter, and so `refresh`, does
        // not cause the same signal again.
        m_isSetupComplete = isComplete;
        emit setupCompletionChanged(isComplete);
    }

    // Asks for the state again, because a slot of the signal above may have changed it.
    const HomeView view(state(), m_isFrench);
    for (const auto& [name, item] : view.items) {
        // Null for a name without an object, such as the connection button before it is created or
        // after its owner has deleted it. Both casts then fail, and the item is skipped.
        QObject* object = m_items.value(name);
        if (auto* action = qobject_cast<QAction*>(object))
            applyItem(action, item);
        else if (auto* widget = qobject_cast<QWidget*>(object))
            applyItem(widget, item);
    }
    updateProgressBar(findChild<QProgressBar*>("installationProgress"), view);
    auto* scenarios = findChild<QComboBox*>("scenarios");
    // Texts and entries are matched by position, so `HomeView` must list the scenarios in the
    // order in which `makeSessionBar` adds them.
    for (int i = 0; i < view.scenarios.size(); ++i)
        scenarios->setItemText(i, view.scenarios[i]);
    // `view.body` has to be the object name of one of the pages in the stack, such as "dashboard".
    findChild<QStackedWidget*>("homeBody")->setCurrentWidget(findChild<QWidget*>(view.body));
    refreshClock();
    updateFeeds();
    refreshConnectionButton(view);
}

void TarnwickHome::updateFeeds()
{
    // Stores the new value and returns the old one. Feeds reload when the community becomes
    // unlocked, or when the language changes while it is unlocked; from unlocked to unlocked in
    // the same language, nothing is loaded. Without this, each `refresh` would reload them.
    const bool wasUnlocked = std::exchange(m_isUnlocked, communityUnlocked());
    for (TarnwickFeed* feed : findChildren<TarnwickFeed*>()) {
        const bool isOtherLanguage = feed->isFrench() != m_isFrench;
        if (isOtherLanguage)
            feed->setFrench(m_isFrench);
        if (m_isUnlocked && (isOtherLanguage || !wasUnlocked))
            feed->reload();
    }
    for (QLabel* title : findChildren<QLabel*>()) {
        if (title->property("communityTitle").toBool())
            title->setText(title->property(m_isFrench ? "labelFr" : "labelEn").toString());
    }
}

/// Updates the clock that the main home shows instead of a subtitle.
void TarnwickHome::refreshClock()
{
    if (m_state.view != MainHome)
        return;
    const QLocale locale =
        m_isFrench ? QLocale(QLocale::French, QLocale::France) : QLocale(QLocale::English, QLocale::UnitedKingdom);
    QString now = locale.toString(QDateTime::currentDateTime(), "dddd d MMMM yyyy · HH:mm");
    // French names of days start with a small letter: "lundi" becomes "Lundi".
    now[0] = now[0].toUpper();
    findChild<QLabel*>("subtitle")->setText(now);
}

void TarnwickHome::openedImpl()
{
    refreshClock();
    if (!communityUnlocked())
        return;
    for (TarnwickFeed* feed : findChildren<TarnwickFeed*>())
        feed->reload();
}

void TarnwickHome::setPackState(bool ready, bool busy, const QString& version, const QString& status, int progress,
                                const QString& updateVersion)
{
    // The host now reports on the real pack, so the fake installation must not go on. Once `pack`
    // is set, `install` also asks the host instead of starting a fake one.
    m_installTimer->stop();
    m_state.pack = {ready, busy, version, status, progress, updateVersion};
    refresh();
}

void TarnwickHome::setDiscordSession(TarnwickSession* session)
{
    for (TarnwickFeed* feed : findChildren<TarnwickFeed*>())
        feed->setSession(session);
    const auto follow = [this, session] {
        // With Discord connected, the session is only busy because it reloads the profile.
        const bool isLinking = session->busy() && !session->linked();
        setDiscordState(session->linked(), isLinking, session->profile(), session->status(),
                        session->confirmationPage());
    };
    connect(session, &TarnwickSession::changed, this, follow);
    // Shows the state that the session already has; the connection covers only later changes.
    follow();
}

void TarnwickHome::setDiscordState(bool linked, bool busy, const QJsonObject& profile, const QString& status,
                                   const QUrl& confirmationPage)
{
    // An invalid profile is replaced by an empty one. Setting `community` also switches the step
    // buttons from the demo to the real service.
    m_state.community = {linked, busy, TarnwickSession::validProfile(profile) ? profile : QJsonObject(), status,
                         confirmationPage};
    // A revealed code is hidden again whenever the state of the session is passed on.
    m_state.isCodeRevealed = false;
    refresh();
}

void TarnwickHome::setMicrosoftSignInState(MicrosoftSignIn mode, bool signedIn, const QString& profileName,
                                           const QString& message)
{
    // Signed in counts only if the sign-in is available: `Unavailable` with true is stored as
    // false.
    m_state.microsoft = {mode, mode != Unavailable && signedIn, profileName, message};
    refresh();
}

void TarnwickHome::setState(bool instanceExists, bool microsoftAvailable, bool french)
{
    m_state.instanceExists = instanceExists;
    m_state.canSignInToMicrosoft = microsoftAvailable;
    m_isFrench = french;
    refresh();
}

void TarnwickHome::setGameBusy(bool busy)
{
    m_state.isGameBusy = busy;
    refresh();
}

// Does not emit `playModeChanged`, so the host can pass on a stored choice without hearing it
// back. `choosePlayMode` emits it for the player's own choice.
void TarnwickHome::setJoinOnPlay(bool join)
{
    m_state.joinsOnPlay = join;
    refresh();
}

void TarnwickHome::setEmbedded(bool embedded)
{
    auto* surface = findChild<QWidget*>("surface");
    const int margin = embedded ? 0 : 12;
    surface->layout()->setContentsMargins(margin, margin, margin, margin);
    // -1 returns the spacing to the default of the style.
    surface->layout()->setSpacing(embedded ? 0 : -1);
    findChild<QWidget*>("content")->setMaximumWidth(embedded ? QWIDGETSIZE_MAX : 960);
    m_state.isEmbedded = embedded;
    refresh();
}

void TarnwickHome::useWorkspaceTitle()
{
    m_state.hasTitleElsewhere = true;
    refresh();
}

void TarnwickHome::showFeedback(const QString& text)
{
    auto* feedback = findChild<QLabel*>("feedback");
    feedback->setText(text);
    // The label is limited to two lines, so the tooltip is where a longer text can be read in
    // full.
    feedback->setToolTip(PlainToolTips::toolTip(text));
    feedback->setVisible(!text.isEmpty());
}
