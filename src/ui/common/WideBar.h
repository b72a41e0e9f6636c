// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QPointer>
#include <QToolBar>

class QMenu;

/// A tool bar with buttons as wide as itself. Its context menu lets players hide those that they do not need.
/// Every action has a button of its own here, so places are named by the callers' actions.
/// An action without a place here changes nothing.
class WideBar : public QToolBar
{
    Q_OBJECT
    /// Buttons of actions that are added from then on offer the menus of these actions too.
    Q_PROPERTY(bool useDefaultAction MEMBER m_useDefaultAction)

public:
    explicit WideBar(QWidget* parent = nullptr);
    explicit WideBar(const QString& title, QWidget* parent = nullptr);

    void addAction(QAction* action);
    void addSeparator();
    void insertActionBefore(QAction* before, QAction* action);
    void insertActionAfter(QAction* after, QAction* action);
    void insertSeparator(QAction* before);
    /// Takes all the room that is left.
    void insertSpacer(QAction* before);
    /// Players cannot hide it.
    void insertWidgetBefore(QAction* before, QWidget* widget);
    void removeAction(QAction* action);

    /// Shown above the choice of buttons.
    void addContextMenuAction(QAction* action) { m_contextMenuActions.append(action); }
    /// A menu of everything on the bar, hidden or not. The caller owns it.
    QMenu* createContextMenu(QWidget* parent = nullptr, const QString& title = {});

    /// Which buttons the player hides, and a hash of all texts. A state with another hash changes nothing.
    QByteArray getVisibilityState() const;
    void setVisibilityState(const QByteArray& state);
    QByteArray getHash() const;
    bool checkHash(const QByteArray& hash) const { return hash == getHash(); }

public slots:
    void showVisibilityMenu(const QPoint& position);

private:
    struct Entry
    {
        QAction* barAction;                ///< holds the button, the separator or the spacer
        QPointer<QAction> menuAction = {}; ///< the caller's, of a button
        bool isChosen = true;              ///< the player's will; the caller must show the action as well
    };
    using Entries = QList<Entry>;

    Entries::iterator getMatching(const QAction* action);
    void insertAction(Entries::iterator position, QAction* action);
    void updateVisibility();

    Entries m_entries;
    QList<QAction*> m_contextMenuActions;
    bool m_useDefaultAction = false;
    QMenu* m_visibilityMenu = nullptr;
};
