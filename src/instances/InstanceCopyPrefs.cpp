// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceCopyPrefs.h"

bool InstanceCopyPrefs::allTrue() const
{
    return m_copySaves && m_keepPlaytime && m_copyGameOptions && m_copyResourcePacks && m_copyShaderPacks &&
           m_copyServers && m_copyMods && m_copyScreenshots;
}

QString InstanceCopyPrefs::getSelectedFiltersAsRegex(const QStringList& extraNames) const
{
    QStringList names;
    if (!m_copySaves)
        names << "saves";
    if (!m_copyGameOptions)
        names << "options.txt";
    if (!m_copyResourcePacks)
        names << "resourcepacks"
              << "texturepacks";
    if (!m_copyShaderPacks)
        names << "shaderpacks";
    if (!m_copyServers)
        names << "servers.dat"
              << "servers.dat_old"
              << "server-resource-packs";
    if (!m_copyMods)
        names << "coremods"
              << "mods"
              << "config";
    if (!m_copyScreenshots)
        names << "screenshots";
    names += extraNames;

    const QString gameFolder = "[.]?minecraft/";
    return names.isEmpty() ? QString() : gameFolder + names.join('|' + gameFolder);
}
