// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDialog>

/// The base class of every dialog. There are two ways to show one:
///
/// - Make it on your stack and `exec()` it. That ends when its parent vanishes, but the dialog stays until you leave.
/// - Make it with `new` and `open()` it, to go on at once. It goes when it is closed, or with its parent.
///
/// It grows by itself when its texts wrap into more lines than there is room for. Where the screen is too small for all
/// of it, what stands above the buttons scrolls.
class Dialog : public QDialog
{
    Q_OBJECT

public:
    /// With the name of a setting, the dialog keeps its size and place there whenever it closes.
    explicit Dialog(QWidget* parent = nullptr, const QString& geometrySetting = {});

    void open() override;
    void setVisible(bool visible) override;

protected:
    bool event(QEvent* event) override;
    /// Called after a change of the language, when the standard buttons have Qt's texts again.
    virtual void retranslate() {}

private:
    void shrinkToScreen();
    void growToFit();
    void scrollContents();

    const QString m_geometrySetting;
};

/// For a menu on your stack: like a dialog there, it stays when its parent vanishes meanwhile.
void outliveParent(QWidget* window);
