// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// The base class of the community's widgets and services, which speak French and English, whatever the language of the
/// launcher. Their texts are in the source code in both languages, in UTF-8.
class Bilingual
{
public:
    /// One text in both languages.
    struct Wording
    {
        const char* french;
        const char* english;
    };

    explicit Bilingual(bool isFrench = true) : m_isFrench(isFrench) {}

    /// Whether the player chose French for the launcher. Also true without a running application.
    static bool isFrenchChosen();

    bool isFrench() const { return m_isFrench; }
    QString text(const char* french, const char* english) const
    {
        return QString::fromUtf8(m_isFrench ? french : english);
    }
    QString text(const Wording& wording) const { return text(wording.french, wording.english); }

protected:
    bool m_isFrench;
};
