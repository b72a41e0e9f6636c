// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDir>
#include <QStringList>

#include <functional>

class QListView;

/// The work as done by one side. Each run gets a new, empty folder to write into.
using Work = std::function<void(const QDir& folder)>;

/// The same work done by the launcher and by a well-known tool.
struct Comparison
{
    QString tool;
    Work byLauncher;
    Work byTool;
};

// The measures, listed with their names in Bench.cpp. Each first creates its input in the folder.
Comparison changeAccounts(const QDir& input);
Comparison downloadAssets(const QDir& input);
Comparison downloadLibraries(const QDir& input);
Comparison installMods(const QDir& input);
Comparison installPack(const QDir& input);
Comparison gameLog(const QDir& input);
Comparison copyTree(const QDir& input);
Comparison copyInstance(const QDir& input);
Comparison copyWorld(const QDir& input);
Comparison sizeOfWorld(const QDir& input);
Comparison listWorlds(const QDir& input);
Comparison listMods(const QDir& input);
Comparison listModsAgain(const QDir& input);
Comparison writeRecords(const QDir& input);
Comparison fingerprint(const QDir& input);
Comparison sha512(const QDir& input);
Comparison verifyPack(const QDir& input);
Comparison findBlockedMods(const QDir& input);
Comparison showProjects(const QDir& input);
Comparison showPacks(const QDir& input);
Comparison showVersions(const QDir& input);
Comparison openNewInstance(const QDir& input);
Comparison openMods(const QDir& input);
Comparison showScreenshots(const QDir& input);
Comparison showFiles(const QDir& input);
Comparison showLog(const QDir& input);
Comparison openLog(const QDir& input);
Comparison openPackedLog(const QDir& input);
Comparison showSteps(const QDir& input);
Comparison openSettings(const QDir& input);
Comparison listSkins(const QDir& input);
Comparison addSkin(const QDir& input);
Comparison findInstances(const QDir& input);
Comparison findFtbInstances(const QDir& input);
Comparison sortInstances(const QDir& input);
Comparison showInstances(const QDir& input);
Comparison selectInstances(const QDir& input);
Comparison renameInstance(const QDir& input);
Comparison mergeVersionList(const QDir& input);
Comparison launchGame(const QDir& input);
Comparison launchWithMods(const QDir& input);
Comparison launchGameOnline(const QDir& input);
Comparison resolveComponents(const QDir& input);
Comparison checkAssets(const QDir& input);
Comparison checkAssetsOnSlowDisk(const QDir& input);
Comparison start(const QDir& input);
Comparison startWithSite(const QDir& input);
Comparison startWithInstances(const QDir& input);
Comparison startOnSlowDisk(const QDir& input);
Comparison extractManyFiles(const QDir& input);
Comparison extractLargeFile(const QDir& input);
Comparison compressManyFiles(const QDir& input);
Comparison compressLargeFile(const QDir& input);
Comparison exportPack(const QDir& input);

/// Throws an exception unless `done`, so that failed work does not count as fast.
void require(bool done, const QString& what);

void writeFile(const QString& path, const QByteArray& content);

/// Fills a data folder with instances in groups.
constexpr int instanceCount = 1000;
void makeInstances(const QDir& folder);

/// Fills a folder with mods.
void makeMods(const QDir& folder, int count);

/// Scrolls from the first row to the last, a page at a time.
void lookThrough(QListView& list);

/// The library that gives other programs a slow disk: see `SlowDisk`.
QString slowDiskLibrary();

/// Runs a program in the folder, and waits until it ends.
void runTool(const QString& program, const QStringList& arguments, const QDir& folder);
