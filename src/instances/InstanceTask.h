// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/InstanceName.h"
#include "tasks/Task.h"

class BaseInstance;
class SettingsObject;

/// Builds an instance in a staging folder, which `InstanceStaging` provides and puts into its place afterwards.
class InstanceTask : public Task, public InstanceName
{
    Q_OBJECT

public:
    /// Null until the task is wrapped, like the staging folder.
    SettingsObject* globalSettings() const { return m_globalSettings; }
    void setGlobalSettings(SettingsObject* settings) { m_globalSettings = settings; }

    QString stagingFolder() const { return m_stagingFolder; }
    void setStagingFolder(const QString& folder) { m_stagingFolder = folder; }

    /// "default" means that the player chose none.
    QString iconKey() const { return m_iconKey; }
    void setIconKey(const QString& key) { m_iconKey = key; }

    QString groupName() const { return m_group; }
    void setGroupName(const QString& group) { m_group = group; }

    /// On: the player does something else meanwhile, and stays at it when the instance arrives.
    bool isInBackground() const { return m_isInBackground; }
    void setInBackground(bool inBackground) { m_isInBackground = inBackground; }

    /// Whether the result goes over an instance that exists, in place of becoming a new one.
    bool overridesExisting() const { return m_overridesExisting; }
    QString existingInstanceId() const { return m_existingInstanceId; }

    /// Files of the existing instance that are removed when the result takes its place.
    QStringList obsoleteFiles() const { return m_obsoleteFiles; }

    /// Off: an update of a modpack asks nothing first.
    bool confirmsUpdate() const { return m_confirmsUpdate; }
    void setConfirmsUpdate(bool confirm) { m_confirmsUpdate = confirm; }

signals:
    /// The instance is in its place, and what it was made from may go. After `succeeded` that can still fail.
    void committed();

protected:
    /// Saves the suspended settings. False when they are not on the disk afterwards, as a failed save is only logged.
    static bool saveSettings(BaseInstance& instance);

    /// An empty id keeps the one that is set.
    void setOverridesExisting(bool overrides, const QString& instanceId);
    void addObsoleteFiles(const QStringList& paths) { m_obsoleteFiles += paths; }

private:
    SettingsObject* m_globalSettings = nullptr;
    QString m_iconKey;
    QString m_group;
    QString m_stagingFolder;
    bool m_overridesExisting = false;
    bool m_confirmsUpdate = true;
    bool m_isInBackground = false;
    QString m_existingInstanceId;
    QStringList m_obsoleteFiles;
};
