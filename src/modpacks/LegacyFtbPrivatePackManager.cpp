// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/LegacyFtbPrivatePackManager.h"

#include "core/FileSystem.h"

#include <QDebug>

namespace LegacyFTB {

namespace {

// Keeps a set of pack codes in memory and stores it as lines of a text file. add() and remove()
// only change the set and mark it as changed, and save() writes nothing without that mark. load()
// discards what the set held, so it belongs before the first change.
constexpr char codesFile[] = "private_packs.txt";

} // namespace

void PrivatePackManager::load()
{
    m_codes.clear();
    try {
        const QStringList lines = QString::fromUtf8(FS::read(codesFile)).split('\n', Qt::SkipEmptyParts);
        m_codes = QSet<QString>(lines.begin(), lines.end());
        // Not reached when reading fails. The set is then empty, but without a change save()
        // leaves the file as it is.
        m_changed = false;
    } catch (const Exception&) {
        qWarning() << "Failed to read third party FTB pack codes from" << codesFile;
    }
}

void PrivatePackManager::save() const
{
    if (!m_changed)
        return;
    try {
        FS::write(codesFile, packCodes().join('\n').toUtf8());
        // Cleared only after a successful write, so a later save() tries again.
        m_changed = false;
    } catch (const Exception&) {
        qWarning() << "Failed to write third party FTB pack codes to" << codesFile;
    }
}

void PrivatePackManager::add(const QString& code)
{
    m_codes.insert(code);
    m_changed = true;
}

void PrivatePackManager::remove(const QString& code)
{
    m_codes.remove(code);
    m_changed = true;
}

} // namespace LegacyFTB
