// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"
#include "tasks/Task.h"

/// An instance of a type that this version does not know. Also serves to write the settings of an instance that is
/// being created.
class NullInstance : public BaseInstance
{
    Q_OBJECT

public:
    // The caller hands over the settings object, which the base class then owns. `globalSettings`
    // is a plain pointer that is only passed on.
    NullInstance(SettingsObject* globalSettings, std::unique_ptr<SettingsObject> settings, const QString& rootDir)
        : BaseInstance(globalSettings, std::move(settings), rootDir)
    {
        // Marks the instance as broken right from construction, in addition to `canLaunch`,
        // `canEdit` and `canExport`, which refuse for as long as it exists.
        setBroken(true);
    }

    void saveNow() override {}
    QString modsRoot() const override { return {}; }
    QSet<QString> traits() const override { return {}; }
    // There are no settings specific to an unknown type, so nothing is read and only the flag is
    // set to record that this step is done.
    void loadSpecificSettings() override { m_specificSettingsLoaded = true; }
    QList<shared_qobject_ptr<Task>> createUpdateTask() override { return {}; }
    LaunchTask* createLaunchTask(std::shared_ptr<AuthSession>, std::shared_ptr<MinecraftTarget>) override
    {
        // There is nothing to launch, so callers get null and have to ask `canLaunch` first.
        return nullptr;
    }
    QProcessEnvironment createEnvironment() override { return {}; }
    QProcessEnvironment createLaunchEnvironment() override { return {}; }
    QStringList getLogFileSearchPaths() override { return {}; }
    QString getStatusbarDescription() override { return tr("Unknown instance type"); }
    // Unlike `modsRoot`, this is not empty: the instance folder itself serves as the place for
    // configuration.
    QString instanceConfigFolder() const override { return instanceRoot(); }
    QMap<QString, QString> getVariables() override { return {}; }
    QString typeName() const override { return "Null"; }
    bool canLaunch() const override { return false; }
    bool canEdit() const override { return false; }
    bool canExport() const override { return false; }
    void populateLaunchMenu(QMenu*) override {}
    QStringList verboseDescription(std::shared_ptr<AuthSession>, std::shared_ptr<MinecraftTarget>) override
    {
        return {"Null instance - placeholder."};
    }
};
