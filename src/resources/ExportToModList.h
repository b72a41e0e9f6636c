// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFlags>
#include <QList>
#include <QString>

class Mod;

/// Formats a list of mods as text, in the given order.
namespace ExportToModList {

enum class Formats { HTML, MARKDOWN, PLAINTXT, JSON, CSV };

/// The details to include besides the name.
enum Detail { AUTHORS = 1, URL = 2, VERSION = 4, FILENAME = 8 };
Q_DECLARE_FLAGS(OptionalData, Detail)
Q_DECLARE_OPERATORS_FOR_FLAGS(OptionalData)

QString exportToModList(const QList<Mod*>& mods, Formats format, OptionalData details);
/// Fills in the template for each mod. Placeholders: {name}, {mod_id}, {url}, {version}, {authors} and {filename}.
QString exportToModList(const QList<Mod*>& mods, const QString& lineTemplate);

QString toHTML(const QList<Mod*>& mods, OptionalData details);
QString toMarkdown(const QList<Mod*>& mods, OptionalData details);
QString toPlainTXT(const QList<Mod*>& mods, OptionalData details);
QString toJSON(const QList<Mod*>& mods, OptionalData details);
QString toCSV(const QList<Mod*>& mods, OptionalData details);

QString toMarkdownEscaped(QString text);

} // namespace ExportToModList
