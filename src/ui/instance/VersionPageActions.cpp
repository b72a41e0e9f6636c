// SPDX-License-Identifier: GPL-3.0-or-later
// The actions of `VersionPage`. The list may change while a question is open, so components are found again by uid.
#include "core/AppServices.h"
#include "core/DesktopServices.h"
#include "core/SettingsObject.h"
#include "game/MinecraftInstance.h"
#include "game/MinecraftLoadAndCheck.h"
#include "game/PackProfile.h"
#include "meta/VersionList.h"
#include "tasks/ConcurrentTask.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/FileDialogs.h"
#include "ui/common/ProgressDialog.h"
#include "ui/common/VersionSelectDialog.h"
#include "ui/instance/ComponentVersion.h"
#include "ui/instance/InstallLoaderDialog.h"
#include "ui/instance/NewComponentDialog.h"
#include "ui/instance/VersionPage.h"
#include "ui_VersionPage.h"

#include <QPointer>

namespace {

// The uid of the game's own component. The recommended LWJGL version, the version filter and the
// reset of Java all go by it.
const QString gameUid = "net.minecraft";

/// Marks the LWJGL version that the game was made for as recommended.
void recommendForGame(Meta::VersionList& versions, const PackProfile& components)
{
    // Comes before the early returns, so that marks from an earlier call are gone even when
    // nothing is recommended this time.
    versions.clearExternalRecommends();
    const QString uid = versions.uid();
    const ComponentPtr game = components.getComponent(gameUid);
    if (!game || (uid != "org.lwjgl" && uid != "org.lwjgl3"))
        return;
    // The game's component lists what it requires. Without an entry for this uid there is nothing
    // to recommend.
    const Meta::Require* requirement = Meta::findRequirement(game->data().cachedRequires, uid);
    if (!requirement)
        return;
    // An exact requirement wins over a suggestion: with equals "3.3.1" and suggests "3.2.2" the
    // result is 3.3.1, and with an empty equals it is 3.2.2. If both are empty, no version is
    // marked.
    const QString& version = requirement->equals.isEmpty() ? requirement->suggests : requirement->equals;
    if (!version.isEmpty())
        versions.addExternalRecommends({version});
}

// All file dialogs of this page get the folder for mods from the settings, and differ in purpose,
// caption and filter.
FileDialogs::Options fileDialogOptions(QWidget* parent, const QString& purpose, const QString& caption,
                                       const QString& filter)
{
    return {.parent = parent,
            .purpose = purpose,
            .caption = caption,
            .filter = filter,
            .folder = AppServices::instance()->settings()->get("CentralModsDir").toString()};
}

} // namespace

// Needs the built form, as the actions belong to it. The handlers take no arguments, so the
// checked state that triggered() carries is dropped.
void VersionPage::connectActions()
{
    using Page = VersionPage;
    const std::pair<QAction*, void (Page::*)()> handlers[] = {
        {m_ui->actionChange_version, &Page::on_actionChange_version_triggered},
        {m_ui->actionMove_up, &Page::on_actionMove_up_triggered},
        {m_ui->actionMove_down, &Page::on_actionMove_down_triggered},
        {m_ui->actionRemove, &Page::on_actionRemove_triggered},
        {m_ui->actionCustomize, &Page::on_actionCustomize_triggered},
        {m_ui->actionEdit, &Page::on_actionEdit_triggered},
        {m_ui->actionRevert, &Page::on_actionRevert_triggered},
        {m_ui->actionInstall_Loader, &Page::on_actionInstall_Loader_triggered},
        {m_ui->actionAdd_to_Minecraft_jar, &Page::on_actionAdd_to_Minecraft_jar_triggered},
        {m_ui->actionReplace_Minecraft_jar, &Page::on_actionReplace_Minecraft_jar_triggered},
        {m_ui->actionAdd_Agents, &Page::on_actionAdd_Agents_triggered},
        {m_ui->actionAdd_Empty, &Page::on_actionAdd_Empty_triggered},
        {m_ui->actionImport_Components, &Page::on_actionImport_Components_triggered},
        {m_ui->actionReload, &Page::reloadPackProfile},
        {m_ui->actionDownload_All, &Page::on_actionDownload_All_triggered},
    };
    for (const auto& [action, handler] : handlers)
        connect(action, &QAction::triggered, this, handler);
    // These two are lambdas because they pass arguments and need no method of their own.
    connect(m_ui->actionMinecraftFolder, &QAction::triggered, this,
            [this] { DesktopServices::openPath(m_instance->gameRoot(), true); });
    connect(m_ui->actionLibrariesFolder, &QAction::triggered, this,
            [this] { DesktopServices::openPath(m_instance->getLocalLibraryPath(), true); });
}

void VersionPage::on_actionChange_version_triggered()
{
    const ComponentPtr component = current();
    // Null both without a selected component and for one that has no list of versions. Neither
    // case opens the dialog.
    const auto versions = component ? component->getVersionList() : nullptr;
    if (!versions)
        return;
    const QString uid = component->getID();
    // Has to run before the dialog is shown, as it changes the marks in the list that the dialog
    // displays.
    recommendForGame(*versions, *m_profile);

    VersionSelectDialog dialog(versions.get(), tr("Change %1 version").arg(component->getName()), this);
    // Only these two components get their own texts for an empty or failed list. Others keep those
    // of the dialog.
    if (uid == "net.fabricmc.intermediary" || uid == "org.quiltmc.hashed") {
        dialog.setEmptyString(tr("No intermediary mappings versions are currently available."));
        dialog.setEmptyErrorString(tr("Couldn't load or download the intermediary mappings version lists!"));
    }
    // Filters by the version of the game in this profile, so that versions made for it are offered
    // when there are any.
    dialog.setExactIfPresentFilter(BaseVersionList::ParentGameVersionRole, m_profile->getComponentVersion(gameUid));
    dialog.setCurrentVersion(component->getVersion());
    if (dialog.exec() != QDialog::Accepted)
        return;
    const BaseVersion::Ptr version = dialog.selectedVersion();
    // Accepting without a chosen version, or after the component has disappeared from the profile,
    // changes nothing.
    if (!version || !m_profile->getComponent(uid))
        return;

    qDebug() << "Change" << uid << "to" << version->descriptor();
    // The Java choice is reset only if the change succeeded and concerned the game itself, because
    // different game versions can need different Java versions. The order matters: the change has
    // to run for every component, so it stands before the comparison.
    if (changeComponentVersion(this, m_profile, uid, version->descriptor()) && uid == gameUid)
        m_instance->resetAutomaticJava();
}

void VersionPage::on_actionMove_up_triggered()
{
    // There is no check of the row here. updateButtons enables the action only while the selected
    // component can be moved. The row is read again for scrolling, as the first value is the old
    // position.
    m_profile->move(currentRow(), PackProfile::MoveUp);
    m_ui->packageView->scrollTo(indexInView(currentRow()));
}

void VersionPage::on_actionMove_down_triggered()
{
    m_profile->move(currentRow(), PackProfile::MoveDown);
    m_ui->packageView->scrollTo(indexInView(currentRow()));
}

void VersionPage::on_actionRemove_triggered()
{
    const ComponentPtr component = current();
    // The same condition as for the button in updateButtons, so a component that the page selected
    // by itself is not removed.
    if (!component || !isComponentSelected())
        return;
    const QString uid = component->getID();
    const QString question = tr("You are about to remove \"%1\".\nThis is permanent and will completely remove the "
                                "custom component.\n\nAre you sure?");
    // Only custom components need a confirmation, as their removal is permanent. Others are
    // removed without a question.
    if (component->isCustom() && !CustomMessageBox::confirm(this, tr("Confirm Removal"),
                                                            question.arg(component->getName()), QMessageBox::Warning))
        return;
    if (!m_profile->getComponent(uid))
        return;
    if (!m_profile->remove(uid))
        showFailure(tr("Couldn't remove file"));
    // Also runs after a failed removal, so that the list shows what is really stored.
    reloadPackProfile();
}

void VersionPage::on_actionCustomize_triggered()
{
    const ComponentPtr component = current();
    // A component without a version file is passed over silently. No dialog opens before
    // customize(), so the current row still belongs to this component.
    if (component && component->getVersionFile() && !m_profile->customize(currentRow()))
        showFailure(tr("Couldn't customize \"%1\".").arg(component->getName()));
}

void VersionPage::on_actionEdit_triggered()
{
    const ComponentPtr component = current();
    if (!component)
        return;
    const QString path = component->getFilename();
    // A missing file is only logged. The player sees no message.
    if (QFileInfo::exists(path))
        AppServices::instance()->openJsonEditor(path);
    else
        qWarning() << "File" << path << "can't be opened for editing, doesn't exist!";
}

void VersionPage::on_actionRevert_triggered()
{
    const ComponentPtr component = current();
    if (!component)
        return;
    const QString uid = component->getID();
    const QString name = component->getName();
    // The question has to come first: the second test is there to notice a component that
    // disappeared while it was open.
    if (!confirmReversion(this, name) || !m_profile->getComponent(uid))
        return;
    // The row is looked up from the uid after the question, since the selection and the order may
    // have changed meanwhile.
    if (!m_profile->revertToBase(rowOf(uid)))
        showFailure(tr("Couldn't revert \"%1\".").arg(name));
    m_profile->resolve(Net::Mode::Online); // the original version file may have to be downloaded
}

void VersionPage::on_actionInstall_Loader_triggered()
{
    InstallLoaderDialog(m_profile, {}, this).exec();
}

void VersionPage::on_actionAdd_to_Minecraft_jar_triggered()
{
    const QStringList files = FileDialogs::chooseFiles(
        fileDialogOptions(this, "jarmod", tr("Select jar mods"), tr("Minecraft.jar mods") + " (*.zip *.jar)"));
    // An empty list means that the player cancelled, so the profile is neither changed nor
    // reloaded.
    if (!files.isEmpty())
        reloadAfterAddingFiles(m_profile->installJarMods(files));
}

void VersionPage::on_actionReplace_Minecraft_jar_triggered()
{
    const QString file = FileDialogs::chooseFile(
        fileDialogOptions(this, "jar", tr("Select jar"), tr("Minecraft.jar replacement") + " (*.jar)"));
    if (!file.isEmpty())
        reloadAfterAddingFiles(m_profile->installCustomJar(file));
}

void VersionPage::on_actionAdd_Agents_triggered()
{
    const QStringList files =
        FileDialogs::chooseFiles(fileDialogOptions(this, "agent", tr("Select agents"), tr("Java agents") + " (*.jar)"));
    if (!files.isEmpty())
        reloadAfterAddingFiles(m_profile->installAgents(files));
}

// Shared end of adding jar mods, a replacement jar and agents. A false value does not mean that
// nothing was added, so the list is reloaded in either case.
void VersionPage::reloadAfterAddingFiles(bool isComplete)
{
    if (!isComplete)
        showFailure(tr("Some files could not be added. Check logs for details"));
    reloadPackProfile(); // a new jar may have replaced a listed one
}

void VersionPage::on_actionImport_Components_triggered()
{
    const QStringList files = FileDialogs::chooseFiles(
        fileDialogOptions(this, "component", tr("Select components"), tr("Components") + " (*.json)"));
    if (files.isEmpty())
        return;
    // As with jars, some files may have been imported despite the error, so the reload below does
    // not depend on the result.
    if (!m_profile->installComponents(files))
        CustomMessageBox::showError(this, tr("Failed to import components"),
                                    tr("Some components could not be imported. Check logs for details"));
    reloadPackProfile(); // the new components may need others
}

void VersionPage::on_actionAdd_Empty_triggered()
{
    // Gives the dialog the uids already in use, as each component is found by its uid and two with
    // the same one could not be told apart.
    QStringList taken;
    for (const ComponentPtr& component : m_profile->components())
        taken.append(component->getID());
    NewComponentDialog dialog({}, {}, this);
    dialog.setBlacklist(taken);
    if (dialog.exec() != QDialog::Accepted)
        return;
    qDebug() << "name:" << dialog.name();
    qDebug() << "uid:" << dialog.uid();
    // The uid is tested again because a component may have been added while the dialog was open.
    // In that case installEmpty is not called, and the same error is shown as when it fails.
    if (m_profile->getComponent(dialog.uid()) || !m_profile->installEmpty(dialog.uid(), dialog.name()))
        showFailure(tr("Couldn't add the component \"%1\".").arg(dialog.name()));
}

void VersionPage::on_actionDownload_All_triggered()
{
    const auto updates = m_instance->createUpdateTask();
    // Without update tasks there is nothing to download, so no progress dialog appears.
    if (updates.isEmpty())
        return;
    const auto download = makeShared<SequentialTask>(QString());
    // Has to be the first task. The sequence runs in the order of adding, and the updates depend
    // on the files that this one determines.
    download->addTask(makeShared<MinecraftLoadAndCheck>(m_instance, Net::Mode::Online)); // determines the files
    for (const Task::Ptr& update : updates)
        download->addTask(update);
    connect(download.get(), &Task::failed, this, &VersionPage::onGameUpdateError);
    // A weak reference for the destructor, which aborts the download if the page goes away. The
    // local shared pointer is what keeps the task alive until this method returns.
    m_download = download.get();

    const QPointer<VersionPage> alive(this);
    ProgressDialog progress(this);
    progress.setSkipButton(true, tr("Abort"));
    progress.execWithTask(download.get());
    // A download that failed without being aborted is reported by onGameUpdateError and does not
    // cause a reload.
    if (alive && download->wasAborted()) // the abort has also stopped resolving the components
        reloadPackProfile();
}

void VersionPage::onGameUpdateError(const QString& reason)
{
    CustomMessageBox::showError(this, tr("Error updating instance"), reason);
}
