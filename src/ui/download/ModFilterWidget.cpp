// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ModFilterWidget.h"

#include "core/AppServices.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "meta/Index.h"
#include "meta/VersionList.h"
#include "tasks/ConcurrentTask.h"
#include "ui/common/VersionProxyModel.h"
#include "ui_ModFilterWidget.h"

#include <QEvent>
#include <QSplitter>

namespace {

constexpr int maxCategoryWidth = 300; // names from the platform could make the panel too wide

/// Few mods are made for other loaders, and only Modrinth can filter by those.
constexpr auto commonLoaders = ModPlatform::NeoForge | ModPlatform::Forge | ModPlatform::Fabric | ModPlatform::Quilt;

} // namespace

std::unique_ptr<ModFilterWidget> ModFilterWidget::create(MinecraftInstance* instance, bool extended)
{
    // `std::make_unique` cannot call the private constructor, hence the plain `new`.
    return std::unique_ptr<ModFilterWidget>(new ModFilterWidget(instance, extended));
}

ModFilterWidget::ModFilterWidget(MinecraftInstance* instance, bool isExtended)
    : m_ui(std::make_unique<Ui::ModFilterWidget>()), m_versions(new VersionProxyModel(this))
{
    m_ui->setupUi(this);
    m_ui->loaders->offer(commonLoaders);
    m_ui->extendedModLoadersWidget->offer(~commonLoaders);
    translateLoaders();
    hide();
    m_ui->categoryGroup->hide();
    m_ui->hideInstalled->setVisible(instance);
    m_ui->environmentGroup->setVisible(instance && isExtended);
    m_ui->openSource->setVisible(isExtended);

    m_versions->setFilter(BaseVersionList::TypeRole, Filters::equals("release"));
    m_versions->setSourceModel(AppServices::instance()->metadataIndex()->get("net.minecraft").get());
    loadVersions();
    if (instance)
        initializeFilter(*instance);
    // Must come after `initializeFilter()`, which checks the instance's loaders. If one of them is
    // a rare loader, its boxes are shown at once, as a hidden box would limit the results unseen.
    // Otherwise they wait behind the "show more" button.
    const bool usesRareLoader = m_ui->extendedModLoadersWidget->chosen();
    m_ui->extendedModLoadersWidget->setVisible(isExtended && usesRareLoader);
    m_ui->showMoreButton->setVisible(isExtended && !usesRareLoader);
    if (isExtended)
        setUpMultiVersionBox();
    else
        setUpSingleVersionBox();
    // Connected last, so that nothing the setup does to these boxes can reach `change()` through
    // them.
    connectBoxes();
}

ModFilterWidget::~ModFilterWidget()
{
    // `m_versionsLoad` is null if the version list was already loaded whenever `loadVersions()`
    // ran.
    if (m_versionsLoad && m_versionsLoad->isRunning())
        m_versionsLoad->abort();
}

void ModFilterWidget::changeEvent(QEvent* event)
{
    QWidget::changeEvent(event);
    if (event->type() != QEvent::LanguageChange)
        return;
    m_ui->retranslateUi(this);
    translateLoaders();
    m_ui->versions->setDefaultText(tr("All Versions"));
    // Changes only the text of the first row. `applySelectedVersion()` recognises that row by its
    // data, "all", so a translation does not affect it.
    m_ui->version->setItemText(0, tr("All Versions"));
}

void ModFilterWidget::translateLoaders()
{
    for (ModLoaderBoxes* boxes : {m_ui->loaders, m_ui->extendedModLoadersWidget})
        boxes->retranslate("ModFilterWidget");
}

/// Loads the versions and categories again if that has failed.
void ModFilterWidget::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    // The box's enabled state doubles as the sign of a failed load: `loadVersions()` enables it,
    // and its failure handler disables it if there are no versions.
    if (!m_ui->versions->isEnabled())
        loadVersions();
    // A request that has succeeded must not start again, since `setCategories()` adds boxes
    // without removing earlier ones.
    if (m_categories && !m_categories->isRunning() && !m_categories->wasSuccessful())
        m_categories->start();
}

void ModFilterWidget::initializeFilter(MinecraftInstance& instance)
{
    // Written straight to the filter instead of through `change()`, so the instance's own values
    // do not count as a change by the player.
    m_filter->loaders = instance.modDownloadLoaders();
    for (ModLoaderBoxes* boxes : {m_ui->loaders, m_ui->extendedModLoadersWidget})
        boxes->choose(m_filter->loaders);
    m_filter->gameVersions = {Version(instance.getPackProfile()->getComponentVersion("net.minecraft"))};
}

void ModFilterWidget::placeIn(QSplitter* splitter, QAbstractButton* button, QWidget* previousTabStop)
{
    splitter->insertWidget(0, this);
    m_previousTabStop = previousTabStop;
    updateTabOrder();
    button->show();
    connect(button, &QAbstractButton::clicked, this, [this] { setVisible(isHidden()); });
}

/// Moves the panel's widgets in the tab order to behind `m_previousTabStop`, as they were created last.
void ModFilterWidget::updateTabOrder()
{
    QWidget* previousTabStop = m_previousTabStop;
    // Links each widget behind the one before it: with a previous stop A and widgets B and C, it
    // sets A to B, then B to C. Popups of combo boxes are windows of their own and are left out,
    // as a tab order works only within one window. Before `placeIn()`, or once the previous stop
    // is deleted, the pointer is null and nothing happens.
    for (QWidget* widget : findChildren<QWidget*>()) {
        if (previousTabStop && widget->focusPolicy() & Qt::TabFocus && widget->window() == window()) {
            setTabOrder(previousTabStop, widget);
            previousTabStop = widget;
        }
    }
}

/// Reads the cached version list at once, and updates it in the background. Without any list, the filter still contains
/// the instance's version.
void ModFilterWidget::loadVersions()
{
    const auto list = AppServices::instance()->metadataIndex()->get("net.minecraft");
    // Takes back what an earlier failure disabled, so the boxes are usable while the new attempt
    // runs.
    m_ui->versions->setEnabled(true);
    m_ui->showAllVersions->setEnabled(true);
    if (list->isLoaded())
        return;
    const Task::Ptr copy = list->loadTask(Net::Mode::Offline);
    const auto load = makeShared<SequentialTask>("Versions to filter by");
    load->addTask(copy);
    load->addTask(list->getLoadTask(false));
    // A failed update does not matter if the cached list has filled `m_versions`. The boxes are
    // disabled only when there is no row to choose from.
    connect(load.get(), &Task::failed, this, [this] {
        const bool areKnown = m_versions->rowCount() > 0;
        m_ui->versions->setEnabled(areKnown);
        m_ui->showAllVersions->setEnabled(areKnown);
    });
    // Keeps the task alive after this function returns, and lets the destructor abort it.
    m_versionsLoad = load;
    copy->start(); // reads the cached list at once, if there is one
    load->start();
}

void ModFilterWidget::setUpMultiVersionBox()
{
    m_ui->version->hide();
    QStringList chosen;
    for (const Version& version : std::as_const(m_filter->gameVersions))
        chosen.append(version.toString());
    // The instance's version is passed as checked text, because its row may not exist yet or may
    // be filtered out, as for a snapshot. This comes before the connection below, so it does not
    // alter the filter.
    m_ui->versions->setSourceModel(m_versions, chosen);
    m_ui->versions->setDefaultText(tr("All Versions"));
    connect(m_ui->versions, &CheckComboBox::checkedItemsChanged, this, [this](QStringList checked) {
        // The box reports texts in the order of checking. Sorting makes equal selections compare
        // equal in `change()`: 1.20 then 1.19 gives the same list as 1.19 then 1.20. The order is
        // that of text, so 1.9 comes after 1.20, and must not be taken for the order of release.
        checked.sort();
        change(&Filter::gameVersions, QList<Version>(checked.begin(), checked.end()));
    });
    connect(m_ui->showAllVersions, &QCheckBox::toggled, this, [this](bool isOn) {
        // The leading `::` is needed, as a plain `Filter` means `SearchFilter` inside this class.
        m_versions->setFilter(BaseVersionList::TypeRole, isOn ? ::Filter() : Filters::equals("release"));
    });
}

void ModFilterWidget::setUpSingleVersionBox()
{
    m_ui->versions->hide();
    m_ui->showAllVersions->hide();
    // The placeholder carries the instance's version to `fillVersionBox()`, which looks for it as
    // long as no row is selected. Without an instance it stays empty, and "All Versions" gets
    // selected.
    if (!m_filter->gameVersions.isEmpty())
        m_ui->version->setPlaceholderText(m_filter->gameVersions.first().toString());
    fillVersionBox();
    const auto list = AppServices::instance()->metadataIndex()->get("net.minecraft");
    // While the list has not been loaded, the filter keeps the version from `initializeFilter()`,
    // even though no row may be selected.
    if (list->status() != Meta::BaseEntity::LoadStatus::NotLoaded)
        applySelectedVersion(); // a snapshot is not listed, so nothing matches until the player chooses a version
    connect(m_ui->version, &QComboBox::currentIndexChanged, this, &ModFilterWidget::applySelectedVersion);
    connect(m_versions, &QAbstractItemModel::modelReset, this, &ModFilterWidget::fillVersionBox);
    connect(m_versions, &QAbstractItemModel::rowsInserted, this, &ModFilterWidget::fillVersionBox);
}

/// Fills the box again when the version list has changed, and keeps the player's choice.
void ModFilterWidget::fillVersionBox()
{
    QComboBox& box = *m_ui->version;
    // Must be read before `clear()`. For example, with the placeholder 1.20.1 and no versions yet,
    // `findText()` returns -1 and the placeholder stays visible. When the rows arrive, this runs
    // again, finds 1.20.1 and selects it.
    const QString chosen = box.currentIndex() < 0 ? box.placeholderText() : box.currentText();
    {
        // Clearing and filling can move the current index. Without the blocker, each move would
        // call `applySelectedVersion()` and could trigger a search for a version nobody chose.
        const QSignalBlocker blocker(box);
        box.clear();
        box.addItem(tr("All Versions"), "all");
        for (int row = 0; row < m_versions->rowCount(); ++row)
            box.addItem(m_versions->index(row, 0).data(BaseVersionList::VersionIdRole).toString());
        box.setCurrentIndex(chosen.isEmpty() ? 0 : box.findText(chosen, Qt::MatchExactly | Qt::MatchCaseSensitive));
    }
    // The blocker has also silenced the final selection, so it is applied by hand. At index -1 the
    // filter keeps its versions.
    if (box.currentIndex() >= 0)
        applySelectedVersion();
}

void ModFilterWidget::applySelectedVersion()
{
    // Only the "All Versions" row has this data. It becomes an empty list, which stands for no
    // limit on the version.
    const bool isAny = m_ui->version->currentData() == "all";
    change(&Filter::gameVersions, isAny ? QList<Version>() : QList{Version(m_ui->version->currentText())});
}

void ModFilterWidget::connectBoxes()
{
    for (const ModLoaderBoxes* boxes : {m_ui->loaders, m_ui->extendedModLoadersWidget}) {
        connect(boxes, &ModLoaderBoxes::changed, this, [this] {
            // Each group knows only the loaders it offers, so a change in either one rebuilds the
            // union of both.
            change(&Filter::loaders, m_ui->loaders->chosen() | m_ui->extendedModLoadersWidget->chosen());
        });
    }
    connect(m_ui->showMoreButton, &QPushButton::clicked, this, [this] {
        m_ui->showMoreButton->hide();
        m_ui->extendedModLoadersWidget->show();
    });
    for (const QCheckBox* box : {m_ui->clientSide, m_ui->serverSide}) {
        connect(box, &QCheckBox::toggled, this, [this] {
            // The client counts 1 and the server 2, so the sum is 0 for neither and 3 for both.
            // The cast depends on `Side` using the same values.
            const int sides = int(m_ui->clientSide->isChecked()) + 2 * int(m_ui->serverSide->isChecked());
            change(&Filter::side, ModPlatform::Side(sides));
        });
    }
    connect(m_ui->hideInstalled, &QCheckBox::toggled, this,
            [this](bool isOn) { change(&Filter::hideInstalled, isOn); });
    connect(m_ui->openSource, &QCheckBox::toggled, this, [this](bool isOn) { change(&Filter::openSourceOnly, isOn); });
    for (const QCheckBox* box : {m_ui->releaseCb, m_ui->betaCb, m_ui->alphaCb, m_ui->unknownCb})
        connect(box, &QCheckBox::toggled, this, [this] { change(&Filter::releaseTypes, chosenReleaseTypes()); });
}

std::shared_ptr<const ModFilterWidget::Filter> ModFilterWidget::getFilter()
{
    m_isChanged = false;
    return m_filter;
}

void ModFilterWidget::loadCategories(const Net::JsonRequest::Ptr& request, CategoryReader* reader)
{
    // Kept so that `showEvent()` can start the same request again. The connection below stays in
    // place, so a later success fills in the categories too.
    m_categories = request;
    m_categories->setAskRetry(false);
    connect(m_categories.get(), &Task::succeeded, this,
            [this, reader] { setCategories(reader(m_categories->answer())); });
    m_categories->start();
}

void ModFilterWidget::setCategories(const QList<ModPlatform::Category>& categories)
{
    m_ui->categoryGroup->setVisible(!categories.isEmpty());
    for (const auto& [name, id] : categories) {
        // A single "&" in a check box's text would mark a shortcut key, so it is doubled to be
        // shown as is. Dashes become spaces: "world-gen" turns into "world gen", which the font
        // below displays with capitals without altering the text.
        auto* box = new QCheckBox(QString(name).replace('-', ' ').replace('&', "&&"), m_ui->categoryGroup);
        QFont font = box->font();
        font.setCapitalization(QFont::Capitalize);
        box->setFont(font);
        box->setMaximumWidth(maxCategoryWidth);
        m_ui->categoryGroup->layout()->addWidget(box);
        connect(box, &QCheckBox::toggled, this, [this, id = id](bool isOn) {
            // Works on a copy, because `change()` compares the new value with the stored one.
            // Editing the filter in place would leave no difference to detect, and no signal.
            QStringList ids = m_filter->categoryIds;
            if (isOn)
                ids.append(id);
            else
                ids.removeOne(id);
            change(&Filter::categoryIds, ids);
        });
    }
    // The new boxes were created last, so they would otherwise come at the end of the window's tab
    // order.
    updateTabOrder();
}

QList<ModPlatform::IndexedVersionType> ModFilterWidget::chosenReleaseTypes() const
{
    using Type = ModPlatform::IndexedVersionType;
    QList<Type> types;
    // The list follows this table and not the order of clicking, so equal choices give equal
    // lists. With no box checked it is empty.
    for (const auto& [box, type] : {std::pair(m_ui->releaseCb, Type::Release),
                                    {m_ui->betaCb, Type::Beta},
                                    {m_ui->alphaCb, Type::Alpha},
                                    {m_ui->unknownCb, Type::Unknown}}) {
        if (box->isChecked())
            types.append(type);
    }
    return types;
}

// The path by which the player's input reaches the filter. `field` points to the member to set,
// and an equal value is dropped, so refilling a box with the same choice does not start another
// search.
template <typename T>
void ModFilterWidget::change(T Filter::* field, const T& value)
{
    if ((*m_filter).*field == value)
        return;
    (*m_filter).*field = value;
    // Set before the signal, as a slot may ask `changeMark()` at once.
    m_isChanged = true;
    emit filterChanged();
}
