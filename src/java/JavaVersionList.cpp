// SPDX-License-Identifier: GPL-3.0-or-later
#include "java/JavaVersionList.h"

#include "core/SysInfo.h"
#include "meta/JavaMetadata.h"
#include "meta/Version.h"
#include "meta/VersionFile.h"
#include "meta/VersionList.h"

#include <algorithm>

namespace Java {

// Offers the runtimes of one Java version as the rows of a list, limited to those whose
// `runtimeOS` equals the architecture string of this machine. Loading is left to the
// `Meta::Version`: when a task from `getLoadTask` finishes, `sortVersions` builds `m_runtimes`
// anew, and `at`, `count` and `data` read from it. A version that is already loaded fills the list
// during construction, so that it has rows without a load task.
VersionList::VersionList(std::shared_ptr<Meta::Version> version, QObject* parent)
    : BaseVersionList(parent), m_version(std::move(version))
{
    if (isLoaded())
        sortVersions();
}

Task::Ptr VersionList::getLoadTask(bool forceReload)
{
    auto task = m_version->loadTask(Net::Mode::Online, forceReload);
    // The unique connection keeps a task that is handed out twice from sorting the list twice.
    connect(task.get(), &Task::finished, this, &VersionList::sortVersions, Qt::UniqueConnection);
    return task;
}

bool VersionList::isLoaded()
{
    return m_version && m_version->data() && m_version->isLoaded();
}

QVariant VersionList::data(const QModelIndex& index, int role) const
{
    if (!index.isValid() || index.row() >= count())
        return {};

    // The cast relies on `sortVersions` being the one place that fills the list.
    const auto runtime = std::static_pointer_cast<Metadata>(at(index.row()));
    switch (role) {
    case VersionPointerRole:
        return QVariant::fromValue(at(index.row()));
    case VersionRole:
    case VersionIdRole:
        return runtime->descriptor();
    case RecommendedRole:
        return false;
    case TypeRole:
        return runtime->packageType;
    case JavaNameRole:
        return runtime->name();
    case JavaMajorRole:
        return javaMajorText(runtime->descriptor());
    case SortRole:
        // Row 0 gives 0 and row 2 gives -2, so a descending sort by this role keeps the order of
        // the list.
        return -index.row();
    case Meta::VersionList::TimeRole:
        return runtime->releaseTime;
    default:
        return {};
    }
}

QList<int> VersionList::providesRoles() const
{
    return {VersionPointerRole,         VersionIdRole, VersionRole, RecommendedRole, JavaNameRole, TypeRole,
            Meta::VersionList::TimeRole};
}

void VersionList::sortVersions()
{
    // Without data, as after a failed first load, the present rows stay.
    if (!m_version || !m_version->data())
        return;

    const QString machine = SysInfo::getSupportedJavaArchitecture();
    const auto& runtimes = m_version->data()->runtimes;
    beginResetModel();
    m_runtimes.clear();
    if (machine.isEmpty() || runtimes.isEmpty()) {
        qWarning() << "No Java versions found for your operating system:" << SysInfo::currentSystem()
                   << SysInfo::useQTForArch();
    }
    for (const auto& runtime : runtimes) {
        // An empty machine name matches nothing, not even a runtime whose `runtimeOS` is empty
        // too.
        if (!machine.isEmpty() && runtime->runtimeOS == machine)
            m_runtimes.append(runtime);
    }
    std::sort(m_runtimes.begin(), m_runtimes.end(), sortJavas);
    endResetModel();
}

} // namespace Java
