// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/PackLoaders.h"

#include <QMetaType>

/// The FTB App is another launcher, whose instances can be imported. Nothing changes in its folders.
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

/// The picture of an instance, as a file has it: that of its folder, else the logo of its pack.
QByteArray readPicture(const QString& folder);

} // namespace FTBImportAPP

Q_DECLARE_METATYPE(FTBImportAPP::Modpack)
