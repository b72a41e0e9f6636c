// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"
#include "game/GameStep.h"

#include <QFutureWatcher>

/// Keeps the account of an online session in use while the game runs: meanwhile, its tokens are not renewed.
class ClaimAccount : public GameStep
{
    Q_OBJECT

public:
    ClaimAccount(LaunchTask* parent, const std::shared_ptr<AuthSession>& session);

public slots:
    void finalize() override { m_hold.reset(); }

protected:
    void executeTask() override;

private:
    struct Release
    {
        void operator()(Usable* held) const { held->decrementUses(); }
    };

    const MinecraftAccount::Ptr m_account; ///< null in an offline session
    std::unique_ptr<Usable, Release> m_hold;
};

class CreateGameFolders : public GameStep
{
    Q_OBJECT

public:
    using GameStep::GameStep;

protected:
    void executeTask() override;
};

/// Begins the game log with what helps to understand it. To ask for the graphics adapters takes another program,
/// so the machine is described on a worker thread.
class PrintInstanceInfo : public GameStep
{
    Q_OBJECT

public:
    PrintInstanceInfo(LaunchTask* parent, std::shared_ptr<AuthSession> session,
                      std::shared_ptr<MinecraftTarget> targetToJoin);

protected:
    void executeTask() override;

private:
    void print();

    const std::shared_ptr<AuthSession> m_session;
    const std::shared_ptr<MinecraftTarget> m_targetToJoin; ///< may be null
    QFutureWatcher<QStringList> m_system;
};

/// Old versions want their assets under their own names. These are thousands of files the first time, so they are
/// copied on a worker thread.
class ReconstructAssets : public GameStep
{
    Q_OBJECT

public:
    explicit ReconstructAssets(LaunchTask* parent);

protected:
    void executeTask() override;

private:
    QFutureWatcher<bool> m_reconstruction;
};
