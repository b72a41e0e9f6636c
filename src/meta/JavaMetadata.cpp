// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/JavaMetadata.h"

#include "core/Json.h"
#include "core/StringUtils.h"
#include "meta/TimeStamp.h"

namespace Java {

DownloadType parseDownloadType(const QString& text)
{
    if (text == "manifest")
        return DownloadType::Manifest;
    if (text == "archive")
        return DownloadType::Archive;
    return DownloadType::Unknown;
}

bool Metadata::operator<(const BaseVersion& other) const
{
    const auto* metadata = dynamic_cast<const Metadata*>(&other);
    return metadata ? *this < *metadata : BaseVersion::operator<(other);
}

bool Metadata::operator>(const BaseVersion& other) const
{
    const auto* metadata = dynamic_cast<const Metadata*>(&other);
    return metadata ? *this > *metadata : BaseVersion::operator>(other);
}

bool Metadata::operator<(const Metadata& other) const
{
    if (version < other.version || version > other.version)
        return version < other.version;
    if (releaseTime != other.releaseTime)
        return releaseTime < other.releaseTime;
    return StringUtils::naturalCompare(m_name, other.m_name, Qt::CaseInsensitive) < 0;
}

bool Metadata::operator==(const Metadata& other) const
{
    return version == other.version && m_name == other.m_name;
}

bool Metadata::operator>(const Metadata& other) const
{
    return !(*this < other) && !(*this == other);
}

Metadata::Ptr parseJavaMeta(const QJsonObject& in)
{
    auto metadata = std::make_shared<Metadata>();
    metadata->m_name = in["name"].toString();
    metadata->vendor = in["vendor"].toString();
    metadata->url = in["url"].toString();
    metadata->releaseTime = timeFromS3Time(in["releaseTime"].toString());
    metadata->downloadType = parseDownloadType(in["downloadType"].toString());
    metadata->packageType = in["packageType"].toString();
    metadata->runtimeOS = in["runtimeOS"].toString("unknown");

    if (in.contains("checksum")) {
        const auto checksum = Json::requireIsType<QJsonObject>(in, "checksum");
        metadata->checksumType = checksum["type"].toString();
        metadata->checksumHash = checksum["hash"].toString();
    }
    if (in.contains("version")) {
        const auto version = Json::requireIsType<QJsonObject>(in, "version");
        metadata->version = JavaVersion(version["major"].toInt(), version["minor"].toInt(), version["security"].toInt(),
                                        version["build"].toInt(), version["name"].toString());
    }
    return metadata;
}

bool sortJavas(const BaseVersion::Ptr& left, const BaseVersion::Ptr& right)
{
    return static_cast<const Metadata&>(*right) < static_cast<const Metadata&>(*left);
}

} // namespace Java
