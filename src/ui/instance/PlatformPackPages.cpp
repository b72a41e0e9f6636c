// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/PlatformPackPages.h"
#include "ui_ManagedPackPage.h"

#include "core/InheritedText.h"
#include "core/StringUtils.h"
#include "modplatform/FlameAPI.h"
#include "ui/common/FileDialogs.h"
#include "ui/common/Markdown.h"

using ModPlatform::IndexedVersion;
using ModPlatform::ResourceProvider;

// Lists the versions of the modpack behind an instance, shows their changelogs and updates the
// instance to a chosen version or archive. parseManagedPack requests the versions, storeVersions
// keeps them in m_pack, refresh fills the combo box from them, and suggestVersion shows the
// changelog of the chosen row. Both kinds of update end in updatePack with an InstanceImportTask.
// The Modrinth and Flame subclasses differ here in how they recognise the installed version and
// where they get the changelog.
PlatformPackPage::PlatformPackPage(BaseInstance* instance, PackKind kind, QWidget* parent)
    : ManagedPackPage(instance, kind, parent)
    , m_provider(kind == PackKind::Flame ? ResourceProvider::CurseForge : ResourceProvider::Modrinth)
{
    m_ui->changelogTextBrowser->setMetaEntry(kind == PackKind::Flame ? "FlamePacks" : "ModrinthPacks");
    connect(m_ui->versionsComboBox, &QComboBox::currentIndexChanged, this, &PlatformPackPage::suggestVersion);
    connect(m_ui->updateButton, &QPushButton::clicked, this, &PlatformPackPage::update);
    connect(m_ui->updateFromFileButton, &QPushButton::clicked, this, &PlatformPackPage::updateFromFile);
}

QString PlatformPackPage::translated(const char* text) const
{
    // metaObject() is virtual, so the lookup receives the class of the actual page and not
    // PlatformPackPage.
    return inheritedText(text, metaObject());
}

QString PlatformPackPage::url() const
{
    return ModPlatform::getMetaURL(m_provider, QUrl::toPercentEncoding(m_instance->getManagedPackID()));
}

void PlatformPackPage::parseManagedPack()
{
    qDebug() << "Parsing" << (m_provider == ResourceProvider::CurseForge ? "Flame" : "Modrinth") << "pack";
    // Once an answer is stored, further calls send no request. After a failure m_loaded is still
    // false, so the next call tries again.
    if (m_loaded)
        return;
    m_pack = std::make_shared<ModPlatform::IndexedPack>();
    m_pack->projectId = m_instance->getManagedPackID();
    setStage(Stage::Fetching);
    // Removes any text that the paused signal of an earlier request left in the box.
    m_ui->versionsComboBox->setPlaceholderText({});
    m_ui->changelogTextBrowser->setText(translated("Fetching changelogs..."));

    m_request = ResourceAPI::of(m_provider)
                    .getProjectVersions(
                        {.pack = m_pack, .resourceType = ModPlatform::ResourceType::Modpack, .includeChangelog = true},
                        {.onSucceed = [this](const QList<IndexedVersion>& versions) { storeVersions(versions); },
                         .onFail = [this](const QString&, int) { setFailState(); },
                         .onAbort = [this] { setFailState(); }});
    m_request->setAskRetry(false); // the page has a reload button
    connect(m_request.get(), &Net::JsonRequest::paused, m_ui->versionsComboBox, &QComboBox::setPlaceholderText);
    m_request->start();
}

// The order matters: refresh reads m_pack, and suggestVersion reads the row that refresh selects.
// With an empty list, refresh leaves the box alone and suggestVersion ends in the fail state.
void PlatformPackPage::storeVersions(const QList<IndexedVersion>& versions)
{
    m_pack->versions = versions;
    m_pack->versionsLoaded = true;
    m_loaded = true;
    refresh();
    suggestVersion();
}

void PlatformPackPage::refresh()
{
    ManagedPackPage::refresh();
    if (!m_instance || m_pack->versions.isEmpty())
        return;
    VersionBox* const box = m_ui->versionsComboBox;
    // Refilling the box would otherwise trigger suggestVersion, and with it a changelog request on
    // Flame pages, for passing selections.
    const QSignalBlocker blocker(box);
    // An equal count is taken to mean the same list, so the user's choice survives a refresh: 12
    // versions and 12 entries with row 3 chosen give 3. On the first fill the box is empty, which
    // gives row 0.
    const int chosen = m_pack->versions.size() == box->count() ? box->currentIndex() : 0;
    QList<VersionBox::Version> versions;
    for (const IndexedVersion& version : std::as_const(m_pack->versions)) {
        const QString label = ModPlatform::versionDisplayText(version);
        versions.append({isInstalled(version) ? translated("%1 (Current)").arg(label) : label, version.fileId});
        if (isInstalled(version) && m_ui->packVersion->text().isEmpty()) // unknown after an import, for example
            m_ui->packVersion->setText(version.versionName);
    }
    box->setVersions(m_instance->getManagedPackName(), versions, {});
    box->setCurrentIndex(chosen);
}

const IndexedVersion* PlatformPackPage::chosenVersion() const
{
    const int row = m_ui->versionsComboBox->currentIndex();
    // Rows match list positions because refresh adds one entry per version in order. No selection
    // is row -1 and gives null. The pointer refers into m_pack and must not be kept after the list
    // is replaced.
    return m_instance && row >= 0 && row < m_pack->versions.size() ? &m_pack->versions[row] : nullptr;
}

void PlatformPackPage::suggestVersion()
{
    const IndexedVersion* const version = chosenVersion();
    if (!version) {
        setFailState();
        return;
    }
    showChangelog(*version);
    ManagedPackPage::suggestVersion();
}

void PlatformPackPage::update()
{
    // Comes before the address is read, so that a change stored by this call counts. The instance
    // is checked only afterwards.
    apply();
    if (!m_instance)
        return;
    const QString address = m_instance->settings()->get("ManagedPackURL").toString().trimmed();
    // The address is used only if the pack has no ID; otherwise the version chosen in the box
    // decides. An address of only spaces counts as empty.
    if (m_instance->getManagedPackID().isEmpty() && !address.isEmpty()) {
        updateFrom(QUrl::fromUserInput(address));
    } else if (const IndexedVersion* const version = chosenVersion()) {
        updatePack(std::make_unique<InstanceImportTask>(*version, true, this, m_instance->id()),
                   versionInInstanceName(*version));
    } else {
        setFailState();
    }
}

void PlatformPackPage::updateFromFile()
{
    const QString file = FileDialogs::chooseFile(
        {.parent = this, .purpose = "modpacks", .caption = translated("Choose update file"), .filter = fileFilter()});
    // Cancelling the dialog gives an empty name. The instance is tested after the dialog closes,
    // as it may have gone while the dialog was open.
    if (!file.isEmpty() && m_instance)
        updateFrom(QUrl::fromLocalFile(file));
}

// Callers must have checked m_instance. When update calls this, pack_id is empty; the original
// instance's ID still ties the archive to it.
void PlatformPackPage::updateFrom(const QUrl& archive)
{
    QMap<QString, QString> extraInfo = {{"pack_id", m_instance->getManagedPackID()},
                                        {"original_instance_id", m_instance->id()}};
    updatePack(std::make_unique<InstanceImportTask>(archive, false, this, std::move(extraInfo)));
}

bool ModrinthManagedPackPage::isInstalled(const IndexedVersion& version) const
{
    // Either match is enough, so a version is recognised by name even if no version ID was stored.
    return version.versionName == m_instance->getManagedPackVersionName() ||
           version.fileId == m_instance->getManagedPackVersionID();
}

void ModrinthManagedPackPage::showChangelog(const IndexedVersion& version)
{
    m_ui->changelogTextBrowser->setHtml(StringUtils::htmlListPatch(markdownToHTML(version.changelog)));
}

bool FlameManagedPackPage::isInstalled(const IndexedVersion& version) const
{
    // Compared as numbers; a missing ID converts to 0 and so matches no version with a positive
    // ID.
    return version.fileId.toInt() == m_instance->getManagedPackVersionID().toInt();
}

/// Loads the changelog, which CurseForge does not send with the versions.
void FlameManagedPackPage::showChangelog(const IndexedVersion& version)
{
    m_ui->changelogTextBrowser->setText(tr("Fetching changelogs..."));
    m_changelog = FlameAPI::requestModFileChangelog(m_instance->getManagedPackID().toInt(), version.fileId.toInt());
    m_changelog->setAskRetry(false);
    // Also runs after a failure, when the empty text replaces the "Fetching" message.
    connect(m_changelog.get(), &Task::finished, this, [this] {
        const QString html = m_changelog->wasSuccessful() ? m_changelog->answer()["data"].toString() : QString();
        m_ui->changelogTextBrowser->setHtml(StringUtils::htmlListPatch(html));
    });
    m_changelog->start();
}
