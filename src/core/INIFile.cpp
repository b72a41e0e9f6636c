// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/INIFile.h"

#include "core/FileSystem.h"
#include "core/IniText.h"
#include "core/Json.h"

#include <QBuffer>
#include <QSettings>
#include <QTemporaryFile>

#include <algorithm>

namespace {

// Converts between a settings map and INI text, and migrates older formats on the way in. Both
// `loadFile` overloads hand the bytes to `load`, which chooses by "ConfigVersion": 1.3 is merged
// as it is, 1.1 and 1.2 are converted value by value, and text without a version is parsed again
// as the first format. `saveFile` goes the other way: it adds a missing version, lets `iniText`
// serialise and check the map, and then writes the target.
constexpr auto configVersionKey = "ConfigVersion";
constexpr auto currentConfigVersion = "1.3";

/// Returns the map as INI text, or nothing on errors. QSettings writes only to a path, and reports no error when a full
/// disk truncates the file. So it writes a temporary file, which is then checked for missing lines.
QByteArray iniText(const INIFile& values, const QString& scratchFolder)
{
    QTemporaryFile scratch(scratchFolder + "/settings-XXXXXX");
    if (!scratch.open())
        return {};
    QSettings file(scratch.fileName(), QSettings::IniFormat);
    for (auto it = values.begin(); it != values.end(); ++it)
        file.setValue(it.key(), it.value());
    file.sync();

    // QSettings may replace the file instead of rewriting it, so the result is opened again by
    // name and not read through `scratch`.
    QFile written(file.fileName());
    if (file.status() != QSettings::NoError || !written.open(QIODevice::ReadOnly))
        return {};
    const QByteArray text = written.readAll();
    const QList<QByteArray> lines = text.split('\n');
    // Counts the lines that are neither empty nor section headers. Line breaks in values are
    // escaped, so a key takes one line: "[General]", "ConfigVersion=1.3", "", "[UI]", "a=1" gives
    // 2 entries for 2 keys.
    const auto entries = std::count_if(lines.begin(), lines.end(),
                                       [](const QByteArray& line) { return !line.isEmpty() && line[0] != '['; });
    // The count misses a cut within the last line, which the final line break rules out.
    return text.endsWith('\n') && entries == file.allKeys().size() ? text : QByteArray();
}

} // namespace

bool INIFile::saveFile(const QString& fileName)
{
    // Without a version, the next load would take the file for the first format. A version that is
    // already there is kept.
    if (!contains(configVersionKey))
        insert(configVersionKey, currentConfigVersion);

    FS::ensureFilePathExists(fileName);
    // XDG_RUNTIME_DIR is mostly in memory, which is faster. The folder of the settings is the fallback if that is full.
    QByteArray text = iniText(*this, qEnvironmentVariable("XDG_RUNTIME_DIR", QDir::tempPath()));
    if (text.isEmpty())
        text = iniText(*this, QFileInfo(fileName).path());
    PSaveFile file(fileName);
    // The order matters: without text the target is not even opened, and a short write never
    // reaches the commit.
    if (!text.isEmpty() && file.open(QIODevice::WriteOnly) && file.write(text) == text.size() && file.commit())
        return true;
    qCritical() << "An access error occurred while saving INI file" << fileName << "(is the file read-only?)";
    return false;
}

bool INIFile::loadFile(const QString& fileName)
{
    QFile file(fileName);
    // A missing file is a normal case and returns without a message. One that exists but cannot be
    // opened, is too large or gives fewer bytes than its size ends at the message below.
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered) && !file.exists())
        return false;
    const qint64 size = file.size();
    if (file.isOpen() && size <= maxFileSize) {
        if (const QByteArray content = file.read(size); content.size() == size)
            return load(content, fileName);
    }
    qCritical() << "An access error occurred while loading INI file" << fileName;
    return false;
}

bool INIFile::loadFile(const QByteArray& content)
{
    return load(content, {});
}

bool INIFile::load(const QByteArray& content, const QString& fileName)
{
    const auto values = readIniText(content);
    if (!values || content.contains('\0')) { // a power failure leaves zeros
        qCritical() << "A format error occurred while loading INI file" << fileName
                    << "(is the file malformed or corrupted?)";
        return false;
    }

    const QString version = values->value(configVersionKey).toString();
    if (version == currentConfigVersion) {
        // Keys in the file replace those of the map; keys that the file lacks stay.
        insert(*values);
        return true;
    }
    // Tests for the key and not for an empty version, so that files with an unknown version go to
    // the loop below. The raw bytes are parsed again, as `readIniText` has applied the rules of
    // QSettings for quotes, commas and sections.
    if (!values->contains(configVersionKey)) {
        QBuffer text;
        text.setData(content);
        text.open(QIODevice::ReadOnly);
        QMap<QString, QVariant> oldValues;
        parseOldFileFormat(text, oldValues);
        for (auto it = oldValues.begin(); it != oldValues.end(); ++it)
            insert(it.key(), migrateQByteArrayToBase64(it.key(), it.value()));
        // Marks the values as migrated. After a save, a second migration would encode Base64 text
        // once more.
        insert(configVersionKey, currentConfigVersion);
        return true;
    }

    // Any other version, such as "1.4", passes through the loop unchanged and keeps its number.
    const bool quoted = version == "1.1";
    const bool outdated = quoted || version == "1.2";
    for (auto it = values->begin(); it != values->end(); ++it) {
        QVariant value = outdated ? migrateQByteArrayToBase64(it.key(), it.value()) : it.value();
        if (quoted) {
            const QString text = value.toString();
            // Assigns only if quotes were removed, so that bytes and lists are not turned into
            // strings.
            if (const QString bare = unquote(text); bare != text)
                value = bare;
        }
        insert(it.key(), value);
    }
    // Must follow the loop, which has just inserted the old version from the file.
    if (outdated)
        insert(configVersionKey, currentConfigVersion);
    return true;
}

bool parseOldFileFormat(QIODevice& device, QMap<QString, QVariant>& map)
{
    // Matches a "#" without a backslash before it: "a=b\#c # note" is cut at the second one, and
    // `unescape` turns the rest into "b#c".
    static const QRegularExpression comment("(?<!\\\\)#");
    constexpr qsizetype maxKeys = 10'000; // no settings have more; in memory, each takes many times its size
    const QString text = QString::fromUtf8(device.readAll());
    for (QStringView line : QStringView(text).tokenize(u'\n')) {
        // Counts different keys, as a repeated key replaces its earlier value. Lines after the
        // limit are ignored.
        if (map.size() == maxKeys)
            break;
        if (!line.contains('=')) // millions of empty lines fit into a small archive
            continue;
        if (const auto start = line.indexOf(comment); start >= 0)
            line.truncate(start);
        // Searches again because the "=" found above may have been in the comment, as in "# a=b".
        const auto equals = line.indexOf('=');
        // Splits at the first "=", so "a=b=c" gives "b=c" for "a". Trimming also removes the "\r"
        // of Windows line ends, and comes before unescaping so that an escaped tab at the end
        // survives.
        if (equals >= 0)
            map.insert(line.first(equals).trimmed().toString(),
                       unquote(unescape(line.sliced(equals + 1).trimmed().toString())));
    }
    return true;
}

QString unescape(const QString& text)
{
    QString result;
    bool escaped = false;
    for (const QChar c : text) {
        // A single pass keeps pairs apart: "C:\\new" becomes "C:\new", without a line break from
        // "\n". A lone backslash at the end is dropped.
        if (!escaped && c == '\\') {
            escaped = true;
            continue;
        }
        result += !escaped ? c : c == 't' ? QChar('\t') : c == 'n' ? QChar('\n') : c;
        escaped = false;
    }
    return result;
}

QString unquote(const QString& text)
{
    // Quotes around other text belong to the value: "a;b" loses its quotes, "ab" keeps them. As a
    // separator must be present, the text between the quotes is never empty.
    const bool special = text.contains(';') || text.contains('=') || text.contains(',');
    return special && text.startsWith('"') && text.endsWith('"') ? text.sliced(1, text.size() - 2) : text;
}

QVariant migrateQByteArrayToBase64(const QString& key, const QVariant& value)
{
    static const QStringList windowKeys = {
        "MainWindowState",    "MainWindowGeometry",     "ConsoleWindowState",  "ConsoleWindowGeometry",
        "PagedGeometry",      "NewInstanceGeometry",    "ModDownloadGeometry", "RPDownloadGeometry",
        "TPDownloadGeometry", "ShaderDownloadGeometry",
    };
    // These bytes need not be valid UTF-8, so they are encoded. The window keys below just change
    // their type from bytes to text.
    if (key.startsWith("WideBarVisibility_") || (key.startsWith("UI/") && key.endsWith("_Page/Columns")))
        return QString::fromLatin1(value.toByteArray().toBase64());
    if (windowKeys.contains(key))
        return QString::fromUtf8(value.toByteArray());
    // A list with one element is read from INI text as a plain string; `toStringList` makes it a
    // list again, so "a" becomes ["a"].
    if (key == "linkedInstances")
        return Json::fromStringList(value.toStringList());
    if (key == "Env")
        return Json::fromMap(value.toMap());
    return value;
}
