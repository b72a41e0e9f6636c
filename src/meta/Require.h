// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Exception.h"

#include <QJsonObject>
#include <QString>

#include <set>

/// The members that both the metadata service's documents and the launcher's own version files have.
namespace Meta {

class ParseException : public Exception
{
public:
    using Exception::Exception;
};

enum class MetadataVersion { Invalid = -1, Version1 = 1 };

/// Returns `Invalid` for an unknown format, or for a missing one if it is `required`.
MetadataVersion parseFormatVersion(const QJsonObject& document, bool required);
void serializeFormatVersion(QJsonObject& document, MetadataVersion version);

/// A package that another one needs, or cannot be used with.
struct Require
{
    QString uid;
    QString equals; ///< the exact version, if it matters
    QString suggests;

    /// Compares only the package, so that a set contains each package once.
    bool operator<(const Require& other) const { return uid < other.uid; }
};

using RequireSet = std::set<Require>;

/// Null when the package is not in the set.
const Require* findRequirement(const RequireSet& requirements, const QString& uid);

/// Adds the entries under `key`, but only the first one for each package. Throws if the structure is wrong.
void parseRequires(const QJsonObject& object, RequireSet* out, const char* key);
/// Writes nothing for an empty set.
void serializeRequires(QJsonObject& object, const RequireSet* in, const char* key);

} // namespace Meta
