// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QString>

#include <optional>

/// The metadata that some mods bring in a CSS-like text, such as `@nilmod { name: "Some mod"; version: 1.0 }`.
/// No CSS parser: it picks out blocks and pairs, and passes over whatever else there is.
class QDCSS
{
public:
    explicit QDCSS(const QString& text);

    /// The key is block and property, as in "@nilmod.name". Of several values the last one counts.
    std::optional<QString> get(const QString& key) const;

private:
    QHash<QString, QString> m_values;
};
