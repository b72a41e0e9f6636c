// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickHome.h"

#include "ui/community/HomeScenarios.h"

#include <QTimer>

#include <algorithm>

// Runs the demo, in which `HomeState::Demo` replaces the answers of the services. `setLocalMode`
// creates or removes it, and restores what `localState` wrote: only version 1 is read, and
// `access` only if it is in range and both accounts are connected. Lasting changes go through
// `commitLocalChange`, which refreshes before it reports the new state. The timer is stopped
// before the demo is removed or replaced, because its handler dereferences the demo.
void TarnwickHome::setLocalMode(bool on, const QJsonObject& state)
{
    m_installTimer->stop();
    m_state.isCodeRevealed = false;
    m_state.demo.reset();
    if (on) {
        HomeState::Demo& demo = m_state.demo.emplace(HomeState::Demo());
        if (state["version"].toInt() == 1) {
            demo.isLinked = state["discord"].toBool();
            demo.isSignedIn = state["microsoft"].toBool();
            demo.isInstalled = state["installed"].toBool();
            demo.isHistorical = state["historical"].toBool();
            const int access = state["access"].toInt();
            if (demo.isLinked && demo.isSignedIn && access >= HomeState::None && access <= HomeState::Revoked)
                demo.access = HomeState::AccessState(access);
        }
    }
    refresh();
}

QJsonObject TarnwickHome::localState() const
{
    // The keys must match those that `setLocalMode` reads. Progress is not saved, so an unfinished
    // installation is later restored as not installed.
    const HomeState::Demo demo = m_state.demo.value_or(HomeState::Demo());
    return {{"version", 1},          {"discord", demo.isLinked},      {"microsoft", demo.isSignedIn},
            {"access", demo.access}, {"installed", demo.isInstalled}, {"historical", demo.isHistorical}};
}

void TarnwickHome::commitLocalChange()
{
    refresh();
    emit localStateChanged(localState());
}

void TarnwickHome::setLocalScenario(const QString& name)
{
    const auto scenario = std::ranges::find(homeScenarios, name, &HomeScenario::name);
    if (!m_state.demo || scenario == std::end(homeScenarios))
        return;
    m_installTimer->stop();
    m_state.isCodeRevealed = false;
    // Replaces the whole demo, which also resets the progress. A scenario that says nothing about
    // the installation keeps the current value.
    m_state.demo = {.isLinked = scenario->isLinked,
                    .isSignedIn = scenario->isSignedIn,
                    .access = scenario->access,
                    .isInstalled = scenario->isInstalled.value_or(m_state.demo->isInstalled),
                    .isHistorical = scenario->isHistorical};
    commitLocalChange();
}

void TarnwickHome::startFakeInstallation()
{
    // A second start would set the progress of the running installation back to 0.
    if (m_installTimer->isActive() || m_state.demo->isInstalled)
        return;
    m_state.demo->progress = 0;
    // Must start before `refresh`, since `state` derives `isInstalling` from the timer.
    m_installTimer->start();
    refresh();
}

void TarnwickHome::advanceFakeInstallation()
{
    int& progress = m_state.demo->progress;
    // From 0, nineteen ticks lead to 95 in steps of 5, and the twentieth finishes. At 150 ms each,
    // this takes three seconds.
    if (progress < 95) {
        progress += 5;
        refresh();
        return;
    }
    progress = 100;
    // Stopped before the commit, so that its `refresh` no longer sees a running installation.
    m_installTimer->stop();
    m_state.demo->isInstalled = true;
    commitLocalChange();
}

void TarnwickHome::toggleCode()
{
    m_state.isCodeRevealed = !m_state.isCodeRevealed;
    refresh();
}
