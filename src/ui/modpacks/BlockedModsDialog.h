// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/BlockedModFinder.h"
#include "ui/common/Dialog.h"

namespace Ui {
class BlockedModsDialog;
}

/// Has the player fetch files that only people get, and tells which have been found. It can be accepted without them.
class BlockedModsDialog : public Dialog
{
    Q_OBJECT

public:
    /// `text` is HTML. What is found is written into `mods`, whose hashes are of the type `hashType`.
    BlockedModsDialog(QWidget* parent, const QString& title, const QString& text, QList<BlockedMod>& mods,
                      const QString& hashType);
    ~BlockedModsDialog() override;

    void done(int result) override;

protected:
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void openMissing();
    void addDownloadFolder();
    void showFound();
    static QString describe(const BlockedMod& mod);

    const std::unique_ptr<Ui::BlockedModsDialog> m_ui;
    const QList<BlockedMod>& m_mods;
    BlockedModFinder m_finder;
    QTimer m_refresh; ///< many files are found at a time
};
