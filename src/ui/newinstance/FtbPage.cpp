// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/FtbPage.h"

#include "modpacks/FtbPackInstallTask.h"
#include "ui/common/Markdown.h"
#include "ui/newinstance/FtbListModel.h"

FtbPage::FtbPage(NewInstanceDialog* dialog, QWidget* parent)
    : PackPage(dialog, parent), m_packs(new Ftb::ListModel(this))
{
    setFilter(new Ftb::FilterModel(this));
    setList(m_packs);
}

/// Stops loading, as each pack takes a request, which is only worth it while the page is open.
void FtbPage::closedImpl()
{
    m_packs->stopLoading();
}

QString FtbPage::note() const
{
    return tr("Note: Many recent FTB modpacks are also available from CurseForge!");
}

void FtbPage::showPack(const QModelIndex& row)
{
    const auto pack = packOf<FTB::Modpack>(row);
    setDescription(markdownToHTML(pack.description));
    QList<Version> versions;
    for (const FTB::VersionSummary& version : pack.versions) // the newest is the last one
        versions.prepend({version.name, version.name});
    setVersions(versions);
}

PackPage::Suggestion FtbPage::suggest(const QVariant& versionId)
{
    const QString version = versionId.toString();
    return {version, std::make_unique<FTB::PackInstallTask>(packOf<FTB::Modpack>(chosenPack()), version, this)};
}

QString FtbPage::iconName(const QModelIndex& row) const
{
    return "ftb_" + packOf<FTB::Modpack>(row).logoName;
}
