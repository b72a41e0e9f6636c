// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/CommunityHost.h"

#include "core/AppServices.h"
#include "instances/BaseInstance.h"
#include "ui/common/LauncherWindows.h"
#include "ui/community/TarnwickHome.h"
#include "ui/community/TarnwickPack.h"
#include "ui/community/TarnwickWorkspace.h"

#include <QStackedWidget>

// Decides which workspace of the community is in front, and saves pages before they are left. The
// public methods first settle the open settings through `applyAndCloseSettings` or
// `savePagesAndCloseSettings`, then select a page and end in `showWorkspace`, which also asks for
// the community to be shown. `m_workspace` lasts as long as the host and gains the pages of the
// pack's instance in `ensureTarnwickPages`, while `m_settings` exists only while the settings are
// open. A failed save stops the change of page and leaves the failing workspace in front.
void CommunityHost::showWorkspace(TarnwickWorkspace* workspace)
{
    m_pages->setCurrentWidget(workspace);
    emit showRequested();
}

// A null workspace counts as saved, so callers can pass `m_settings` while the settings are
// closed.
bool CommunityHost::save(TarnwickWorkspace* workspace)
{
    if (!workspace || workspace->saveAll())
        return true;
    showWorkspace(workspace); // shows the page that could not be saved
    return false;
}

void CommunityHost::showTarnwickHome()
{
    if (!savePagesAndCloseSettings())
        return;
    refreshTarnwickHome();
    // Clears an old message. `showHomeMessage` relies on this happening before it sets its own.
    m_home->showFeedback({});
    m_workspace->selectPage("home");
    showWorkspace(m_workspace);
}

void CommunityHost::showTarnwickTools(const QString& page)
{
    // Only the settings are saved and closed here. The pages in `m_workspace` stay as they are, as
    // the player remains in that workspace.
    if (!applyAndCloseSettings())
        return;
    // Community pages come first because they need neither the pack's instance nor an idle pack.
    if (TarnwickWorkspace::isCommunityPage(page)) {
        m_workspace->selectPage(page);
        showWorkspace(m_workspace);
    } else if (m_pack->isBusy()) {
        showHomeMessage(text("La synchronisation du pack est en cours. Attendez sa fin pour modifier les fichiers.",
                             "Pack synchronization is in progress. Wait before editing its files."));
    } else if (m_pack->instance()) {
        ensureTarnwickPages();
        m_workspace->refreshContainer();
        // An empty name keeps the page that is already selected.
        if (!page.isEmpty())
            m_workspace->selectPage(page);
        showWorkspace(m_workspace);
    } else {
        showHomeMessage(
            text("Installez Tarnwick Beta pour ouvrir ses outils. Les réglages du launcher restent accessibles.",
                 "Install Tarnwick Beta to open its tools. Launcher settings remain available."));
    }
}

bool CommunityHost::showTarnwickInstance(BaseInstance* instance, const QString& page)
{
    // The null check matters: without it, a null argument would match a pack that has no instance
    // yet.
    if (!instance || instance != m_pack->instance())
        return false;
    showTarnwickTools(page.isEmpty() ? "console" : page);
    return true;
}

BaseInstance* CommunityHost::shownInstance() const
{
    return m_shownInstance;
}

/// Creates the pages of the pack's instance. They are deleted together with the instance.
void CommunityHost::ensureTarnwickPages()
{
    BaseInstance* const instance = m_pack->instance();
    // Returning early for the instance already shown makes repeated calls cheap and keeps its
    // pages, with what the player has typed in them.
    if (!instance || instance == m_shownInstance || instance->currentStatus() != BaseInstance::Status::Present)
        return;
    // The pointer is null if the previous instance has been deleted. Otherwise its signals must no
    // longer reach the host, or its later invalidation would remove the new instance's pages.
    if (m_shownInstance)
        m_shownInstance->disconnect(this);
    m_workspace->removeInstancePages();
    m_shownInstance = instance;
    // Writes out the edits in the pages when the instance announces that it is about to save.
    connect(instance, &BaseInstance::aboutToSave, m_workspace, &TarnwickWorkspace::saveAll);
    connect(instance, &BaseInstance::runningStatusChanged, this, &CommunityHost::shownInstanceChanged);
    connect(instance, &BaseInstance::statusChanged, this, [this](BaseInstance::Status, BaseInstance::Status now) {
        if (now != BaseInstance::Status::Invalidated)
            return;
        // Must come before the pointer is cleared, as the connection is reached through it.
        // Afterwards the instance can no longer make the workspace save pages that are being
        // removed.
        m_shownInstance->disconnect(m_workspace);
        m_shownInstance = nullptr;
        m_workspace->removeInstancePages(); // keeps the pages of the community
        emit shownInstanceChanged();
    });
    m_workspace->appendPages(m_makeInstancePages(instance));
    emit shownInstanceChanged();
}

/// Creates new pages each time, as old ones could overwrite newer settings with old values.
void CommunityHost::showTarnwickSettings(const QString& page)
{
    AppServices* const services = AppServices::instance();
    // Settings that are already open are reused, so another call only changes the page and keeps
    // unsaved edits.
    if (!m_settings) {
        emit services->globalSettingsAboutToOpen();
        m_settings = new TarnwickWorkspace(m_pages, false);
        m_settings->setFrench(isFrenchChosen());
        m_settings->setPages(LauncherWindows::instance()->createTarnwickSettingsPages(), true);
        m_pages->addWidget(m_settings);
        // The home button acts as "back" when closing the settings will not reveal the home: the
        // host is hidden, or another page was selected.
        if (isHidden() || m_workspace->selectedPage() != m_home)
            m_settings->showHomeButtonAsBack();
        connect(m_settings, &TarnwickWorkspace::titleChanged, this, &CommunityHost::refreshTarnwickHeader);
        connect(m_settings, &TarnwickWorkspace::settingsApplied, services, &AppServices::globalSettingsApplied);
        // The settings are saved before this signal. Closing them reveals the player's previous page in `m_workspace`.
        connect(m_settings, &TarnwickWorkspace::homeRequested, this, [this, isFromInstances = isHidden()] {
            closeSettings();
            if (isFromInstances)
                emit instancesRequested();
        });
    }
    if (!page.isEmpty())
        m_settings->selectPage(page);
    showWorkspace(m_settings);
}

bool CommunityHost::applyAndCloseSettings()
{
    if (!m_settings)
        return true;
    if (!save(m_settings))
        return false;
    emit AppServices::instance()->globalSettingsApplied();
    closeSettings();
    return true;
}

/// Deletes the settings later, as a click on one of their buttons may have led here.
void CommunityHost::closeSettings()
{
    // Clearing the member at once lets `showTarnwickSettings` create a new workspace before the
    // old one is deleted, and makes a second call do nothing.
    if (TarnwickWorkspace* settings = std::exchange(m_settings, nullptr)) {
        settings->disconnect(this);
        // `removeWidget` takes the widget out of the stack but does not delete it, hence the next
        // line.
        m_pages->removeWidget(settings);
        settings->deleteLater();
    }
}

bool CommunityHost::savePagesOf(const BaseInstance* instance)
{
    // Pages of other instances are not shown here, so there is nothing to save for them and the
    // launch may go on.
    return instance != m_shownInstance || save(m_workspace);
}

bool CommunityHost::savePagesAndCloseSettings()
{
    // The workspace is saved first. If that fails, the settings stay open with their edits.
    return save(m_workspace) && applyAndCloseSettings();
}

bool CommunityHost::prepareToClose()
{
    // Closing is refused even though the operation is cancelled here, so the window has to be
    // closed again once it has ended.
    if (m_pack->isBusy()) {
        m_pack->cancel();
        showTarnwickHome(); // the home shows when the operation has ended
        return false;
    }
    return savePagesAndCloseSettings();
}
