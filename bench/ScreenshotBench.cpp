// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "ui/instance/FilterModel.h"

#include <QCoreApplication>
#include <QFileSystemModel>
#include <QRandomGenerator>

namespace {

// Compares the thumbnails of the launcher's screenshot list with those made by four parallel
// convert processes. One picture is drawn and copied until the folder holds two hundred, before
// either side runs. Each launcher run then builds new models over the folder and turns the event
// loop until every row has its thumbnail.
constexpr int screenshotCount = 200;

/// A sky over a meadow, with as much detail as in the game.
QImage drawScreenshot()
{
    QImage picture(1920, 1080, QImage::Format_RGB32);
    // The fixed seed gives the same picture each time.
    QRandomGenerator random(1);
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) {
            // The sky is smooth, while each pixel of the meadow gets a grain of 0 to 23. Even in
            // the last row, red is at most 1079 / 8 + 23 = 157, so no colour leaves its byte.
            const int grain = y < 500 ? 0 : int(random.bounded(24));
            picture.setPixel(x, y, qRgb(y / 8 + grain, 120 + grain, y < 500 ? 250 - y / 5 : 40 + grain));
        }
    }
    return picture;
}

bool hasThumbnails(const QAbstractItemModel& model, const QModelIndex& folder)
{
    // A row counts only if its icon has a single size of 256 by 256, so other icons do not end the
    // wait. Before the folder is read there are no rows, and the count stays 0.
    int count = 0;
    for (int row = 0; row < model.rowCount(folder); ++row)
        count += model.index(row, 0, folder).data(Qt::DecorationRole).value<QIcon>().availableSizes() ==
                 QList{QSize(256, 256)};
    return count == screenshotCount;
}

} // namespace

Comparison showScreenshots(const QDir& input)
{
    const QString first = input.filePath("0.png");
    require(drawScreenshot().save(first), "saving a screenshot");
    for (int i = 1; i < screenshotCount; ++i)
        require(QFile::copy(first, input.filePath(QString("%1.png").arg(i))), "copying a screenshot");
    return {
        .tool = "convert",
        .byLauncher =
            [input](const QDir&) {
                QFileSystemModel files;
                FilterModel shown;
                shown.setSourceModel(&files);
                // The filter needs its source model by now, as an index can only be mapped through
                // a connected model.
                const QModelIndex folder = shown.mapFromSource(files.setRootPath(input.path()));
                while (!hasThumbnails(shown, folder))
                    QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
            },
        .byTool =
            [input](const QDir& folder) {
                const QString command = "ls \"$0\" | xargs -P4 -I{} convert \"$0\"/{} -thumbnail 256x256 {}";
                runTool("sh", {"-c", command, input.path()}, folder);
            },
    };
}
