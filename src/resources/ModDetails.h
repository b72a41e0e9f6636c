// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QString>
#include <QStringList>

struct LicenseEntry
{
    LicenseEntry() = default;
    /// Parses a text such as "MIT", which may contain a URL.
    explicit LicenseEntry(const QString& text);

    QString name;
    QString id;
    QString url;
    QString description;
};

/// The metadata in a mod's file. The texts are not sanitised.
struct ModDetails
{
    QString mod_id = {};           ///< empty: this is no mod
    QStringList other_ids = {};    ///< of further mods in the same file
    QStringList provided_ids = {}; ///< further ids by which others may need this mod
    QString name = {};
    QString version = {};
    QString mc_version = {}; ///< only set for LiteLoader mods
    QString homepage = {};
    QString description = {};
    QStringList authors = {};
    QString issue_tracker = {};
    QList<LicenseEntry> licenses = {};
    QString icon_file = {}; ///< the path of the icon in the mod
    QStringList dependencies = {};
};
