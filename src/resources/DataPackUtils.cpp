// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/DataPackUtils.h"

#include "core/Json.h"
#include "formats/ArchiveReader.h"
#include "resources/DataPack.h"
#include "resources/PackFiles.h"

#include <QDebug>
#include <QUrl>

namespace DataPackUtils {

namespace {

/// The styles that a nested text component inherits.
struct InheritedStyle
{
    bool isStruckThrough = false;
    bool isUnderlined = false;
    // The number of arrays entered so far. `appendArray` raises it in its own copy, so siblings do
    // not add up.
    int depth = 0;
};

/// The colour, weight and slant of a component, as the value of an HTML "style" attribute.
QString styleOf(const QJsonObject& component)
{
    // Only accept names and numbers: other values could add declarations, such as a picture to load.
    static const QRegularExpression colorPattern(QRegularExpression::anchoredPattern("#?\\w+"));
    // Unlike in the game, the ground is white.
    static const QHash<QString, QString> darkerColors = {{"white", "black"}, {"yellow", "#7A7A00"}};

    QStringList declarations;
    // "white" gives "color: black;" and "#FF0000" stays as it is. A missing colour is an empty
    // string, which the pattern rejects, as it does "red; background: blue".
    if (const QString color = component["color"].toString(); colorPattern.match(color).hasMatch())
        declarations += QString("color: %1;").arg(darkerColors.value(color, color));
    // Testing for the key lets an explicit false cancel the weight of an outer span, while a
    // missing key leaves that weight in force.
    if (component.contains("bold"))
        declarations += component["bold"].toBool() ? "font-weight: bold;" : "font-weight: normal;";
    if (component.contains("italic"))
        declarations += component["italic"].toBool() ? "font-style: italic;" : "font-style: normal;";
    return declarations.join(' ');
}

/// The web page that a click on the text opens; empty when there is none.
QString linkOf(const QJsonObject& component)
{
    const QJsonObject event = component["clickEvent"].toObject();
    if (event["action"].toString() != "open_url")
        return {};
    const QUrl address(event["value"].toString());
    const bool isWebPage = address.scheme() == "http" || address.scheme() == "https";
    return isWebPage ? address.toString(QUrl::FullyEncoded) : QString();
}

// Declared early because the three functions call each other: arrays and objects contain further
// components.
void appendComponent(QString& html, const QJsonValue& component, const InheritedStyle& inherited);

void appendArray(QString& html, const QJsonArray& components, InheritedStyle inherited)
{
    constexpr int deepest = 100; // a malicious file could overflow the stack
    // The outermost array has depth 1, so the array at depth 100 is still read and one inside it
    // is dropped. Objects count as well, since their "extra" children come through here.
    if (++inherited.depth > deepest)
        return;
    for (const QJsonValue& component : components)
        appendComponent(html, component, inherited);
}

void appendObject(QString& html, const QJsonObject& component, InheritedStyle style)
{
    // A missing value keeps the inherited one. These two styles are handed down and wrapped around
    // each text separately, because HTML cannot switch off the underline of an outer element from
    // within. Colour, weight and slant can be overridden by an inner span, so they need no such
    // handling.
    style.isUnderlined = component["underlined"].toBool(style.isUnderlined);
    style.isStruckThrough = component["strikethrough"].toBool(style.isStruckThrough);
    const QString link = linkOf(component);
    const QString look = styleOf(component);

    if (!link.isEmpty())
        html += QString("<a href=\"%1\">").arg(link.toHtmlEscaped());
    if (!look.isEmpty())
        html += QString("<span style=\"%1\">").arg(look);

    // Escape before adding the tags below, which would otherwise be shown as text.
    QString text = component["text"].toString().toHtmlEscaped();
    if (style.isUnderlined)
        text = "<u>" + text + "</u>";
    if (style.isStruckThrough)
        text = "<s>" + text + "</s>";
    html += text;
    // The children go inside the span and the anchor, so they take over the look and the link.
    // Both are closed afterwards, in reverse order.
    appendArray(html, component["extra"].toArray(), style);

    if (!look.isEmpty())
        html += "</span>";
    if (!link.isEmpty())
        html += "</a>";
}

void appendComponent(QString& html, const QJsonValue& component, const InheritedStyle& inherited)
{
    switch (component.type()) {
    case QJsonValue::String:
        html += component.toString().toHtmlEscaped();
        break;
    case QJsonValue::Bool:
        html += component.toBool() ? "true" : "false";
        break;
    case QJsonValue::Double:
        html += QString::number(component.toDouble());
        break;
    case QJsonValue::Array:
        appendArray(html, component.toArray(), inherited);
        break;
    case QJsonValue::Object:
        appendObject(html, component.toObject(), inherited);
        break;
    default:
        // Null and missing values end up here and add no text, so a pack without a description
        // gets an empty one.
        qWarning() << "Invalid component type!";
    }
}

/// Reads a number, or an array of the major and the minor one.
PackFormat parseVersion(const QJsonValue& value)
{
    // `15` and `[15]` both become (15, 0), and `[15, 2]` becomes (15, 2). A missing value becomes
    // (0, 0), which stands for unset.
    return value.isArray() ? PackFormat(value[0].toInt(), value[1].toInt()) : PackFormat(value.toInt(), 0);
}

bool processMCMeta(DataPack& pack, const QByteArray& data)
{
    QJsonParseError error;
    const QJsonDocument document = Json::parseUntilGarbage(PackFiles::emptyIfTooLarge(data), &error);
    if (error.error != QJsonParseError::NoError) {
        qWarning() << "Failed to parse JSON:" << error.errorString();
        return false;
    }
    try {
        const auto info = Json::requireIsType<QJsonObject>(document.object(), "pack");
        // Missing formats do not fail here. An empty "pack" object sets all of them to 0 and
        // returns true; `DataPack::valid` is what rejects it.
        pack.setPackFormat(info["pack_format"].toInt(), parseVersion(info["min_format"]),
                           parseVersion(info["max_format"]));
        pack.setDescription(processComponent(info["description"]));
        return true;
    } catch (const Json::JsonException& e) {
        qWarning() << "JsonException:" << e.what();
        return false;
    }
}

void warnAbout(const DataPack& pack, const char* file)
{
    qWarning().noquote() << "Data pack at" << pack.fileInfo().filePath() << "does not have a valid" << file;
}

bool processFolder(DataPack& pack, ProcessingLevel level)
{
    const auto info = PackFiles::readFromFolder(pack, "pack.mcmeta");
    if (!info || !processMCMeta(pack, *info)) {
        warnAbout(pack, "pack.mcmeta");
        return false;
    }
    // A missing picture leads to a warning but does not make the pack fail.
    if (level == ProcessingLevel::Full)
        processPackPNG(pack);
    return true;
}

bool processZIP(DataPack& pack, ProcessingLevel level)
{
    const bool isPictureWanted = level == ProcessingLevel::Full;
    std::optional<bool> isInfoValid; // no value until the file was found
    std::optional<bool> isPictureValid;
    BWRZip::ArchiveReader archive(pack.fileInfo().absoluteFilePath());
    const bool isArchive = archive.parse([&](BWRZip::ArchiveReader::File* file, bool& stop) {
        const QString name = file->filename();
        // Only the first entry of this name counts. The comparison is with the full name in the
        // archive, so a "pack.mcmeta" in a subfolder is passed over.
        if (!isInfoValid && name == "pack.mcmeta") {
            isInfoValid = processMCMeta(pack, file->readAll());
            stop = !*isInfoValid;
        } else if (isPictureWanted && !isPictureValid && name == "pack.png") {
            isPictureValid = PackFiles::setPicture(pack, PackFiles::toPicture(file->readAll()));
            stop = !*isPictureValid;
        } else {
            file->skip();
        }
        // This tests whether the entries were found, not whether they are valid. Without a wanted
        // picture, reading ends right after "pack.mcmeta", which spares going through the rest of
        // a large archive.
        stop = stop || (isInfoValid && (isPictureValid || !isPictureWanted));
        return true;
    });
    if (!isArchive)
        return false;
    // Covers both a file that was not found and one that could not be read.
    if (!isInfoValid.value_or(false)) {
        warnAbout(pack, "pack.mcmeta");
        return false;
    }
    if (isPictureWanted && !isPictureValid.value_or(false))
        warnAbout(pack, "pack.png");
    return true;
}

} // namespace

bool process(DataPack& pack, ProcessingLevel level)
{
    switch (pack.type()) {
    case ResourceType::FOLDER:
        return processFolder(pack, level);
    case ResourceType::ZIPFILE:
        return processZIP(pack, level);
    default:
        qWarning() << "Invalid type for data pack parse task!";
        return false;
    }
}

void processPackPNG(const DataPack& pack)
{
    // Takes a const pack, as `DataPack::image` calls this to refill its cache. On failure there is
    // just a warning, and the pack stays without a picture.
    if (!PackFiles::setPicture(pack, PackFiles::readPicture(pack)))
        warnAbout(pack, "pack.png");
}

QString processComponent(const QJsonValue& component)
{
    QString html;
    appendComponent(html, component, {});
    return html;
}

bool validate(const QFileInfo& file)
{
    DataPack pack(file);
    // Both tests are needed: the first covers reading the file, the second whether it named a
    // usable format.
    return process(pack, ProcessingLevel::InfoOnly) && pack.valid();
}

bool validateResourcePack(const QFileInfo& file)
{
    return validate(file);
}

} // namespace DataPackUtils
