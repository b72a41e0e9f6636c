// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/WideBar.h"

#include <QCryptographicHash>
#include <QMenu>
#include <QToolButton>

#include <algorithm>

namespace {

// Builds a tool bar from buttons of its own, each of which follows an action of the caller.
// `m_entries` pairs that action with the one the bar uses for the button, and keeps the order of
// the bar, so every insertion has to update both. A change of the caller's action, or a choice in
// the context menu, ends in `updateButtonVisibility`, which combines the two. The choices are
// saved as flags in the order of the entries, with a hash that tells whether they still fit.
class ActionButton : public QToolButton
{
public:
    ActionButton(QAction* action, QWidget* parent, bool useDefaultAction)
        : QToolButton(parent), m_action(action), m_useDefaultAction(useDefaultAction)
    {
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
        setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        setFocusPolicy(Qt::NoFocus);
        setProperty("_kde_toolButton_alignment", int(Qt::AlignLeft));

        // With a default action, Qt copies the texts and the checked state and triggers the
        // action. Otherwise `actionChanged` copies them, and the click is forwarded here.
        if (m_useDefaultAction)
            setDefaultAction(action);
        else
            connect(this, &QToolButton::clicked, action, &QAction::trigger);
        connect(action, &QAction::changed, this, &ActionButton::actionChanged);
        actionChanged();
    }

private:
    void actionChanged()
    {
        setEnabled(m_action->isEnabled());
        if (m_action->menu())
            setPopupMode(QToolButton::MenuButtonPopup);
        if (m_useDefaultAction)
            return;
        // Must come before `setChecked`, which has no effect on a button that is not checkable.
        // `setChecked` does not emit `clicked`, so copying the state does not trigger the action
        // again.
        setCheckable(m_action->isCheckable());
        setChecked(m_action->isChecked());
        setText(m_action->text());
        setIcon(m_action->icon());
        setToolTip(m_action->toolTip());
    }

    QAction* m_action;
    bool m_useDefaultAction;
};

} // namespace

WideBar::WideBar(QWidget* parent) : WideBar(QString(), parent) {}

WideBar::WideBar(const QString& title, QWidget* parent) : QToolBar(title, parent)
{
    setFloatable(false);
    setMovable(false);
    // Makes a right click emit the signal below instead of going to the default handler.
    setContextMenuPolicy(Qt::CustomContextMenu);
    connect(this, &WideBar::customContextMenuRequested, this, &WideBar::showVisibilityMenu);
}

void WideBar::addAction(QAction* action)
{
    insertAction(m_entries.end(), action);
}

void WideBar::insertAction(Entries::iterator position, QAction* action)
{
    auto* button = new ActionButton(action, this, m_useDefaultAction);
    // The bar comes first: `position` still points to the following entry here, but is invalid
    // once `m_entries` has changed.
    QAction* barAction = position == m_entries.end() ? addWidget(button) : insertWidget(position->barAction, button);
    m_entries.insert(position, {barAction, action});
    // An action that is added twice still causes one call per change, as the call updates all
    // entries anyway.
    connect(action, &QAction::changed, this, &WideBar::updateButtonVisibility, Qt::UniqueConnection);
    updateButtonVisibility();
}

void WideBar::addSeparator()
{
    // Without a `menuAction`, the entry is skipped when visibility is updated or saved.
    m_entries.append({QToolBar::addSeparator()});
}

void WideBar::insertActionBefore(QAction* before, QAction* action)
{
    const auto position = getMatching(before);
    if (position != m_entries.end())
        insertAction(position, action);
}

void WideBar::insertActionAfter(QAction* after, QAction* action)
{
    const auto position = getMatching(after);
    // After the last entry, `position + 1` is the end, and the button is appended.
    if (position != m_entries.end())
        insertAction(position + 1, action);
}

void WideBar::insertSeparator(QAction* before)
{
    const auto position = getMatching(before);
    if (position != m_entries.end())
        m_entries.insert(position, {QToolBar::insertSeparator(position->barAction)});
}

void WideBar::insertSpacer(QAction* before)
{
    const auto position = getMatching(before);
    if (position == m_entries.end())
        return;
    auto* spacer = new QWidget(this);
    spacer->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    m_entries.insert(position, {insertWidget(position->barAction, spacer)});
}

void WideBar::insertWidgetBefore(QAction* before, QWidget* widget)
{
    const auto position = getMatching(before);
    // The widget gets no entry, so it is missing from the menus and the saved state.
    if (position != m_entries.end())
        insertWidget(position->barAction, widget);
}

void WideBar::removeAction(QAction* action)
{
    const auto position = getMatching(action);
    if (position == m_entries.end())
        return;
    // Copied because `erase` invalidates the iterator.
    QAction* barAction = position->barAction;
    m_entries.erase(position);
    QToolBar::removeAction(barAction);
    barAction->deleteLater(); // also deletes its button, which may be the one that was clicked
}

WideBar::Entries::iterator WideBar::getMatching(const QAction* action)
{
    // Separators and spacers have a null `menuAction`, so without the test for null, a null action
    // would match the first of them.
    return std::find_if(m_entries.begin(), m_entries.end(),
                        [action](const Entry& entry) { return action && entry.menuAction == action; });
}

void WideBar::updateButtonVisibility()
{
    for (const Entry& entry : std::as_const(m_entries)) {
        if (!entry.menuAction)
            continue;
        // Set on the bar's action, because a tool bar ignores `show` and `hide` on the widgets it
        // holds. The choice is kept apart from the action's own visibility: a chosen button whose
        // action is invisible returns as soon as the action does.
        entry.barAction->setVisible(entry.isChosen && entry.menuAction->isVisible());
        entry.barAction->setEnabled(entry.menuAction->isEnabled()); // otherwise a button that appears is enabled
    }
}

QMenu* WideBar::createContextMenu(QWidget* parent, const QString& title)
{
    auto* menu = new QMenu(title, parent);
    for (const Entry& entry : std::as_const(m_entries)) {
        // Spacers become separators here, too.
        if (entry.menuAction)
            menu->addAction(entry.menuAction);
        else
            menu->addSeparator();
    }
    return menu;
}

void WideBar::showVisibilityMenu(const QPoint& position)
{
    if (!m_visibilityMenu) {
        m_visibilityMenu = new QMenu(this);
        m_visibilityMenu->setTearOffEnabled(true);
    }

    // Deletes the choices from the last time, which belong to the menu. The actions added by
    // callers are only taken out and added again.
    m_visibilityMenu->clear();
    m_visibilityMenu->addActions(m_contextMenuActions);
    const QString title = tr("Customize toolbar actions");
    m_visibilityMenu->addSection(title);
    // The menu's own width does not include the title.
    m_visibilityMenu->setMinimumWidth(m_visibilityMenu->fontMetrics().horizontalAdvance(title) + 30);
    for (const Entry& entry : std::as_const(m_entries)) {
        const QAction* action = entry.menuAction;
        if (!action)
            continue;
        QAction* choice = m_visibilityMenu->addAction(action->icon(), action->text());
        choice->setToolTip(action->toolTip());
        choice->setCheckable(true);
        choice->setChecked(entry.isChosen);
        // Looks the entry up again at each toggle, as a reference into `m_entries` would not
        // survive an insertion or removal while the menu exists. `action` is only compared here,
        // so a removed button is simply not found.
        connect(choice, &QAction::toggled, this, [this, action](bool isChosen) {
            const auto toggled = getMatching(action);
            if (toggled != m_entries.end())
                toggled->isChosen = isChosen;
            updateButtonVisibility();
        });
    }
    m_visibilityMenu->popup(mapToGlobal(position));
}

// Three buttons with the second one hidden give `101,` and the hash. Separators and spacers add no
// flag. Base64 has no commas, so the state can be split again.
QByteArray WideBar::getVisibilityState() const
{
    QByteArray flags;
    for (const Entry& entry : m_entries) {
        if (entry.menuAction)
            flags += entry.isChosen ? '1' : '0';
    }
    return flags + ',' + getHash();
}

void WideBar::setVisibilityState(const QByteArray& state)
{
    const QList<QByteArray> parts = state.split(',');
    // `split` returns at least one part, so `last()` is valid for an empty state as well, which is
    // then ignored because its hash does not match.
    if (!checkHash(parts.last()))
        return;
    auto flag = parts.first().begin();
    for (Entry& entry : m_entries) {
        // If there are fewer flags than buttons, the remaining buttons keep their choice.
        if (flag == parts.first().end())
            break;
        if (entry.menuAction)
            entry.isChosen = *flag++ == '1';
    }
    updateButtonVisibility();
}

// The flags name no buttons, so their meaning depends on the order. Texts enter the hash in that
// order, which means that a state saved in another language is usually ignored.
QByteArray WideBar::getHash() const
{
    QCryptographicHash hash(QCryptographicHash::Sha1);
    for (const Entry& entry : m_entries) {
        if (entry.menuAction)
            hash.addData(entry.menuAction->text().toLatin1());
    }
    return hash.result().toBase64();
}
