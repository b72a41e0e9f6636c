// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/AtlPage.h"
#include "ui_PackPage.h"

#include "modpacks/AtlPackInstallTask.h"
#include "ui/modpacks/AtlUserInteractionSupportImpl.h"
#include "ui/newinstance/AtlListModel.h"

// Offers the packs of ATLauncher and turns the chosen one into an install task. The constructor
// gives the shared page its filter and its list, and showPack then fills in the description and
// versions of a row. The version's text serves as both label and id there, so suggest can hand the
// id to the task as the version.
AtlPage::AtlPage(NewInstanceDialog* dialog, QWidget* parent) : PackPage(dialog, parent)
{
    m_ui->packView->setIconSize({96, 48});
    setFilter(new Atl::FilterModel(this));
    setList(new Atl::ListModel(this));
}

QString AtlPage::note() const
{
    return tr("Warning: This is still a work in progress. If you run into issues with the imported modpack, it may be "
              "a bug.");
}

void AtlPage::showPack(const QModelIndex& row)
{
    const auto pack = packOf<ATLauncher::IndexedPack>(row);
    // HTML would fold plain line breaks into spaces. The copy is needed because replace() changes
    // the string in place and `pack` is const.
    setDescription(QString(pack.description).replace('\n', "<br>"));
    QList<Version> versions;
    for (const auto& [version, gameVersion] : pack.versions)
        versions.append({version, version});
    setVersions(versions);
}

PackPage::Suggestion AtlPage::suggest(const QVariant& versionId)
{
    const QString version = versionId.toString();
    auto* const support = new AtlUserInteractionSupportImpl(this);
    auto task = std::make_unique<ATLauncher::PackInstallTask>(
        support, packOf<ATLauncher::IndexedPack>(chosenPack()).name, version, this);
    connect(task.get(), &QObject::destroyed, support, &QObject::deleteLater); // the task uses `support` until then
    return {version, std::move(task)};
}

QString AtlPage::iconName(const QModelIndex& row) const
{
    return "atl_" + packOf<ATLauncher::IndexedPack>(row).logoFile;
}
