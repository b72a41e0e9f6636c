// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/MetadataTree.h"
#include "kit/ModPlatforms.h"
#include "kit/SignInServer.h"

/// What a launcher finds on the internet, on this machine: a few versions of the game with their mod loaders, whose
/// game is a small program that tells how it was started, a Microsoft sign-in that lets the player "Steve" in, and both
/// mod platforms.
class SampleServices
{
public:
    /// `gameJar` is "SampleGame.jar". The game gets `gameArguments` behind those of a real one.
    explicit SampleServices(const QString& gameJar, const QString& gameArguments = {});

    /// Points a launcher here: the text of the file that TARNWICKLAUNCHER_SERVICES names.
    QByteArray addresses() const;

private:
    void offerJava();
    void offerGame(const QString& gameJar, const QString& gameArguments);
    void offerFace();
    QJsonObject offer(const QByteArray& path, const QByteArray& content);

    SignInServer m_server;
    MetadataTree m_metadata;
    const ModPlatforms m_modPlatforms{m_server};
};
