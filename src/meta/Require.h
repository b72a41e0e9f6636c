// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Exception.h"

#include <QJsonObject>
#include <QString>

#include <set>

/// What the documents of the metadata service and the launcher's own version files have in common.
namespace Meta {

class ParseException : public Exception
{
public:
    using Exception::Exception;
};

enum class MetadataVersion { Invalid = -1, Version1 = 1 };

/// A missing member is only right when it is not `required`.
MetadataVersion parseFormatVersion(const QJsonObject& document, bool required);
void serializeFormatVersion(QJsonObject& document, MetadataVersion version);

/// A package that another one needs, or cannot be used with.
struct Require
{
    QString uid;
    QString equals; ///< the exact version, if it matters
    QString suggests;

    /// By package alone, so that a set names each package once.
    bool operator<(const Require& other) const { return uid < other.uid; }
};

using RequireSet = std::set<Require>;

/// Null when the package is not in the set.
const Require* findRequirement(const RequireSet& requirements, const QString& uid);

/// Adds the entries under `key`. Of two for the same package the first stays. Throws on a wrong shape.
void parseRequires(const QJsonObject& object, RequireSet* out, const char* key);
/// Writes nothing for an empty set.
void serializeRequires(QJsonObject& object, const RequireSet* in, const char* key);

} // namespace Meta
