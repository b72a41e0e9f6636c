// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/InstanceList.h"

#include "kit/FileListing.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

/// A launcher with instances, in a folder of its own.
class InstanceServices : public TestServices
{
public:
    // Runs after the members are set up, so m_data exists before the relative name is resolved.
    InstanceServices() { QDir().mkdir("instances"); }

    InstanceList* instances() const override { return m_instances.get(); }
    QString path(const QString& name = {}) const { return m_data.path("instances/" + name); }

    void add(const QStringList& ids)
    {
        for (const QString& id : ids)
            makeFiles(path(id), {"instance.cfg"});
        // One load after the loop is enough for all new ids.
        m_instances->loadList();
    }

private:
    // Must stay above m_instances, whose initializer calls path() and so reads this member.
    TemporaryData m_data;
    std::unique_ptr<InstanceList> m_instances = std::make_unique<InstanceList>(nullptr, path());
};
