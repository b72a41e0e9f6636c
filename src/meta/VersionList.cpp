// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/VersionList.h"

#include "core/AppServices.h"
#include "meta/Index.h"
#include "meta/JsonFormat.h"
#include "meta/Version.h"
#include "tasks/ConcurrentTask.h"
#include "tasks/RunToEnd.h"

#include <QSignalBlocker>

#include <algorithm>

namespace Meta {

namespace {

const QString releaseType = "release";
const QString gameUid = "net.minecraft";

/// Prefers a release, then the newer version. If both have the same time, prefers the candidate.
const Version::Ptr& preferredVersion(const Version::Ptr& current, const Version::Ptr& candidate)
{
    if (!current)
        return candidate;
    const bool keepsCurrent = current->typeString() == candidate->typeString()
                                  ? candidate->rawTime() < current->rawTime()
                                  : current->typeString() == releaseType;
    return keepsCurrent ? current : candidate;
}

bool needsExactly(const Version& version, const QString& uid, const QString& parentVersion)
{
    const Require* requirement = findRequirement(version.requirements(), uid);
    return requirement && requirement->equals == parentVersion;
}

} // namespace

VersionList::VersionList(const QString& uid, QObject* parent)
    : BaseVersionList(parent)
    , m_uid(uid)
    , m_providedRoles{VersionPointerRole, VersionRole,     VersionIdRole, ParentGameVersionRole,
                      TypeRole,           UidRole,         TimeRole,      RequiresRole,
                      SortRole,           RecommendedRole, LatestRole,    VersionPtrRole}
{
    setObjectName("Version list: " + uid);
}

VersionList::~VersionList() = default;

Task::Ptr VersionList::getLoadTask(bool forceReload)
{
    //: This is for the task name that loads the meta index.
    auto task = makeShared<SequentialTask>(tr("Load meta for %1").arg(m_uid));
    task->addTask(AppServices::instance()->metadataIndex()->loadTask(Net::Mode::Online, forceReload));
    task->addTask(loadTask(Net::Mode::Online, forceReload));
    return task;
}

void VersionList::waitToLoad()
{
    if (!isLoaded())
        runToEnd(*getLoadTask(false));
}

BaseVersion::Ptr VersionList::at(int row) const
{
    return m_versions[row];
}

QVariant VersionList::data(const QModelIndex& index, int role) const
{
    if (!checkIndex(index, CheckIndexOption::IndexIsValid | CheckIndexOption::ParentIsInvalid))
        return {};

    const Version::Ptr& version = m_versions[index.row()];
    switch (role) {
    case VersionPointerRole:
        return QVariant::fromValue<BaseVersion::Ptr>(version);
    case VersionRole:
    case VersionIdRole:
        return version->descriptor();
    case ParentGameVersionRole:
        if (const Require* game = findRequirement(version->requirements(), gameUid))
            return game->equals;
        return {};
    case RecommendedRole:
        return version->isRecommended() || m_externalRecommends.contains(version->descriptor());
    case TypeRole:
        return version->typeString();
    case JavaMajorRole:
        return javaMajorText(version->descriptor());
    case SortRole:
        return version->rawTime();
    case UidRole:
        return version->uid();
    case TimeRole: // unknown until the list is loaded
        return version->rawTime() ? version->time() : QVariant();
    case RequiresRole:
        return QVariant::fromValue(version->requirements());
    case VersionPtrRole:
        return QVariant::fromValue(version);
    default:
        return {};
    }
}

QHash<int, QByteArray> VersionList::roleNames() const
{
    auto names = BaseVersionList::roleNames();
    names.insert({{UidRole, "uid"}, {TimeRole, "time"}, {SortRole, "sort"}, {RequiresRole, "requires"}});
    return names;
}

BaseVersion::Ptr VersionList::getRecommended() const
{
    return m_recommended;
}

void VersionList::sortVersions()
{
    beginResetModel();
    std::stable_sort(m_versions.begin(), m_versions.end(),
                     [](const Version::Ptr& a, const Version::Ptr& b) { return *a < *b; });
    for (int row = 0; row < count(); ++row)
        connectVersion(row);
    endResetModel();
}

QString VersionList::localFilename() const
{
    return m_uid + "/index.json";
}

void VersionList::parse(const QJsonObject& document)
{
    parseVersionList(document, this);
}

void VersionList::resetServerState()
{
    BaseEntity::resetServerState();
    const QList<Version::Ptr> versions = m_versions;
    for (const Version::Ptr& version : versions)
        version->resetServerState();
}

void VersionList::setName(const QString& name)
{
    m_name = name;
    emit nameChanged(name);
}

Version::Ptr VersionList::getVersion(const QString& version)
{
    if (const auto known = m_lookup.value(version))
        return known;
    const auto added = std::make_shared<Version>(m_uid, version);
    beginInsertRows({}, count(), count());
    m_versions.append(added);
    m_lookup.insert(version, added);
    connectVersion(count() - 1);
    endInsertRows();
    return added;
}

/// Updates views when the version of a row changes.
void VersionList::connectVersion(int row)
{
    const Version* version = m_versions[row].get();
    disconnect(version, nullptr, this, nullptr);
    const auto report = [this, row](const QList<int>& roles) { emit dataChanged(index(row), index(row), roles); };
    connect(version, &Version::requiresChanged, this, [report] { report({RequiresRole, ParentGameVersionRole}); });
    connect(version, &Version::timeChanged, this, [report] { report({TimeRole, SortRole}); });
    connect(version, &Version::typeChanged, this, [report] { report({TypeRole}); });
}

Version::Ptr VersionList::getRecommendedForParent(const QString& uid, const QString& version) const
{
    const auto found = std::find_if(m_versions.begin(), m_versions.end(), [&](const Version::Ptr& candidate) {
        return candidate->isRecommended() && needsExactly(*candidate, uid, version);
    });
    return found == m_versions.end() ? nullptr : *found;
}

Version::Ptr VersionList::getLatestForParent(const QString& uid, const QString& version) const
{
    Version::Ptr latest;
    for (const Version::Ptr& candidate : m_versions) {
        if (needsExactly(*candidate, uid, version))
            latest = preferredVersion(latest, candidate);
    }
    return latest;
}

void VersionList::addExternalRecommends(const QStringList& versions)
{
    m_externalRecommends.unite({versions.begin(), versions.end()});
}

void VersionList::setVersions(const QList<Version::Ptr>& versions)
{
    beginResetModel();
    m_versions = versions;
    std::stable_sort(m_versions.begin(), m_versions.end(),
                     [](const Version::Ptr& a, const Version::Ptr& b) { return a->rawTime() > b->rawTime(); });
    for (int row = 0; row < count(); ++row) {
        m_lookup.insert(m_versions[row]->descriptor(), m_versions[row]);
        connectVersion(row);
    }
    const auto release = std::find_if(m_versions.begin(), m_versions.end(),
                                      [](const Version::Ptr& version) { return version->typeString() == releaseType; });
    m_recommended = release == m_versions.end() ? nullptr : *release;
    endResetModel();
}

void VersionList::merge(const VersionList& other)
{
    mergeFromIndex(other);
    if (other.m_versions.isEmpty())
        qWarning() << "Empty list loaded ...";

    beginResetModel();
    {
        const QSignalBlocker blocker(this); // a view must not ask for rows now
        for (const Version::Ptr& read : other.m_versions) {
            const Version::Ptr known = m_lookup.value(read->descriptor());
            if (known) {
                known->mergeFromList(*read);
            } else {
                m_versions.append(read);
                m_lookup.insert(read->descriptor(), read);
                connectVersion(count() - 1);
            }
            m_recommended = preferredVersion(m_recommended, known ? known : read);
        }
    }
    endResetModel();
}

void VersionList::mergeFromIndex(const VersionList& other)
{
    if (m_name != other.m_name)
        setName(other.m_name);
    if (!other.expectedSha256().isEmpty())
        setSha256(other.expectedSha256());
}

} // namespace Meta
