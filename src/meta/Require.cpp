// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/Require.h"

#include "core/Json.h"

namespace Meta {

MetadataVersion parseFormatVersion(const QJsonObject& document, bool required)
{
    const auto member = document["formatVersion"];
    if (member.isUndefined())
        return required ? MetadataVersion::Invalid : MetadataVersion::Version1;
    if (!member.isDouble())
        return MetadataVersion::Invalid;
    const int version = member.toInt(0);
    return version == 0 || version == 1 ? MetadataVersion::Version1 : MetadataVersion::Invalid;
}

void serializeFormatVersion(QJsonObject& document, MetadataVersion version)
{
    if (version != MetadataVersion::Invalid)
        document["formatVersion"] = static_cast<int>(version);
}

const Require* findRequirement(const RequireSet& requirements, const QString& uid)
{
    const auto found = requirements.find({uid, {}, {}});
    return found == requirements.end() ? nullptr : &*found;
}

void parseRequires(const QJsonObject& object, RequireSet* out, const char* key)
{
    if (!object.contains(QLatin1String(key)))
        return;
    for (const auto& value : Json::requireIsType<QJsonArray>(object, key)) {
        const auto entry = Json::requireIsType<QJsonObject>(value);
        out->insert(
            {Json::requireIsType<QString>(entry, "uid"), entry["equals"].toString(), entry["suggests"].toString()});
    }
}

void serializeRequires(QJsonObject& object, const RequireSet* in, const char* key)
{
    if (!in || in->empty())
        return;
    QJsonArray entries;
    for (const auto& require : *in) {
        QJsonObject entry{{"uid", require.uid}};
        Json::writeString(entry, "equals", require.equals);
        Json::writeString(entry, "suggests", require.suggests);
        entries += entry;
    }
    object[QLatin1String(key)] = entries;
}

} // namespace Meta
