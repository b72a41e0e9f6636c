// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QSet>
#include <QStringList>

namespace LegacyFTB {

/// The player's codes of private packs. They are stored in a file in the data folder, one per line, which the
/// destructor saves.
class PrivatePackManager
{
public:
    ~PrivatePackManager() { save(); }

    void load();
    void save() const;

    void add(const QString& code);
    void remove(const QString& code);
    QStringList packCodes() const { return m_codes.values(); }

private:
    QSet<QString> m_codes;
    mutable bool m_changed = false;
};

} // namespace LegacyFTB
