// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/BlockedModFinder.h"
#include "ui/common/Dialog.h"

namespace Ui {
class BlockedModsDialog;
}

/// Asks the player to download files that are blocked for launchers, and shows which were found. Others can be skipped.
class BlockedModsDialog : public Dialog
{
    Q_OBJECT

public:
    /// `text` is HTML. Found files are written into `mods`, whose hashes have the type `hashType`.
    BlockedModsDialog(QWidget* parent, const QString& title, const QString& text, QList<BlockedMod>& mods,
                      const QString& hashType);
    ~BlockedModsDialog() override;

    void done(int result) override;

protected:
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void openMissingPages();
    void addDownloadFolder();
    void showFound();
    static QString describe(const BlockedMod& mod);

    const std::unique_ptr<Ui::BlockedModsDialog> m_ui;
    const QList<BlockedMod>& m_mods;
    BlockedModFinder m_finder;
    QTimer m_refresh; ///< combines updates, as many files are found at once
};
