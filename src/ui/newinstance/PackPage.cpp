// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/PackPage.h"
#include "ui_PackPage.h"

#include "core/InheritedText.h"
#include "core/StringUtils.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/PlainToolTips.h"
#include "ui/download/ProjectItemDelegate.h"
#include "ui/newinstance/NewInstanceDialog.h"
#include "ui/newinstance/PackFilterModel.h"

// Carries the player's input from the search field to a suggestion in the dialog. A new text
// clears the choice and goes to `search`, and a chosen row goes through `choose` to `showPack`,
// whose results come back through `setDescription` and `setVersions`. The current entry of the
// version box then decides in `suggestCurrent` whether the dialog gets a task. `m_choiceCount`
// numbers the choices, so that late answers can be told apart. A derived class has to set a list
// before the page is opened.
PackPage::PackPage(NewInstanceDialog* dialog, QWidget* parent)
    : QWidget(parent), m_dialog(dialog), m_ui(std::make_unique<Ui::PackPage>())
{
    m_ui->setupUi(this);
    m_ui->packView->setItemDelegate(new ProjectItemDelegate(this));
    PlainToolTips::installOn(m_ui->packView);
    m_ui->sortByBox->hide();
    connect(m_ui->searchEdit, &QLineEdit::returnPressed, this, &PackPage::loadMissingAndSearch);
    connect(m_ui->searchEdit, &SearchField::searchWanted, this, [this] {
        if (m_searched != getSerachTerm()) // a pause alone does not retry a failed search
            startSearch();
    });
    // A click on the row that is already current emits no `currentChanged`, so a retry needs this
    // signal.
    connect(m_ui->packView, &QListView::clicked, this, &PackPage::retryFailedPack);
    connect(m_ui->versionSelectionBox, &QComboBox::currentIndexChanged, this, &PackPage::suggestCurrent);
    connect(dialog, &NewInstanceDialog::iconPicked, this, [this] { m_isIconPicked = true; });
}

PackPage::~PackPage() = default;

void PackPage::setFilter(PackFilterModel* filter)
{
    m_filter = filter;
    setModel(filter);
    m_ui->sortByBox->show();
    m_ui->sortByBox->addItems(filter->getAvailableSortings());
    m_ui->sortByBox->setCurrentText(filter->translateCurrentSorting());
    // Connected after the box is filled, as adding the first item changes its text and would
    // replace the sort order of the filter.
    connect(m_ui->sortByBox, &QComboBox::currentTextChanged, filter, &PackFilterModel::setSorting);
    connect(m_ui->sortByBox, &QComboBox::currentTextChanged, this, [this] { m_ui->packView->scrollTo(chosenPack()); });
    connect(m_ui->searchEdit, &QLineEdit::textChanged, this, &PackPage::startSearch); // a filter needs no pause
}

void PackPage::setList(PackListModel* list)
{
    // A replaced list may still be loading, and must no longer update the bar of the list now
    // shown.
    if (m_list)
        disconnect(m_list, &PackListModel::loadingChanged, this, &PackPage::updateProgressBar);
    m_list = list;
    // The view keeps the filter as its model, so the connections of `setModel` are made once,
    // however often the list changes.
    if (m_filter)
        m_filter->setSourceModel(list);
    else
        setModel(list);
    m_ui->packDescription->setMetaEntry(list->iconCacheBase());
    connect(list, &PackListModel::loadingChanged, this, &PackPage::updateProgressBar);
    updateProgressBar();
}

void PackPage::setModel(QAbstractItemModel* model)
{
    m_ui->packView->setModel(model);
    // Connected before `choose`, since slots run in the order of connection and `choose` can lead
    // to `suggestIcon`, which reads this flag.
    connect(m_ui->packView->selectionModel(), &QItemSelectionModel::currentChanged, this,
            [this] { m_isIconPicked = false; });
    connect(m_ui->packView->selectionModel(), &QItemSelectionModel::currentChanged, this, &PackPage::choose);
    connect(model, &QAbstractItemModel::modelReset, this, [this] { choose({}); }); // a reset emits no `currentChanged`
    // A logo file can become known after its pack was chosen, and the changed row is then the cue
    // to suggest it.
    connect(model, &QAbstractItemModel::dataChanged, this, &PackPage::suggestIcon);
}

void PackPage::openedImpl()
{
    retranslate();
    loadMissingAndSearch();
    m_lacksIcon = true; // the dialog has dropped the suggested icon
    suggestCurrent();
}

/// Loads only what has failed, or was never requested.
void PackPage::loadMissingAndSearch()
{
    m_list->load();
    retryFailedPack();
    startSearch();
}

void PackPage::retranslate()
{
    m_ui->noteLabel->setText(note());
    m_ui->noteLabel->setVisible(!note().isEmpty());
    m_ui->filterButton->setText(translated("Filter options"));
    m_ui->searchEdit->setPlaceholderText(translated("Search and filter..."));
    m_ui->label->setText(translated("Version selected:"));
    explainEmptyList();
}

QString PackPage::translated(const char* text) const
{
    return inheritedText(text, metaObject());
}

void PackPage::setSearchTerm(const QString& term)
{
    m_ui->searchEdit->setText(term);
}

QString PackPage::getSerachTerm() const
{
    return m_ui->searchEdit->text();
}

void PackPage::startSearch()
{
    const QString text = getSerachTerm();
    // `m_searched` holds no value before the first search, so even an empty text counts as new
    // then. A retry with the same text keeps the choice.
    if (m_searched != text) // otherwise the view selects the next row when the chosen one is filtered out
        clearChoice();
    m_searched = text;
    search(text);
    updateProgressBar();
}

void PackPage::search(const QString& text)
{
    m_filter->setSearchTerm(text);
}

void PackPage::clearChoice()
{
    m_ui->packView->setCurrentIndex({});
}

QModelIndex PackPage::chosenPack() const
{
    return m_ui->packView->currentIndex();
}

void PackPage::choose(const QModelIndex& row)
{
    // Invalidates answers and scheduled requests of the earlier choice, even when the same pack is
    // chosen again for a retry.
    ++m_choiceCount;
    m_hasPackFailed = false;
    m_lacksIcon = true;
    m_ui->packDescription->setHtml({});
    {
        // Clearing the box would otherwise call `suggestCurrent` through its signal. The call
        // below does it once, when everything is reset.
        const QSignalBlocker blocker(m_ui->versionSelectionBox);
        m_ui->versionSelectionBox->clear();
        m_ui->versionSelectionBox->setPlaceholderText({});
    }
    // The box is empty now, so this withdraws the old suggestion. It must precede `showPack`,
    // which may set versions at once.
    suggestCurrent();
    if (!row.isValid())
        return;
    // Qt does not select a row that became current because the list got the focus.
    m_ui->packView->selectionModel()->select(row, QItemSelectionModel::ClearAndSelect);
    showPack(row);
}

void PackPage::reportFailure(const QString& reason)
{
    // The failure is recorded even while the page is closed. No message appears then, but opening
    // the page tries the pack again.
    if (!std::exchange(m_hasPackFailed, true) && isOpen)
        showError(reason);
}

/// Shows one message box at a time, as without a network every pack fails as soon as it is chosen.
void PackPage::showError(const QString& text)
{
    // The pointer becomes null when the box is deleted, so a closed message does not block the
    // next one.
    if (m_error && m_error->isVisible())
        return;
    m_error = CustomMessageBox::plain(this, translated("Error"), text, QMessageBox::Critical);
    m_error->show();
}

void PackPage::retryFailedPack()
{
    if (m_hasPackFailed)
        choose(chosenPack());
}

void PackPage::setDescription(const QString& html)
{
    m_ui->packDescription->setHtml(StringUtils::htmlListPatch(html));
}

void PackPage::setVersions(const QList<Version>& versions, int chosen)
{
    VersionBox* const box = m_ui->versionSelectionBox;
    box->setVersions(chosenPack().data(TitleRole).toString(), versions, translated("No version is available!"));
    if (chosen > 0) {
        // `suggestCurrent` runs below for the final index, so the signal would only create a
        // second task.
        const QSignalBlocker blocker(box);
        box->setCurrentIndex(chosen);
    }
    suggestCurrent();
}

void PackPage::suggestCurrent()
{
    // While the page is closed, the suggestion in the dialog may belong to another page.
    // `openedImpl` catches up later.
    if (!isOpen)
        return;
    const QVariant version = m_ui->versionSelectionBox->currentData();
    // An empty version box has no valid data, which is the case while versions are loading, so OK
    // is disabled meanwhile.
    if (!version.isValid()) {
        m_dialog->setSuggestedPack();
        return;
    }
    auto [name, task] = suggest(version);
    m_dialog->setSuggestedPack(chosenPack().data(TitleRole).toString(), name, std::move(task));
    suggestIcon();
}

/// Suggests the logo once for each chosen pack, and not if the player has picked an icon while the logo was loading.
void PackPage::suggestIcon()
{
    if (!isOpen || !m_lacksIcon || m_isIconPicked || !m_ui->versionSelectionBox->currentData().isValid())
        return;
    const QString logo = chosenPack().data(LogoFileRole).toString();
    // Without a logo file the flag stays set and the next `dataChanged` tries again. With one it
    // is cleared, so later changes to rows suggest nothing more.
    m_lacksIcon = logo.isEmpty();
    if (!m_lacksIcon)
        m_dialog->setSuggestedIconFromFile(logo, iconName(chosenPack()));
}

/// Shows the bar only while the list is empty, as it would move the rows that the player looks at.
void PackPage::updateProgressBar()
{
    // Counts the rows of the view's model, so the bar also shows when a filter hides every row
    // loaded so far.
    m_ui->progressBar->setVisible(m_list->isLoading() && m_ui->packView->model()->rowCount() == 0);
    explainEmptyList();
}

void PackPage::explainEmptyList()
{
    // `retranslate` also leads here, possibly before a list is set.
    if (!m_list)
        return;
    QString text;
    // A problem takes precedence over loading and over the text for an empty result, so that a
    // failed request is not shown as a search without matches.
    if (!m_list->problem().isEmpty()) {
        const QString failure = translated("A network error occurred. Could not load modpacks.");
        text = StringUtils::withReason(failure, m_list->problem());
    } else if (m_list->isLoading()) {
        text = m_list->notice();
    } else {
        text = tr("No modpacks were found.");
    }
    m_ui->packView->setEmptyText(text);
}
