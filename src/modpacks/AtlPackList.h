// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QList>
#include <QMetaType>

/// The answers of the ATLauncher services about available packs. The readers throw a `Json::JsonException`.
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
    bool system = false; ///< used by the service itself, not for players
    QString description; ///< HTML
    QString logoFile;
};

IndexedPack loadIndexedPack(const QJsonObject& entry);

/// The name of a pack in the URLs of the services: only its ASCII letters and digits.
QString safePackName(QString name);

struct SharedModSelection
{
    bool selected = false;
    QString name;
};

/// The optional mods that another player has chosen.
struct ShareCodeResponse
{
    bool error = false; ///< the code was refused, so there is no selection
    int code = 0;
    QString message;
    QString pack;
    QString version;
    QList<SharedModSelection> optionalMods;
};

ShareCodeResponse loadShareCodeResponse(const QJsonObject& answer);

} // namespace ATLauncher

Q_DECLARE_METATYPE(ATLauncher::IndexedPack)
