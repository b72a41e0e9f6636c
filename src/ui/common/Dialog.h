// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDialog>

/// The base class of all dialogs. There are two ways to show one:
///
/// - Create it on the stack and call `exec()`, which also returns when the parent is deleted. The dialog stays valid.
/// - Create it with `new` and call `open()`, which returns at once. It is deleted on closing or with its parent.
///
/// A dialog grows when its texts wrap into more lines than there is room for. Where the screen is too small for that,
/// everything above the buttons scrolls.
class Dialog : public QDialog
{
    Q_OBJECT

public:
    /// `geometrySetting` names the setting in which the dialog keeps its size and position, if any.
    explicit Dialog(QWidget* parent = nullptr, const QString& geometrySetting = {});

    void open() override;
    void setVisible(bool visible) override;

protected:
    bool event(QEvent* event) override;
    /// Called after a change of the language, when Qt has reset the texts of the standard buttons.
    virtual void retranslate() {}

private:
    void shrinkToScreen();
    void growToFit();
    void makeScrollable();

    const QString m_geometrySetting;
};

/// Keeps a menu on the stack valid when its parent is deleted. `Dialog` does this by itself.
void outliveParent(QWidget* window);
