// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/LanguageEntry.h"

#include "core/Json.h"

#include <limits>
#include <tuple>

namespace {

// Fills a language entry from the translation index, compares entries and names the language for
// display.
quint32 toCount(const QJsonValue& value)
{
    return quint32(std::clamp(value.toDouble(), 0., double(std::numeric_limits<quint32>::max())));
}

} // namespace

LanguageEntry::LanguageEntry(const QString& key, const QJsonObject& index) : LanguageEntry(key)
{
    fileName = Json::requireIsType<QString>(index, "file");
    fileSha1 = Json::requireIsType<QString>(index, "sha1");
    fileSize = Json::requireIsType<int>(index, "size");
    translated = toCount(index["translated"]);
    untranslated = toCount(index["untranslated"]);
    fuzzy = toCount(index["fuzzy"]);
    total = translated + untranslated + fuzzy;
}

bool LanguageEntry::sameAs(const LanguageEntry& other) const
{
    const auto fields = [](const LanguageEntry& entry) {
        // The locale follows from the key, and for entries from the index a changed untranslated
        // count shows in the total.
        return std::tie(entry.key, entry.fileName, entry.fileSize, entry.fileSha1, entry.translated, entry.fuzzy,
                        entry.total, entry.localFileKind);
    };
    return fields(*this) == fields(other);
}

QString LanguageEntry::displayName() const
{
    // Languages that Qt does not know, or names less well.
    static const QHash<QString, QString> names = {
        {"es_UY", "Español de Latinoamérica"},
        {"en_NZ", "New Zealand English"},
        {"en@pirate", "Tongue of the High Seas"},
        {"en@uwu", "Cute Engwish"},
        {"tok", "toki pona"},
        {"nan", "閩南語"},
    };
    const QString name = names.value(key, locale.nativeLanguageName());
    // Qt has no name for an unknown locale, so the key is shown.
    if (name.isEmpty())
        return key;
    return key == "ja_KANJI" ? name + " (漢字)" : name;
}
