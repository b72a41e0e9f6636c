// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QUrl>

#include <optional>

/// What the community's home knows of the player, the pack and the services.
struct HomeState
{
    enum View {
        Standalone,
        MainHome, ///< of the main window
        Setup     ///< the steps stay in front
    };
    enum MicrosoftSignIn { Unavailable, DevTest, Official };
    enum AccessState { None, Pending, Synchronizing, Granted, Rejected, Revoked };
    enum Step { LinkDiscord = 1, SignInToMicrosoft, GetAccess, CharacterCode, InstallPack };

    struct Pack
    {
        bool isReady = false; ///< installed and verified
        bool isBusy = false;
        QString version;
        QString status;
        int progress = -1;     ///< in percent; -1 when it is not known
        QString updateVersion; ///< empty without an update
    };

    /// What the community's service says.
    struct Community
    {
        bool isLinked = false;
        bool isBusy = false;      ///< a link is being made
        QJsonObject profile = {}; ///< validated; empty while there is none
        QString status;
        QUrl confirmationPage = {}; ///< where the player enters the code of the status; empty without one
    };

    struct Microsoft
    {
        MicrosoftSignIn mode = Unavailable;
        bool isSignedIn = false;
        QString profileName;
        QString message; ///< of the last sign-in, may have several lines
    };

    /// Stands in for the services, so that one can walk through all steps.
    struct Demo
    {
        bool isLinked = false;
        bool isSignedIn = false;
        AccessState access = None;
        bool isInstalled = false;
        bool isHistorical = false;
        bool isInstalling = false;
        int progress = 0;
    };

    View view = Standalone;
    std::optional<Pack> pack;
    std::optional<Community> community; ///< takes precedence over the demo
    std::optional<Demo> demo;
    Microsoft microsoft;
    bool instanceExists = false;
    bool canSignInToMicrosoft = false;
    bool isGameBusy = false;
    bool joinsOnPlay = false;
    bool isCodeRevealed = false;
    bool isEmbedded = false;
    bool hasTitleElsewhere = false;
    bool hasConnectionButton = false;
    bool saysConnected = false; ///< one of the two texts of the connection button when all is well

    /// Whether the home shows the demo.
    bool isDemo() const { return demo && !community; }

    /// As the service writes it, empty without a profile.
    QString accessStatus() const;
    /// What the service calls the player, and the player's name in the game as it knows it.
    QString communityName() const;
    QString communityPlayerName() const;
    AccessState access() const;
    /// Linked, but what the service knows of the player could not be read.
    bool lacksProfile() const { return community && community->isLinked && community->profile.isEmpty(); }

    bool isLinked() const;
    bool isMicrosoftDone() const;
    bool isAccessDone() const;
    bool isPackDone() const;
    bool isDone(int step) const;
    bool isSetupComplete() const;
    /// Something is being installed.
    bool isBusy() const;
    /// The player has applied, and others decide.
    bool isWaiting() const;

    /// The step that the player has to take next.
    int activeStep() const;
    bool communityUnlocked() const;
    bool canPlayMinecraft() const;
    bool canLaunchGame() const;
    bool canPlayDemo() const;
};
