// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/PackLoaders.h"

#include <QMetaType>

/// Reads instances of the FTB App, another launcher, to import them. Changes nothing in its folders.
namespace FTBImportAPP {

struct Modpack
{
    QString path; ///< empty when the folder is no instance
    QString uuid;
    int id = 0;
    int versionId = 0;
    QString name;
    QString version;
    QString mcVersion;
    qint64 totalPlayTime = 0; ///< in ms
    QString jvmArgs;
    const PackLoader* loader = nullptr;
    QString loaderVersion;
};

Modpack parseDirectory(const QString& folder);

/// Returns the encoded picture of an instance: the one in its folder or, without one, the logo of its pack.
QByteArray readPicture(const QString& folder);

} // namespace FTBImportAPP

Q_DECLARE_METATYPE(FTBImportAPP::Modpack)
