// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/JavaPage.h"
#include "ui_JavaPage.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "java/JavaInstall.h"
#include "java/JavaInstallList.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/settings/InstallJavaDialog.h"
#include "ui/settings/JavaCommon.h"
#include "ui/settings/JavaSettingsWidget.h"

namespace {

/// Returns the entry in the folder of managed runtimes that contains this `java`: a folder, or a link to one.
QFileInfo managedEntryOf(const QString& java)
{
    const QDir managed(AppServices::instance()->javaPath());
    for (const QFileInfo& entry : managed.entryInfoList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot)) {
        // The canonical path resolves links, so a linked runtime is recognised by its target,
        // while the returned entry still names the link in the managed folder.
        if (FS::isInside(entry.canonicalFilePath(), java))
            return entry;
    }
    // An empty QFileInfo has an empty file name, which on_removeJavaButton_clicked takes as "not
    // found".
    return {};
}

} // namespace

JavaPage::JavaPage(QWidget* parent)
    : QWidget(parent), m_ui(std::make_unique<Ui::JavaPage>()), m_runtimes(new JavaInstallList(this, true))
{
    m_ui->setupUi(this);
    // The null instance makes the form edit the launcher's own settings.
    m_settings = new JavaSettingsWidget(nullptr, this);
    m_settings->setObjectName("javaSettings");
    m_ui->generalScrollArea->setWidget(m_settings);

    VersionSelectWidget* const list = m_ui->managedJavaList;
    QPushButton* const remove = m_ui->removeJavaButton;
    // A null runtime means that nothing is selected, and disables the button.
    connect(list, &VersionSelectWidget::selectedVersionChanged, remove,
            [remove](const BaseVersion::Ptr& runtime) { remove->setEnabled(bool(runtime)); });
    connect(m_ui->downloadJavaButton, &QPushButton::clicked, this, &JavaPage::on_downloadJavaButton_clicked);
    connect(m_ui->removeJavaButton, &QPushButton::clicked, this, &JavaPage::on_removeJavaButton_clicked);
    connect(m_ui->refreshJavaButton, &QPushButton::clicked, this, &JavaPage::on_refreshJavaButton_clicked);
    // The settings own this object, so the raw pointer is only used to connect. Changing and
    // resetting the folder emit different signals, and both have to reload the list.
    const Setting* const folder = AppServices::instance()->settings()->getSetting("JavaDir").get();
    connect(folder, &Setting::SettingChanged, this, &JavaPage::loadList);
    connect(folder, &Setting::settingReset, this, &JavaPage::loadList);
    // Has to follow the creation of m_settings, which it uses. It also sets the texts for an empty
    // list before the list is initialised.
    retranslate();
    list->initialize(m_runtimes);
    list->setResizeOn(2);
}

JavaPage::~JavaPage() = default;

void JavaPage::retranslate()
{
    m_ui->retranslateUi(this);
    m_settings->retranslate();
    m_ui->managedJavaList->setEmptyString(tr("No managed Java versions are installed"));
    m_ui->managedJavaList->setEmptyErrorString(tr("Couldn't load the managed Java list!"));
}

// Saves first and then checks the stored arguments. Forbidden options cause a message but do not
// undo the save or keep the page from closing, as the result is true in either case.
bool JavaPage::apply()
{
    m_settings->saveSettings();
    JavaCommon::checkJVMArgs(AppServices::instance()->settings()->get("JvmArgs").toString(), this);
    return true;
}

// While a load is running, this only arranges to be called again when that load finishes. The
// unique connection makes several changes during one load lead to a single repeat.
void JavaPage::loadList()
{
    // A load that is already running may miss the last change, so the list is loaded again after it.
    if (const Task::Ptr current = m_runtimes->getCurrentTask())
        connect(current.get(), &Task::finished, this, &JavaPage::loadList, Qt::UniqueConnection);
    else
        m_ui->managedJavaList->loadList(true);
}

void JavaPage::on_downloadJavaButton_clicked()
{
    // The dialog handles events until it is closed, and this page may be deleted during that time.
    const QPointer<JavaPage> alive(this);
    // Without an instance, the dialog recommends the Java versions that any version of the game
    // needs.
    Java::InstallDialog({}, nullptr, this).exec();
    if (alive)
        loadList();
}

void JavaPage::on_removeJavaButton_clicked()
{
    const auto runtime = std::dynamic_pointer_cast<JavaInstall>(m_ui->managedJavaList->selectedVersion());
    // Looks the folder up again at each click, as the list may be older than what is on the disk.
    const QFileInfo entry = runtime ? managedEntryOf(runtime->path) : QFileInfo();
    if (entry.fileName().isEmpty()) { // the player has deleted the folder
        loadList();
        return;
    }
    if (!CustomMessageBox::confirm(
            this, tr("Confirm Deletion"),
            tr("You are about to remove  the Java installation named \"%1\".\nAre you sure?").arg(entry.fileName()),
            QMessageBox::Warning))
        return;
    // Removes the whole entry and not just the program: for "X/bin/java" in the managed folder,
    // that is "X". The absolute path, unlike the canonical one, does not resolve a link to its
    // target.
    FS::deletePath(entry.absoluteFilePath());
    loadList();
}
