// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QPointer>
#include <QToolBar>

class QMenu;

/// A tool bar with buttons as wide as itself. Players can hide buttons in its context menu. Functions identify a button
/// by the action that the caller has added, and ignore other actions.
class WideBar : public QToolBar
{
    Q_OBJECT
    /// Whether buttons that are added later also open the menus of their actions.
    Q_PROPERTY(bool useDefaultAction MEMBER m_useDefaultAction)

public:
    explicit WideBar(QWidget* parent = nullptr);
    explicit WideBar(const QString& title, QWidget* parent = nullptr);

    void addAction(QAction* action);
    void addSeparator();
    void insertActionBefore(QAction* before, QAction* action);
    void insertActionAfter(QAction* after, QAction* action);
    void insertSeparator(QAction* before);
    /// The spacer takes all remaining room.
    void insertSpacer(QAction* before);
    /// Players cannot hide the widget.
    void insertWidgetBefore(QAction* before, QWidget* widget);
    void removeAction(QAction* action);

    /// Adds an action to the context menu, above the list of buttons.
    void addContextMenuAction(QAction* action) { m_contextMenuActions.append(action); }
    /// Creates a menu with the actions of all buttons, hidden or not. The caller owns it.
    QMenu* createContextMenu(QWidget* parent = nullptr, const QString& title = {});

    /// Which buttons the player hides, and a hash of all texts. `setVisibilityState` ignores a state with another hash.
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
        QPointer<QAction> menuAction = {}; ///< the caller's action; null for a separator or spacer
        bool isChosen = true;              ///< not hidden by the player; `menuAction` may still be invisible
    };
    using Entries = QList<Entry>;

    Entries::iterator getMatching(const QAction* action);
    void insertAction(Entries::iterator position, QAction* action);
    void updateButtonVisibility();

    Entries m_entries;
    QList<QAction*> m_contextMenuActions;
    bool m_useDefaultAction = false;
    QMenu* m_visibilityMenu = nullptr;
};
