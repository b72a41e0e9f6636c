// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QList>
#include <QStringList>

/// The answers of a Solder server about a pack and its builds. The readers throw a `Json::JsonException`.
namespace TechnicSolder {

struct Pack
{
    QString recommended; ///< empty until the author sets it, like `latest`
    QString latest;
    QStringList builds;
};

Pack loadPack(const QJsonObject& answer);

/// An archive whose content belongs in the game folder.
struct BuildMod
{
    QString name;
    QString version; ///< may be empty, like `md5`
    QString md5;
    QString url;
};

struct PackBuild
{
    QString minecraft;    ///< the version of the game
    QList<BuildMod> mods; ///< later ones replace files of earlier ones
};

PackBuild loadPackBuild(const QJsonObject& answer);

} // namespace TechnicSolder
