// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/BaseVersion.h"
#include "meta/JavaVersion.h"

#include <QDateTime>

class QJsonObject;

namespace Java {

/// How a runtime is delivered: as a JSON list of files, or as one archive.
enum class DownloadType { Manifest, Archive, Unknown };

DownloadType parseDownloadType(const QString& text);

/// One build of a Java runtime that the launcher can download.
class Metadata : public BaseVersion
{
public:
    using Ptr = std::shared_ptr<Metadata>;

    QString descriptor() const override { return version.toString(); }
    QString name() const override { return m_name; }
    QString typeString() const override { return vendor; }

    bool operator<(const BaseVersion& other) const override;
    bool operator>(const BaseVersion& other) const override;
    bool operator<(const Metadata& other) const;
    bool operator==(const Metadata& other) const;
    bool operator>(const Metadata& other) const;

    QString m_name; ///< also the folder that it is installed into
    QString vendor;
    QString url;
    QDateTime releaseTime;
    QString checksumType;
    QString checksumHash;
    DownloadType downloadType = DownloadType::Manifest;
    QString packageType;
    JavaVersion version;
    QString runtimeOS; ///< as `SysInfo::getSupportedJavaArchitecture()` names it
};

/// Missing members are fine; throws when "checksum" or "version" is no object.
Metadata::Ptr parseJavaMeta(const QJsonObject& in);

/// Sorts the newest first. Both arguments have to be `Metadata`.
bool sortJavas(const BaseVersion::Ptr& left, const BaseVersion::Ptr& right);

} // namespace Java
