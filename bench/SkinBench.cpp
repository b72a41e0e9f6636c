// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "ui/skins/SkinList.h"

#include <QRandomGenerator>

namespace {

// Compares the launcher's list of skins with merely decoding the same PNG files through QImage.
// Both comparisons first write three hundred small skins. One then builds a new list in each run,
// while the other keeps a single list and adds one file to the folder per run.
constexpr int skinCount = 300;

void makeSkins(const QDir& folder)
{
    QRandomGenerator random(1);
    for (int i = 0; i < skinCount; ++i) {
        QImage skin(64, 64, QImage::Format_ARGB32);
        for (int y = 0; y < 64; ++y) {
            // Red is at most 199 + 4 * 7 = 227, so it stays within its byte. The noise makes skins
            // 0 and 200 differ although they share a base.
            for (int x = 0; x < 64; ++x)
                skin.setPixel(x, y, qRgb(i % 200 + 4 * int(random.bounded(8)), 2 * x, 2 * y));
        }
        require(skin.save(folder.filePath(QString("%1.png").arg(i))), "saving a skin");
    }
}

std::shared_ptr<SkinList> openSkins(const QDir& folder)
{
    return std::make_shared<SkinList>(nullptr, folder.path(), MinecraftAccount::createBlankMSA());
}

Work readWithQImage(const QDir& skins)
{
    return [skins](const QDir&) {
        // A file that cannot be decoded gives a null image and no exception, so it has to be asked
        // for.
        for (int i = 0; i < skinCount; ++i)
            require(!QImage(skins.filePath(QString("%1.png").arg(i))).isNull(), "reading a skin");
    };
}

} // namespace

Comparison listSkins(const QDir& input)
{
    makeSkins(input);
    return {
        .tool = "QImage",
        .byLauncher = [input](const QDir&) { require(openSkins(input)->rowCount() == skinCount, "listing skins"); },
        .byTool = readWithQImage(input),
    };
}

Comparison addSkin(const QDir& input)
{
    makeSkins(input);
    const auto list = openSkins(input);
    return {
        .tool = "QImage",
        .byLauncher =
            [input, list](const QDir&) {
                // The count also names the new file, so each run gets another name: "new 300.png",
                // then "new 301.png". QFile::copy() does not overwrite, so a repeated name would
                // fail.
                const int count = list->rowCount();
                require(QFile::copy(input.filePath("0.png"), input.filePath(QString("new %1.png").arg(count))),
                        "copying a skin");
                list->update();
                // Checked without turning the event loop, so update() has to find the file before
                // it returns.
                require(list->rowCount() == count + 1, "finding a new skin");
            },
        .byTool = readWithQImage(input),
    };
}
