// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/InstallLoaderDialog.h"

#include "game/PackProfile.h"
#include "ui/instance/ComponentVersion.h"
#include "ui/instance/InstallLoaderPage.h"

// Offers one page for each mod loader that has a uid and, once accepted, writes the chosen version
// into the instance's profile. The uid ties the steps together: it is the page's id, so done()
// reads it back from the selected page and uses it to find the component. A rejected dialog, or
// one without a chosen version, changes nothing and just closes.
InstallLoaderDialog::InstallLoaderDialog(PackProfile* profile, const QString& uid, QWidget* parent)
    : InstallVersionDialog(parent), m_profile(profile)
{
    createWidgets(uid, tr("OK"));
    resize(520, 347);
}

QList<BasePage*> InstallLoaderDialog::getPages()
{
    QList<BasePage*> pages;
    // Iterates by reference, as each page keeps a reference to its loader. A copy would be gone
    // after the loop step.
    for (const ModPlatform::ModLoader& loader : ModPlatform::modLoaders) {
        if (loader.uid)
            pages.append(new InstallLoaderPage(loader, *m_profile));
    }
    return pages;
}

QString InstallLoaderDialog::dialogTitle()
{
    return tr("Install Loader");
}

VersionSelectWidget* InstallLoaderDialog::versionSelector(BasePage* page) const
{
    // This cast has no check at run time. It relies on getPages() creating nothing but
    // InstallLoaderPage objects.
    return static_cast<InstallLoaderPage*>(page);
}

void InstallLoaderDialog::done(int result)
{
    const BaseVersion::Ptr version = result == Accepted ? selectedVersion() : nullptr;
    if (version && m_profile) {
        const QString uid = selectedPage()->id();
        const QPointer<InstallLoaderDialog> alive(this);
        // A false result keeps the dialog open. The pointer is tested before a member is used
        // again, as the dialog may be deleted during the call.
        if (!changeComponentVersion(this, m_profile, uid, version->descriptor()) || !alive)
            return;
        if (const ComponentPtr loader = m_profile->getComponent(uid))
            loader->setEnabled(true);
    }
    Dialog::done(result);
}
