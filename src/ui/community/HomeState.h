// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QUrl>

#include <optional>

/// The data that the community's home shows, about the player, the pack and the services.
struct HomeState
{
    enum View {
        Standalone,
        MainHome, ///< in the main window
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
        int progress = -1;     ///< in percent; -1 when unknown
        QString updateVersion; ///< empty when there is no update
    };

    /// The answers of the community's service.
    struct Community
    {
        bool isLinked = false;
        bool isBusy = false;      ///< the player is connecting Discord
        QJsonObject profile = {}; ///< validated; empty while there is none
        QString status;
        QUrl confirmationPage = {}; ///< the page where the player enters the code in `status`; may be empty
    };

    struct Microsoft
    {
        MicrosoftSignIn mode = Unavailable;
        bool isSignedIn = false;
        QString profileName;
        QString message; ///< the result of the last sign-in; may have several lines
    };

    /// The state of the demo, which shows all steps without any service.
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
    bool saysConnected = false; ///< whether the connection button says "connected" when all steps are done

    /// Whether the home shows the demo.
    bool isLocalDemo() const { return demo && !community; }

    /// The status in the service's words. Empty without a profile.
    QString accessStatus() const;
    /// The player's names in the community and in the game, according to the service.
    QString memberDisplayName() const;
    QString memberMinecraftName() const;
    AccessState access() const;
    /// Whether Discord is connected, but the player's profile could not be loaded.
    bool isCommunityProfileUnavailable() const
    {
        return community && community->isLinked && community->profile.isEmpty();
    }

    bool isLinked() const;
    bool isMicrosoftDone() const;
    bool isAccessDone() const;
    bool isPackDone() const;
    bool isDone(int step) const;
    bool isSetupComplete() const;
    /// Whether something is being installed.
    bool isBusy() const;
    /// Whether the player has applied for access and waits for the decision.
    bool isAccessPending() const;

    /// The next step for the player.
    int activeStep() const;
    bool communityUnlocked() const;
    bool canPlayMinecraft() const;
    bool canLaunchGame() const;
    bool isPlayEnabledInDemo() const;
};
