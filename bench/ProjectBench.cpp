// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "appearance/PixmapCache.h"
#include "kit/HttpServer.h"
#include "kit/TestGame.h"
#include "ui/download/ResourceDownloadDialog.h"
#include "ui/download/ResourceModel.h"
#include "ui/download/ResourcePage.h"

#include <QBuffer>
#include <QJsonArray>
#include <QListView>
#include <QPainter>
#include <QScrollBar>
#include <QStandardItemModel>
#include <QUrlQuery>

namespace {

// Compares the launcher's mod download dialog with a plain QListView that holds the same thousand
// rows. A local server makes up search results and logos from project numbers, and the dialog is
// pointed at it and fetches until each project has a row. One shared function then scrolls either
// list from top to bottom and paints each stop. The loading and the first wait for logos happen
// before the two callables are returned, so these only lay out, scroll and paint. Shared pointers
// captured in the callables keep the windows and models alive.
constexpr int projectCount = 1'000;

QString titleOf(int project)
{
    return "Lanterns and Lamps " + QString::number(project);
}

QPixmap logoOf(int project)
{
    QPixmap logo(64, 64);
    // The hue repeats after 360 projects, so project 361 has the colour of project 1, while
    // neighbours in the list differ.
    logo.fill(QColor::fromHsv(project % 360, 200, 200));
    return logo;
}

/// A mod platform whose searches always find the same projects.
class SearchServer : public HttpServer
{
public:
    SearchServer()
    {
        answerBelow("/v2/search", [this](const HttpRequest& request) { return search(QUrl(request.target)); });
        answerBelow("/logo/", [](const HttpRequest& request) {
            QByteArray file;
            QBuffer buffer(&file);
            // The prefix "/logo/" has six characters, so "/logo/17" leaves "17".
            logoOf(request.target.mid(6).toInt()).save(&buffer, "PNG");
            return Answer(file);
        });
    }

    QString logoUrl(int project) const { return url("/logo/" + QByteArray::number(project)).toString(); }

    // Public, as the plain list shows the same text under its titles.
    inline static const QString description =
        "Lanterns that turn green with the years, lamps that never do, and wax to stop whatever you want to keep.";

private:
    Answer search(const QUrl& question) const
    {
        // A search without an offset gives an empty string, which toInt() turns into 0, the first
        // page.
        const int offset = QUrlQuery(question).queryItemValue("offset").toInt();
        QJsonArray hits;
        // A page has at most 25 projects: offset 975 gives 975 to 999, and offset 1000 gives an
        // empty list of hits rather than an error.
        for (int project = offset; project < std::min(offset + 25, projectCount); ++project) {
            const QString id = QString::number(project);
            hits.append(QJsonObject{{"project_id", id},
                                    {"slug", "lanterns-" + id},
                                    {"title", titleOf(project)},
                                    {"description", description},
                                    {"author", "Robin"},
                                    {"icon_url", logoUrl(project)}});
        }
        return Answer(QJsonDocument(QJsonObject{{"hits", hits}}).toJson());
    }
};

class SearchWindow
{
public:
    SearchWindow()
    {
        // A logo of 64 by 64 pixels takes 16 KiB at four bytes a pixel, so all of them need about
        // 16,000 KiB. If the cache had to drop some, hasAllLogos() might never become true and
        // showProjects() would wait forever.
        m_pictures._setCacheLimit(100'000); // KiB
        // Set before the dialog is made, so that its first search already goes to the local
        // server.
        m_game.services().m_network.m_internet = &m_server;
        m_game.services().m_metacache->addBase("ModrinthPacks", m_game.path("logos"));
        m_game.add("net.minecraft", {{"version", "1.20.1"}});
        m_game.add("net.fabricmc.fabric-loader");
        m_page.resize(1400, 800);
        MinecraftInstance& game = m_game.instance();
        m_dialog = new ResourceDownload::ModDownloadDialog(&m_page, game.loaderModList(), &game, false);
        m_dialog->open();
        loadAll();
    }

    bool hasAllLogos() const
    {
        QPixmap logo;
        for (int project = 0; project < projectCount; ++project) {
            if (!PixmapCache::find(m_server.logoUrl(project), &logo))
                return false;
        }
        return true;
    }

    QListView& list() const { return *m_dialog->selectedPage()->findChild<QListView*>("packView"); }

private:
    void loadAll() const
    {
        ResourceDownload::ResourceModel& projects = *m_dialog->selectedPage()->model();
        // Each turn asks for another page if the model allows it, then sleeps until an event
        // arrives, such as an answer. With 25 projects a page, this takes 40 answers.
        while (projects.rowCount() < projectCount) {
            if (projects.canFetchMore({}))
                projects.fetchMore({});
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        }
    }

    PixmapCache m_pictures;
    SearchServer m_server;
    TestGame m_game;
    // Members are destroyed in reverse order, so this widget goes before the game and the server,
    // and takes the dialog, its child, with it while they still exist.
    QWidget m_page;
    ResourceDownload::ResourceDownloadDialog* m_dialog;
};

} // namespace

void lookThrough(QListView& list)
{
    // Drops the layout left by the previous run, so that each run has to place all rows again.
    list.reset();
    list.doItemsLayout();
    QScrollBar& position = *list.verticalScrollBar();
    position.setValue(0);
    // Unlike update(), repaint() paints at once, so no stop on the way is merged with the next.
    list.viewport()->repaint();
    while (position.value() < position.maximum()) {
        // setValue() stops at the maximum, so the last, shorter step still ends the loop: with a
        // maximum of 1000 and steps of 300, the stops are 300, 600, 900 and 1000.
        position.setValue(position.value() + position.pageStep());
        list.viewport()->repaint();
    }
}

Comparison showProjects(const QDir&)
{
    const auto window = std::make_shared<SearchWindow>();
    // A first pass before the comparison, after which the loop waits for the logos. Later passes
    // find them in the cache.
    lookThrough(window->list());
    while (!window->hasAllLogos())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);

    const auto plainItems = std::make_shared<QStandardItemModel>();
    for (int project = 0; project < projectCount; ++project) {
        auto* const item =
            new QStandardItem(QIcon(logoOf(project)), titleOf(project) + '\n' + SearchServer::description);
        item->setCheckable(true);
        item->setSizeHint({0, 58});
        plainItems->appendRow(item);
    }
    const auto plainList = std::make_shared<QListView>();
    // The view does not own its model, so the callable below has to hold both.
    plainList->setModel(plainItems.get());
    plainList->setIconSize({48, 48});
    // With equal sizes, both lists have about the same number of rows to paint at each stop.
    plainList->resize(window->list().size());
    plainList->show();
    QCoreApplication::processEvents();
    return {
        .tool = "QListView",
        .byLauncher = [window](const QDir&) { lookThrough(window->list()); },
        .byTool = [plainItems, plainList](const QDir&) { lookThrough(*plainList); },
    };
}
