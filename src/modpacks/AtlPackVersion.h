// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QMap>
#include <QStringList>

/// "Configs.json", which says what one version of an ATLauncher pack is made of.
namespace ATLauncher {

/// Who has the file.
enum class DownloadKind {
    Server,  ///< the one that has the packs; the address is a path there
    Browser, ///< only people get it
    Direct,  ///< anybody else; the address is a whole one
    Unknown,
};

/// What a file is, and so where it goes.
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

    // For an archive: where its content goes, and which part of it. With the type "Decomp" that is a single file.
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

    bool client = false; ///< others are for game servers alone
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

    // Each counts only when the version has the mod that it depends on, if it names one.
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

    // For an update in place.
    PathList keeps;
    PathList deletes;
};

/// Throws a `Json::JsonException` when the document is no such description.
PackVersion loadVersion(const QJsonObject& document);

} // namespace ATLauncher
