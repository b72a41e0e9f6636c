// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "appearance/IconList.h"
#include "instances/InstanceList.h"
#include "kit/FtbAppFolder.h"
#include "kit/TestServices.h"
#include "ui/common/ListViewDelegate.h"
#include "ui/main/InstanceProxyModel.h"
#include "ui/main/InstanceView.h"
#include "ui/main/MainWindow.h"
#include "ui/main/MainWindowServices.h"
#include "ui/newinstance/FtbAppListModel.h"

#include <QCoreApplication>
#include <QListView>
#include <QScrollBar>

#include <memory>

namespace {

/// The instances in the order of the main window.
struct ShownInstances
{
    explicit ShownInstances(const QDir& input)
        : icons({":/icons/grass"}, input.filePath("icons")), list(services.settings(), input.filePath("instances"))
    {
        // The services keep a plain pointer to a member of this same struct. It is set before
        // loadList(), so that the icons are in place when the instances are read.
        services.m_icons = &icons;
        list.loadList();
        shown.setSourceModel(&list);
        // A Qt sort proxy keeps the order of its source until sort() names a column. Without this
        // call, shown would have the order in which the list was loaded.
        shown.sort(0);
    }

    // The order of these members matters. The list's initializer takes the settings from the
    // services, so they come first, and the proxy, which reads the list, comes last. Destruction
    // runs the other way round, so nothing outlives what it points to.
    TestServices services;
    IconList icons;
    InstanceList list;
    InstanceProxyModel shown;
};

/// Scrolls from the first to the last instance, while the mouse moves across each page.
void browse(QAbstractItemView& view, const std::shared_ptr<ShownInstances>& instances)
{
    // The view takes ownership of neither the delegate nor the model. The delegate lives for this
    // call, and both callers destroy their view right after it.
    ListViewDelegate delegate;
    view.setItemDelegate(&delegate);
    view.setModel(&instances->shown);
    view.resize(800, 600);
    view.show();
    // Lets the view lay out its items, since the scroll bar has no useful range before that.
    QCoreApplication::processEvents();
    QScrollBar* const bar = view.verticalScrollBar();
    int found = 0;
    // Visits 101 positions, both ends included. The maximum is read anew for each page, as the
    // layout may still change it. With a maximum of 5000, page 50 scrolls to 5000 * 50 / 100 =
    // 2500. Multiplying first keeps the integer division from rounding the steps down to 0.
    for (int page = 0; page <= 100; ++page) {
        bar->setValue(bar->maximum() * page / 100);
        QCoreApplication::processEvents();
        // A horizontal line through the middle of the 600 pixels of height. This makes 800 lookups
        // for each page, and 80,800 in one call.
        for (int x = 0; x < 800; ++x)
            found += view.indexAt({x, 300}).isValid();
    }
    // A view that shows no tiles would be quick but measure nothing, so it has to fail.
    require(found > 0, "finding tiles");
}

// A main window over generated instances. Both members exist before the constructor's body runs,
// so the instances are written and loaded while the window is already there. The services are
// declared first and therefore outlive the window.
struct ShownWindow
{
    ShownWindow()
    {
        makeInstances(QDir(services.path()));
        // makeInstances() writes no component file, so it is added here. Its folders are named 0
        // to instanceCount - 1, which is why a plain loop reaches them all.
        for (int i = 0; i < instanceCount; ++i)
            writeFile(services.path(QString("instances/%1/bwr-pack.json").arg(i)),
                      R"({"formatVersion": 1, "components": [{"uid": "net.minecraft", "version": "1.21.4"}]})");
        services.instances()->loadList();
        // The window is a member and not an allocation of its own, so Qt must not delete it when
        // it is closed.
        window.setAttribute(Qt::WA_DeleteOnClose, false);
        window.show();
    }

    MainWindowServices services;
    MainWindow window;
};

// Makes one row after the other current. The events are processed after each step, as otherwise Qt
// could merge the repaints of many selections into one. The model needs at least instanceCount
// rows, since an index past the end is invalid and would clear the selection.
void selectAll(QAbstractItemView& view)
{
    for (int row = 0; row < instanceCount; ++row) {
        view.setCurrentIndex(view.model()->index(row, 0));
        QCoreApplication::processEvents();
    }
}

} // namespace

// Writes instanceCount folders with a settings file each, and one file that puts every 20
// consecutive instances into a group. The other functions rely on these numbers and names.
void makeInstances(const QDir& folder)
{
    QByteArray groups;
    for (int i = 0; i < instanceCount; ++i) {
        // Shuffles the numbers, so that neither folders nor groups are made in sorted order. As
        // 7919 is prime, each number comes up once unless instanceCount is a multiple of it. With
        // a count of 1000, the first ones would be 0, 919 and 838. The product fits into an int up
        // to an i of about 271,000.
        const QByteArray number = QByteArray::number(i * 7919 % instanceCount);
        const QString path = folder.filePath("instances/" + number);
        require(QDir().mkpath(path), "making " + path);
        writeFile(path + "/instance.cfg",
                  "[General]\nConfigVersion=1.3\nInstanceType=OneSix\niconKey=steve\nname=Pack " + number +
                      "\ntotalTimePlayed=" + number + "\nuuid=" + number.rightJustified(32, '0') +
                      "\n\n[UI]\nMod_Page\\Columns=\"AAAA/wAAAAAAAAAB\"\n");
        // Every 20th instance closes the group before it and opens the next. At i = 0 there is
        // nothing to close. The last group stays open until the file is written.
        if (i % 20 == 0)
            groups += (i == 0 ? "" : "]},") + ("\"Group " + number + "\":{\"instances\":[");
        // The first name in a group has no comma before it.
        groups += (i % 20 == 0 ? "\"" : ",\"") + number + '"';
    }
    // The closing brackets end, in this order, the last list of instances, its group, all groups
    // and the document.
    writeFile(folder.filePath("instances/instgroups.json"), "{\"formatVersion\":\"1\",\"groups\":{" + groups + "]}}}");
}

// Each run builds its settings and its list anew, so no run profits from what an earlier one has
// loaded. The lambdas copy the folder, because the parameter is a reference that may not last
// until they run.
Comparison findInstances(const QDir& input)
{
    makeInstances(input);
    return {
        .tool = "grep -r",
        .byLauncher =
            [=](const QDir&) {
                INISettingsObject settings(input.filePath("settings.cfg"));
                InstanceList list(&settings, input.filePath("instances"));
                list.loadList();
                // There is one group for 20 instances, so the check needs an instanceCount that is
                // a multiple of 20.
                require(list.count() == instanceCount && list.getGroups().size() == instanceCount / 20, "finding");
            },
        .byTool = [=](const QDir&) { runTool("grep", {"-r", "--include=instance.cfg", "^name=", "instances"}, input); },
    };
}

/// Finds instances of the FTB App for import.
Comparison findFtbInstances(const QDir& input)
{
    QStringList files;
    for (int i = 0; i < instanceCount; ++i) {
        const QString id = QString::number(i);
        files.append(input.filePath(id + "/instance.json"));
        // QDir::mkdir() also fails if the folder exists, so the input folder must not have been
        // filled before.
        require(input.mkdir(id), "making a folder");
        writeFile(files.last(), ftbAppInstance({{"uuid", id},
                                                {"id", i},
                                                {"name", "Lanterns " + id},
                                                {"mcVersion", QString("1.%1").arg(i % 20)},
                                                {"modLoader", "forge-47.2.0"},
                                                {"jvmArgs", "-XX:+UnlockExperimentalVMOptions -XX:+UseG1GC"}}));
    }
    // The launcher's lambda captures the services without naming them in its body. That keeps them
    // and the path set here alive for all runs.
    const auto services = std::make_shared<TestServices>();
    services->settings()->set("FTBAppInstancesPath", input.path());
    return {
        .tool = "jq",
        .byLauncher =
            [services](const QDir&) {
                FTBImportAPP::FilterModel shown(nullptr);
                FTBImportAPP::ListModel list(nullptr);
                // The proxy is connected before load(), so the run includes its work while the
                // list fills.
                shown.setSourceModel(&list);
                list.load();
                // Sleeps until an event arrives instead of spinning. The end of loading has to
                // arrive as an event too, or the loop would not wake up.
                while (list.isLoading())
                    QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
                require(shown.rowCount() == instanceCount, "finding");
            },
        .byTool = [files](const QDir& folder) { runTool("jq", QStringList(".name") + files, folder); },
    };
}

Comparison sortInstances(const QDir& input)
{
    makeInstances(input);
    const auto instances = std::make_shared<ShownInstances>(input);
    // Takes the rows from the list and not from the sorted proxy, so that sort has the same work
    // to do. Group and name are joined by a tab, which makes a plain sort of the lines order by
    // group first.
    QByteArray lines;
    for (int row = 0; row < instanceCount; ++row) {
        const QModelIndex index = instances->list.index(row);
        lines +=
            (index.data(InstanceList::InstanceGroupRole).toString() + '\t' + index.data().toString() + '\n').toUtf8();
    }
    writeFile(input.filePath("lines"), lines);
    return {
        .tool = "sort",
        .byLauncher =
            [=](const QDir&) {
                // Drops the order of the previous run, as otherwise there would be nothing left to
                // sort.
                instances->shown.invalidate();
                require(instances->shown.rowCount() == instanceCount, "sorting"); // invalidate() defers sorting
            },
        .byTool = [=](const QDir&) { runTool("sort", {"lines"}, input); },
    };
}

// Both sides browse the same loaded proxy with the same kind of delegate, so the difference lies
// in the view. Loading happens before the runs.
Comparison showInstances(const QDir& input)
{
    makeInstances(input);
    const auto instances = std::make_shared<ShownInstances>(input);
    return {
        .tool = "QListView", // which has no groups
        .byLauncher =
            [=](const QDir&) {
                InstanceView view;
                browse(view, instances);
            },
        .byTool =
            [=](const QDir&) {
                QListView view;
                // Gives the plain list tiles in rows that wrap, and a new layout when browse()
                // resizes it.
                view.setViewMode(QListView::IconMode);
                view.setResizeMode(QListView::Adjust);
                view.setSpacing(5);
                browse(view, instances);
            },
    };
}

/// Selects one instance after the other. The main window shows the details of each.
Comparison selectInstances(const QDir&)
{
    // The window is built once, outside the runs. The tool's lambda holds it too, since its view
    // reads the list inside.
    const auto launcher = std::make_shared<ShownWindow>();
    return {
        .tool = "QListView",
        .byLauncher = [launcher](const QDir&) { selectAll(*launcher->window.findChild<InstanceView*>()); },
        .byTool =
            [launcher](const QDir&) {
                QListView view;
                // The plain view gets the list itself, with no proxy and no details beside it, so
                // it shows the cost of selecting alone.
                view.setModel(launcher->services.instances());
                view.resize(800, 600);
                view.show();
                selectAll(view);
            },
    };
}

/// Both sides wait until the new name is written to the disk.
Comparison renameInstance(const QDir& input)
{
    makeInstances(input);
    const auto instances = std::make_shared<ShownInstances>(input);
    return {
        .tool = "sed -i, sync",
        .byLauncher =
            [=](const QDir& folder) {
                // Looks the row up in every run, because a new name can move the instance in the
                // sorted order. Later runs may therefore rename a different one.
                const QModelIndex index = instances->shown.index(instanceCount / 2, 0);
                require(instances->shown.setData(index, folder.dirName()), "renaming");
            },
        .byTool =
            [=](const QDir& folder) {
                // With sh -c, the first argument after the script becomes $0, here the path of the
                // settings file. The name is the last part of a path, so it has no slash that
                // could end the sed expression early. sync runs if sed succeeded.
                const QString script = "sed -i 's/^name=.*/name=%1/' \"$0\" && sync \"$0\"";
                runTool("sh", {"-c", script.arg(folder.dirName()), "instances/7/instance.cfg"}, input);
            },
    };
}
