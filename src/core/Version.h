// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QString>

#include <compare>

/// The version of a game, a loader, a mod or a pack, in any format that authors use: "1.20.1", "1.0 beta",
/// "2.1.0-rc.1+build5". A pre-release comes before its release; leading zeros and build metadata do not count, so two
/// versions can be equal while their texts differ.
class Version
{
public:
    Version() = default;
    explicit Version(const QString& text);

    const QString& toString() const { return m_text; }

    std::weak_ordering operator<=>(const Version& other) const;
    bool operator==(const Version& other) const { return (*this <=> other) == 0; }

private:
    struct Section
    {
        /// `Empty` is a missing section, in the shorter one of two versions.
        enum class Kind : quint8 { Empty, Text, Number, PreRelease };

        std::strong_ordering operator<=>(const Section& other) const;

        Kind kind = Kind::Empty;
        QString text; ///< numbers have no leading zeros
    };

    void parse();

    QString m_text;
    QList<Section> m_sections;
};
