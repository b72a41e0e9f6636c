// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/CustomPage.h"
#include "ui_CustomPage.h"

#include "core/AppServices.h"
#include "core/Version.h"
#include "game/VanillaCreationTask.h"
#include "meta/Index.h"
#include "meta/VersionList.h"
#include "ui/newinstance/NewInstanceDialog.h"

namespace {

// Used as the filter when no version of a loader can fit the game version, so that the list comes
// out empty whatever it holds.
bool matchesNothing(const QString&)
{
    return false;
}

/// The metadata index owns the list.
BaseVersionList* versionsOf(const QString& uid)
{
    return AppServices::instance()->metadataIndex()->get(uid).get();
}

} // namespace

// The order of the calls matters. The loader buttons must exist before retranslate, which looks
// them up by id and uses the result without a null check. The two filter methods then apply the
// initial state of the form by hand, as the signals are connected only after them.
CustomPage::CustomPage(NewInstanceDialog* dialog, QWidget* parent)
    : QWidget(parent), m_dialog(dialog), m_ui(std::make_unique<Ui::CustomPage>())
{
    m_ui->setupUi(this);
    addLoaderButtons();
    retranslate();
    filterChanged();
    loaderFilterChanged();
    connectWidgets();
}

CustomPage::~CustomPage() = default;

void CustomPage::addLoaderButtons()
{
    QVBoxLayout* const layout = m_ui->loaderChoiceLayout;
    QWidget* previous = m_ui->noneFilter;
    // QButtonGroup would pick a negative id by itself. checkedLoader converts the id to a loader
    // type, and 0 is the one that stands for no loader.
    m_ui->loaderBtnGroup->setId(m_ui->noneFilter, 0);
    for (const ModPlatform::ModLoader& loader : ModPlatform::modLoaders) {
        // Without a uid there is no component whose versions could be listed. retranslate has to
        // skip the same entries, since they get no button.
        if (!loader.uid)
            continue;
        auto* const button = new QRadioButton(m_ui->content);
        button->setObjectName(loader.control + QString("Filter"));
        m_ui->loaderBtnGroup->addButton(button, loader.type);
        // Each button goes right before the spacer, so the buttons keep the order of `modLoaders`.
        layout->insertWidget(layout->indexOf(m_ui->loaderSpacer), button);
        // Otherwise the Tab key would reach these buttons in the order of their creation, after
        // the widgets of the form.
        setTabOrder(previous, button);
        previous = button;
    }
}

void CustomPage::connectWidgets()
{
    connect(m_ui->versionList, &VersionSelectWidget::selectedVersionChanged, this, &CustomPage::setSelectedVersion);
    for (const QCheckBox* box :
         {m_ui->releaseFilter, m_ui->snapshotFilter, m_ui->betaFilter, m_ui->alphaFilter, m_ui->experimentsFilter})
        connect(box, &QCheckBox::toggled, this, &CustomPage::filterChanged);
    connect(m_ui->refreshBtn, &QPushButton::clicked, this, &CustomPage::refresh);

    connect(m_ui->loaderVersionList, &VersionSelectWidget::selectedVersionChanged, this,
            &CustomPage::setSelectedLoaderVersion);
    connect(m_ui->loaderVersionList, &VersionSelectWidget::loadFinished, this, &CustomPage::suggestCurrent);
    // Moving the choice emits this twice, for the button that goes off and for the one that goes
    // on. Reacting only to the latter sets up the list once.
    connect(m_ui->loaderBtnGroup, &QButtonGroup::buttonToggled, this, [this](QAbstractButton*, bool checked) {
        if (checked)
            loaderFilterChanged();
    });
    connect(m_ui->loaderRefreshBtn, &QPushButton::clicked, this, &CustomPage::loaderRefresh);
}

void CustomPage::retranslate()
{
    m_ui->retranslateUi(this);
    for (const ModPlatform::ModLoader& loader : ModPlatform::modLoaders) {
        if (loader.uid)
            m_ui->loaderBtnGroup->button(loader.type)->setText(tr(loader.title));
    }
}

void CustomPage::openedImpl()
{
    // The game versions are set up when the page is first opened, not when it is created. Later
    // openings keep the list and the choice.
    if (!m_initialized) {
        m_initialized = true;
        m_ui->versionList->initialize(versionsOf("net.minecraft"));
    }
    suggestCurrent();
}

void CustomPage::filterChanged()
{
    // With releases and snapshots checked, the pattern below becomes "release|snapshot".
    QStringList types;
    for (const auto& [box, type] : {std::pair(m_ui->releaseFilter, "release"),
                                    {m_ui->snapshotFilter, "snapshot"},
                                    {m_ui->betaFilter, "beta"},
                                    {m_ui->alphaFilter, "alpha"},
                                    {m_ui->experimentsFilter, "experiment"}}) {
        if (box->isChecked())
            types.append(type);
    }
    // Finds types with a prefix, too, such as "old_alpha". When no box is checked, the empty pattern finds all.
    m_ui->versionList->setFilter(BaseVersionList::TypeRole, Filters::regexp(QRegularExpression(types.join('|'))));
}

void CustomPage::setSelectedVersion(const BaseVersion::Ptr& version)
{
    if (version == m_selectedVersion) // the list was reloaded, so the chosen loader version stays
        return;
    m_selectedVersion = version;
    loaderFilterChanged();
}

const ModPlatform::ModLoader* CustomPage::checkedLoader() const
{
    return findModLoader(ModPlatform::ModLoaderType(m_ui->loaderBtnGroup->checkedId()));
}

QString CustomPage::selectedLoader() const
{
    const auto* const loader = checkedLoader();
    return loader ? loader->uid : QString();
}

void CustomPage::setSelectedLoaderVersion(const BaseVersion::Ptr& version)
{
    m_selectedLoaderVersion = version;
    suggestCurrent();
}

void CustomPage::loaderFilterChanged()
{
    const auto* const loader = checkedLoader();
    // The missing game version is reported first, even when no loader is checked either, because
    // the loader versions shown depend on it.
    if (!m_selectedVersion)
        clearLoaderVersions(tr("No Minecraft version is selected."));
    else if (!loader)
        clearLoaderVersions(tr("No mod loader is selected."));
    else
        showLoaderVersions(*loader);
    // Brings the suggestion in line with the new choice at once, without waiting for the version
    // list to report a selection.
    suggestCurrent();
}

void CustomPage::clearLoaderVersions(const QString& reason)
{
    m_ui->loaderVersionList->initialize(nullptr); // drops a list that is still loading
    m_ui->loaderVersionList->setEmptyString(reason);
    m_ui->loaderVersionList->setEmptyMode(VersionListView::EmptyText);
}

void CustomPage::showLoaderVersions(const ModPlatform::ModLoader& loader)
{
    const QString game = m_selectedVersion->descriptor();
    // A loader with a minimum game version is filtered for entries that name no game version, and
    // a game below the minimum gets none at all. If the minimum were 1.14, then 1.16.5 would show
    // those entries and 1.12.2 would show nothing. For other loaders, an entry must name exactly
    // the selected game version.
    Filter filter = Filters::equals(loader.minimumGameVersion ? QString() : game);
    if (loader.minimumGameVersion && Version(game) < Version(loader.minimumGameVersion))
        filter = matchesNothing;
    m_ui->loaderVersionList->setFilter(BaseVersionList::ParentGameVersionRole, filter);
    m_ui->loaderVersionList->clearSearch(); // the search text was for the previous list, and may match nothing here
    m_ui->loaderVersionList->setEmptyString(tr("No versions are currently available for Minecraft %1").arg(game));
    m_ui->loaderVersionList->initialize(versionsOf(loader.uid));
    m_ui->loaderVersionList->selectRecommended();
}

void CustomPage::refresh()
{
    m_ui->versionList->loadList(true);
}

void CustomPage::loaderRefresh()
{
    // With no loader checked, the list was initialized with null, so there is nothing to load
    // again.
    if (!m_ui->noneFilter->isChecked())
        m_ui->loaderVersionList->loadList(true);
}

void CustomPage::suggestCurrent()
{
    // The lists can emit signals while the page is closed, and these must not change the
    // suggestion in the dialog. openedImpl makes up for it by calling this again.
    if (!isOpen)
        return;
    if (!m_selectedVersion) {
        m_dialog->setSuggestedPack();
        return;
    }
    const QString name = m_selectedVersion->descriptor();
    const QString loader = selectedLoader();
    if (loader.isEmpty())
        m_dialog->setSuggestedPack(name, std::make_unique<VanillaCreationTask>(m_selectedVersion));
    else if (m_selectedLoaderVersion)
        m_dialog->setSuggestedPack(
            name, std::make_unique<VanillaCreationTask>(m_selectedVersion, loader, m_selectedLoaderVersion));
    else
        m_dialog->setSuggestedPack(name); // no task yet, as the instance would lack the chosen loader
}
