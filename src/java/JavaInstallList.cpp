// SPDX-License-Identifier: GPL-3.0-or-later
#include "java/JavaInstallList.h"

#include "java/JavaInstall.h"
#include "java/JavaListLoadTask.h"

#include <algorithm>

namespace {

void sortInstallations(QList<BaseVersion::Ptr>& javas)
{
    // Compares the objects, not the pointers, so none may be null. Entries that compare as equal
    // keep their order from the search.
    std::stable_sort(javas.begin(), javas.end(), [](const auto& a, const auto& b) { return *a < *b; });
}

} // namespace

JavaInstallList::JavaInstallList(QObject* parent, bool onlyManaged)
    : BaseVersionList(parent), m_onlyManaged(onlyManaged)
{
}

JavaInstallList::~JavaInstallList() = default;

void JavaInstallList::load()
{
    // A second call during a search changes nothing, so there is at most one task at a time.
    if (m_status == Status::Loading)
        return;
    // Set before the task starts: if it ended within `start`, a later assignment would overwrite
    // the `Loaded` from `updateListData`, and the list would seem to load forever.
    m_status = Status::Loading;
    m_loadTask = makeShared<JavaListLoadTask>(this, m_onlyManaged);
    m_loadTask->start();
}

// The flag is ignored, so each call searches again unless a search is running.
Task::Ptr JavaInstallList::getLoadTask(bool)
{
    load();
    return getCurrentTask();
}

Task::Ptr JavaInstallList::getCurrentTask() const
{
    return m_status == Status::Loading ? Task::Ptr(m_loadTask) : Task::Ptr();
}

QVariant JavaInstallList::data(const QModelIndex& index, int role) const
{
    // Also rejects rows past the end, which `at` requires, and indexes of other models.
    if (!checkIndex(index, CheckIndexOption::IndexIsValid | CheckIndexOption::ParentIsInvalid))
        return {};

    const auto java = std::static_pointer_cast<JavaInstall>(at(index.row()));
    switch (role) {
    case VersionPointerRole:
        return QVariant::fromValue(at(index.row()));
    case VersionRole:
        return java->id.toString();
    case VersionIdRole:
        return java->descriptor();
    case RecommendedRole:
        return false;
    case PathRole:
        return java->path;
    case ArchitectureRole:
        return java->arch;
    case SortRole:
        // Row 0 gives 0 and row 3 gives -3, so sorting by this role in descending order keeps the
        // order of the list.
        return -index.row();
    default:
        return {};
    }
}

QList<int> JavaInstallList::providesRoles() const
{
    return {VersionPointerRole, VersionIdRole, VersionRole, RecommendedRole, PathRole, ArchitectureRole};
}

void JavaInstallList::updateListData(QList<BaseVersion::Ptr> versions)
{
    // Sorted before the reset begins, so views are only interrupted while the entries are swapped.
    sortInstallations(versions);
    beginResetModel();
    m_versions = std::move(versions);
    endResetModel();
    // Ends the state in which `load` refuses to start and `getCurrentTask` returns the task, which
    // is then released.
    m_status = Status::Loaded;
    m_loadTask.reset();
}

void JavaInstallList::sortVersions()
{
    beginResetModel();
    sortInstallations(m_versions);
    endResetModel();
}
