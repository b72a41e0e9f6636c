// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QString>
#include <QStringList>

struct LicenseEntry
{
    LicenseEntry() = default;
    /// From a text such as "MIT", or one with an address in it.
    explicit LicenseEntry(const QString& text);

    QString name;
    QString id;
    QString url;
    QString description;
};

/// What a mod's file tells its loader. Texts are as written there, so all of them are from outside.
struct ModDetails
{
    QString mod_id = {}; ///< empty: this is no mod
    QString name = {};
    QString version = {};
    QString mc_version = {}; ///< only of LiteLoader mods
    QString homepage = {};
    QString description = {};
    QStringList authors = {};
    QString issue_tracker = {};
    QList<LicenseEntry> licenses = {};
    QString icon_file = {}; ///< where the picture lies in the mod
    QStringList dependencies = {};
};
