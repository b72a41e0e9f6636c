// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QList>
#include <QMetaType>

/// What the ATLauncher services tell before a pack is installed. The readers throw a `Json::JsonException`.
namespace ATLauncher {

enum class PackVisibility { Public, Private };

struct IndexedPackVersion
{
    QString version;
    QString minecraft;
};

/// One pack of "packsnew.json".
struct IndexedPack
{
    int id = 0;
    int position = 0; ///< by popularity
    QString name;
    PackVisibility type = PackVisibility::Public;
    QList<IndexedPackVersion> versions;
    bool system = false; ///< of the service itself, and not for players
    QString description; ///< HTML
    QString logoFile;
};

IndexedPack loadIndexedPack(const QJsonObject& entry);

/// The name under which the services have a pack: its ASCII letters and digits.
QString safePackName(QString name);

struct SharedModSelection
{
    bool selected = false;
    QString name;
};

/// Which optional mods another player chose.
struct ShareCodeResponse
{
    bool error = false; ///< then the code was refused, and there is no selection
    int code = 0;
    QString message;
    QString pack;
    QString version;
    QList<SharedModSelection> optionalMods;
};

ShareCodeResponse loadShareCodeResponse(const QJsonObject& answer);

} // namespace ATLauncher

Q_DECLARE_METATYPE(ATLauncher::IndexedPack)
