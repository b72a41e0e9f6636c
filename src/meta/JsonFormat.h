// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>

#include <memory>

/// Parsers for the documents of the metadata service. Each merges the document into the given object. On errors, it
/// throws an `Exception` and changes nothing.
namespace Meta {

class Index;
class Version;
class VersionList;

void parseIndex(const QJsonObject& document, Index* index);
void parseVersionList(const QJsonObject& document, VersionList* list);
void parseVersion(const QJsonObject& document, Version* version);

/// Parses the fields of a version that lists and version documents have in common.
std::shared_ptr<Version> parseVersionFields(const QString& uid, const QJsonObject& object);

} // namespace Meta
