// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Version.h"
#include "resources/CachedImage.h"
#include "resources/ModDetails.h"
#include "resources/Resource.h"

/// An entry of a mods folder: an archive or a folder. Its details are empty until `LocalModParseTask` has read them.
/// Not to be confused with `Packwiz::V1::Mod`, the metadata on its origin.
class Mod : public Resource
{
    Q_OBJECT

public:
    explicit Mod(const QFileInfo& file);

    const ModDetails& details() const { return m_details; }
    void setDetails(const ModDetails& details);
    /// Sets the details, and marks the mod as resolved.
    void finishResolvingWithDetails(const ModDetails& details);

    /// Name and id default to the name of the file.
    QString name() const override;
    QString mod_id() const;
    QString version() const { return m_details.version; }
    QString homepage() const override;
    QString description() const { return m_details.description; }
    QStringList authors() const { return m_details.authors; }
    QString issueTracker() const { return m_details.issue_tracker; }
    QList<LicenseEntry> licenses() const { return m_details.licenses; }
    QStringList dependencies() const { return m_details.dependencies; } ///< ids of other mods

    // From the platform's metadata.
    QString side() const;
    QString mcVersions() const;
    QString loaders() const;
    QString releaseType() const;

    /// How many mods in the folder need this one, and how many it needs. Set by `ModFolderModel`.
    int requiredByCount() const { return m_requiredByCount; }
    int requiresCount() const { return m_requiresCount; }
    void setRequiredByCount(int count) { m_requiredByCount = count; }
    void setRequiresCount(int count) { m_requiresCount = count; }

    /// Null when there is none. Reads the mod's file when the picture is not in the cache.
    QPixmap icon(const QSize& size, Qt::AspectRatioMode mode) const;
    void setIcon(const QImage& image) const;
    /// For callers that must not wait for a file. Returns true once, if the icon was not read yet. The caller then
    /// reads it into another `Mod`, and passes that to `takeIcon`.
    bool claimIconLoading();
    void takeIcon(Mod& read) { m_icon = std::move(read.m_icon); }

    /// Whether a loader would recognise the file as a mod.
    bool valid() const override { return !m_details.mod_id.isEmpty(); }
    int compare(const Resource& other, SortType type) const override;
    bool applyFilter(const QRegularExpression& filter) const override;

private:
    ModDetails m_details;
    Version m_version; ///< the version in the details, parsed for sorting
    int m_requiredByCount = 0;
    int m_requiresCount = 0;
    mutable CachedImage m_icon;
    mutable bool m_isIconRead = false;
};
