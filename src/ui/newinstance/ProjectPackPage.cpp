// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/ProjectPackPage.h"
#include "ui_PackPage.h"

#include "instances/InstanceImportTask.h"
#include "ui/download/ProjectHead.h"
#include "ui/download/ProjectListModel.h"

using ModPlatform::IndexedPack;
using ModPlatform::IndexedVersion;

// Joins a list model that searches a mod platform with the sorting box, the filter panel and the
// version box of a pack page. The panel is created when the page first opens, and search() and
// listVersions() use it without a null check. Choosing a pack shows what its record already holds,
// then requests the missing parts. Loaded versions are stored in the record, and suggest() makes
// an import task from the chosen one.
ProjectPackPage::ProjectPackPage(NewInstanceDialog* dialog, QWidget* parent, ModPlatform::ResourceProvider provider,
                                 const QString& cacheBase, const QList<std::pair<int, QString>>& orders)
    : PackPage(dialog, parent)
    , m_packs(new ProjectListModel(this, cacheBase, provider, ModPlatform::ResourceType::Modpack))
{
    setList(m_packs);
    connect(m_packs, &ProjectListModel::searchFailed, this, &ProjectPackPage::reportFailureOnce);
    // Once rows have arrived, the next failure is news again.
    connect(m_packs, &ProjectListModel::rowsInserted, this, [this] { m_isFailureKnown = false; });
    for (const auto& [method, name] : orders)
        m_ui->sortByBox->addItem(name, method);
    m_ui->sortByBox->show();
    // Connected after the box is filled, as the first addItem() changes the index from -1 to 0 and
    // would already call startSearch(), before there is a filter panel.
    connect(m_ui->sortByBox, &QComboBox::currentIndexChanged, this, &ProjectPackPage::startSearch);
}

void ProjectPackPage::openedImpl()
{
    if (!m_filterPanel) {
        m_filterPanel = createFilterPanel().release();
        m_filterPanel->placeIn(m_ui->splitter, m_ui->filterButton, m_ui->searchEdit);
        m_packs->attachFilter(m_filterPanel->getFilter());
        connect(m_filterPanel, &ModFilterWidget::filterChanged, this, &ProjectPackPage::startSearch);
    }
    // Comes last, so that the panel exists before the base class can start a search.
    PackPage::openedImpl();
}

void ProjectPackPage::search(const QString& text)
{
    // Must be read before getFilter(), or a changed filter would look unchanged to the list.
    const bool hasFilterChanged = m_filterPanel->changeMark();
    m_filterPanel->getFilter(); // resets the change mark
    m_packs->searchWithTerm(text, m_ui->sortByBox->currentData().toInt(), hasFilterChanged);
}

/// Reports a failure only once while the list is empty, as the list shows the error, too. Otherwise, without a network,
/// a message box would appear at each pause in typing.
void ProjectPackPage::reportFailureOnce(int code)
{
    // With an empty list, the first failure is reported and the following ones are not. With rows
    // in the list, as when a further page fails, each failure is reported.
    if (!isOpen || (m_isFailureKnown && m_packs->rowCount() == 0))
        return;
    m_isFailureKnown = true;
    reportSearchFailure(code);
}

// Shows the parts of the record that are there at once, and schedules a request for the others.
// The lambda shares ownership of the record and tests both flags again, as they may have changed
// by the time it runs.
void ProjectPackPage::showPack(const QModelIndex& row)
{
    const auto pack = packOf<IndexedPack::Ptr>(row);
    m_packs->keep(pack);
    showDescription(*pack);
    if (pack->versionsLoaded)
        listVersions(*pack);
    if (pack->versionsLoaded && pack->extraDataLoaded)
        return;
    scheduleRequest([this, pack] {
        if (!pack->extraDataLoaded)
            loadDescription(pack);
        if (!pack->versionsLoaded)
            loadVersions(pack);
    });
}

void ProjectPackPage::showDescription(const IndexedPack& pack)
{
    setDescription(projectHead(pack, metaObject()->className()) + "<hr>" + projectBody(pack) + pack.description);
}

void ProjectPackPage::loadDescription(const IndexedPack::Ptr& pack)
{
    const auto show = ifStillChosen([this](const IndexedPack::Ptr& filled) { showDescription(*filled); });
    const auto fail = ifStillChosen([this](const QString& reason, int) { reportFailure(reason); });
    // The member holds the request while it runs, and assigning it lets go of the one for the
    // previous pack.
    m_descriptionRequest = m_packs->api().getExtraData({pack}, {show, fail});
    m_descriptionRequest->setAskRetry(false); // the player can click the pack again to retry
    m_descriptionRequest->start();
}

void ProjectPackPage::loadVersions(const IndexedPack::Ptr& pack)
{
    const auto list = ifStillChosen([this, pack] {
        m_versionsRequest.reset(); // frees the answer, which can be long
        listVersions(*pack);
    });
    // Unlike the other callbacks, this one is not bound to the choice: the versions go into the
    // record even if another pack is chosen by then. Only listing them depends on the choice.
    const auto receive = [pack, list](QList<IndexedVersion>& versions) {
        pack->versions = std::move(versions);
        pack->versionsLoaded = true;
        list();
    };
    const auto fail = ifStillChosen([this](const QString& reason, int) { reportFailure(reason); });
    m_versionsRequest = m_packs->api().getProjectVersions(
        {.pack = pack, .resourceType = ModPlatform::ResourceType::Modpack}, {receive, fail});
    m_versionsRequest->setAskRetry(false);
    connect(m_versionsRequest.get(), &Net::JsonRequest::paused, this,
            ifStillChosen([this](const QString& notice) { m_ui->versionSelectionBox->setPlaceholderText(notice); }));
    m_versionsRequest->start();
}

/// Lists the versions that the filter lets through.
void ProjectPackPage::listVersions(const IndexedPack& pack)
{
    const auto filter = m_filterPanel->getFilter();
    QList<Version> versions;
    for (int row = 0; row < pack.versions.size(); ++row) {
        const IndexedVersion& version = pack.versions.at(row);
        // The id is the row in the unfiltered list. If the filter rejects the first of three
        // versions, the others keep the ids 1 and 2, with which suggest() finds them in
        // pack.versions.
        if (filter->accepts(version))
            versions.append({ModPlatform::versionDisplayText(version), row});
    }
    setVersions(versions);
}

PackPage::Suggestion ProjectPackPage::suggest(const QVariant& versionId)
{
    const IndexedVersion& version = packOf<IndexedPack::Ptr>(chosenPack())->versions.at(versionId.toInt());
    return {version.versionName, std::make_unique<InstanceImportTask>(version, true, this)};
}

QString ProjectPackPage::iconName(const QModelIndex& row) const
{
    const auto pack = packOf<IndexedPack::Ptr>(row);
    // The parentheses make a QString of the underscore and the logo name first, so that the
    // character is not added to the result of name() on its own.
    return ModPlatform::ProviderCapabilities::name(pack->provider) + ('_' + pack->logoName);
}
