// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "core/GZip.h"
#include "kit/ScriptedTask.h"
#include "resources/ModFolderModel.h"
#include "tasks/ConcurrentTask.h"
#include "ui/common/FastFileIconProvider.h"
#include "ui/common/FileIgnoreProxy.h"
#include "ui/common/ProgressDialog.h"
#include "ui/instance/InstanceWindow.h"
#include "ui/instance/LogGame.h"
#include "ui/instance/LogView.h"
#include "ui/instance/OtherLogsPage.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QFileSystemModel>
#include <QMainWindow>
#include <QTreeView>

namespace {

// Compares the launcher's windows for mods, files, logs and progress with plain Qt widgets given
// the same data. The helpers make the input, or drive a widget until it shows everything, and
// several serve both sides so that the waiting is the same. The functions at the end prepare files
// once and return two callables, whose runs make their own windows. Much of the loading goes on in
// the background, so the helpers turn the event loop until a count is reached or a signal arrives.
constexpr int lineCount = 100'000;
constexpr int mostLines = 117'000; // the launcher opens no log with more of these lines

/// Adds lines like those of a game, a hundred at a time, while the view shows the end of the text.
void fill(QPlainTextEdit& view, const std::function<void(const QString&)>& addLine)
{
    view.resize(800, 500);
    view.show();
    for (int i = 0; i < lineCount; ++i) {
        addLine(QString("[12:34:56] [Render thread/WARN]: Missing texture number %1 in resource pack").arg(i));
        // Lets the view take in and paint the lines so far, as during a game, instead of all of
        // them at the end.
        if (i % 100 == 0)
            QCoreApplication::processEvents();
    }
    // Returns at once if each line went straight into the view. A view that takes lines in later
    // gets its events here.
    while (view.blockCount() < lineCount)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

std::unique_ptr<ConcurrentTask> manySteps()
{
    auto job = std::make_unique<ConcurrentTask>("job", 6);
    for (int i = 0; i < 10'000; ++i) {
        job->addTask(makeShared<ScriptedTask>([i](ScriptedTask& step) {
            step.setStatus("Downloading asset " + QString::number(i));
            step.setProgress(1, 2);
            // Queued, so a step succeeds only after its own function has returned, in a later turn
            // of the event loop, as a real download would.
            QMetaObject::invokeMethod(&step, &ScriptedTask::emitSucceeded, Qt::QueuedConnection);
        }));
    }
    return job;
}

QByteArray makeLog(int lines)
{
    QByteArray log;
    for (int i = 0; i < lines; ++i)
        log += "[12:34:56] [Render thread/WARN]: Missing texture number " + QByteArray::number(i) +
               " in resource pack, asked for by a model\n";
    return log;
}

/// Opens the only log in the folder on the page of an instance's logs.
void openInPage(const QString& folder, int maxLines)
{
    LogGame game;
    // Set before the page is made, so that it finds the limits in place.
    game.set("ConsoleMaxLines", maxLines);
    game.set("ConsoleOverflowStop", false);
    const QString gameRoot = game.instance().gameRoot();
    // The link puts the prepared folder where the page looks for logs, without copying. Its parent
    // has to exist first, and the new game of each run leaves the name free.
    require(QDir().mkpath(gameRoot) && QFile::link(folder, gameRoot + "/logs"), "linking the logs");
    OtherLogsPage page("logs", [] { return QString("Logs"); }, {}, &game.instance());
    page.show();
    page.opened();
    // Checked right after opened(), without turning the event loop, so the page has to have read
    // the log by then. The count must exceed 100,000 with either of the limits in use.
    require(page.findChild<LogView*>()->blockCount() > lineCount, "reading the log");
}

void openInPlainView(const QString& path)
{
    QFile file(path);
    require(file.open(QIODevice::ReadOnly), "reading the log");
    QPlainTextEdit view;
    view.setFont(QFont("DejaVu Sans Mono", 11));
    view.resize(657, 538);
    view.show();
    view.setPlainText(QString::fromUtf8(file.readAll()));
}

constexpr int fileCount = 10'000;

/// Waits until the view shows all files, sorted.
void showFolder(const QString& folder, QFileSystemModel& files, QSortFilterProxyModel& shown)
{
    shown.setSourceModel(&files);
    shown.sort(0);
    QTreeView view;
    // The view measures one row and takes its height for all, instead of asking for each of the
    // 10,000.
    view.setUniformRowHeights(true);
    view.setModel(&shown);
    // setRootPath() returns before the folder is read. Its index belongs to the file model, so it
    // has to be mapped before the view can use it.
    view.setRootIndex(shown.mapFromSource(files.setRootPath(folder)));
    view.show();
    // The file model reads in another thread and adds rows as events arrive, so the count grows
    // while this loop runs.
    while (shown.rowCount(view.rootIndex()) < fileCount)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

constexpr int modCount = 500;

/// Opens the window and waits until the list of mods is up to date. Only the first call has to read the mods.
void openOnModsPage(MinecraftInstance& instance)
{
    auto* const window = new InstanceWindow(&instance); // deletes itself
    QEventLoop loop;
    // Connected before the page is selected, so that the end of the update cannot be missed.
    QObject::connect(instance.loaderModList(), &ModFolderModel::updateFinished, &loop, &QEventLoop::quit);
    require(window->selectPage("mods"), "opening the page");
    loop.exec();
    // Lets the window react to the finished update and paint before the rows are counted.
    QCoreApplication::processEvents();
    const auto* const page = dynamic_cast<QWidget*>(window->selectedPage());
    require(page->findChild<QTreeView*>()->model()->rowCount() == modCount, "showing the mods");
    window->close();
    // Closing only posts the deletion. Sending it here frees the window within its own run, so
    // that windows do not pile up over the runs.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

} // namespace

Comparison openMods(const QDir& input)
{
    makeMods(QDir(input.filePath("mods")), modCount);
    const auto game = std::make_shared<LogGame>();
    MinecraftInstance& instance = game->instance();
    // A link needs the folder above it, and its own name must still be free.
    require(QDir().mkpath(instance.gameRoot()) && QFile::link(input.filePath("mods"), instance.modsRoot()),
            "linking the mods");
    // This first opening starts the reading of the mods, and the loop waits for its end. The runs
    // then measure the window and a repeated update.
    openOnModsPage(instance);
    while (instance.loaderModList()->hasPendingParseTasks())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return {
        .tool = "plain window",
        .byLauncher = [game](const QDir&) { openOnModsPage(game->instance()); },
        .byTool =
            [game](const QDir&) {
                QMainWindow window;
                auto* view = new QTreeView;
                view->setUniformRowHeights(true);
                // The same model as in the launcher's window, already filled, so this side only
                // builds and shows a view.
                view->setModel(game->instance().loaderModList());
                window.setCentralWidget(view);
                window.resize(950, 600);
                window.show();
                QCoreApplication::processEvents();
            },
    };
}

Comparison showFiles(const QDir& input)
{
    for (int file = 0; file < fileCount; ++file)
        writeFile(input.filePath(QString::number(file) + ".dat"), "x");
    return {
        .tool = "QFileSystemModel",
        .byLauncher =
            [=](const QDir&) {
                // Declared before the model, which does not own it, and so destroyed after it.
                FastFileIconProvider icons;
                QFileSystemModel files;
                files.setIconProvider(&icons);
                FileIgnoreProxy shown(input.path(), nullptr);
                // Gives the filter a path to compare with. The blocked file keeps its row, as
                // showFolder() waits for all 10,000.
                shown.setBlockedPaths({"1.dat"});
                showFolder(input.path(), files, shown);
            },
        .byTool =
            [=](const QDir&) {
                QFileSystemModel files;
                QSortFilterProxyModel shown;
                showFolder(input.path(), files, shown);
            },
    };
}

Comparison showLog(const QDir&)
{
    return {
        .tool = "plain text view",
        .byLauncher =
            [](const QDir&) {
                LogModel model;
                // Room for every line. With a lower limit the view could stay below the count that
                // fill() waits for.
                model.setMaxLines(lineCount);
                LogView view;
                view.setModel(&model);
                // Lines reach this view through its model, while the plain view below gets them
                // directly.
                fill(view, [&model](const QString& line) { model.append(MessageLevel::Warning, line); });
            },
        .byTool =
            [](const QDir&) {
                QPlainTextEdit view;
                fill(view, [&view](const QString& line) { view.appendPlainText(line); });
            },
    };
}

Comparison openLog(const QDir& input)
{
    const QString path = input.filePath("logs/game.log");
    require(input.mkdir("logs"), "making a folder");
    writeFile(path, makeLog(mostLines));
    // The limit is far above the 117,000 lines, so the page shows the whole log, as the plain view
    // does.
    return {
        .tool = "plain text view",
        .byLauncher = [input](const QDir&) { openInPage(input.filePath("logs"), 1'000'000); },
        .byTool = [path](const QDir&) { openInPlainView(path); },
    };
}

/// The log has more lines than the page shows, so its first lines are left out.
Comparison openPackedLog(const QDir& input)
{
    const QString path = input.filePath("logs/game.log.gz");
    QByteArray log;
    require(input.mkdir("logs") && GZip::zip(makeLog(mostLines), log), "packing a log");
    writeFile(path, log);
    // With a limit of 100,000 lines, the page leaves out the first 17,000 of 117,000.
    return {
        .tool = "zcat, tail, view",
        .byLauncher = [input](const QDir&) { openInPage(input.filePath("logs"), lineCount); },
        .byTool =
            [path](const QDir& folder) {
                // Keeps the same number of lines as the page. The unpacked text goes through a
                // file in the run's own folder.
                runTool("sh", {"-c", "zcat \"$0\" | tail -n 100000 >shown", path}, folder);
                openInPlainView(folder.filePath("shown"));
            },
    };
}

Comparison showSteps(const QDir&)
{
    return {
        .tool = "without a window",
        .byLauncher =
            [](const QDir&) {
                ProgressDialog dialog;
                // Each run makes a new job and hands it over to the dialog, which returns only
                // when the job has ended. Any result but Accepted means that it failed.
                require(dialog.execWithTask(manySteps()) == QDialog::Accepted, "running the steps");
            },
        .byTool =
            [](const QDir&) {
                const auto job = manySteps();
                QEventLoop loop;
                // Connected before the start, so that the signal finds the loop. The same 10,000
                // steps run here with no dialog to keep up to date.
                QObject::connect(job.get(), &Task::finished, &loop, &QEventLoop::quit);
                job->start();
                loop.exec();
            },
    };
}
