// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/ExportToModList.h"
#include "ui/common/Dialog.h"

#include <memory>

class QCheckBox;
class QPushButton;
namespace Ui {
class ExportToModListDialog;
}

/// Shows a list of mods, sorted by name, in one of several formats, or by a template of the player, to copy or to save.
class ExportToModListDialog : public Dialog
{
    Q_OBJECT

public:
    /// `name` is that of the instance. The mods have to outlive the dialog.
    ExportToModListDialog(const QString& name, const QList<Mod*>& mods, QWidget* parent = nullptr);
    ~ExportToModListDialog() override;

    /// Saves before it closes, when the player accepts. Stays open when no file was chosen.
    void done(int result) override;

public slots:
    /// To be called when the mods tell more of themselves than before.
    void triggerImp();

private slots:
    void formatChanged(int index);
    void templateEdited();
    void copy();

private:
    /// Something that can be told of a mod: a box to check for the formats, and a button to press for the template.
    struct Choice
    {
        ExportToModList::Detail detail;
        QCheckBox* check;
        QPushButton* button;
        const char* placeholder;
    };
    QList<Choice> choices() const;

    void connectControls();
    void enableCustom(bool custom);
    QString exportedText() const;
    void showPreview(const QString& text);
    QString exampleLine() const;
    QString extension() const;
    void save(const QString& path);

    const std::unique_ptr<Ui::ExportToModListDialog> m_ui;
    const QString m_name;
    const QList<Mod*> m_mods;
    int m_format = 0;              ///< as in the combo box
    bool m_hasOwnTemplate = false; ///< which no example replaces any more
};
