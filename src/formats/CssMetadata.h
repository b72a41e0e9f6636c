// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QString>

#include <optional>

/// Reads the CSS-like metadata of some mods, such as `@nilmod { name: "Some mod"; version: 1.0 }`. This is no complete
/// CSS parser: it extracts blocks and properties, and ignores everything else.
class QDCSS
{
public:
    explicit QDCSS(const QString& text);

    /// The key is block and property, as in "@nilmod.name". Of several values the last one counts.
    std::optional<QString> get(const QString& key) const;

private:
    QHash<QString, QString> m_values;
};
