// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>

#include <memory>

/// The documents of the metadata service. Each reader merges what it has read into the object that is there already.
/// It throws an `Exception` on the first error, and has merged nothing then.
namespace Meta {

class Index;
class Version;
class VersionList;

void parseIndex(const QJsonObject& document, Index* index);
void parseVersionList(const QJsonObject& document, VersionList* list);
void parseVersion(const QJsonObject& document, Version* version);

/// What lists and version documents alike say of a version.
std::shared_ptr<Version> parseVersionFields(const QString& uid, const QJsonObject& object);

} // namespace Meta
