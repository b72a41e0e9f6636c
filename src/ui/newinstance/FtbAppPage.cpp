// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/FtbAppPage.h"
#include "ui_PackPage.h"

#include "modpacks/FtbAppPackInstallTask.h"
#include "ui/common/FileDialogs.h"
#include "ui/newinstance/FtbAppListModel.h"

namespace FTBImportAPP {

// Shows the FTB App's instances found on this machine and offers the chosen one for import. The
// list model does the searching and the filter model the sorting, while the page connects both to
// the widgets of `PackPage`. A folder picked with the browse button goes to the list model, which
// stores it and searches again. Choosing a row sets a single version, and `suggest` builds the
// install task from the chosen row.
ImportFTBPage::ImportFTBPage(NewInstanceDialog* dialog, QWidget* parent)
    : PackPage(dialog, parent), m_instances(new ListModel(this))
{
    setFilter(new FilterModel(this));
    setList(m_instances);
    m_ui->packDescription->hide();
    m_ui->label->hide();
    m_ui->versionSelectionBox->hide(); // each instance has one version
    m_ui->horizontalLayout_2->setAlignment(m_ui->sortByBox, Qt::AlignLeft);
    m_ui->browseButton->setIcon(QIcon::fromTheme("viewfolder"));
    m_ui->browseButton->show();
    connect(m_ui->browseButton, &QPushButton::clicked, this, &ImportFTBPage::chooseFolder);
}

void ImportFTBPage::retranslate()
{
    PackPage::retranslate();
    m_ui->browseButton->setToolTip(tr("Select FTBApp instances directory"));
}

QString ImportFTBPage::note() const
{
    return tr("Note: Many recent FTB modpacks are also available from CurseForge! Also, if your FTB instances are not "
              "in the default location, select it using the button next to search.");
}

void ImportFTBPage::chooseFolder()
{
    // Opens at the folder chosen earlier, or else at the one from the app's settings. A cancelled
    // dialog gives an empty string and leaves the list alone.
    const QString folder = FileDialogs::chooseFolder({.parent = this,
                                                      .purpose = "FTBApp",
                                                      .caption = tr("Select FTBApp instances directory"),
                                                      .chosen = m_instances->getUserPath()});
    if (!folder.isEmpty())
        m_instances->setPath(folder);
}

void ImportFTBPage::showPack(const QModelIndex& row)
{
    // The version has an empty id, which is why `suggest` ignores its argument and takes all it
    // needs from the chosen row.
    setVersions({{{}, row.data(TitleRole)}});
}

PackPage::Suggestion ImportFTBPage::suggest(const QVariant&)
{
    return {{}, std::make_unique<PackInstallTask>(packOf<Modpack>(chosenPack()))};
}

QString ImportFTBPage::iconName(const QModelIndex& row) const
{
    const auto pack = packOf<Modpack>(row);
    // Both values are passed in one call, so a `%2` in a pack's name isn't replaced. The name
    // `Sky` with the id 7 gives `ftb_Sky_7.jpg`.
    return QString("ftb_%1_%2.jpg").arg(pack.name, QString::number(pack.id));
}

} // namespace FTBImportAPP
