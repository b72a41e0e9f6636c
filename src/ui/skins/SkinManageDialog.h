// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"
#include "ui/skins/SkinList.h"
#include "ui/skins/SkinOpenGLWindow.h"

class NetJob;
class QItemSelection;
class QLabel;

namespace Ui {
class SkinManageDialog;
}

/// Lets the player choose the skin and cape of an account, and add skins to the skins folder. The cape and arms chosen
/// for a skin are stored even when the dialog is cancelled, except for the worn skin.
class SkinManageDialog : public Dialog, public SkinProvider
{
    Q_OBJECT

public:
    /// Runs an event loop while pictures of capes are downloaded.
    SkinManageDialog(QWidget* parent, const MinecraftAccount::Ptr& account);
    ~SkinManageDialog() override;

    SkinModel* getSelectedSkin() override;
    QHash<QString, QImage> capes() override { return m_capes; }

public slots:
    /// Uploads the selected skin, which the account then wears.
    void accept() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void setUpPreview();
    void setUpList();
    void setUpButtons();

    void selectionChanged(const QItemSelection& selected);
    void activated(const QModelIndex& index);
    void restoreSelection();
    void selectImported(const QString& path);
    void show_context_menu(const QPoint& position);
    void on_action_Rename_Skin_triggered();
    void on_action_Delete_Skin_triggered();
    void on_steveBtn_toggled(bool isClassic);
    void showSkin();

    void on_openDirBtn_clicked();
    void on_resetBtn_clicked();
    bool runRequests(const shared_qobject_ptr<NetJob>& requests);
    void tell(const QString& title, const QString& text);

    // In SkinManageDialogCapes.cpp.
    void setupCapes();
    void loadCapePictures(const QList<Cape>& capes);
    void selectCape(const QString& id);
    void on_capeCombo_currentIndexChanged();
    void showCape();

    // In SkinManageDialogImport.cpp.
    void on_fileBtn_clicked();
    void on_urlBtn_clicked();
    void on_userBtn_clicked();
    void importTyped();

    const std::unique_ptr<Ui::SkinManageDialog> m_ui;
    const MinecraftAccount::Ptr m_account;
    SkinList m_skins;
    QString m_selectedSkin;             ///< the name, as the list is often reloaded
    bool m_wasSelectionVisible = false; ///< whether the selected skin was visible before a reload
    QHash<QString, QImage> m_capes;

    // One of these is null.
    SkinOpenGLWindow* m_preview = nullptr;
    QLabel* m_flatPreview = nullptr;
};

/// A picture of the cape's back or, with `elytra`, of wings with its design.
QPixmap previewCape(const QImage& cape, bool elytra);
