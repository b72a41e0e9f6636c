// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

/// The player's options for copying an instance: which parts, and whether their files are copied, linked or cloned.
class InstanceCopyPrefs
{
public:
    /// Whether all parts are copied. Ignores the options for links and clones.
    bool allTrue() const;

    /// A regular expression for the paths that are left out. Empty when everything is copied.
    QString getSelectedFiltersAsRegex(const QStringList& extraNames = {}) const;

    bool isCopySavesEnabled() const { return m_copySaves; }
    bool isKeepPlaytimeEnabled() const { return m_keepPlaytime; }
    bool isCopyGameOptionsEnabled() const { return m_copyGameOptions; }
    bool isCopyResourcePacksEnabled() const { return m_copyResourcePacks; }
    bool isCopyShaderPacksEnabled() const { return m_copyShaderPacks; }
    bool isCopyServersEnabled() const { return m_copyServers; }
    bool isCopyModsEnabled() const { return m_copyMods; }
    bool isCopyScreenshotsEnabled() const { return m_copyScreenshots; }
    bool isUseSymLinksEnabled() const { return m_useSymLinks; }
    bool isLinkRecursivelyEnabled() const { return m_linkRecursively; }
    bool isUseHardLinksEnabled() const { return m_useHardLinks; }
    bool isDontLinkSavesEnabled() const { return m_dontLinkSaves; }
    bool isUseCloneEnabled() const { return m_useClone; }

    void enableCopySaves(bool enable) { m_copySaves = enable; }
    void enableKeepPlaytime(bool enable) { m_keepPlaytime = enable; }
    void enableCopyGameOptions(bool enable) { m_copyGameOptions = enable; }
    void enableCopyResourcePacks(bool enable) { m_copyResourcePacks = enable; }
    void enableCopyShaderPacks(bool enable) { m_copyShaderPacks = enable; }
    void enableCopyServers(bool enable) { m_copyServers = enable; }
    void enableCopyMods(bool enable) { m_copyMods = enable; }
    void enableCopyScreenshots(bool enable) { m_copyScreenshots = enable; }
    void enableUseSymLinks(bool enable) { m_useSymLinks = enable; }
    void enableLinkRecursively(bool enable) { m_linkRecursively = enable; }
    void enableUseHardLinks(bool enable) { m_useHardLinks = enable; }
    void enableDontLinkSaves(bool enable) { m_dontLinkSaves = enable; }
    void enableUseClone(bool enable) { m_useClone = enable; }

private:
    bool m_copySaves = true;
    bool m_keepPlaytime = true;
    bool m_copyGameOptions = true;
    bool m_copyResourcePacks = true;
    bool m_copyShaderPacks = true;
    bool m_copyServers = true;
    bool m_copyMods = true;
    bool m_copyScreenshots = true;
    bool m_useSymLinks = false;
    bool m_linkRecursively = false; ///< off: one link for each entry of the instance folder
    bool m_useHardLinks = false;    ///< needs `m_linkRecursively`, as does `m_dontLinkSaves`
    bool m_dontLinkSaves = false;
    bool m_useClone = false;
};
