// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

struct OfferedFile
{
    QString name;
    QStringList loaders;
    /// What a game with these loaders would take: with metadata and a picture, but without code. Modpacks get theirs
    /// from `makePacks`.
    QByteArray content = {};
};

/// A row of the table in the source file.
struct OfferedVersion
{
    QString number;
    QString games;        ///< "1.20.1 1.21.4"
    QString loaders = {}; ///< "fabric quilt"; what stands behind a comma gets a file of its own
    /// "needs fabric-api", "needs lantern-lib 2.0.0", "wants ...", "breaks ..."; of a modpack "includes fabric-api
    /// 0.92.2" and, where the player has the choice, "offers ..."
    QStringList relations = {};
    QString type = "release";
    bool isShared = true; ///< off: CurseForge tells other programs no address of its files

    QString date = {}; ///< a month behind the version before
    QList<OfferedFile> files = {};
};

struct OfferedProject
{
    enum Trait {
        OnlyForClients = 1,
        OnlyForServers = 2,
        ClosedSource = 4,
        Bare = 8,      ///< has neither picture nor links, and what else may be missing is missing
        Unshared = 16, ///< none of its versions is shared
        Archived = 32,
        WellLinked = 64, ///< beside the issues, there are a wiki, the source code and a chat
    };

    QString kind; ///< "mod", "resourcepack", "shader", "datapack" or "modpack"
    QString slug;
    int curseForgeId;   ///< 0: not there
    QString modrinthId; ///< empty: not there
    QString category;
    QString title;
    QString summary;
    QList<OfferedVersion> versions = {}; ///< the oldest first
    int traits = 0;
    QString related = {}; ///< the slug of another one, to which its description has links of each form

    QString date = {};       ///< of the first version, or of the project when it has none
    QByteArray picture = {}; ///< 64 by 64 pixels, another one for each project

    bool is(Trait trait) const { return traits & trait; }
};

/// What the mod platforms of the tests have on offer: a table to read before you write a test.
QList<OfferedProject> offeredProjects();
