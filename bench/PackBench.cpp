// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "core/BuildConfig.h"
#include "core/Json.h"
#include "kit/TestPicture.h"
#include "ui/download/ProjectRole.h"
#include "ui/newinstance/AtlPage.h"
#include "ui/newinstance/NewInstanceServices.h"

#include <QComboBox>
#include <QListView>
#include <QStandardItemModel>

namespace {

// Compares the dialog for new instances with plain Qt widgets that show the same content: a list
// of packs, a box of versions, and an empty window. PackLauncher registers all answers at a fake
// server and then opens the dialog, so no request leaves the process. Each comparison creates its
// launcher before the runs and shares it with the lambdas that need it, which keeps the server and
// the dialog alive.
constexpr int packCount = 1'000;
constexpr int packVersionCount = 10'000;

QString packName(int pack)
{
    return "Lanterns and Lamps " + QString::number(pack);
}

const QString packDescription = "Small islands, each with a lantern, and a boat to the next one when the sea is calm.";

// Checks the condition after each batch of events and sleeps in between. There is no time limit,
// so the condition must become true through an event.
void waitUntil(const std::function<bool()>& isDone)
{
    while (!isDone())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

/// Opens the dialog with services that offer 1,000 packs, and one pack with 10,000 versions.
class PackLauncher : public NewInstanceServices
{
public:
    PackLauncher()
    {
        m_pictures._setCacheLimit(100'000); // KiB
        // Has to be set before open(), as the dialog may send requests as soon as it exists.
        services().m_network.m_internet = &m_server;
        offerPacks();
        offerVersions();
        open();
    }

private:
    void offerPacks()
    {
        QJsonArray packs;
        for (int pack = 0; pack < packCount; ++pack) {
            packs.append(QJsonObject{{"id", pack},
                                     {"position", pack},
                                     {"name", packName(pack)},
                                     {"type", "public"},
                                     {"versions", QJsonArray{QJsonObject{{"version", "1"}, {"minecraft", "1.20.1"}}}},
                                     {"description", packDescription}});
        }
        // The fake server matches paths, so the host of the configured address is dropped.
        const QByteArray service = QUrl(BuildConfig.atlDownloadBaseURL).path().toLatin1() + "launcher/";
        m_server.on(service + "json/packsnew.json", Answer(QJsonDocument(packs).toJson()));
        // The picture is drawn from the request's target, so each address gets its own. Its
        // max-age lets the cache reuse it for an hour without asking again.
        m_server.answerBelow(service + "images/", [](const HttpRequest& request) {
            return Answer(patternPicture(request.target, {300, 150})).with("Cache-Control", "max-age=3600");
        });
    }

    void offerVersions()
    {
        m_server.on("/v2/tag/category", Answer("[]"));
        // The same object serves as the search result and as the answer for the project itself, so
        // the two agree.
        const QJsonObject pack{{"project_id", "Lanterns"}, {"id", "Lanterns"},  {"slug", "lanterns"},
                               {"title", packName(0)},     {"author", "Robin"}, {"description", packDescription},
                               {"body", packDescription},  {"icon_url", ""}};
        m_server.on("/v2/search", Answer(Json::toText({{"hits", QJsonArray{pack}}})));
        m_server.on("/v2/project/Lanterns", Answer(Json::toText(pack)));
        QJsonArray versions;
        for (int version = 0; version < packVersionCount; ++version) {
            const QString number = QString::number(version);
            // The hash is just the number, since showVersions() lists the files and downloads
            // none.
            const QJsonObject file{{"url", "https://packs.example.org/" + number + ".mrpack"},
                                   {"filename", number + ".mrpack"},
                                   {"primary", true},
                                   {"hashes", QJsonObject{{"sha512", number}}}};
            versions.append(QJsonObject{{"id", number},
                                        {"project_id", "Lanterns"},
                                        {"name", "Version " + number},
                                        {"version_number", number},
                                        {"version_type", "release"},
                                        {"date_published", "2023-01-01T08:30:00Z"},
                                        {"game_versions", QJsonArray{"1.20.1"}},
                                        {"loaders", QJsonArray{"fabric"}},
                                        {"files", QJsonArray{file}}});
        }
        m_server.on("/v2/project/Lanterns/version", Answer(QJsonDocument(versions).toJson()));
    }
};

} // namespace

/// Opens the page and scrolls through all packs. Their logos are cached on the disk.
Comparison showPacks(const QDir&)
{
    const auto launcher = std::make_shared<PackLauncher>();
    // Opens a new page and scrolls through it twice: first while logos may still be missing, then
    // when all have arrived. It returns the paths of the logo files, which the plain list uses as
    // well.
    const auto showPage = [launcher] {
        // Drops the pictures kept from an earlier run, so that each run has to load them again.
        launcher->m_pictures._clear();
        AtlPage page(launcher->m_dialog.get(), nullptr);
        page.resize(1000, 700);
        page.show();
        page.opened();
        auto& list = *findOne<QListView>(page, "packView");
        // The packs arrive through the event loop, so the list is still empty right after
        // opened().
        waitUntil([&] { return list.model()->rowCount() == packCount; });
        lookThrough(list);
        QStringList logos;
        for (int row = 0; row < packCount; ++row) {
            const QModelIndex pack = list.model()->index(row, 0);
            // The role stays empty until the logo's file is there. Waiting row by row ends when
            // the slowest has arrived.
            waitUntil([&] { return !pack.data(LogoFileRole).toString().isEmpty(); });
            logos.append(pack.data(LogoFileRole).toString());
        }
        lookThrough(list);
        return logos;
    };
    // The tool's lambda calls showPage() once while it is created. This fills the disk cache
    // before the first run and provides the paths of the logos.
    return {
        .tool = "QListView",
        .byLauncher = [showPage](const QDir&) { showPage(); },
        .byTool =
            [logos = showPage()](const QDir&) {
                QStandardItemModel packs;
                for (int pack = 0; pack < packCount; ++pack) {
                    // Scaling keeps the proportions, so a logo of 300 x 150 becomes 96 x 48, the
                    // icon size set below.
                    const QPixmap logo = QIcon(logos[pack]).pixmap(96, 64);
                    auto* const item = new QStandardItem(logo, packName(pack) + '\n' + packDescription);
                    item->setSizeHint({0, 58});
                    packs.appendRow(item);
                }
                QListView list;
                list.setModel(&packs);
                list.setIconSize({96, 48});
                list.resize(500, 600);
                list.show();
                QCoreApplication::processEvents(); // else the list paints nothing
                // Twice, like showPage(), so both sides scroll equally far.
                lookThrough(list);
                lookThrough(list);
            },
    };
}

Comparison showVersions(const QDir&)
{
    const auto launcher = std::make_shared<PackLauncher>();
    launcher->select("modrinth");
    auto& packs = launcher->find<QListView>("modrinth", "packView");
    auto& versions = launcher->find<QComboBox>("modrinth", "versionSelectionBox");
    waitUntil([&] { return packs.model()->rowCount() > 0; });
    // Holds plain references to widgets of the dialog. They stay valid because the launcher's
    // lambda captures the launcher as well.
    const auto choose = [&packs, &versions] {
        // Clears the selection first. Choosing the current row again would signal no change, and
        // the versions would not be filled in.
        packs.setCurrentIndex({});
        packs.setCurrentIndex(packs.model()->index(0, 0));
        waitUntil([&] { return versions.count() == packVersionCount; });
    };
    // Fills the box once before the runs, so that its labels can be copied for the plain box.
    choose();
    QStringList labels;
    for (int version = 0; version < packVersionCount; ++version)
        labels.append(versions.itemText(version));
    return {
        .tool = "QComboBox",
        .byLauncher = [launcher, choose](const QDir&) { choose(); },
        .byTool =
            [launcher, labels](const QDir&) {
                // Gets the finished labels and a number as data, so it measures filling alone. The
                // box is never shown.
                QComboBox box;
                for (int version = 0; version < packVersionCount; ++version)
                    box.addItem(labels[version], version);
            },
    };
}

Comparison openNewInstance(const QDir&)
{
    const auto launcher = std::make_shared<PackLauncher>();
    // Processes the events after show(), so that the first layout and painting count as part of
    // opening.
    const auto show = [](QWidget& window) {
        window.show();
        QCoreApplication::processEvents();
    };
    return {
        .tool = "smallest window",
        .byLauncher =
            [launcher, show](const QDir&) {
                // A second dialog beside the one that the launcher keeps open. The launcher is
                // captured to keep the services alive that the dialog works with.
                NewInstanceDialog dialog({}, {}, {});
                show(dialog);
            },
        .byTool =
            [show](const QDir&) {
                QWidget window;
                show(window);
            },
    };
}
