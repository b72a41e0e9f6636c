// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/LegacyFtbPage.h"
#include "ui_PackPage.h"

#include "core/AppServices.h"
#include "modpacks/LegacyFtbPackInstallTask.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/InputDialogs.h"
#include "ui/newinstance/LegacyFtbListModel.h"

#include <QApplication>

namespace LegacyFTB {

namespace {

// Shows the old FTB service's packs in three tabs and offers the chosen pack for installation.
// Switching tabs puts another list model behind the same filter and view, so choosing, describing
// and suggesting work alike for all three. The private tab adds buttons to enter a code or remove
// a pack. When its codes fail to load, the page asks whether to remove them. Several methods open
// questions during which the page can be deleted, so they check a guarded pointer before using
// members again.
QString describe(const Modpack& pack)
{
    QString mods;
    for (const QString& mod : pack.mods.split(';', Qt::SkipEmptyParts))
        mods += "<li>" + mod.toHtmlEscaped() + "</li>";
    return QString("Pack by <b>%1</b><br>Minecraft %2<br><br>%3<ul>%4</ul>")
        .arg(pack.author.toHtmlEscaped(), pack.mcVersion.toHtmlEscaped(), pack.description, mods);
}

} // namespace

Page::Page(NewInstanceDialog* dialog, QWidget* parent)
    : PackPage(dialog, parent), m_shownPacks(new FilterModel(this)), m_privateList(new PrivateListModel(this))
{
    // Both public lists share this task, as its answer contains the packs of both.
    const auto fetchTask = std::make_shared<PackFetchTask>(AppServices::instance()->network());
    // The order has to match the tabs: `showTab` uses a tab's number as the index, and
    // `retranslate` names the tabs 0, 1 and 2.
    m_lists = {new PublicListModel(fetchTask, PackType::Public, this),
               new PublicListModel(fetchTask, PackType::ThirdParty, this), m_privateList};
    setFilter(m_shownPacks);
    for (int tab = 0; tab < m_lists.size(); ++tab)
        m_ui->tabBar->addTab({});
    m_ui->tabBar->show();
    // Called directly, as adding the first tab already made it current, before the signal below
    // was connected.
    showTab(0);
    connect(m_ui->tabBar, &QTabBar::currentChanged, this, &Page::showTab);
    connect(m_ui->addPackBtn, &QPushButton::clicked, this, &Page::addPack);
    connect(m_ui->removePackBtn, &QPushButton::clicked, this, &Page::removePack);
    connect(m_ui->packView->selectionModel(), &QItemSelectionModel::currentChanged, m_ui->removePackBtn,
            [this](const QModelIndex& row) { m_ui->removePackBtn->setEnabled(row.isValid()); });
    // Queued, as the page can be deleted while its question is open.
    connect(m_privateList, &PrivateListModel::loadingChanged, this, &Page::offerToRemoveCodes, Qt::QueuedConnection);
    // Codes may fail while another tab is shown. The question is then made up for when the player
    // switches to the private tab.
    connect(m_ui->tabBar, &QTabBar::currentChanged, this, &Page::offerToRemoveCodes, Qt::QueuedConnection);
}

void Page::retranslate()
{
    PackPage::retranslate();
    m_ui->tabBar->setTabText(0, tr("Public"));
    m_ui->tabBar->setTabText(1, tr("3rd Party"));
    m_ui->tabBar->setTabText(2, tr("Private"));
    m_ui->addPackBtn->setText(tr("Add pack"));
    m_ui->removePackBtn->setText(tr("Remove selected pack"));
}

void Page::openedImpl()
{
    // Loads all lists and not just the one shown, so failed codes are known early.
    for (ListModel* list : std::as_const(m_lists))
        list->load();
    PackPage::openedImpl();
}

void Page::showTab(int tab)
{
    setList(m_lists.at(tab));
    const bool isPrivate = m_lists.at(tab) == m_privateList;
    m_ui->addPackBtn->setVisible(isPrivate);
    m_ui->removePackBtn->setVisible(isPrivate);
    // The newly shown list has no chosen row yet. Choosing one enables the button through
    // `currentChanged`.
    m_ui->removePackBtn->setEnabled(false);
}

void Page::showPack(const QModelIndex& row)
{
    const auto pack = packOf<Modpack>(row);
    setDescription(describe(pack));
    QStringList names = pack.oldVersions;
    // The current version may already be among the old ones. With 1.0 and 1.1 as old versions, a
    // current 1.2 is added at the end, while a current 1.1 changes nothing.
    if (!pack.currentVersion.isEmpty() && !names.contains(pack.currentVersion))
        names.append(pack.currentVersion);
    QList<Version> versions;
    for (const QString& name : std::as_const(names))
        versions.append({name, name});
    setVersions(versions);
}

PackPage::Suggestion Page::suggest(const QVariant& versionId)
{
    // `showPack` uses the name of a version as its id.
    const QString version = versionId.toString();
    return {version, std::make_unique<PackInstallTask>(AppServices::instance()->network(),
                                                       packOf<Modpack>(chosenPack()), version)};
}

QString Page::iconName(const QModelIndex& row) const
{
    const auto logo = packOf<Modpack>(row).logo;
    // Avoids a doubled prefix: `FTBSky.png` stays as it is, while `sky.png` becomes `ftb_sky.png`.
    return logo.startsWith("ftb", Qt::CaseInsensitive) ? logo : "ftb_" + logo;
}

void Page::addPack()
{
    const QPointer page(this);
    const auto code = InputDialogs::getText(this, tr("Add FTB pack"), tr("Enter pack code:"));
    // `page` comes first, as `m_privateList` must not be touched once the page is gone. A
    // cancelled dialog gives no code, and an empty one is ignored.
    if (page && code && !code->isEmpty())
        m_privateList->addCode(*code);
}

void Page::removePack()
{
    const QPointer page(this);
    // The view's rows follow the filter's order, while `remove` needs the row in the list. The
    // index is persistent because packs can arrive while the question is open, which may move the
    // row.
    const QPersistentModelIndex row = m_shownPacks->mapToSource(chosenPack());
    const QString question = tr("Are you sure you want to remove pack %1?").arg(row.data().toString());
    // The row is checked before asking, as nothing may be chosen, and again afterwards, as it may
    // have vanished meanwhile.
    if (!row.isValid() || !CustomMessageBox::confirm(this, tr("Remove pack"), question) || !page || !row.isValid())
        return;
    clearChoice(); // otherwise the view selects the next row
    m_privateList->remove(row.row());
}

/// Only asks while private packs are shown. Otherwise a key typed into another field could answer the question.
void Page::offerToRemoveCodes()
{
    const QWidget* asking = QApplication::activeModalWidget();
    // The button is hidden on the other tabs and while the page itself is hidden. A modal window
    // other than the page's own means another question is open. While loading, more codes could
    // still fail, so one question later covers them all.
    if (!m_ui->addPackBtn->isVisible() || m_privateList->isLoading() || (asking && asking != window()))
        return;
    // Marks the codes as reported, so it has to follow the checks above. Otherwise codes would be
    // used up without the player being asked.
    const QStringList codes = m_privateList->takeUnreportedFailedCodes();
    if (codes.isEmpty())
        return;
    const QPointer page(this);
    const QString question =
        codes.size() == 1
            ? tr("Failed to download pack information for code %1.\nShould it be removed now?").arg(codes.first())
            : tr("Failed to download pack information for these codes:\n%1\n\n%2\nShould they be removed now?")
                  .arg(codes.join('\n'), m_privateList->problem());
    if (!CustomMessageBox::confirm(this, tr("FTB private packs"), question) || !page)
        return;
    for (const QString& code : codes)
        m_privateList->removeCode(code);
}

} // namespace LegacyFTB
