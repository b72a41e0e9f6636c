// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/JsonFormat.h"

#include "core/Json.h"
#include "meta/Index.h"
#include "meta/OneSixVersionFormat.h"
#include "meta/Version.h"
#include "meta/VersionList.h"

#include <QCoreApplication>

namespace Meta {

namespace {

void requireKnownFormat(const QJsonObject& document)
{
    if (parseFormatVersion(document, true) == MetadataVersion::Invalid)
        throw ParseException(QCoreApplication::translate("Meta", "Unknown format version!"));
}

/// Returns 0 for an invalid date.
qint64 secondsSinceEpoch(const QString& isoDate)
{
    const auto time = QDateTime::fromString(isoDate, Qt::ISODate);
    return time.isValid() ? time.toMSecsSinceEpoch() / 1000 : 0;
}

} // namespace

void parseIndex(const QJsonObject& document, Index* index)
{
    requireKnownFormat(document);
    QList<VersionList::Ptr> lists;
    for (const QJsonObject& package : Json::requireObjectList(document, "packages")) {
        const auto list = std::make_shared<VersionList>(Json::requireIsType<QString>(package, "uid"));
        list->setName(package["name"].toString());
        list->setSha256(package["sha256"].toString());
        lists.append(list);
    }
    index->merge(Index(lists));
}

void parseVersionList(const QJsonObject& document, VersionList* list)
{
    requireKnownFormat(document);
    const auto uid = Json::requireIsType<QString>(document, "uid");
    QList<Version::Ptr> versions;
    for (const QJsonObject& entry : Json::requireObjectList(document, "versions")) {
        const auto version = parseVersionFields(uid, entry);
        version->setProvidesRecommendations();
        versions.append(version);
    }
    VersionList read(uid);
    read.setName(document["name"].toString());
    read.setVersions(versions);
    list->merge(read);
}

void parseVersion(const QJsonObject& document, Version* version)
{
    requireKnownFormat(document);
    const auto read = parseVersionFields(Json::requireIsType<QString>(document, "uid"), document);
    read->setData(OneSixVersionFormat::versionFileFromJson(QJsonDocument(document), read->localFilename(),
                                                           document.contains("order")));
    read->setSha256({}); // a document cannot contain its own digest
    version->merge(*read);
}

Version::Ptr parseVersionFields(const QString& uid, const QJsonObject& object)
{
    auto version = std::make_shared<Version>(uid, Json::requireIsType<QString>(object, "version"));
    version->setTime(secondsSinceEpoch(Json::requireIsType<QString>(object, "releaseTime")));
    version->setType(object["type"].toString());
    version->setRecommended(object["recommended"].toBool());
    version->setVolatile(object["volatile"].toBool());

    RequireSet requirements;
    RequireSet conflicts;
    parseRequires(object, &requirements, "requires");
    parseRequires(object, &conflicts, "conflicts");
    version->setRequires(requirements, conflicts);

    version->setSha256(object["sha256"].toString());
    return version;
}

} // namespace Meta
