// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/HomeState.h"

// Derives what the home may show and allow from the plain data in `HomeState`, without changing
// it. The small questions feed the larger ones: the service's status becomes `access`, which leads
// to `isAccessDone` and on to `isSetupComplete`, `communityUnlocked` and `canLaunchGame`. Where
// the service's answers are present they replace the demo's, and the pack's real state does the
// same for installation. Missing profile entries read as empty strings.
QString HomeState::accessStatus() const
{
    return community ? community->profile["access"]["status"].toString() : QString();
}

QString HomeState::memberDisplayName() const
{
    return community ? community->profile["user"]["display_name"].toString() : QString();
}

QString HomeState::memberMinecraftName() const
{
    return community ? community->profile["user"]["minecraft_username"].toString() : QString();
}

HomeState::AccessState HomeState::access() const
{
    if (!community)
        return demo ? demo->access : None;
    static const QHash<QString, AccessState> states = {{"pending", Pending},
                                                       {"synchronizing", Synchronizing},
                                                       {"granted", Granted},
                                                       {"rejected", Rejected},
                                                       {"revoked", Revoked}};
    // An empty or unknown status counts as `None`, so a new word from the service never grants
    // access.
    return states.value(accessStatus(), None);
}

bool HomeState::isLinked() const
{
    return community ? community->isLinked : demo && demo->isLinked;
}

bool HomeState::isMicrosoftDone() const
{
    // The demo's sign-in counts only while real sign-in is unavailable. Otherwise the real account
    // decides, even in the demo.
    return microsoft.mode == Unavailable ? isLocalDemo() && demo->isSignedIn : microsoft.isSignedIn;
}

bool HomeState::isAccessDone() const
{
    // A granted profile is not enough with the service: Discord must still be connected.
    return access() == Granted && (!community || community->isLinked);
}

bool HomeState::isPackDone() const
{
    return pack ? pack->isReady : demo && demo->isInstalled;
}

bool HomeState::isDone(int step) const
{
    switch (step) {
    case LinkDiscord:
        return isLinked();
    case SignInToMicrosoft:
        return isMicrosoftDone();
    case GetAccess:
        return isAccessDone();
    case InstallPack:
        return isPackDone();
    default:
        return false; // the optional code step is never complete
    }
}

bool HomeState::isSetupComplete() const
{
    return isLinked() && isMicrosoftDone() && isAccessDone() && isPackDone();
}

bool HomeState::isBusy() const
{
    return pack ? pack->isBusy : demo && demo->isInstalling;
}

bool HomeState::isAccessPending() const
{
    return access() == Pending || access() == Synchronizing;
}

int HomeState::activeStep() const
{
    if (!isLinked())
        return LinkDiscord;
    if (community) { // the service grants access without a Microsoft account
        if (access() != Granted)
            return GetAccess;
        // `InstallPack` is also the answer once everything is done, so callers need
        // `isSetupComplete` to tell the two apart.
        return isMicrosoftDone() ? InstallPack : SignInToMicrosoft;
    }
    if (!isMicrosoftDone())
        return SignInToMicrosoft;
    if (access() != Granted)
        return GetAccess;
    return isCodeRevealed ? CharacterCode : InstallPack;
}

bool HomeState::communityUnlocked() const
{
    if (view == Setup || !isAccessDone())
        return false;
    // Without the service, access can only be granted by the demo, so `demo` has a value here.
    return community || (view != MainHome && demo->isLinked && demo->isSignedIn && isPackDone() && !isBusy());
}

bool HomeState::canPlayMinecraft() const
{
    // With a connection button, even playing without joining requires all the steps.
    if (hasConnectionButton && !isSetupComplete())
        return false;
    return microsoft.isSignedIn && instanceExists && pack && pack->isReady && !pack->isBusy && !isGameBusy;
}

bool HomeState::canLaunchGame() const
{
    const QString name = memberMinecraftName();
    // The signed-in account must be the one the service knows. "Alex" matches "alex", but an empty
    // name matches nothing.
    return canPlayMinecraft() && community && !community->isBusy && isAccessDone() && !name.isEmpty() &&
           name.compare(microsoft.profileName, Qt::CaseInsensitive) == 0;
}

bool HomeState::isPlayEnabledInDemo() const
{
    return isLocalDemo() && microsoft.mode == Unavailable && isSetupComplete() && !isBusy() && !isGameBusy;
}
