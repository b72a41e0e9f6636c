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

/// Exports a list of mods, sorted by name, in a format or template of the player's choice. Copies or saves the text.
class ExportToModListDialog : public Dialog
{
    Q_OBJECT

public:
    /// `name` is the instance's name. The mods must outlive the dialog.
    ExportToModListDialog(const QString& name, const QList<Mod*>& mods, QWidget* parent = nullptr);
    ~ExportToModListDialog() override;

    /// Saves the list if the player accepts. The dialog stays open if no file was chosen.
    void done(int result) override;

public slots:
    /// Updates the list. Called when more details of the mods are known.
    void triggerImp();

private slots:
    void formatChanged(int index);
    void templateEdited();
    void copy();

private:
    /// A detail of a mod: its check box for the formats, and the button that inserts its placeholder into the template.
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
    QString defaultTemplate() const;
    QString extension() const;
    void save(const QString& path);

    const std::unique_ptr<Ui::ExportToModListDialog> m_ui;
    const QString m_name;
    const QList<Mod*> m_mods;
    int m_format = 0;              ///< index in the combo box
    bool m_hasOwnTemplate = false; ///< the player has edited the template, so no example replaces it
};
