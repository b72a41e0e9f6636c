// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AccountList.h"

#include <QDebug>

#include <algorithm>
#include <chrono>

using namespace std::chrono_literals;

// Accounts are renewed one at a time with a pause after each, so that launches rarely wait for a sign-in and the
// services never get many requests at once.

void AccountList::fillQueue()
{
    if (!m_secretsIdsToRemove.isEmpty())
        autosave(); // the key store may be open now
    if (m_defaultAccount && m_defaultAccount->shouldRefresh()) {
        const QString id = m_defaultAccount->accountData()->internalId;
        m_refreshQueue.prepend(id); // others may still be waiting
        qDebug() << "AccountList: Queued default account with internal ID" << id << "to refresh first";
    }
    for (const MinecraftAccount::Ptr& account : std::as_const(m_accounts)) {
        if (account->shouldRefresh())
            queueRefresh(account->accountData()->internalId);
    }
    tryNext();
}

void AccountList::queueRefresh(const QString& internalId)
{
    if (m_refreshQueue.contains(internalId))
        return;
    m_refreshQueue.append(internalId);
    qDebug() << "AccountList: Queued account with internal ID" << internalId << "to refresh";
}

void AccountList::requestRefresh(const QString& internalId)
{
    m_refreshRequests.removeAll(internalId);
    m_refreshRequests.prepend(internalId);
    qDebug() << "AccountList: Pushed account with internal ID" << internalId << "to the front of the queue";
    tryNext();
}

void AccountList::tryNext()
{
    if (m_currentRefresh)
        return; // `onRefreshFinished` starts the next one
    while (!m_refreshRequests.isEmpty() || !m_refreshQueue.isEmpty()) {
        const bool isRequested = !m_refreshRequests.isEmpty();
        const QString id = (isRequested ? m_refreshRequests : m_refreshQueue).takeFirst();
        const auto found = std::find_if(m_accounts.cbegin(), m_accounts.cend(), [&id](const auto& account) {
            return account->accountData()->internalId == id;
        });
        if (found == m_accounts.cend()) {
            qDebug() << "RefreshSchedule: Account with internal ID" << id << "not found.";
            continue;
        }
        const MinecraftAccount::Ptr account = *found;
        if (isRequested ? account->isInUse() : !account->shouldRefresh()) {
            qDebug() << "RefreshSchedule: Skipping account" << account->accountData()->profileName()
                     << "with internal ID" << id << (isRequested ? "(in use)" : "(no longer needs refresh)");
            continue;
        }
        startRefresh(account);
        return;
    }
    // Tries again soon when the services were unreachable: many players start the launcher before their network is up.
    const bool isCutOff = std::any_of(m_accounts.cbegin(), m_accounts.cend(), [](const auto& account) {
        return account->accountState() == AccountState::Offline && account->shouldRefresh();
    });
    m_fillTimer.start(isCutOff ? 1min : 1h);
}

void AccountList::startRefresh(const MinecraftAccount::Ptr& account)
{
    const Task::Ptr refresh = account->createSharedRefresh(); // a launch may wait for the same sign-in
    m_currentRefresh = refresh;
    connect(refresh.get(), &Task::succeeded, this, &AccountList::authSucceeded);
    connect(refresh.get(), &Task::failed, this, &AccountList::authFailed);
    connect(refresh.get(), &Task::aborted, this, [this] { authFailed(tr("Aborted")); });
    refresh->start(); // finishes within this call for an offline account
    qDebug() << "RefreshSchedule: Processing account" << account->accountData()->profileName() << "with internal ID"
             << account->accountData()->internalId;
}

void AccountList::authSucceeded()
{
    qDebug() << "RefreshSchedule: Background account refresh succeeded";
    onRefreshFinished();
}

void AccountList::authFailed(const QString& reason)
{
    qDebug() << "RefreshSchedule: Background account refresh failed:" << reason;
    onRefreshFinished();
}

void AccountList::onRefreshFinished()
{
    m_currentRefresh.reset();
    m_nextRefreshTimer.start();
    if (!m_refreshRequests.isEmpty()) // the player is waiting for the next account
        QMetaObject::invokeMethod(this, &AccountList::tryNext, Qt::QueuedConnection);
}
