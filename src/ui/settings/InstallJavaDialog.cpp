// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/InstallJavaDialog.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "java/JavaInstallTasks.h"
#include "meta/Index.h"
#include "meta/JavaMetadata.h"
#include "meta/VersionFile.h"
#include "meta/VersionList.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/ProgressDialog.h"
#include "ui/settings/InstallJavaPage.h"

#include <QCheckBox>

namespace Java {

namespace {

// Borrows the tr of InstallDialog, as a free function has no translation context of its own.
void showError(QWidget* parent, const QString& text)
{
    CustomMessageBox::showMessage(parent, InstallDialog::tr("Error"), text, QMessageBox::Warning);
}

} // namespace

InstallDialog::InstallDialog(const QString& pageUid, BaseInstance* instance, QWidget* parent)
    : InstallVersionDialog(parent)
{
    auto* recommended = new QCheckBox("Recommended");
    // Set before the signal is connected, so the pages are not told; this matches their own
    // initial state, in which the recommendation is on.
    recommended->setChecked(true);
    createWidgets(pageUid, tr("Download"), recommended);
    resize(840, 480);

    // findChildren reaches only pages that already exist below this dialog, so this loop and
    // updateRecommendedMajors have to come after createWidgets.
    for (InstallJavaPage* page : findChildren<InstallJavaPage*>())
        connect(recommended, &QCheckBox::toggled, page, &InstallJavaPage::setRecommend);
    updateRecommendedMajors(instance);
}

QList<BasePage*> InstallDialog::getPages()
{
    return {
        new InstallJavaPage("net.minecraft.java", "mojang", tr("Mojang")),
        new InstallJavaPage("net.adoptium.java", "adoptium", tr("Adoptium")),
        new InstallJavaPage("com.azul.java", "azul", tr("Azul Zulu")),
        new InstallJavaPage("com.ibm.java", "openj9_hex_custom", tr("IBM Semeru Open")),
    };
}

QString InstallDialog::dialogTitle()
{
    return tr("Install Java");
}

// A null instance also fails the cast, so it takes the same path as one of another type: the
// majors then come from the whole version list, at once if it is loaded and otherwise when its
// load succeeds.
void InstallDialog::updateRecommendedMajors(BaseInstance* instance)
{
    if (auto* game = qobject_cast<MinecraftInstance*>(instance)) {
        const ComponentPtr component = game->getPackProfile()->getComponent("net.minecraft");
        const auto file = component ? component->getVersionFile() : nullptr;
        // Compatible majors 17 and 21 become "Java 17" and "Java 21". Without a component or a
        // version file the list stays empty, and the pages then have no recommendation to filter
        // by.
        QStringList majors;
        for (const int major : file ? file->compatibleJavaMajors : QList<int>())
            majors.append(QString("Java %1").arg(major));
        setRecommendedMajors(majors);
        return;
    }

    const auto list = AppServices::instance()->metadataIndex()->get("net.minecraft.java");
    // Holds its own reference to the list, which therefore still exists when the load ends.
    const auto recommendAll = [this, list] { setRecommendedMajors(getRecommendedJavaVersionsFromVersionList(list)); };
    if (list->isLoaded()) {
        recommendAll();
        return;
    }
    // The member keeps the task alive after this method returns. The connection is made before the
    // start, so that even a load that ends at once is noticed, and it ends with the dialog.
    m_recommendationLoad = list->getLoadTask(false);
    connect(m_recommendationLoad.get(), &Task::succeeded, this, recommendAll);
    m_recommendationLoad->start();
}

void InstallDialog::setRecommendedMajors(const QStringList& majors)
{
    for (InstallJavaPage* page : findChildren<InstallJavaPage*>())
        page->setRecommendedMajors(majors);
}

VersionSelectWidget* InstallDialog::versionSelector(BasePage* page) const
{
    // The unchecked cast relies on getPages creating nothing but InstallJavaPage objects. A page
    // of another type there would break this method and refresh.
    return static_cast<InstallJavaPage*>(page)->runtimes();
}

void InstallDialog::refresh()
{
    static_cast<InstallJavaPage*>(selectedPage())->refresh();
}

void InstallDialog::done(int result)
{
    if (result != Accepted) {
        Dialog::done(result);
        return;
    }
    const auto runtime = std::dynamic_pointer_cast<Metadata>(selectedVersion());
    // Without a selected runtime the dialog stays open, so the player can still choose one.
    if (!runtime)
        return;
    // The name becomes that of a folder, which replaces an existing one.
    if (runtime->downloadType == DownloadType::Unknown || !FS::isFileName(runtime->name())) {
        showError(this, tr("Could not determine Java download type!"));
        return;
    }

    const QPointer<InstallDialog> alive(this); // this dialog may be deleted while the player waits
    const QString error = install(runtime);
    if (!alive)
        return;
    Dialog::done(result);
    if (!error.isEmpty()) // shown above the parent, as this dialog is closed
        showError(parentWidget(), QString("Java download failed: %1").arg(error));
}

QString InstallDialog::install(const Metadata::Ptr& runtime)
{
    const QString folder = FS::PathCombine(AppServices::instance()->javaPath(), runtime->name());
    const Task::Ptr task = installTask(runtime, folder);
    ProgressDialog progress(this);
    progress.setSkipButton(true, tr("Abort"));
    progress.execWithTask(task.get());
    // An abort gives an empty text, as a success does, so that done shows no error to a player who
    // stopped the download.
    return task->wasAborted() ? QString() : task->failReason();
}

// Reads one text per row from the role that InstallJavaPage filters on, so that the results can be
// compared with its entries directly.
QStringList getRecommendedJavaVersionsFromVersionList(const std::shared_ptr<Meta::VersionList>& list)
{
    QStringList majors;
    for (int row = 0; row < list->count(); ++row)
        majors.append(list->data(list->index(row), BaseVersionList::JavaMajorRole).toString());
    return majors;
}

} // namespace Java
