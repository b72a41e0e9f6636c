// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/SkinManageDialog.h"
#include "ui_SkinManageDialog.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "net/Download.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/FileDialogs.h"
#include "ui/common/RunWithProgress.h"
#include "ui/skins/PlayerSkinDownload.h"

#include <QMimeDatabase>
#include <QTemporaryDir>

// Adds skins to the folder from a local file, an address or a player name. Both downloads go to a
// temporary folder first and reach `m_skins` only after `SkinModel::isSkin` has accepted the file,
// and then the new skin is selected. The typed text is cleared only on success, so it can be
// corrected after an error or a cancelled download.
void SkinManageDialog::on_fileBtn_clicked()
{
    const QString file =
        FileDialogs::chooseFile({.parent = this,
                                 .purpose = "skins",
                                 .caption = tr("Select Skin Texture"),
                                 .filter = QMimeDatabase().mimeTypeForName("image/png").filterString()});
    if (file.isEmpty())
        return;
    if (const QString problem = m_skins.installSkin(file); !problem.isEmpty())
        CustomMessageBox::showError(this, tr("Selected file is not a valid skin"), problem);
}

/// Imports the skin from the address or player name that was typed.
void SkinManageDialog::importTyped()
{
    // A text with a scheme, such as `https`, is an address. A plain word has none and is taken as
    // a player name.
    if (QUrl(m_ui->urlLine->text().trimmed()).scheme().isEmpty())
        on_userBtn_clicked();
    else
        on_urlBtn_clicked();
}

void SkinManageDialog::on_urlBtn_clicked()
{
    const QString text = m_ui->urlLine->text().trimmed();
    const QUrl address(text);
    if (!address.isValid()) {
        CustomMessageBox::showError(this, tr("Invalid url"), tr("Invalid url"));
        return;
    }
    const auto showError = [this](const QString& reason) {
        CustomMessageBox::showError(this, tr("URL is not a valid skin"), reason);
    };
    const QString wrongSize = tr("Skin images must be 64x64 or 64x32 pixel PNG files.");
    // Decoded before the check, so that the check sees the name the file will get in the skins
    // folder.
    QString name = address.fileName(QUrl::FullyDecoded);
    if (!FS::isFileName(name)) {
        showError(wrongSize);
        return;
    }
    // The comparison is case-sensitive: "hero" becomes "hero.png", and "hero.PNG" becomes
    // "hero.PNG.png".
    if (QFileInfo(name).suffix() != "png")
        name += ".png";

    // Deleted with everything in it when the method returns, so `addFile` has to run before that.
    const QTemporaryDir folder;
    const QString file = folder.filePath("skin");
    const auto job = makeShared<NetJob>("Download skin", AppServices::instance()->network());
    job->setAskRetry(false);
    job->addNetAction(Net::Download::makeFile(address, file));
    execWithProgress(*job, this);
    if (job->wasAborted())
        return;
    if (QFile::exists(file) && !SkinModel::isSkin(file)) {
        showError(wrongSize);
        return;
    }
    // A download that left no file and a file that could not be added both give an empty path, and
    // so the same message.
    const QString path = QFile::exists(file) ? m_skins.addFile(file, name) : QString();
    if (path.isEmpty()) {
        showError(tr("Unable to download the skin: '%1'.").arg(text));
        return;
    }
    m_ui->urlLine->clear();
    selectImported(path);
}

void SkinManageDialog::on_userBtn_clicked()
{
    const QString player = m_ui->urlLine->text().trimmed();
    if (player.isEmpty())
        return;
    const auto showError = [this, player](const QString& reason) {
        CustomMessageBox::showError(this, tr("Username not found"),
                                    tr("Unable to find the skin for '%1'\n because: %2.").arg(player, reason));
    };
    const QString name = player + ".png";
    if (!FS::isFileName(name)) {
        showError(tr("the skin is invalid"));
        return;
    }
    const QTemporaryDir folder;
    const QString file = folder.filePath(name);
    PlayerSkinDownload download(player, file);
    execWithProgress(download, this);
    if (download.wasAborted())
        return;
    const bool isSkin = download.wasSuccessful() && SkinModel::isSkin(file);
    const QString path = isSkin ? m_skins.addFile(file, name) : QString();
    if (path.isEmpty()) {
        showError(download.wasSuccessful() ? tr("the skin is invalid") : download.failReason());
        return;
    }
    m_ui->urlLine->clear();

    // The new file has no details yet. They are set on this local object, which `updateSkin` then
    // hands to the list, before the skin is selected.
    SkinModel skin(path);
    const MinecraftProfile& profile = download.profile();
    // `modelOf` knows only the upper-case "SLIM", so "slim" would otherwise give classic arms.
    skin.setModel(SkinModel::modelOf(profile.skin.variant.toUpper()));
    skin.setURL(profile.skin.url);
    // The other player's cape is kept only if its picture is among the loaded capes of this
    // account.
    if (m_capes.contains(profile.currentCapeId))
        skin.setCapeId(profile.currentCapeId);
    m_skins.updateSkin(skin);
    selectImported(path);
}
