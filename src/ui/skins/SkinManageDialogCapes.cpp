// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/SkinManageDialog.h"
#include "ui_SkinManageDialog.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/ForeignPicture.h"
#include "net/Download.h"
#include "net/NetJob.h"
#include "ui/common/RunWithProgress.h"

#include <QPainter>

// Fills the box of capes and passes the choice on to the selected skin and the previews.
// `setupCapes` loads the pictures into `m_capes` first, as the icons come from there. Afterwards,
// a change of the box, by hand or through `selectCape`, stores the cape's id in the selected skin
// and redraws both cape and skin, while switching to wings redraws only the cape.
void SkinManageDialog::setupCapes()
{
    const QList<Cape> capes = m_account->accountData()->profile.capes.values(); // a copy, as the account may change
    loadCapePictures(capes);

    QComboBox* box = m_ui->capeCombo;
    box->addItem(tr("No Cape"), QString());
    for (const Cape& cape : capes) {
        const QImage picture = m_capes.value(cape.id);
        box->addItem(picture.isNull() ? QIcon() : QIcon(previewCape(picture, false)), cape.alias, cape.id);
    }
    // Connected after filling, as the first `addItem` moves the index from -1 to 0, and the slot
    // would then clear the cape of a selected skin.
    connect(box, &QComboBox::currentIndexChanged, this, &SkinManageDialog::on_capeCombo_currentIndexChanged);
    connect(m_ui->elytraCB, &QCheckBox::toggled, this, &SkinManageDialog::showCape);
}

/// Downloads missing pictures of capes. A cape without a picture can still be worn.
void SkinManageDialog::loadCapePictures(const QList<Cape>& capes)
{
    constexpr auto png = ForeignPicture::Formats::Png;
    const QString folder = FS::PathCombine(m_skins.getDir(), "capes");
    const auto job = makeShared<NetJob>("Download capes", AppServices::instance()->network());
    job->setAskRetry(false);
    QHash<QString, QString> files;
    for (const Cape& cape : capes) {
        const QString name = cape.id + ".png";
        if (!FS::isFileName(name))
            continue;
        const QString file = FS::PathCombine(folder, name);
        files.insert(cape.id, file);
        const QImage known = ForeignPicture::read(cape.data, png);
        // A picture in the account's data replaces the saved file. A download is needed only if
        // that fails and the folder has no readable file either.
        const bool isSaved = !known.isNull() && FS::ensureFilePathExists(file) && known.save(file);
        if (!isSaved && ForeignPicture::readFile(file, png).isNull() && !cape.url.isEmpty())
            job->addNetAction(Net::Download::makeFile(QUrl(cape.url), file));
    }
    if (job->size() > 0)
        execWithProgress(*job, parentWidget()); // not `this`, which is not shown yet
    for (auto file = files.cbegin(); file != files.cend(); ++file) {
        if (const QImage picture = ForeignPicture::readFile(*file, png); !picture.isNull())
            m_capes.insert(file.key(), picture);
    }
}

/// Selects the cape, or none when the account does not have it.
void SkinManageDialog::selectCape(const QString& id)
{
    // No signal comes if the index stays the same, so it is blocked and the slot called by hand,
    // once in either case. An unknown id gives -1, which becomes 0, the item for no cape.
    const QSignalBlocker once(m_ui->capeCombo);
    m_ui->capeCombo->setCurrentIndex(std::max(0, m_ui->capeCombo->findData(id)));
    on_capeCombo_currentIndexChanged();
}

void SkinManageDialog::on_capeCombo_currentIndexChanged()
{
    if (SkinModel* skin = getSelectedSkin())
        skin->setCapeId(m_ui->capeCombo->currentData().toString());
    showCape();
    showSkin();
}

void SkinManageDialog::showCape()
{
    const QImage cape = m_capes.value(m_ui->capeCombo->currentData().toString());
    const bool elytra = m_ui->elytraCB->isChecked();
    m_ui->capeImage->setPixmap(cape.isNull() ? QPixmap() : previewCape(cape, elytra));
    if (m_preview) {
        m_preview->setElytraVisible(elytra);
        m_preview->updateCape(cape);
    }
}

QPixmap previewCape(const QImage& cape, bool elytra)
{
    if (!elytra)
        return QPixmap::fromImage(cape.copy(1, 1, 10, 16).scaled(80, 128));
    const QImage wing = cape.copy(34, 2, 12, 20);
    // A wing of 12x20 gives a canvas of 25x34. The mirrored wing starts at column 13, which leaves
    // column 12 empty between them. Scaled with its ratio kept, the picture is 84x114.
    QImage wings(2 * wing.width() + 1, wing.height() + 14, QImage::Format_ARGB32);
    wings.fill(Qt::transparent);
    QPainter painter(&wings);
    painter.drawImage(0, 7, wing);
    painter.drawImage(wing.width() + 1, 7, wing.mirrored(true, false));
    painter.end();
    return QPixmap::fromImage(wings.scaled(84, 128, Qt::KeepAspectRatio));
}
