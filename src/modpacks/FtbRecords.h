// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QString>

class QJsonObject;

/// The data of the FTB service about its modpacks.
namespace FTB {

struct PackArt
{
    int id = 0;
    QString url;
    QString type; ///< "square" is the logo
    int width = 0;
    int height = 0;
    bool compressed = false;
    QString sha1;
    int size = 0;
    qint64 updated = 0;
};

struct PackAuthor
{
    int id = 0;
    QString name;
    QString type;
    QString website;
    qint64 updated = 0;
};

struct VersionSpecs
{
    int id = 0;
    int minimum = 0;
    int recommended = 0;
};

struct VersionSummary
{
    int id = 0;
    QString name;
    QString type;
    qint64 updated = 0;
    VersionSpecs specs;
};

struct PackTag
{
    int id = 0;
    QString name;
};

struct Modpack
{
    int id = 0;
    QString name;
    QString synopsis;
    QString description; ///< Markdown
    QString type;
    bool featured = false;
    int installs = 0;
    int plays = 0;
    qint64 updated = 0;
    qint64 refreshed = 0;
    QList<PackArt> art;
    QList<PackAuthor> authors;
    QList<VersionSummary> versions; ///< in the order of the service
    QList<PackTag> tags;
    QString logoName; ///< the name of the cached file
};

/// The game that a version is for, or a mod loader.
struct PackTarget
{
    int id = 0;
    QString name;
    QString type;
    QString version;
    qint64 updated = 0;
};

struct CurseForgeRef
{
    int project = 0;
    int file = 0;
};

struct PackFile
{
    int id = 0;
    QString type;
    QString path; ///< of the file's folder, relative to the game folder
    QString name;
    QString version;
    QString url; ///< may be empty
    QString sha1;
    int size = 0;
    bool clientonly = false;
    bool serveronly = false;
    bool optional = false;
    qint64 updated = 0;
    CurseForgeRef curseforge; ///< the file at CurseForge, for when `url` is empty
};

struct Version
{
    int id = 0;
    int parent = 0;
    QString name;
    QString type;
    int installs = 0;
    int plays = 0;
    qint64 updated = 0;
    qint64 refreshed = 0;
    VersionSpecs specs;
    QList<PackTarget> targets;
    QList<PackFile> files;
};

// These throw a `Json::JsonException` when a member is missing or of another type.
Modpack loadModpack(const QJsonObject& json);
Version loadVersion(const QJsonObject& json);

} // namespace FTB
