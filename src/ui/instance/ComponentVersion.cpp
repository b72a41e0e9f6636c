// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ComponentVersion.h"

#include "game/PackProfile.h"
#include "ui/common/CustomMessageBox.h"

#include <QCoreApplication>
#include <QPointer>

// Changes the version of a component in a pack profile, with a confirmation where needed.
// changeComponentVersion calls confirmReversion for a customized component, then sets the version,
// and starts resolving unless the component is the game.
bool confirmReversion(QWidget* parent, const QString& name)
{
    const auto question =
        QCoreApplication::translate("VersionPage", "You are about to revert \"%1\".\nThis is permanent and will "
                                                   "completely revert your customizations.\n\nAre you sure?");
    return CustomMessageBox::confirm(parent, QCoreApplication::translate("VersionPage", "Confirm Reversion"),
                                     question.arg(name), QMessageBox::Warning);
}

bool changeComponentVersion(QWidget* parent, PackProfile* components, const QString& uid, const QString& version)
{
    QString name = uid;
    // A uid without a component skips the question, and the uid itself then serves as the name in
    // the error.
    if (const ComponentPtr component = components->getComponent(uid)) {
        name = component->getName();
        // The question lets other events run, so the profile may be deleted or the component
        // removed before the player answers.
        const QPointer<PackProfile> alive(components);
        if (component->isCustom() && !confirmReversion(parent, name))
            return false;
        if (!alive || !alive->getComponent(uid)) // otherwise `setComponentVersion` would add it again
            return false;
    }

    const bool isGame = uid == "net.minecraft";
    if (!components->setComponentVersion(uid, version, isGame)) {
        const auto reason = QCoreApplication::translate("VersionPage", "The version of \"%1\" could not be changed.");
        CustomMessageBox::showError(parent, QCoreApplication::translate("VersionPage", "Error"), reason.arg(name));
        return false;
    }
    if (!isGame) // the game's new version is being resolved already
        components->resolve(Net::Mode::Online);
    return true;
}
