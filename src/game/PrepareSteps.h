// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"
#include "game/GameStep.h"

#include <QFutureWatcher>

/// Marks the account of an online session as in use while the game runs, so that its tokens are not renewed.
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

/// Logs details on the system and the instance. Collects those on the system on a worker thread, as it has to run
/// another program for the graphics adapters.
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

/// Copies the assets for old versions of the game, which find them by name, not by digest. Uses a worker thread, as
/// these are thousands of files the first time.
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
