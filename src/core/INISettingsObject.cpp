// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/INISettingsObject.h"

#include "core/FileSystem.h"
#include "core/UnsavedFiles.h"

// Keeps settings in `m_ini` and writes them to `m_filePath` after changes. `changeSetting` edits
// the map and calls `doSave`, which marks the save as pending until it succeeds; while saving is
// suspended, the mark is all that happens, and `resumeSave` acts on it. The same mark stops
// `reload` from replacing newer values with those of the file. A damaged file is backed up before
// it is overwritten. The list of paths must not be empty.
INISettingsObject::INISettingsObject(const QStringList& paths, QObject* parent)
    : SettingsObject(parent), m_filePath(paths.first())
{
    const auto existing =
        std::find_if(paths.begin(), paths.end(), [](const QString& path) { return QFile::exists(path); });
    if (existing != paths.end() && existing != paths.begin()) {
        if (QFile::copy(*existing, m_filePath))
            qDebug() << "Copied settings from" << *existing << "to" << m_filePath;
        else
            m_ini.loadFile(*existing); // the first save writes these values to `m_filePath`
    }
    // If the copy failed and left no file, this load fails, but the values read from the other
    // path stay in `m_ini`.
    load();
}

INISettingsObject::INISettingsObject(const QString& path, QObject* parent) : SettingsObject(parent), m_filePath(path)
{
    load();
}

bool INISettingsObject::load()
{
    const bool loaded = m_ini.loadFile(m_filePath);
    // A missing file is not damaged, so the first save may create it without a backup.
    m_damaged = !loaded && QFile::exists(m_filePath);
    return loaded;
}

bool INISettingsObject::reload()
{
    if (m_savePending) // the file is older than the values here
        return true;
    if (!load())
        return false;
    // Keeps changes made during the reload from writing the file. The earlier state is restored
    // afterwards, as the caller may have suspended saving itself.
    const bool suspended = std::exchange(m_saveSuspended, true);
    SettingsObject::reload();
    m_saveSuspended = suspended;
    m_savePending = false;
    return true;
}

void INISettingsObject::suspendSave()
{
    m_saveSuspended = true;
}

void INISettingsObject::resumeSave()
{
    // Must be cleared first, or `doSave` would return early. Suspensions do not nest: one call
    // ends them.
    m_saveSuspended = false;
    if (m_savePending)
        doSave();
}

void INISettingsObject::changeSetting(const Setting& setting, QVariant value)
{
    if (!contains(setting.id()))
        return;
    bool changed = value.isValid();
    // Removes the value under each of its keys, as a leftover one could be found first by
    // `retrieveValue`. The new value is stored under the id alone.
    for (const QString& key : setting.configKeys())
        changed |= m_ini.remove(key) > 0;
    if (value.isValid())
        m_ini.set(setting.id(), value);
    if (changed)
        doSave();
}

void INISettingsObject::resetSetting(const Setting& setting)
{
    changeSetting(setting, {});
}

QVariant INISettingsObject::retrieveValue(const Setting& setting)
{
    if (!contains(setting.id()))
        return {};
    for (const QString& key : setting.configKeys()) {
        // The order of the keys decides which value wins if several are present.
        if (const auto it = m_ini.constFind(key); it != m_ini.constEnd())
            return *it;
    }
    return {};
}

void INISettingsObject::doSave()
{
    m_savePending = true;
    if (m_saveSuspended)
        return;
    qDebug() << "Saving INI settings to" << m_filePath;
    // If the backup fails, the flag stays set and the next attempt tries again.
    m_damaged = m_damaged && !FS::backUpDamagedFile(m_filePath);
    const bool hasFolder = QFileInfo(m_filePath).dir().exists(); // do not recreate a folder that was moved away
    // Stops at the first true condition, so `saveFile` does not touch a damaged file without a
    // backup.
    m_savePending = m_damaged || !hasFolder || !m_ini.saveFile(m_filePath);
    if (m_savePending)
        UnsavedFiles::report(this, m_filePath, [this] {
            if (m_savePending) // no later change has saved it
                doSave();
        });
}
