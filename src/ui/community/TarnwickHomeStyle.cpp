// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickHome.h"

#include "ui/community/TarnwickAppearance.h"

namespace {

// Gives the community home screen its look through a Qt style sheet in which colours are written
// as @ names. Qt's style sheet syntax has no such variables, so the names have to be replaced by
// real colours before Qt reads the text, which applyAppearance() leaves to TarnwickAppearance.
// Selectors pick widgets by object name, such as #steps, or by dynamic property, such as
// kind="waiting", so renaming either in the widget code silently drops its styling. Among rules of
// equal weight the later one wins, which is why :disabled stands after primary="true" and a
// disabled primary button shows the disabled colours.
constexpr char homeStyle[] = R"(
QWidget#tarnwickHome, #tarnwickHome QWidget#surface { background: @surface; color: @text; }
QWidget#tarnwickHome { font-family: "SF Pro Text", "Segoe UI", sans-serif; font-size: 14px; }

#tarnwickHome QLabel { color: @text; border: none; background: transparent; }
#tarnwickHome QLabel#heading { font-size: 21px; font-weight: 700; }
#tarnwickHome QLabel#heading[dashboard="true"] { font-size: 23px; font-weight: 600; }
#tarnwickHome QLabel#eyebrow { font-size: 14px; font-weight: 600; color: @muted; }
#tarnwickHome QLabel#subtitle { font-size: 13px; color: @muted; }
#tarnwickHome QLabel[communityTitle="true"] { font-size: 14px; font-weight: 600; color: @muted; }
#tarnwickHome QLabel[muted="true"] { color: @muted; font-size: 12px; }

#tarnwickHome QFrame#header { border: none; border-bottom: 1px solid @border; }
#tarnwickHome QFrame#footer { border: none; border-top: 1px solid @border; }
#tarnwickHome QFrame[communityCard="true"] { border: 1px solid @border; border-radius: 4px; background: @panel; }
#tarnwickHome QFrame[communityCard="true"] QWidget { background: transparent; }

#tarnwickHome QFrame#steps { border: 1px solid @border; border-radius: 6px; background: @surface; }
#tarnwickHome QFrame[stepRow="true"] { border: none; border-bottom: 1px solid @border; background: transparent; }
#tarnwickHome QFrame#step5 { border: none; }
#tarnwickHome QFrame[active="true"] { background: @panel; }
#tarnwickHome QFrame[waiting="true"] { background: @alertRow; }
#tarnwickHome QLabel[rowTitle="true"] { font-size: 14px; font-weight: 600; }

#tarnwickHome QLabel[number="true"] {
    border: 1px solid @controlBorder; border-radius: 14px; color: @muted; font-size: 14px; font-weight: 600;
}
#tarnwickHome QLabel[number="true"][kind="complete"] { border-color: @greenText; color: @greenText; }
#tarnwickHome QLabel[number="true"][kind="current"] {
    background: @greenButton; border-color: @greenButton; color: white;
}
#tarnwickHome QLabel[number="true"][kind="waiting"] { border-color: @alertText; color: @alertText; }

#tarnwickHome QLabel[badge="true"] {
    padding: 4px 8px; border: 1px solid @border; border-radius: 4px; font-size: 12px;
}
#tarnwickHome QLabel[badge="true"][kind="complete"] {
    background: @greenPanel; border-color: @greenPanel; color: @greenText;
}
#tarnwickHome QLabel[badge="true"][kind="waiting"] {
    background: @alertPanel; border-color: @alertPanel; color: @alertText;
}
#tarnwickHome QLabel[badge="true"][kind="error"] {
    background: @errorPanel; border-color: @errorPanel; color: @errorText;
}

#tarnwickHome QPushButton {
    color: @text; background: @panel; border: 1px solid @border; border-radius: 5px; padding: 5px 14px;
    font-size: 13px; font-weight: 500;
}
#tarnwickHome QPushButton:hover { background: @hover; border-color: @controlBorder; }
#tarnwickHome QPushButton:focus { border: 2px solid @link; padding: 4px 13px; }
#tarnwickHome QPushButton[primary="true"] {
    background: @greenButton; color: white; border-color: @greenButton; font-weight: 600;
}
#tarnwickHome QPushButton[primary="true"]:hover { background: @greenButtonHover; }
#tarnwickHome QPushButton:disabled {
    background: @disabledPanel; color: @disabledText; border-color: @disabledPanel;
}
#tarnwickHome QPushButton#play { border-top-right-radius: 0; border-bottom-right-radius: 0; }
#tarnwickHome QPushButton#playModes { border-top-left-radius: 0; border-bottom-left-radius: 0; padding: 0; }
#tarnwickHome QPushButton#playModes::menu-indicator { image: none; width: 0; }
#tarnwickHome QPushButton[link="true"] {
    color: @link; background: transparent; border: none; padding: 3px; font-weight: 400; text-align: left;
}
#tarnwickHome QPushButton[link="true"]:focus { border: 1px solid @link; padding: 2px; }

#tarnwickHome QComboBox {
    background: @surface; color: @text; border: 1px solid @border; border-radius: 4px; padding: 5px 10px;
    min-height: 22px;
}
#tarnwickHome QComboBox::drop-down { border: none; width: 22px; }
#tarnwickHome QComboBox::down-arrow { image: url(:/tarnwick/arrow-down.svg); width: 10px; height: 10px; }
#tarnwickHome QProgressBar {
    border: 1px solid @border; border-radius: 3px; background: @surface; color: @text; text-align: center;
}
#tarnwickHome QProgressBar::chunk { background: @greenPanel; }
)";

} // namespace

// An ordinary button keeps its size when focused because the padding gives back what the border
// takes: 1px of border with 5px 14px of padding makes 6px and 15px, and so does 2px with 4px 13px.
// Link buttons do the same with 3px of padding, or 1px of border and 2px of padding. Change both
// numbers of such a pair together, or the layout moves with the focus.
void TarnwickHome::applyAppearance()
{
    // Every selector starts at the object name tarnwickHome, so the rules reach only a widget of
    // that name and what lies below it. Qt evaluates property selectors when it polishes a widget,
    // so a property such as active or kind that changes later needs the style applied again before
    // the new look appears.
    TarnwickAppearance::applyStyleSheet(this, homeStyle);
}
