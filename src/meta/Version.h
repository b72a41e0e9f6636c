// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/BaseEntity.h"
#include "meta/BaseVersion.h"
#include "meta/Require.h"

#include <QDateTime>

class Version;
class VersionFile;

namespace Meta {

/// One version of a package: its data from the package's list and, once its own document is loaded, its version file.
/// Created when it is first requested, and updated in place by every load.
class Version : public QObject, public BaseVersion, public BaseEntity
{
    Q_OBJECT

public:
    using Ptr = std::shared_ptr<Version>;

    Version(const QString& uid, const QString& version);
    ~Version() override;

    QString descriptor() const override { return m_version; }
    QString name() const override;
    QString typeString() const override { return m_type; }

    QString localFilename() const override;
    void parse(const QJsonObject& document) override;

    QString uid() const { return m_uid; }
    /// The release time, in UTC.
    QDateTime time() const;
    qint64 rawTime() const { return m_time; } ///< seconds since the epoch
    const RequireSet& requirements() const { return m_requirements; }
    const RequireSet& conflicts() const { return m_conflicts; }
    bool isRecommended() const { return m_recommended; }
    bool isVolatile() const { return m_volatile; }
    /// Null until the version's own document is loaded.
    std::shared_ptr<VersionFile> data() const { return m_data; }
    ::Version toComparableVersion() const;

    void setType(const QString& type);
    void setTime(qint64 seconds);
    void setRequires(const RequireSet& requirements, const RequireSet& conflicts);
    void setRecommended(bool recommended) { m_recommended = recommended; }
    void setVolatile(bool isVolatile) { m_volatile = isVolatile; }
    void setData(std::shared_ptr<VersionFile> data) { m_data = std::move(data); }
    /// Marks this version as read from a list. The "recommended" of a version's own document is ignored.
    void setProvidesRecommendations() { m_providesRecommendations = true; }

    void mergeFromList(const Version& other);
    void merge(const Version& other);

signals:
    void typeChanged();
    void timeChanged();
    void requiresChanged();

private:
    const QString m_uid;
    const QString m_version;
    QString m_type;
    qint64 m_time = 0;
    RequireSet m_requirements;
    RequireSet m_conflicts;
    bool m_recommended = false;
    bool m_providesRecommendations = false;
    bool m_volatile = false;
    std::shared_ptr<VersionFile> m_data;
};

} // namespace Meta

Q_DECLARE_METATYPE(Meta::Version::Ptr)
