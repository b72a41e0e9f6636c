// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/INIFile.h"

#include "core/FileSystem.h"
#include "core/Json.h"

#include <QBuffer>
#include <QSettings>
#include <QTemporaryFile>

#include <algorithm>
#include <optional>

namespace {

constexpr auto configVersionKey = "ConfigVersion";
constexpr auto currentConfigVersion = "1.3";

/// The whole map as INI text, empty on failure. QSettings only writes to a path, and when the disk fills up it
/// leaves a cut file and reports success. So it writes elsewhere, and the result counts when no line is missing.
QByteArray iniText(const INIFile& values, const QString& scratchFolder)
{
    QTemporaryFile scratch(scratchFolder + "/settings-XXXXXX");
    if (!scratch.open())
        return {};
    QSettings file(scratch.fileName(), QSettings::IniFormat);
    for (auto it = values.begin(); it != values.end(); ++it)
        file.setValue(it.key(), it.value());
    file.sync();

    QFile written(file.fileName());
    if (file.status() != QSettings::NoError || !written.open(QIODevice::ReadOnly))
        return {};
    const QByteArray text = written.readAll();
    const QList<QByteArray> lines = text.split('\n');
    const auto entries = std::count_if(lines.begin(), lines.end(),
                                       [](const QByteArray& line) { return !line.isEmpty() && line[0] != '['; });
    return text.endsWith('\n') && entries == file.allKeys().size() ? text : QByteArray();
}

/// Undoes the quotes of QSettings. Nothing for a value that takes more, such as a list or bytes.
std::optional<QString> plainValue(QByteArrayView text)
{
    QByteArray value;
    if (text.startsWith('"') && text.endsWith('"') && text.size() > 1) {
        value.reserve(text.size());
        for (qsizetype i = 1; i < text.size() - 1; ++i) {
            char c = text[i];
            if (c == '"')
                return {};
            if (c == '\\') {
                c = text[++i];
                if (c == 'n')
                    c = '\n';
                else if (i == text.size() - 1 || (c != '"' && c != '\\'))
                    return {};
            }
            value += c;
        }
    } else {
        if (text.trimmed().size() != text.size())
            return {};
        for (const char special : {'"', '\\', ',', ';'}) {
            if (text.contains(special))
                return {};
        }
        value = text.toByteArray();
    }
    const QString result = QString::fromUtf8(value);
    const bool isText = !result.startsWith('@') && !result.contains(QChar::ReplacementCharacter);
    return isText ? std::optional(result) : std::nullopt;
}

/// The name of a section or key, in which QSettings writes a backslash for "/". Nothing for one that takes more.
std::optional<QString> plainName(QByteArrayView text)
{
    const bool isPlain = std::all_of(text.begin(), text.end(), [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '\\';
    });
    const QString name = QString::fromLatin1(text).replace('\\', '/');
    const bool hasEmptyPart = name.isEmpty() || name.startsWith('/') || name.endsWith('/') || name.contains("//");
    return isPlain && !hasEmptyPart ? std::optional(name) : std::nullopt;
}

/// Reads what nearly all files of instances hold: texts. QSettings, which only reads from a path, takes many times as
/// long, and the start waits for all instances. Nothing for a file that takes more.
std::optional<QMap<QString, QVariant>> plainValues(const QByteArray& content)
{
    constexpr QByteArrayView head = "[General]\n";
    if (!content.startsWith(head) || content.contains('\0') || content.contains('\r'))
        return {};
    QMap<QString, QVariant> values;
    QString section;
    for (qsizetype start = head.size(), end; start < content.size(); start = end + 1) {
        end = content.indexOf('\n', start);
        if (end < 0)
            end = content.size();
        const QByteArrayView line = QByteArrayView(content).sliced(start, end - start);
        if (line.isEmpty())
            continue;
        if (line.startsWith('[') && line.endsWith(']')) {
            const auto name = plainName(line.sliced(1).chopped(1));
            if (!name || name->compare("general", Qt::CaseInsensitive) == 0)
                return {};
            section = *name + '/';
            continue;
        }
        const qsizetype equals = line.indexOf('=');
        const auto name = plainName(line.first(qMax(equals, 0)));
        const auto value = name ? plainValue(line.sliced(equals + 1)) : std::nullopt;
        if (!value)
            return {};
        const QString key = section + *name;
        if (values.contains(key)) // QSettings sorts the sections, so it is not always the last value that counts
            return {};
        values.insert(key, *value);
    }
    return values;
}

} // namespace

bool INIFile::saveFile(const QString& fileName)
{
    if (!contains(configVersionKey))
        insert(configVersionKey, currentConfigVersion);

    FS::ensureFilePathExists(fileName);
    // Mostly in memory, which spares the waits for the disk; beside the settings when there is no room.
    QByteArray text = iniText(*this, qEnvironmentVariable("XDG_RUNTIME_DIR", QDir::tempPath()));
    if (text.isEmpty())
        text = iniText(*this, QFileInfo(fileName).path());
    PSaveFile file(fileName);
    if (!text.isEmpty() && file.open(QIODevice::WriteOnly) && file.write(text) == text.size() && file.commit())
        return true;
    qCritical() << "An access error occurred while saving INI file" << fileName << "(is the file read-only?)";
    return false;
}

bool INIFile::loadFile(const QString& fileName)
{
    QFile file(fileName);
    QByteArray content;
    if (file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        content = file.readAll();
    else if (!file.exists())
        return false;
    if (file.error() != QFile::NoError) {
        qCritical() << "An access error occurred while loading INI file" << fileName;
        return false;
    }
    return load(content, fileName);
}

bool INIFile::loadFile(const QByteArray& content)
{
    return load(content, {});
}

bool INIFile::load(const QByteArray& content, const QString& fileName)
{
    if (const auto values = plainValues(content); values && values->value(configVersionKey) == currentConfigVersion) {
        insert(*values);
        return true;
    }

    // QSettings remembers files by their path: it would miss a change within the same clock tick, and report
    // damage only once. So it reads a copy, unless there is no room for one.
    QTemporaryFile copy;
    const bool copied = copy.open() && copy.write(content) == content.size() && copy.flush();
    if (!copied && fileName.isEmpty())
        return false;

    // The status is asked before the first key, as looking for one reports the "#" lines of an old file as errors. A
    // power failure leaves zeros.
    const QSettings file(copied ? copy.fileName() : fileName, QSettings::IniFormat);
    if (file.status() != QSettings::NoError || content.contains('\0')) {
        qCritical() << "A format error occurred while loading INI file" << fileName
                    << "(is the file malformed or corrupted?)";
        return false;
    }

    if (!file.contains(configVersionKey)) {
        QBuffer text;
        text.setData(content);
        text.open(QIODevice::ReadOnly);
        QMap<QString, QVariant> values;
        parseOldFileFormat(text, values);
        for (auto it = values.begin(); it != values.end(); ++it)
            insert(it.key(), migrateQByteArrayToBase64(it.key(), it.value()));
        insert(configVersionKey, currentConfigVersion);
        return true;
    }

    const QString version = file.value(configVersionKey).toString();
    const bool quoted = version == "1.1";
    const bool outdated = quoted || version == "1.2";
    for (const QString& key : file.allKeys()) {
        QVariant value = file.value(key);
        if (outdated)
            value = migrateQByteArrayToBase64(key, value);
        if (quoted) {
            const QString text = value.toString();
            if (const QString bare = unquote(text); bare != text)
                value = bare;
        }
        insert(key, value);
    }
    if (outdated)
        insert(configVersionKey, currentConfigVersion);
    return true;
}

bool parseOldFileFormat(QIODevice& device, QMap<QString, QVariant>& map)
{
    static const QRegularExpression comment("(?<!\\\\)#");
    for (QString line : QString::fromUtf8(device.readAll()).split('\n')) {
        if (const auto start = line.indexOf(comment); start >= 0)
            line.truncate(start);
        const auto equals = line.indexOf('=');
        if (equals >= 0)
            map.insert(line.first(equals).trimmed(), unquote(unescape(line.sliced(equals + 1).trimmed())));
    }
    return true;
}

QString unescape(const QString& text)
{
    QString result;
    bool escaped = false;
    for (const QChar c : text) {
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
    if (key.startsWith("WideBarVisibility_") || (key.startsWith("UI/") && key.endsWith("_Page/Columns")))
        return QString::fromLatin1(value.toByteArray().toBase64());
    if (windowKeys.contains(key))
        return QString::fromUtf8(value.toByteArray());
    if (key == "linkedInstances")
        return Json::fromStringList(value.toStringList());
    if (key == "Env")
        return Json::fromMap(value.toMap());
    return value;
}
