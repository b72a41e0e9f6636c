// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ExportToModList.h"

#include "resources/Mod.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

namespace ExportToModList {

namespace {

/// The mod's own version, or the platform's id of the file when there is none.
QString versionOf(const Mod& mod)
{
    // A mod with neither a version nor a metadata record gives an empty text. The one-line and
    // JSON formats then leave the version out, while CSV writes an empty field.
    const auto record = mod.metadata();
    return mod.version().isEmpty() && record ? record->fileId.toString() : mod.version();
}

QString fileNameOf(const Mod& mod)
{
    return mod.fileInfo().fileName();
}

// Puts the separator between entries and not after the last, so an empty list gives an empty text.
// The pointers are dereferenced unchecked and must not be null.
template <typename ToText>
QString joinMods(const QList<Mod*>& mods, const QString& separator, const ToText& toText)
{
    QStringList texts;
    for (const Mod* mod : mods)
        texts.append(toText(*mod));
    return texts.join(separator);
}

/// Describes a mod in one line. `link` gets the escaped name and the URL.
template <typename Escape, typename Link>
QString describe(const Mod& mod, OptionalData details, const Escape& escape, const Link& link)
{
    // The name is escaped before `link` wraps it, because escaping afterwards would also change
    // the markup that `link` adds. With all details, plain text gives "Foo (page) [1.2] by A, B
    // (foo.jar)".
    QString text = escape(mod.name());
    if (details & URL && !mod.homepage().isEmpty())
        text = link(text, mod.homepage());
    if (details & VERSION && !versionOf(mod).isEmpty())
        text += " [" + escape(versionOf(mod)) + ']';
    if (details & AUTHORS && !mod.authors().isEmpty())
        text += " by " + escape(mod.authors().join(", "));
    // Unlike the details above, the file name is written without a check for an empty text.
    if (details & FILENAME)
        text += " (" + escape(fileNameOf(mod)) + ')';
    return text;
}

// Leaves out the keys of empty details, except for the file name. The texts go in unescaped, since
// QJsonDocument escapes them when it writes the list.
QJsonObject toJsonObject(const Mod& mod, OptionalData details)
{
    QJsonObject object{{"name", mod.name()}};
    if (details & URL && !mod.homepage().isEmpty())
        object["url"] = mod.homepage();
    if (details & VERSION && !versionOf(mod).isEmpty())
        object["version"] = versionOf(mod);
    if (details & AUTHORS && !mod.authors().isEmpty())
        object["authors"] = QJsonArray::fromStringList(mod.authors());
    if (details & FILENAME)
        object["filename"] = fileNameOf(mod);
    return object;
}

// Quotes a field only when it holds a comma, a quote or a line break, and doubles the quotes
// inside: `a "b"` becomes `"a ""b"""`, while `a b` stays as it is.
QString toCsvField(QString text)
{
    static const QRegularExpression special("[,\"\r\n]");
    return text.contains(special) ? '"' + text.replace('"', "\"\"") + '"' : text;
}

} // namespace

QString exportToModList(const QList<Mod*>& mods, Formats format, OptionalData details)
{
    switch (format) {
    case Formats::HTML:
        return toHTML(mods, details);
    case Formats::MARKDOWN:
        return toMarkdown(mods, details);
    case Formats::PLAINTXT:
        return toPlainTXT(mods, details);
    case Formats::JSON:
        return toJSON(mods, details);
    case Formats::CSV:
        return toCSV(mods, details);
    }
    // Reached only by a value outside the enum, as each format returns above. Without a default
    // label, compilers that check enum switches can point out a new format that has no case.
    return QString("unknown format:%1").arg(int(format));
}

QString exportToModList(const QList<Mod*>& mods, const QString& lineTemplate)
{
    return joinMods(mods, "\n", [&lineTemplate](const Mod& mod) {
        // Works on a copy of the template, because `replace` changes the string in place and the
        // next mod needs the placeholders again. The values are inserted unescaped.
        return QString(lineTemplate)
            .replace("{name}", mod.name())
            .replace("{mod_id}", mod.mod_id())
            .replace("{url}", mod.homepage())
            .replace("{version}", versionOf(mod))
            .replace("{authors}", mod.authors().join(", "))
            .replace("{filename}", fileNameOf(mod));
    });
}

QString toHTML(const QList<Mod*>& mods, OptionalData details)
{
    const auto escape = [](const QString& text) { return text.toHtmlEscaped(); };
    // The name arrives already escaped from `describe`, so only the URL is escaped here. That
    // includes double quotes, which would otherwise end the attribute early.
    const auto link = [](const QString& name, const QString& url) {
        return "<a href=\"" + url.toHtmlEscaped() + "\">" + name + "</a>";
    };
    const QString items =
        joinMods(mods, "\n\t", [&](const Mod& mod) { return "<li>" + describe(mod, details, escape, link) + "</li>"; });
    return "<html><body><ul>\n\t" + items + "\n</ul></body></html>";
}

QString toMarkdown(const QList<Mod*>& mods, OptionalData details)
{
    const auto link = [](const QString& name, const QString& url) { return '[' + name + "](" + url + ')'; };
    return joinMods(mods, "\n", [&](const Mod& mod) { return "- " + describe(mod, details, toMarkdownEscaped, link); });
}

QString toPlainTXT(const QList<Mod*>& mods, OptionalData details)
{
    // Stands in for the escape function that `describe` demands, since plain text has no markup to
    // protect.
    const auto keep = [](const QString& text) { return text; };
    const auto link = [](const QString& name, const QString& url) { return name + " (" + url + ')'; };
    return joinMods(mods, "\n", [&](const Mod& mod) { return describe(mod, details, keep, link); });
}

QString toJSON(const QList<Mod*>& mods, OptionalData details)
{
    QJsonArray list;
    for (const Mod* mod : mods)
        list.append(toJsonObject(*mod, details));
    return QString::fromUtf8(QJsonDocument(list).toJson());
}

QString toCSV(const QList<Mod*>& mods, OptionalData details)
{
    // Keeps empty fields, so that every row has the same columns: without a homepage, a row of
    // name, URL and version reads "Foo,,1.2". There is no header row.
    return joinMods(mods, "\n", [details](const Mod& mod) {
        QStringList fields(toCsvField(mod.name()));
        if (details & URL)
            fields += toCsvField(mod.homepage());
        if (details & VERSION)
            fields += toCsvField(versionOf(mod));
        // Two or more authors are joined by commas, which makes `toCsvField` quote them as a
        // single field.
        if (details & AUTHORS)
            fields += toCsvField(mod.authors().join(','));
        if (details & FILENAME)
            fields += toCsvField(fileNameOf(mod));
        return fields.join(',');
    });
}

QString toMarkdownEscaped(QString text)
{
    static const QRegularExpression special(R"(([\\`*_{}\[\]<>()#+\-.!|]))");
    // In the raw string, the first backslash is literal and the second starts the reference to the
    // captured character, so "a_b" becomes "a\_b". It all happens in one pass, so the added
    // backslashes are not escaped again.
    return text.replace(special, R"(\\1)");
}

} // namespace ExportToModList
