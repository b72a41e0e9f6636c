// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/TechnicPage.h"
#include "ui_PackPage.h"

#include "core/Json.h"
#include "modpacks/TechnicSingleZipPackInstallTask.h"
#include "modpacks/TechnicSolderPackInstallTask.h"
#include "ui/download/ProjectHead.h"
#include "ui/newinstance/TechnicListModel.h"

#include <QFileInfo>

namespace {

// Fills a temporary IndexedPack with the few fields that Technic sends, so that projectHead() can
// be used here, too. The author has no link, and is left out if the name is empty.
QString technicDescription(const QString& name, const QJsonObject& details)
{
    ModPlatform::IndexedPack pack;
    pack.name = name;
    pack.websiteUrl = details["platformUrl"].toString();
    const QString author = details["user"].toString();
    if (!author.isEmpty())
        pack.authors.append({author, {}});
    return projectHead(pack, TechnicPage::staticMetaObject.className()) + "<br><br>" +
           details["description"].toString();
}

} // namespace

// Choosing a pack starts a chain: showPack() requests the details, showDetails() stores the source
// and lists the current version, and for a Solder server requestBuilds() and showBuilds() replace
// that list by all builds. suggest() then makes the install task that fits m_source.
TechnicPage::TechnicPage(NewInstanceDialog* dialog, QWidget* parent)
    : PackPage(dialog, parent), m_packs(new Technic::ListModel(this))
{
    setList(m_packs);
}

void TechnicPage::search(const QString& text)
{
    m_packs->searchWithTerm(text);
}

void TechnicPage::showPack(const QModelIndex& row)
{
    // The lambda has its own copy of the pack, so it does not depend on the row still being there.
    scheduleRequest([this, pack = packOf<Technic::Modpack>(row)] {
        ask("Technic::PackMeta(" + pack.name + ')', QUrl(Technic::packDetailsUrl(pack.slug)),
            &TechnicPage::showDetails);
    });
}

void TechnicPage::ask(const QString& name, const QUrl& url, void (TechnicPage::*show)(const QJsonObject& answer))
{
    m_request = Net::JsonRequest::get(name, url);
    // The answer is taken out before `show` runs and lives until it returns. So `show` may call
    // ask() again, which replaces m_request, as showDetails() does through requestBuilds().
    connect(m_request.get(), &Task::succeeded, this,
            ifStillChosen([this, show] { (this->*show)(m_request->takeAnswer().object()); }));
    connect(m_request.get(), &Task::failed, this, ifStillChosen([this](const QString& reason) {
                if (m_request->isUnreadable())
                    reportUnreadable();
                else
                    reportFailure(reason);
            }));
    connect(m_request.get(), &Net::JsonRequest::paused, this,
            ifStillChosen([this](const QString& notice) { m_ui->versionSelectionBox->setPlaceholderText(notice); }));
    m_request->start();
}

/// Reports an unreadable answer, unless there is already a version that the player can install.
void TechnicPage::reportUnreadable()
{
    if (!m_ui->versionSelectionBox->currentData().isValid())
        reportFailure(m_request->unreadableReason());
}

void TechnicPage::showDetails(const QJsonObject& details)
{
    const QString archive = details["url"].toString();
    QString solder = details["solder"].toString();
    if (archive.isEmpty() && solder.isEmpty()) {
        reportUnreadable();
        return;
    }
    // requestBuilds() appends "/modpack/", so "host/api//" must become "host/api" first.
    while (solder.endsWith('/'))
        solder.chop(1);
    // If the details name both an archive and a server, the archive is used.
    const bool isSolder = archive.isEmpty();
    // Set before setVersions(), as suggest() reads the source to build the task for a version.
    m_source = {QUrl(isSolder ? solder : archive), isSolder, details["minecraft"].toString()};

    setDescription(technicDescription(packOf<Technic::Modpack>(chosenPack()).name, details));
    const QString version = details["version"].toString();
    // An archive without a version gets one entry with an empty name, so that there is something
    // to install. A Solder pack without one gets no entry until its builds arrive.
    if (!isSolder || !version.isEmpty()) // only an archive may lack a version
        setVersions({{version, version}});
    if (isSolder)
        requestBuilds();
}

/// Loads the builds. Until then, the version box only has the pack's current version.
void TechnicPage::requestBuilds()
{
    const auto pack = packOf<Technic::Modpack>(chosenPack());
    // The fully encoded form keeps escaped characters of the server's address intact when the text
    // is parsed as a URL again.
    const QUrl address(m_source.url.toString(QUrl::FullyEncoded) + "/modpack/" + QUrl::toPercentEncoding(pack.slug));
    ask("Technic::SolderMeta(" + pack.name + ')', address, &TechnicPage::showBuilds);
}

/// Lists the builds, the newest first.
void TechnicPage::showBuilds(const QJsonObject& answer)
{
    try {
        const TechnicSolder::Pack pack = TechnicSolder::loadPack(answer);
        // Reverses the server's order: 1.0, 1.1, 1.2 becomes 1.2, 1.1, 1.0. If 1.1 is recommended,
        // row 1 is preselected.
        const QStringList builds(pack.builds.crbegin(), pack.builds.crend());
        QList<Version> versions;
        for (const QString& build : builds)
            versions.append({build, build});
        const bool isRecommended = builds.contains(pack.recommended);
        // Falls back to the latest build if the recommended one is not listed. The index is -1 if
        // that one is missing, too.
        setVersions(versions, int(builds.indexOf(isRecommended ? pack.recommended : pack.latest)));
    } catch (const Json::JsonException& e) {
        qWarning() << "Couldn't parse Solder pack metadata:" << e.what();
        reportUnreadable();
    }
}

PackPage::Suggestion TechnicPage::suggest(const QVariant& versionId)
{
    const QString version = versionId.toString();
    const auto& [url, isSolder, gameVersion] = m_source;
    // An archive has a single version, so its task needs no slug or build. The Solder task gets
    // both, with the server's address without "/modpack/".
    if (!isSolder)
        return {version, std::make_unique<Technic::SingleZipPackInstallTask>(url, gameVersion)};
    const auto slug = packOf<Technic::Modpack>(chosenPack()).slug;
    return {version, std::make_unique<Technic::SolderPackInstallTask>(url, slug, version, gameVersion)};
}

QString TechnicPage::iconName(const QModelIndex& row) const
{
    const auto pack = packOf<Technic::Modpack>(row);
    // Takes the file type from the logo's address without its query: for the slug "abc" and a logo
    // "icon.png?v=2", the name is "technic_abc.png".
    return "technic_" + pack.slug + '.' + QFileInfo(QUrl(pack.logoUrl).fileName()).suffix();
}
