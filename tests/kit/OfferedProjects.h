// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

struct OfferedFile
{
    QString name;
    QStringList loaders;
    /// A file that the game would load: with metadata and a picture, but without code. For modpacks, `makePacks` fills
    /// it in.
    QByteArray content = {};
};

/// A version in the table of OfferedProjects.cpp.
struct OfferedVersion
{
    QString number;
    QString games;        ///< "1.20.1 1.21.4"
    QString loaders = {}; ///< "fabric quilt, forge": one file for Fabric and Quilt, another for Forge
    /// "needs fabric-api", "needs lantern-lib 2.0.0", "wants ...", "breaks ..."; for modpacks "includes fabric-api
    /// 0.92.2", or "offers ..." for an optional mod
    QStringList relations = {};
    QString type = "release";
    bool isShared = true; ///< false: CurseForge gives other programs no address of the files

    QString date = {}; ///< each version a month after the previous one
    QList<OfferedFile> files = {};
};

struct OfferedProject
{
    enum Trait {
        OnlyForClients = 1,
        OnlyForServers = 2,
        ClosedSource = 4,
        Bare = 8,      ///< has no picture, no links, and no other optional fields
        Unshared = 16, ///< none of its versions is shared
        Archived = 32,
        WellLinked = 64, ///< beside the issues, there are a wiki, the source code and a chat
    };

    QString kind; ///< "mod", "resourcepack", "shader", "datapack" or "modpack"
    QString slug;
    int curseForgeId;   ///< 0: not on CurseForge
    QString modrinthId; ///< empty: not on Modrinth
    QString category;
    QString title;
    QString summary;
    QList<OfferedVersion> versions = {}; ///< the oldest first
    int traits = 0;
    QString related = {}; ///< the slug of another project, which the description links to

    QString date = {};       ///< of the first version, or of the project when it has none
    QByteArray picture = {}; ///< 64 by 64 pixels, different for each project

    bool is(Trait trait) const { return traits & trait; }
};

/// What the mod platforms of the tests have on offer: a table to read before you write a test.
QList<OfferedProject> offeredProjects();
