// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/InstanceName.h"
#include "tasks/Task.h"

class BaseInstance;
class SettingsObject;

/// Creates an instance in a staging folder, which `InstanceStaging` provides, and moves to its final place at the end.
class InstanceTask : public Task, public InstanceName
{
    Q_OBJECT

public:
    /// Null until `InstanceStaging` takes the task and sets this and the staging folder.
    SettingsObject* globalSettings() const { return m_globalSettings; }
    void setGlobalSettings(SettingsObject* settings) { m_globalSettings = settings; }

    QString stagingFolder() const { return m_stagingFolder; }
    void setStagingFolder(const QString& folder) { m_stagingFolder = folder; }

    /// "default" when the player has chosen none.
    QString iconKey() const { return m_iconKey; }
    void setIconKey(const QString& key) { m_iconKey = key; }

    QString groupName() const { return m_group; }
    void setGroupName(const QString& group) { m_group = group; }

    /// Whether the player does something else meanwhile, so that the new instance is not selected.
    bool keepsSelection() const { return m_keepsSelection; }
    void setKeepsSelection(bool keepsSelection) { m_keepsSelection = keepsSelection; }

    /// Whether the result replaces an existing instance, instead of becoming a new one.
    bool overridesExisting() const { return m_overridesExisting; }
    QString existingInstanceId() const { return m_existingInstanceId; }

    /// The files of the existing instance that are deleted when the result replaces it.
    QStringList obsoleteFiles() const { return m_obsoleteFiles; }

    /// Whether the player is asked before a modpack is updated.
    bool confirmsUpdate() const { return m_confirmsUpdate; }
    void setConfirmsUpdate(bool confirm) { m_confirmsUpdate = confirm; }

signals:
    /// Emitted when the instance is in its final place. Moving it there can still fail after `succeeded`, so its source
    /// files may only be deleted now.
    void committed();

protected:
    /// Saves the suspended settings. Returns false when they are not on the disk, as a failed save is only logged.
    static bool saveSettings(BaseInstance& instance);

    /// An empty id keeps the current one.
    void setOverridesExisting(bool overrides, const QString& instanceId);
    void addObsoleteFiles(const QStringList& paths) { m_obsoleteFiles += paths; }

private:
    SettingsObject* m_globalSettings = nullptr;
    QString m_iconKey;
    QString m_group;
    QString m_stagingFolder;
    bool m_overridesExisting = false;
    bool m_confirmsUpdate = true;
    bool m_keepsSelection = false;
    QString m_existingInstanceId;
    QStringList m_obsoleteFiles;
};
