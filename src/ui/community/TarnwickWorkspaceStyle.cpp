// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickAppearance.h"
#include "ui/community/TarnwickWorkspace.h"

namespace {

// Gives the workspace and the widgets inside it their look, as one Qt style sheet with @names in
// place of colours, which must be filled in before Qt can read it. Each selector starts with
// #tarnwickWorkspace, the object name set in the constructor, so widgets elsewhere are not
// affected. The rules for navigation match dynamic properties: createButton sets nav and navGroup,
// and setPlayReady sets playReady. Among selectors of equal weight the later rule wins, so moving
// a rule can change the result. applyAppearance passes the text on together with the workspace.
constexpr char workspaceStyle[] = R"(
#tarnwickWorkspace, #tarnwickWorkspace QWidget { background: @surface; color: @text; font-size: 13px; }
#tarnwickWorkspace QWidget:disabled { color: @disabledText; }
#tarnwickWorkspace QLabel, #tarnwickWorkspace QSizeGrip { background: transparent; border: none; }
#tarnwickWorkspace QLabel#workspaceTitle { font-size: 23px; font-weight: 600; }
#tarnwickWorkspace QLabel#workspaceFeedback { color: @errorText; }

#tarnwickWorkspace QPushButton, #tarnwickWorkspace QToolButton {
    border: 1px solid @border; border-radius: 4px; padding: 5px 10px; background: @panel;
}
#tarnwickWorkspace QPushButton:hover, #tarnwickWorkspace QToolButton:hover { background: @hover; }
#tarnwickWorkspace QPushButton:default:enabled { border-color: @link; }
#tarnwickWorkspace QPushButton:focus { border: 2px solid @link; padding: 4px 9px; outline: none; }
#tarnwickWorkspace QPushButton:disabled { color: @disabledText; }

#tarnwickWorkspace QPushButton[nav="true"] {
    border: 1px solid transparent; padding: 4px 9px; text-align: left; background: transparent; min-height: 23px;
}
#tarnwickWorkspace QPushButton[nav="true"]:focus { border-color: @link; }
#tarnwickWorkspace QPushButton[nav="true"]:checked {
    color: @greenText; background: @greenPanel; font-weight: 600;
}
#tarnwickWorkspace QFrame[navGroup] { border: 1px solid @border; border-radius: 7px; }
#tarnwickWorkspace QFrame[navGroup="community"] { border-color: @navCommunityBorder; }
#tarnwickWorkspace QPushButton[navGroup] {
    border: 1px solid transparent; border-radius: 4px; min-height: 21px; padding: 4px 8px;
}
#tarnwickWorkspace QPushButton[navGroup]:focus { border-color: @link; }
#tarnwickWorkspace QPushButton[navGroup="community"]:checked,
#tarnwickWorkspace QPushButton[navGroup="game"]:checked { background: @panel; color: @text; }
#tarnwickWorkspace QPushButton[navGroup="community"]:hover { background: @selected; }
#tarnwickWorkspace QPushButton[navGroup="game"]:hover { background: @navGameHover; }
#tarnwickWorkspace QPushButton#nav-home:flat { background: transparent; }
#tarnwickWorkspace QPushButton#nav-home[playReady="false"] { background: @disabledPanel; color: @muted; }

#tarnwickWorkspace QPushButton[progress="complete"] {
    background: @greenPanel; color: @greenText; font-weight: 600;
}
#tarnwickWorkspace QPushButton[progress="complete"]:hover { background: @navGreenHover; }
#tarnwickWorkspace QPushButton[navGroup="connection"] { text-align: left; border-radius: 7px; padding: 6px 12px; }
#tarnwickWorkspace QPushButton[navGroup="connection"][progress="complete"],
#tarnwickWorkspace QPushButton[navGroup="connection"][progress="update"] { text-align: center; padding: 6px 4px; }
#tarnwickWorkspace QPushButton[navGroup="connection"]::menu-indicator { image: none; width: 0px; }
#tarnwickWorkspace QPushButton[progress="complete"] { border-color: @navGreenBorder; }
#tarnwickWorkspace QPushButton[progress="start"] { border-color: @navErrorBorder; }
#tarnwickWorkspace QPushButton[progress="partial"],
#tarnwickWorkspace QPushButton[progress="update"] { border-color: @navPendingBorder; }
#tarnwickWorkspace QPushButton[progress="start"] {
    background: @errorPanel; color: @errorText; font-weight: 600;
}
#tarnwickWorkspace QPushButton[progress="start"]:hover { background: @navErrorHover; }
#tarnwickWorkspace QPushButton[progress="partial"],
#tarnwickWorkspace QPushButton[progress="update"] { background: @alertRow; color: @alertText; font-weight: 600; }
#tarnwickWorkspace QPushButton[progress="partial"]:hover,
#tarnwickWorkspace QPushButton[progress="update"]:hover { background: @alertPanel; }
#tarnwickWorkspace QPushButton[navGroup]:disabled { color: @disabledText; }
#tarnwickWorkspace QPushButton[navGroup="connection"]:focus { border-color: @link; }

#tarnwickWorkspace QLineEdit, #tarnwickWorkspace QTextEdit, #tarnwickWorkspace QPlainTextEdit,
#tarnwickWorkspace QComboBox, #tarnwickWorkspace QSpinBox {
    border: 1px solid @border; border-radius: 4px; padding: 4px; background: @surface; color: @text;
}
#tarnwickWorkspace QLineEdit:disabled, #tarnwickWorkspace QComboBox:disabled, #tarnwickWorkspace QSpinBox:disabled {
    background: @disabledPanel; color: @disabledText;
}
#tarnwickWorkspace QLineEdit:focus, #tarnwickWorkspace QTextEdit:focus, #tarnwickWorkspace QPlainTextEdit:focus,
#tarnwickWorkspace QComboBox:focus, #tarnwickWorkspace QSpinBox:focus { border-color: @link; }
#tarnwickWorkspace QAbstractItemView QLineEdit { border: none; padding: 0px; }
#tarnwickWorkspace QComboBox { combobox-popup: 0; }
#tarnwickWorkspace QComboBox::drop-down, #tarnwickWorkspace QSpinBox::up-button,
#tarnwickWorkspace QSpinBox::down-button { border: none; width: 20px; }
#tarnwickWorkspace QComboBox::down-arrow, #tarnwickWorkspace QSpinBox::down-arrow {
    image: url(:/tarnwick/arrow-down.svg); width: 10px; height: 10px;
}
#tarnwickWorkspace QSpinBox::up-arrow { image: url(:/tarnwick/arrow-up.svg); width: 10px; height: 10px; }

#tarnwickWorkspace QCheckBox::indicator, #tarnwickWorkspace QGroupBox::indicator,
#tarnwickWorkspace QAbstractItemView::indicator, #tarnwickWorkspace QRadioButton::indicator {
    border: 1px solid @controlBorder; border-radius: 3px; background: @surface; width: 12px; height: 12px;
}
#tarnwickWorkspace QCheckBox::indicator:checked, #tarnwickWorkspace QGroupBox::indicator:checked,
#tarnwickWorkspace QAbstractItemView::indicator:checked {
    image: url(:/icons/flat_white/scalable/dialog-ok.svg); border-color: @greenButton;
}
#tarnwickWorkspace QRadioButton::indicator { border-radius: 7px; }
#tarnwickWorkspace QRadioButton::indicator:checked { border: 4px solid @greenButton; width: 6px; height: 6px; }
#tarnwickWorkspace QCheckBox::indicator:focus, #tarnwickWorkspace QGroupBox::indicator:focus,
#tarnwickWorkspace QRadioButton::indicator:focus { border-color: @link; background: @selected; }

#tarnwickWorkspace QTreeView, #tarnwickWorkspace QListView, #tarnwickWorkspace QTableView {
    background: @surface; alternate-background-color: @panel; border: 1px solid @border;
    selection-background-color: @selected; selection-color: @text;
}
#tarnwickWorkspace QHeaderView::section {
    background: @panel; color: @muted; border: none; border-bottom: 1px solid @border; padding: 5px;
}
#tarnwickWorkspace QScrollArea { border: none; }
#tarnwickWorkspace QScrollBar { border: none; background: transparent; }
#tarnwickWorkspace QScrollBar:vertical { width: 12px; }
#tarnwickWorkspace QScrollBar:horizontal { height: 12px; }
#tarnwickWorkspace QScrollBar::handle {
    background: @controlBorder; border-radius: 4px; margin: 2px; min-width: 24px; min-height: 24px;
}
#tarnwickWorkspace QScrollBar::add-line, #tarnwickWorkspace QScrollBar::sub-line { width: 0px; height: 0px; }

#tarnwickWorkspace QTabWidget::pane { border: 1px solid @border; }
#tarnwickWorkspace QTabBar::tab { background: transparent; color: @muted; padding: 6px 12px; }
#tarnwickWorkspace QTabBar::tab:selected { color: @text; border-bottom: 2px solid @link; }
#tarnwickWorkspace QTabBar::tab:focus { background: @selected; }
#tarnwickWorkspace QToolBar { border: none; }
#tarnwickWorkspace QToolBar QToolButton { padding: 3px 10px; }
#tarnwickWorkspace QToolBar QToolButton#qt_toolbar_ext_button { padding: 0px; }
#tarnwickWorkspace QFileDialog QToolButton { padding: 3px; }
#tarnwickWorkspace QMenu { border: 1px solid @border; }
#tarnwickWorkspace QMenu::item:selected { background: @selected; color: @text; }
#tarnwickWorkspace QToolTip { background: @panel; border: 1px solid @border; padding: 2px; }
#tarnwickWorkspace QGroupBox {
    border: 1px solid @border; border-radius: 4px; margin-top: 12px; padding-top: 12px;
}
#tarnwickWorkspace QGroupBox::title { subcontrol-origin: margin; left: 10px; padding: 0 4px; }
)";

} // namespace

// The constructor hands this to PaletteWatcher as its callback, so it must be able to run
// repeatedly; it keeps no state and passes the same template each time. The sheet belongs to the
// workspace, and Qt extends it to descendants, including pages and buttons that appendPages adds
// later. Rules that depend on a property are matched when a widget is polished. Code that changes
// such a property on a visible widget must therefore unpolish and polish it, as setPlayReady does.
void TarnwickWorkspace::applyAppearance()
{
    // Some sizes in the template belong together. A button has a 1px border and 5px 10px padding,
    // and with focus a 2px border and 4px 9px padding: 6px and 11px both times, so its text
    // doesn't move. A radio button is 14px wide unchecked (1 + 12 + 1) and checked (4 + 6 + 4),
    // and its 7px radius is half of that. Order counts too: the checked rules for the two groups
    // follow the green one for nav and replace its colours, so a checked button is green only
    // outside the groups, as in the settings.
    TarnwickAppearance::applyStyleSheet(this, workspaceStyle);
}
