// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ResourcePage.h"
#include "ui_ResourcePage.h"

#include "core/AppServices.h"
#include "core/DesktopServices.h"
#include "core/SettingsObject.h"
#include "core/StringUtils.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/PlainToolTips.h"
#include "ui/download/ProgressWidget.h"
#include "ui/download/ProjectHead.h"
#include "ui/download/ProjectItemDelegate.h"
#include "ui/download/ResourceDownloadDialog.h"
#include "ui/download/ResourceModel.h"

#include <QDialogButtonBox>
#include <QKeyEvent>

namespace ResourceDownload {

namespace {

/// Returns a label such as " for Forge" if the version does not fit the criteria. Omits words in the version's name.
QString incompatibilityLabel(const ModPlatform::IndexedVersion& version, const ModPlatform::VersionCriteria& criteria)
{
    QStringList words;
    // The version is tested alone and against the loaders alone, so a wrong game version can't add
    // loader names to the label.
    if (!ModPlatform::chooseVersion({version}, {.loaders = criteria.loaders})) {
        words = version.unsupportedLoaders;
        for (const ModPlatform::ModLoaderType loader : modLoaderTypesToList(version.loaders))
            words.append(findModLoader(loader)->title);
    }
    // The test without criteria comes first, so the game version is named only if it makes the
    // difference. `mid` copes with a version that lists no game versions.
    if (ModPlatform::chooseVersion({version}, {}) && !ModPlatform::chooseVersion({version}, {.games = criteria.games}))
        words += version.gameVersions.mid(0, 1);
    // For the words "Forge" and "1.19.2" and a version named "lib-forge-3", "Forge" is dropped,
    // and the label becomes " for 1.19.2".
    words.removeIf([&version](const QString& word) {
        return word.isEmpty() || version.versionName.contains(word, Qt::CaseInsensitive);
    });
    return words.isEmpty() ? QString() : QObject::tr(" for %1").arg(words.join(", "));
}

} // namespace

ResourcePage::ResourcePage(ResourceDownloadDialog* dialog, std::unique_ptr<ResourceModel> model)
    : QWidget(dialog)
    , m_ui(new Ui::ResourcePage)
    , m_dialog(dialog)
    , m_model(std::move(model))
    , m_progress(new ProgressWidget(this, false))
{
    // Creates the widgets that the set-up functions below fill and connect, so it has to come
    // first.
    m_ui->setupUi(this);
    m_model->setFolder(dialog->folder());
    setUpSearch();
    setUpList();
    setUpDescription();
    connectVersionControls();
}

ResourcePage::~ResourcePage()
{
    m_model->disconnect(this); // its destructor may still emit signals
}

void ResourcePage::setUpSearch()
{
    const QList<ResourceAPI::SortingMethod> methods = m_model->api().getSortingMethods();
    // The box is filled before its signal is connected. Otherwise the first item would become
    // current and start a search while the page is still being built.
    for (const ResourceAPI::SortingMethod& method : methods)
        m_ui->sortByBox->addItem(method.readableName, method.index);
    connect(m_ui->searchEdit, &SearchField::searchWanted, this, &ResourcePage::triggerSearch);
    connect(m_ui->sortByBox, &QComboBox::currentIndexChanged, this, &ResourcePage::triggerSearch);

    m_progress->hide();
    m_progress->setFixedHeight(24);
    m_progress->progressFormat({});
    m_ui->verticalLayout->insertWidget(1, m_progress);
    connect(m_model.get(), &ResourceModel::searchStarted, this, [this](Task* request) {
        if (m_model->rowCount() == 0) // otherwise the bar would move the rows that the player looks at
            m_progress->watch(request);
    });
    connect(m_model.get(), &ResourceModel::searchEnded, this, [this] {
        m_progress->hide();
        // The handler is taken out before it runs, so it runs once and may itself leave a new
        // handler for another search.
        if (const auto handler = std::exchange(m_afterSearch, {}))
            handler();
    });
}

void ResourcePage::setUpList()
{
    QListView* const list = m_ui->packView;
    auto* delegate = new ProjectItemDelegate(list);
    list->setItemDelegate(delegate);
    list->setModel(m_model.get());
    // Key presses arrive at the list, but mouse presses arrive at its viewport, so `eventFilter`
    // has to watch both.
    list->installEventFilter(this);
    list->viewport()->installEventFilter(this);
    PlainToolTips::installOn(list);

    connect(list, &QListView::doubleClicked, this, &ResourcePage::toggle);
    connect(delegate, &ProjectItemDelegate::checkboxClicked, this, &ResourcePage::toggle);
    // `setModel` gives the view a new selection model, so this connection has to be made after it.
    connect(list->selectionModel(), &QItemSelectionModel::currentChanged, this, &ResourcePage::showPack);
    connect(list, &QListView::clicked, this, &ResourcePage::retryLoading);
    // Pending toggles are stored as row numbers, which would point to other projects after a
    // reset.
    connect(m_model.get(), &ResourceModel::modelReset, this, &ResourcePage::dropPendingToggles);
}

void ResourcePage::setUpDescription()
{
    m_ui->packDescription->setMetaEntry(m_model->iconCacheBase());
    m_ui->packDescription->setLinkHandler([this](const QUrl& link) {
        // A link such as "#changes" is empty without its fragment. It leads to a place in the same
        // text, so it is not opened, and the handler returns false.
        const bool staysOnPage = link.toString(QUrl::RemoveFragment).isEmpty();
        if (!staysOnPage)
            openUrl(link);
        return !staysOnPage;
    });
    connect(m_model.get(), &ResourceModel::projectInfoUpdated, this, [this](const QModelIndex& index) {
        // The details may arrive after the player has moved on, and must not replace the text of
        // another project.
        if (index == m_ui->packView->currentIndex())
            showDescription();
    });
}

void ResourcePage::connectVersionControls()
{
    connect(m_ui->versionSelectionBox, &QComboBox::currentIndexChanged, this, &ResourcePage::chooseVersion);
    connect(m_ui->resourceSelectionButton, &QPushButton::clicked, this, &ResourcePage::toggleChosenVersion);
    connect(m_model.get(), &ResourceModel::loadingChanged, this,
            [this] { m_ui->versionSelectionBox->setPlaceholderText(m_model->notice()); });
    connect(m_model.get(), &ResourceModel::versionListUpdated, this, &ResourcePage::onVersionsLoaded);
    connect(m_model.get(), &ResourceModel::versionListFailed, this, [this](const QModelIndex& index) {
        // Without this, a later successful load would add a project that the player ticked before
        // the failure.
        m_pendingToggles.remove(index.row());
        if (index == m_ui->packView->currentIndex())
            updateKindTexts();
    });
}

void ResourcePage::openedImpl()
{
    // The order matters: the first call always writes "Select", and the second one changes it to
    // "Deselect" where the chosen version is already marked.
    updateKindTexts();
    updateSelectionButton();
    // The flag holds for one opening. It is reset here, so the next opening searches again.
    if (!std::exchange(m_suppressesSearch, false))
        triggerSearch();
    m_ui->searchEdit->setFocus(Qt::OtherFocusReason);
}

void ResourcePage::retranslate()
{
    m_ui->retranslateUi(this);
    // Changes the texts in place instead of refilling the box, which keeps the player's sorting
    // and starts no search. This needs the methods in the same order as in `setUpSearch`.
    const QList<ResourceAPI::SortingMethod> methods = m_model->api().getSortingMethods();
    for (int i = 0; i < methods.size(); ++i)
        m_ui->sortByBox->setItemText(i, methods[i].readableName);
    updateKindTexts();
    updateSelectionButton();
}

void ResourcePage::updateKindTexts()
{
    m_ui->searchEdit->setPlaceholderText(tr("Search for %1...").arg(kindPluralName()));
    m_ui->resourceSelectionButton->setText(tr("Select %1 for download").arg(kindSingularName()));
}

QString ResourcePage::getSearchTerm() const
{
    return m_ui->searchEdit->text();
}

void ResourcePage::setSearchTerm(const QString& term)
{
    m_ui->searchEdit->setText(term);
}

void ResourcePage::triggerSearch()
{
    // A waiting handler belongs to the previous search. Callers therefore have to call
    // `runAfterSearch` after this method and not before it.
    m_afterSearch = {};
    // From here on there is no current project, so `showPack` returns early, and a delayed
    // `loadEntry` for the old project is skipped.
    m_ui->packView->setCurrentIndex({});
    m_ui->packDescription->setHtml({});
    m_ui->versionSelectionBox->clear();
    if (m_chosenVersion < 0)
        updateKindTexts(); // otherwise the button still says that versions are loading
    updateSelectionButton();
    m_model->searchWithTerm(getSearchTerm(), m_ui->sortByBox->currentData().toInt(), takeFilterChange());
}

void ResourcePage::runAfterSearch(const std::function<void()>& handler)
{
    // One handler can wait at a time, and a later one replaces it. Without a running search it is
    // called at once, on the rows that are listed now.
    if (m_model->isSearching())
        m_afterSearch = handler;
    else
        handler();
}

ModPlatform::IndexedPack::Ptr ResourcePage::currentPack() const
{
    return m_model->packAt(m_ui->packView->currentIndex());
}

void ResourcePage::showPack(const QModelIndex& index)
{
    const auto pack = m_model->packAt(index);
    if (!pack)
        return;
    // Qt does not select a row that became current because the list got the focus.
    m_ui->packView->selectionModel()->select(index, QItemSelectionModel::ClearAndSelect);
    // Versions that are already loaded are listed at once. Otherwise the controls are emptied, and
    // `onVersionsLoaded` fills them when the answer arrives.
    if (pack->versionsLoaded) {
        onVersionsLoaded(index);
    } else {
        // Clearing the box would call `chooseVersion` through its signal, so the signal is blocked
        // and the choice is reset by hand below.
        const QSignalBlocker blocker(m_ui->versionSelectionBox);
        m_ui->versionSelectionBox->clear(); // versions of the previous project
        m_ui->versionSelectionBox->setPlaceholderText({});
        // A negative choice disables the button. `updateSelectionButton` then returns before it
        // touches the text, so "Loading versions..." stays visible.
        m_chosenVersion = -1;
        m_ui->resourceSelectionButton->setText(tr("Loading versions..."));
        updateSelectionButton();
    }
    if (!pack->versionsLoaded || !pack->extraDataLoaded) {
        m_requestThrottle.schedule([this, pack] {
            // The player may have moved on before this runs. The lambda shares ownership of the
            // project, so the comparison can't match a new object at the same address.
            if (currentPack() == pack)
                m_model->loadEntry(m_ui->packView->currentIndex());
        });
    }
    // Shows what the search has returned. It is called again through `projectInfoUpdated` when the
    // details arrive.
    showDescription();
}

/// Retries a failed request when the player clicks the current row. Clicks on a check box don't change that row.
void ResourcePage::retryLoading(const QModelIndex& index)
{
    const auto pack = currentPack();
    if (!pack || index != m_ui->packView->currentIndex())
        return;
    // With the versions present, just the details can be missing, and the controls stay as they
    // are. Otherwise `showPack` also puts the button back to its loading text.
    if (pack->versionsLoaded)
        m_model->loadEntry(index);
    else
        showPack(index);
}

void ResourcePage::showDescription()
{
    QString html;
    if (const auto pack = currentPack()) {
        const QString body = projectBody(*pack);
        // Until the full text is loaded, or if the project has none, the short description stands
        // in for it.
        html = projectHead(*pack) + "<hr>" + (body.isEmpty() ? pack->description : body);
    }
    m_ui->packDescription->setHtml(StringUtils::htmlListPatch(html));
}

void ResourcePage::toggle(const QModelIndex& index)
{
    const auto pack = m_model->packAt(index);
    if (!pack)
        return;
    if (m_model->isChosen(*pack)) {
        m_dialog->removeResource(pack->name);
        // The toggled row may be the current project, whose button then needs the other text.
        updateSelectionButton();
    } else if (pack->versionsLoaded) {
        addProposedVersion(pack);
    } else {
        // The row waits here until `onVersionsLoaded` calls this method again, which then adds the
        // proposed version. Toggling once more while it waits changes nothing, as the row is
        // already in the set.
        m_pendingToggles.insert(index.row());
        m_model->loadEntry(index);
    }
}

void ResourcePage::onVersionsLoaded(const QModelIndex& index)
{
    const auto pack = m_model->packAt(index);
    if (!pack)
        return;
    // Another row's versions can arrive at any time, for example after a click on its check box.
    // They must not fill the box of the current project.
    if (index == m_ui->packView->currentIndex())
        listVersions(*pack);
    // `remove` tells whether the row was waiting and takes it out in one step, so one request
    // causes one toggle.
    if (m_pendingToggles.remove(index.row()))
        toggle(index);
}

void ResourcePage::listVersions(const ModPlatform::IndexedPack& pack)
{
    const QVariant installed = m_model->getInstalledPackVersion(pack);
    const ModPlatform::VersionCriteria criteria = m_model->createVersionCriteria();
    QList<VersionBox::Version> versions;
    for (int row = 0; row < pack.versions.size(); ++row) {
        const ModPlatform::IndexedVersion& version = pack.versions[row];
        if (!m_model->checkVersionFilters(version))
            continue;
        QString text = version.versionName + incompatibilityLabel(version, criteria);
        if (version.versionType != ModPlatform::IndexedVersionType::Unknown)
            text += QString(" [%1]").arg(version.versionType.toString());
        // The null check keeps the label away from versions without an id when the project is not
        // installed.
        if (!installed.isNull() && version.fileId == installed)
            text += tr(" [installed]", "Mod version select");
        // Each entry carries its index in `pack.versions`, because hidden versions make the two
        // counts differ. If the second of three versions is hidden, row 1 of the box carries 2.
        versions.append({text, row});
    }
    m_ui->versionSelectionBox->setVersions(pack.name, versions, tr("No valid version found."), -1);
    if (versions.isEmpty())
        m_ui->resourceSelectionButton->setText(tr("Cannot select invalid version :("));
    // Turns the index of the version back into a row of the box. The two differ as soon as a
    // version is hidden.
    const int row = m_ui->versionSelectionBox->findData(m_model->indexOfProposedVersion(pack));
    m_ui->versionSelectionBox->setCurrentIndex(row);
    // The box sends no signal when the row number stays the same, for example if both the previous
    // project and this one propose row 0. The direct call makes sure that the choice is updated.
    chooseVersion(row);
}

void ResourcePage::chooseVersion(int row)
{
    // Row -1 in a filled box means that no version fits. It needs its own case, because the
    // missing item data would convert to 0, which is the index of the first version.
    const bool fitsNone = row < 0 && m_ui->versionSelectionBox->count() > 0;
    m_chosenVersion = fitsNone ? -1 : m_ui->versionSelectionBox->itemData(row).toInt();
    // The button exists once `openProject` has added it, and is null on a page that is used for
    // browsing.
    if (m_reinstallButton)
        m_reinstallButton->setEnabled(row >= 0 && m_chosenVersion >= 0);
    updateSelectionButton();
}

void ResourcePage::updateSelectionButton()
{
    QPushButton* const button = m_ui->resourceSelectionButton;
    const auto pack = currentPack();
    const bool hasNone = pack && pack->versionsLoaded && pack->versions.isEmpty();
    button->setEnabled(isOpen && m_chosenVersion >= 0 && !hasNone);
    if (hasNone)
        qWarning() << tr("No version available for the selected pack");
    else if (button->isEnabled() && !pack)
        qWarning() << "Tried to update the selected button but there is not a pack selected";
    // A disabled button keeps its text, which may say that versions are loading or that none is
    // valid.
    if (!button->isEnabled() || !pack)
        return;
    // `value` returns a default version if the index is past the end of the list, where `at` would
    // fail.
    const bool isSelected = pack->versions.value(m_chosenVersion).isCurrentlySelected;
    const QString text = isSelected ? tr("Deselect %1 for download") : tr("Select %1 for download");
    button->setText(text.arg(kindSingularName()));
}

void ResourcePage::toggleChosenVersion()
{
    const auto pack = currentPack();
    // The choice can be out of step with the list, so it is checked against the project's versions
    // before `at` uses it.
    if (!pack || m_chosenVersion < 0 || m_chosenVersion >= pack->versions.size())
        return;
    const ModPlatform::IndexedVersion& version = pack->versions.at(m_chosenVersion);
    if (version.isCurrentlySelected)
        m_dialog->removeResource(pack->name);
    else
        m_dialog->addResource(pack, version, "standalone");
    // Runs after the change, so the text follows the new state of `isCurrentlySelected`.
    updateSelectionButton();
}

void ResourcePage::addProposedVersion(const ModPlatform::IndexedPack::Ptr& pack)
{
    // Takes the proposed version even if the box shows another one for this project. The version
    // in the box is handled by `toggleChosenVersion`.
    if (const int index = m_model->indexOfProposedVersion(*pack); index >= 0) {
        m_dialog->addResource(pack, pack->versions[index], "standalone");
    } else {
        // Only authors on CurseForge can block launchers. The blocked files are missing in the list.
        const bool isBlocked = pack->provider == ModPlatform::ResourceProvider::CurseForge && pack->versions.isEmpty();
        const QString text = isBlocked
                                 ? tr("No versions for '%1' are available.\nThe author likely blocked third-party "
                                      "launchers.")
                                 : tr("No version of '%1' fits the instance and the filter.");
        CustomMessageBox::showMessage(this, tr("No versions available"), text.arg(pack->name), QMessageBox::Warning);
    }
    updateSelectionButton();
}

void ResourcePage::addResourceToPage(const ModPlatform::IndexedPack::Ptr& pack,
                                     const ModPlatform::IndexedVersion& version, ResourceFolderModel* folder,
                                     const QString& reason)
{
    // The setting is worded negatively, and the download expects the opposite.
    const bool isIndexed = !AppServices::instance()->settings()->get("ModMetadataDisabled").toBool();
    m_model->addPack(pack, version, folder, isIndexed, reason);
}

void ResourcePage::removeResourceFromPage(const QString& name)
{
    m_model->removePack(name);
}

bool ResourcePage::eventFilter(QObject* watched, QEvent* event)
{
    QListView* const list = m_ui->packView;
    if (watched == list && event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        if (key == Qt::Key_Return || key == Qt::Key_Enter) {
            // Returning true afterwards keeps the key from the list, which would otherwise handle
            // it as well. Without a current row, `toggle` does nothing.
            toggle(list->currentIndex());
            return true;
        }
    } else if (watched == list->viewport() && event->type() == QEvent::MouseButtonPress) {
        const auto* const press = static_cast<QMouseEvent*>(event);
        if (press->button() == Qt::MiddleButton) {
            // The viewport's coordinates are the ones that `indexAt` expects. A click below the
            // last row gives an invalid index, which `toggle` ignores. As the press goes no
            // further, the current row stays the same.
            toggle(list->indexAt(press->position().toPoint()));
            return true;
        }
    }
    return QWidget::eventFilter(watched, event);
}

void ResourcePage::openUrl(const QUrl& url)
{
    // Descriptions can contain links of any kind. One with another scheme, such as "file", is
    // logged and not opened.
    if (url.scheme() != "http" && url.scheme() != "https") {
        qWarning() << "Unsupported scheme" << url.scheme();
        return;
    }
    const auto project = findProjectLink(url, projectUrlFolders());
    const auto current = currentPack();
    // The browser gets links that lead to no known project, and links to the project that is
    // already shown. It also gets them while reinstalling, when the list is hidden, and when no
    // project is current.
    if (!project || m_reinstallButton || !current || project->slug == current->slug) {
        DesktopServices::openLink(url);
        return;
    }
    // The page has to be switched first, because `selectedPage` is then asked for the page that
    // runs the search.
    m_dialog->selectPage(project->pageId);
    if (ResourcePage* const page = m_dialog->selectedPage())
        page->findOrOpenLink(project->slug, url);
}

/// Opens `link` in the browser when the project is not found.
void ResourcePage::findOrOpenLink(const QString& slug, const QUrl& link)
{
    setSearchTerm(slug);
    triggerSearch();
    // Follows `triggerSearch`, which would discard the handler. The slug and the link are captured
    // as copies, since the references may be gone when the search ends.
    runAfterSearch([this, slug, link] {
        for (int row = 0; row < m_model->rowCount(); ++row) {
            const QModelIndex index = m_model->index(row);
            // Searches by words can return similar projects first, so the rows are compared by
            // their exact slug.
            if (m_model->packAt(index)->slug == slug) {
                m_ui->packView->setCurrentIndex(index);
                return;
            }
        }
        DesktopServices::openLink(link);
    });
}

void ResourcePage::openProject(const QVariant& projectId)
{
    // Hides what serves to find other projects, and leaves the description and the version box.
    for (QWidget* const widget :
         std::initializer_list<QWidget*>{m_ui->sortByBox, m_ui->searchEdit, m_ui->resourceFilterButton, m_ui->packView,
                                         m_ui->resourceSelectionButton})
        widget->hide();
    // The button has to exist before the project is shown, because `chooseVersion` enables it.
    addReinstallButtons();
    m_ui->versionSelectionBox->setFocus();

    const auto showProject = [this, id = projectId.toString()] {
        // An empty list gives an invalid index, for which `packAt` returns null, so the message
        // below covers that case too.
        const QModelIndex first = m_model->index(0);
        const auto found = m_model->packAt(first);
        // If the platform no longer has the project, it has searched for the id as a text.
        if (found && (found->projectId.toString() == id || found->slug == id))
            m_ui->packView->setCurrentIndex(first);
        else
            m_ui->packDescription->setHtml(tr("The resource was not found"));
    };
    // Without an id there is nothing to search for, so the outcome is shown right away.
    if (projectId.isNull()) {
        showProject();
        return;
    }
    setSearchTerm("#" + projectId.toString());
    triggerSearch();
    runAfterSearch(showProject);
}

void ResourcePage::addReinstallButtons()
{
    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    m_reinstallButton = buttons->button(QDialogButtonBox::Ok);
    m_reinstallButton->setText(tr("Reinstall"));
    m_reinstallButton->setShortcut(tr("Ctrl+Return"));
    m_reinstallButton->setDefault(true);
    // Stays disabled until `chooseVersion` gets a usable version, so the dialog can't be accepted
    // with this button while versions load.
    m_reinstallButton->setEnabled(false);
    QPushButton* const cancel = buttons->button(QDialogButtonBox::Cancel);
    cancel->setText(tr("Cancel"));
    // Otherwise Cancel would become the default button when it gets the focus, in place of
    // Reinstall.
    cancel->setAutoDefault(false);
    m_ui->gridLayout_4->addWidget(buttons, 1, 1, 1, 2);

    connect(m_reinstallButton, &QPushButton::clicked, this, [this] {
        // The download has to be added before the dialog is accepted.
        toggleChosenVersion();
        m_dialog->accept();
    });
    connect(cancel, &QPushButton::clicked, m_dialog, &ResourceDownloadDialog::reject);
}

} // namespace ResourceDownload
