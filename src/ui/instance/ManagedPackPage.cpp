// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ManagedPackPage.h"
#include "ui_ManagedPackPage.h"

#include "core/AppServices.h"
#include "core/DesktopServices.h"
#include "instances/InstanceList.h"
#include "instances/InstanceQuestions.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/LabelLinks.h"
#include "ui/common/RunWithProgress.h"
#include "ui/instance/NoBigComboBoxStyle.h"
#include "ui/instance/PlatformPackPages.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QStyleFactory>
#include <QUrlQuery>

namespace {

/// Opens a link in a CurseForge changelog. It has the form "/linkout?remoteUrl=...", with the target encoded twice.
bool openRedirect(const QUrl& link)
{
    // A redirect is a relative link, so one with a scheme of its own, such as "https", is refused.
    if (!link.scheme().isEmpty())
        return false;
    // The query lookup removes the first encoding and `fromPercentEncoding` the second:
    // "https%253A" becomes "https%3A", then "https:".
    const QString value = QUrlQuery(link).queryItemValue("remoteUrl", QUrl::FullyDecoded);
    const QString target = QUrl::fromPercentEncoding(value.toUtf8());
    // Other schemes are not passed to the desktop. A missing `remoteUrl` gives an empty target,
    // which is refused here too.
    if (!target.startsWith("http:") && !target.startsWith("https:"))
        return false;
    DesktopServices::openLink(QUrl(target));
    return true;
}

// With an empty version, the pack's name is left empty as well. The modified name is still made
// from the instance's present name, its old version and the new one.
InstanceName nameAfterUpdate(const BaseInstance& instance, const QString& newVersion)
{
    InstanceName result(newVersion.isEmpty() ? QString() : instance.getManagedPackName(), newVersion);
    result.setModifiedName(
        InstanceName::withNextVersion(instance.name(), instance.getManagedPackVersionName(), newVersion));
    return result;
}

} // namespace

// A "flame" pack without the matching capability falls through to the generic page, just as an
// unknown type does.
ManagedPackPage* ManagedPackPage::createPage(BaseInstance* instance, const QString& type, QWidget* parent)
{
    if (type == "modrinth")
        return new ModrinthManagedPackPage(instance, parent);
    if (type == "flame" && AppServices::instance()->capabilities().testFlag(AppServices::SupportsFlame))
        return new FlameManagedPackPage(instance, parent);
    return new GenericManagedPackPage(instance, parent);
}

ManagedPackPage::ManagedPackPage(BaseInstance* instance, PackKind kind, QWidget* parent)
    : QWidget(parent)
    , m_instance(instance)
    , m_ui(std::make_unique<Ui::ManagedPackPage>())
    , m_canUpdate(InstanceImportTask::s_installers.contains(kind))
{
    setUpForm();

    m_urlTimer.setSingleShot(true);
    m_urlTimer.setInterval(300);
    connect(&m_urlTimer, &QTimer::timeout, this, &ManagedPackPage::apply);
    // `setText` does not emit `textEdited`, so filling the field in `openedImpl` starts no save.
    // An edit restarts the 300 ms: edits at 0, 200 and 400 ms lead to one save, at 700 ms.
    connect(m_ui->urlLine, &QLineEdit::textEdited, &m_urlTimer, qOverload<>(&QTimer::start));
    // After a failure, the next edit goes back to `Ready`, which enables the update button again
    // and hides the reload button.
    connect(m_ui->urlLine, &QLineEdit::textEdited, this, [this] {
        if (m_stage != Stage::Failed) // `update` with an empty URL also sets `Failed`
            return;
        m_stage = Stage::Ready;
        refresh();
    });
    connect(m_ui->reloadButton, &QPushButton::clicked, this, &ManagedPackPage::reload);
}

// Saves an edit whose timer has not fired yet, unless the instance or its folder is gone. The call
// names the class because the derived part of the page is already destroyed, so no override could
// run.
ManagedPackPage::~ManagedPackPage()
{
    if (m_instance && m_instance->isFolderStillPresent())
        ManagedPackPage::apply();
}

void ManagedPackPage::setUpForm()
{
    // Creates the widgets, so it must come before the lines that use them.
    m_ui->setupUi(this);
    m_ui->updateToVersionLabel->setVisible(m_canUpdate);
    m_ui->updateButton->setVisible(m_canUpdate);
    m_ui->updateFromFileButton->setVisible(m_canUpdate);
    m_ui->reloadButton->hide();
    enableLinks(m_ui->packOrigin);
    m_ui->changelogTextBrowser->setLinkHandler(openRedirect);

    QComboBox* const versions = m_ui->versionsComboBox;
    versions->setStyleSheet({}); // removes the style sheet of `VersionBox`, as the style below does the same
    // `setStyle` does not take ownership, so the combo box can use a proxy that is shared with
    // others.
    if (!QStyleFactory::keys().contains("gtk2"))
        versions->setStyle(NoBigComboBoxStyle::getInstance(versions->style()));
    versions->view()->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    versions->view()->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
}

// Turns "flame" into "CurseForge" and "modrinth" into "Modrinth". Without an instance the name is
// empty.
QString ManagedPackPage::displayName() const
{
    QString type = m_instance ? m_instance->getManagedPackType() : QString();
    type.replace("flame", "CurseForge");
    return type.left(1).toUpper() + type.mid(1);
}

QIcon ManagedPackPage::icon() const
{
    return QIcon::fromTheme(m_instance ? m_instance->getManagedPackType() : QString());
}

/// Saves the URL if the player has edited it.
bool ManagedPackPage::apply()
{
    // Typing sets the modified flag and `setText` clears it, so a URL that was just loaded is not
    // written back.
    if (m_ui->urlLine->isModified() && m_instance)
        m_instance->settings()->set("ManagedPackURL", m_ui->urlLine->text().trimmed());
    // From here on the text counts as saved, so neither the timer nor closing the page writes it
    // again.
    m_ui->urlLine->setModified(false);
    m_urlTimer.stop();
    return true;
}

// A local pack has no versions to fetch, so it is `Ready` at once. For a platform pack, `refresh`
// comes first, so that `parseManagedPack` starts from widgets that already show the present pack
// and can then change the stage.
void ManagedPackPage::openedImpl()
{
    if (!m_instance)
        return;
    const bool isOnPlatform = !m_instance->getManagedPackID().isEmpty();
    if (!isOnPlatform) {
        m_ui->urlLine->setText(m_instance->settings()->get("ManagedPackURL").toString().trimmed());
        m_stage = Stage::Ready;
    }
    refresh();
    if (isOnPlatform)
        parseManagedPack();
}

void ManagedPackPage::reload()
{
    // Must come first, as `openedImpl` replaces the text of a local pack's URL field with the
    // saved setting.
    apply();
    m_loaded = false;
    m_ui->reloadButton->hide();
    openedImpl();
}

void ManagedPackPage::retranslate()
{
    // This resets the texts to those of the form, so `refresh` has to put the pack's own texts
    // back.
    m_ui->retranslateUi(this);
    refresh();
}

void ManagedPackPage::refresh()
{
    if (!m_instance)
        return;
    // Sets the stage again to renew its texts. It comes before `showLocalPackInfo`, whose text
    // replaces the changelog message that `Failed` writes.
    setStage(m_stage);
    const QString packId = m_instance->getManagedPackID();
    const bool isOnPlatform = !packId.isEmpty();
    m_ui->updateToVersionLabel->setText(isOnPlatform ? tr("Update to version:") : tr("URL:"));
    // The URL field takes the place of the version list, and is shown only if an installer exists
    // for this kind of pack.
    m_ui->urlLine->setVisible(m_canUpdate && !isOnPlatform);
    for (QWidget* widget : std::initializer_list<QWidget*>{m_ui->packVersion, m_ui->packVersionLabel, m_ui->packOrigin,
                                                           m_ui->packOriginLabel, m_ui->versionsComboBox})
        widget->setVisible(isOnPlatform);
    if (!isOnPlatform) {
        showLocalPackInfo();
        return;
    }
    m_ui->packName->setText(m_instance->getManagedPackName());
    m_ui->packVersion->setText(m_instance->getManagedPackVersionName());
    // One call with four strings fills the markers in a single pass. In a chain of calls, a "%20"
    // in the URL would be taken for another marker.
    m_ui->packOrigin->setText(tr("Website: <a href=%1>%2</a>    |    Pack ID: %3    |    Version ID: %4")
                                  .arg(url().toHtmlEscaped(), displayName().toHtmlEscaped(), packId.toHtmlEscaped(),
                                       m_instance->getManagedPackVersionID().toHtmlEscaped()));
}

void ManagedPackPage::showLocalPackInfo()
{
    m_ui->packName->setText(m_instance->name());
    const QString text = tr("This is a local modpack.\n"
                            "This can be updated either using a file in %1 format or an URL.\n"
                            "Do not use a different format than the one mentioned as it may break the instance.\n"
                            "Make sure you also trust the URL.\n")
                             .arg(displayName());
    // Without an installer, just the first line is kept: "This is a local modpack."
    m_ui->changelogTextBrowser->setText(m_canUpdate ? text : text.section('\n', 0, 0));
}

void ManagedPackPage::setStage(Stage stage)
{
    m_stage = stage;
    m_ui->updateButton->setText(stage == Stage::Fetching ? tr("Fetching versions...")
                                : stage == Stage::Ready  ? tr("Update Pack")
                                                         : tr("Cannot update!"));
    m_ui->updateButton->setEnabled(stage == Stage::Ready);
    m_ui->reloadButton->setVisible(stage == Stage::Failed);
    // The version list and the changelog are left as they are, so `Ready` can be set again without
    // losing the player's choice.
    if (stage == Stage::Ready)
        return;
    // Clearing the list and adding the first row both change the current index, which would
    // otherwise be signalled as if a version had been chosen.
    const QSignalBlocker blocker(m_ui->versionsComboBox);
    m_ui->versionsComboBox->clear();
    if (stage == Stage::Fetching)
        return;
    m_ui->versionsComboBox->addItem(tr("Failed to search for available versions."));
    m_ui->changelogTextBrowser->setText(tr("Failed to request changelog data for this modpack."));
}

void ManagedPackPage::setFailState()
{
    qDebug() << "Setting fail state!";
    setStage(Stage::Failed);
}

void ManagedPackPage::updatePack(std::unique_ptr<InstanceImportTask> task, const QString& versionName)
{
    if (m_instance->isRunning() && !InstanceQuestions::current().askIfShouldUpdateWhileRunning(this))
        return;
    // The instance may be deleted while the question is open, which sets the `QPointer` to null.
    if (!m_instance)
        return;

    // The name, group and icon are taken from the existing instance, so that the task carries them
    // over to the updated one.
    task->setName(nameAfterUpdate(*m_instance, versionName));
    task->setGroupName(AppServices::instance()->instances()->getInstanceGroup(m_instance->id()));
    task->setIconKey(m_instance->iconKey());
    task->setConfirmsUpdate(false);

    bool isAborted = false;
    // Has to be connected before the task is moved away below, as `task` is null after that.
    connect(task.get(), &Task::aborted, this, [&isAborted] { isAborted = true; });
    const QPointer<ManagedPackPage> self(this);
    const bool succeeded = runInstanceTask(std::move(task), window()); // this page is disabled meanwhile
    // `self` is tested first, because `m_instance` is a member and must not be read once the page
    // is deleted.
    if (!self || !m_instance)
        return;
    openedImpl(); // shows the new version
    if (isAborted)
        return;
    // After a success the instance knows its new version. After a failure it may still name the
    // old one, so the requested version is reported.
    const QString version = succeeded ? m_instance->getManagedPackVersionName() : versionName;
    // Captures copies, as it may run after this function has returned, when the player closes the
    // details.
    const auto reportResult = [=, this] { onUpdateTaskCompleted(succeeded, version); };
    // The player first reads the reason or the warnings, which `runInstanceTask` has shown.
    if (const auto* details = qobject_cast<QMessageBox*>(QApplication::activeModalWidget()))
        connect(details, &QDialog::finished, this, reportResult);
    else
        reportResult();
}

// An empty version selects the texts without a version number, as for a pack that was updated from
// a URL without a known version.
void ManagedPackPage::onUpdateTaskCompleted(bool succeeded, const QString& version) const
{
    const bool isLocal = version.isEmpty();
    if (succeeded)
        CustomMessageBox::showMessage(nullptr, tr("Update Successful"),
                                      isLocal
                                          ? tr("The instance was updated successfully.")
                                          : tr("The instance updated to pack version %1 successfully.").arg(version));
    else
        CustomMessageBox::showError(
            nullptr, tr("Update Failed"),
            isLocal ? tr("The instance failed to update. Please check launcher logs for more information.")
                    : tr("The instance failed to update to pack version %1. Please check launcher logs for more "
                         "information.")
                          .arg(version));
}
