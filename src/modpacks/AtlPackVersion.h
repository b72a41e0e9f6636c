// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QMap>
#include <QStringList>

/// "Configs.json", the description of one version of an ATLauncher pack.
namespace ATLauncher {

/// Where to download a file.
enum class DownloadKind {
    Server,  ///< from the ATLauncher server; the URL is a path there
    Browser, ///< only by players, in a browser
    Direct,  ///< from any other server; the URL is complete
    Unknown,
};

/// The type of a file, which determines its folder.
enum class ModType {
    Root,
    Forge,
    Jar,
    Mods,
    Flan,
    Dependency,
    Ic2Lib,
    DenLib,
    Coremods,
    Mcpc,
    Plugins,
    Extract,
    Decomp,
    TexturePack,
    ResourcePack,
    ShaderPack,
    TexturePackExtract,
    ResourcePackExtract,
    Millenaire,
    Unknown,
};

struct VersionLibrary
{
    QString url;
    QString file;
    QString server; ///< its path in a Maven repository; may be empty
    QString md5;
    DownloadKind download = DownloadKind::Server;
    QString downloadText;
};

struct VersionMod
{
    /// Such a mod is dropped when no chosen mod depends on it any more.
    bool isHiddenOrLibrary() const { return hidden || library; }

    QString name;
    QString version;
    QString url;
    QString file;
    QString md5; ///< may be empty
    DownloadKind download = DownloadKind::Server;
    QString downloadText;
    ModType type = ModType::Root;
    QString typeText;

    // For an archive: the type of its target folder, and which part to unpack. With "Decomp", that is a single file.
    ModType extractTo = ModType::Root;
    QString extractToText;
    QString extractFolder;
    ModType decompType = ModType::Root;
    QString decompTypeText;
    QString decompFile;

    // For the choice among optional mods.
    QString description;
    bool optional = false;
    bool recommended = false;
    bool selected = false;
    bool hidden = false;
    bool library = false;
    QString group; ///< of mods that exclude each other
    QStringList depends;
    QString colour;  ///< a key of the version's colours
    QString warning; ///< a key of the version's warnings

    bool client = false; ///< false if only servers need the mod
};

struct PathEntry
{
    QString base;
    QString target;
};

struct PathList
{
    QList<PathEntry> files;
    QList<PathEntry> folders;
};

struct PackVersion
{
    QString version;
    QString minecraft;
    bool noConfigs = false;

    // If `depends` names a mod, the value is only used when the version has that mod.
    struct
    {
        QString mainClass;
        QString depends;
    } mainClass;
    struct
    {
        QString arguments;
        QString depends;
    } extraArguments;

    struct
    {
        QString type; ///< empty without a loader
        bool latest = false;
        bool recommended = false;
        bool choose = false;
        QString version;
    } loader;

    QList<VersionLibrary> libraries;
    QList<VersionMod> mods;
    struct
    {
        int filesize = 0;
        QString sha1;
    } configs;

    QMap<QString, QString> colours; ///< without a "#"
    QMap<QString, QString> warnings;
    struct
    {
        QString install;
        QString update;
    } messages;

    // What to keep and to delete when an instance is updated.
    PathList keeps;
    PathList deletes;
};

/// Throws a `Json::JsonException` when the document is invalid.
PackVersion loadVersion(const QJsonObject& document);

} // namespace ATLauncher
