// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/Packwiz.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

#include <memory>
#include <optional>

class BaseInstance;

/// The type of a resource's file. Not to be confused with `ModPlatform::ResourceType`, such as mod or world.
enum class ResourceType : quint32 { UNKNOWN, ZIPFILE, SINGLEFILE, FOLDER, LITEMOD };
QDebug operator<<(QDebug debug, ResourceType type);

enum class ResourceStatus : quint32 {
    INSTALLED,     ///< a file with metadata
    NOT_INSTALLED, ///< metadata without its file
    NO_METADATA,
    UNKNOWN,
};

enum class EnableAction : quint8 { ENABLE, DISABLE, TOGGLE };

/// The keys for sorting resources. Each subclass handles some, and leaves the others to `Resource`.
enum class SortType : quint8 {
    NAME,
    DATE,
    VERSION,
    ENABLED,
    PACK_FORMAT,
    PROVIDER,
    SIZE,
    SIDE,
    GAME_VERSIONS,
    LOADERS,
    RELEASE_TYPE,
    REQUIRES,
    REQUIRED_BY,
};

/// A file or folder that a player has put into an instance, such as a mod, a pack or a world. The name of a disabled
/// file ends with ".disabled". Lists delete a resource when its file changes, so don't keep plain pointers.
class Resource : public QObject
{
    Q_OBJECT

public:
    explicit Resource(QObject* parent = nullptr) : QObject(parent) {}
    explicit Resource(const QFileInfo& file) { setFile(file); }

    void setFile(const QFileInfo& file);
    QFileInfo fileInfo() const { return m_file; }
    QDateTime modifiedTime() const { return m_modifiedTime; }
    /// The file's name on disk, by which lists know their resources. It changes when the resource is enabled or
    /// disabled.
    QString internalId() const { return m_internalId; }
    /// The file name without ".disabled", as in the metadata.
    QString enabledFileName() const;
    ResourceType type() const { return m_type; }
    bool enabled() const { return m_isEnabled; }
    QString sizeText() const;
    qint64 sizeValue() const { return m_size; } ///< bytes of a file, entries of a folder

    virtual QString name() const { return m_metadata ? m_metadata->name : m_name; }
    virtual bool valid() const { return m_type != ResourceType::UNKNOWN; }
    virtual QString homepage() const;
    /// Like `QString::compare`.
    virtual int compare(const Resource& other, SortType type) const;
    virtual bool applyFilter(const QRegularExpression& filter) const { return filter.match(name()).hasMatch(); }

    ResourceStatus status() const { return m_status; }
    void setStatus(ResourceStatus status) { m_status = status; }
    /// The metadata on the origin of the file. Null when it is unknown.
    std::shared_ptr<const Packwiz::V1::Mod> metadata() const { return m_metadata; }
    void setMetadata(std::shared_ptr<const Packwiz::V1::Mod> metadata);
    void setMetadata(const Packwiz::V1::Mod& metadata) { setMetadata(std::make_shared<Packwiz::V1::Mod>(metadata)); }
    QString provider() const;

    /// Warnings for the player that the resource may not work in its instance.
    QStringList issues() const;
    void updateIssues(const BaseInstance* instance);

    // The resource is "resolving" while a task reads its details. The ticket identifies that task.
    bool isResolving() const { return m_isResolving; }
    bool isResolved() const { return m_isResolved; }
    int resolutionTicket() const { return m_resolutionTicket; }
    void setResolving(bool resolving, int ticket);
    void setResolved() { m_isResolving = false, m_isResolved = true; }

    /// Renames the file. Returns false on errors, and when the file is already in that state.
    bool enable(EnableAction action);
    /// Moves the file to the trash, or deletes it where there is none. Keeps the metadata if that fails.
    bool destroy(const QDir& indexFolder);
    void destroyMetadata(const QDir& indexFolder);

    // These results are cached. `folder` is the root of the instance, or another folder that contains the resource.
    bool isSymLinkUnder(const QString& folder) const;
    bool isMoreThanOneHardLink() const;

protected:
    void setEnabled(bool enabled) { m_isEnabled = enabled; }

    /// Like `QString::compare`.
    template <typename T>
    static int compareValues(const T& left, const T& right)
    {
        return int(left > right) - int(left < right);
    }

private:
    void parseFile();

    QFileInfo m_file;
    QDateTime m_modifiedTime;
    QString m_internalId;
    QString m_name;
    ResourceType m_type = ResourceType::UNKNOWN;
    ResourceStatus m_status = ResourceStatus::UNKNOWN;
    std::shared_ptr<const Packwiz::V1::Mod> m_metadata;
    bool m_isEnabled = true;
    bool m_fitsGameVersion = true;
    bool m_isResolving = false;
    bool m_isResolved = false;
    int m_resolutionTicket = 0;
    qint64 m_size = 0;
    mutable std::optional<bool> m_isLinked;
    mutable std::optional<bool> m_isHardLinked;
};
