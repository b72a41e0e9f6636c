// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/Index.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "meta/JsonFormat.h"
#include "meta/Version.h"
#include "meta/VersionList.h"
#include "net/HttpMetaCache.h"
#include "tasks/ConcurrentTask.h"
#include "tasks/RunToEnd.h"

namespace Meta {

Index::Index(QObject* parent) : QAbstractListModel(parent)
{
    if (const auto* app = AppServices::instance())
        connect(app->settings()->getSetting("MetaURLOverride").get(), &Setting::SettingChanged, this,
                &Index::onServerChanged);
}

Index::Index(const QList<VersionList::Ptr>& lists, QObject* parent) : QAbstractListModel(parent)
{
    setLists(lists);
}

Index::~Index() = default;

int Index::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(m_lists.size());
}

int Index::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : 1;
}

QVariant Index::data(const QModelIndex& index, int role) const
{
    if (!checkIndex(index, CheckIndexOption::IndexIsValid | CheckIndexOption::ParentIsInvalid))
        return {};

    const VersionList::Ptr& list = m_lists[index.row()];
    switch (role) {
    case Qt::DisplayRole:
        return list->humanReadable();
    case PackageUidRole:
        return list->uid();
    case PackageNameRole:
        return list->name();
    case VersionListPtrRole:
        return QVariant::fromValue(list);
    default:
        return {};
    }
}

QVariant Index::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (section == 0 && orientation == Qt::Horizontal && role == Qt::DisplayRole)
        return tr("Name");
    return {};
}

QString Index::localFilename() const
{
    return "index.json";
}

void Index::parse(const QJsonObject& document)
{
    parseIndex(document, this);
}

VersionList::Ptr Index::get(const QString& uid)
{
    if (const auto list = m_lookup.value(uid))
        return list;
    const auto list = std::make_shared<VersionList>(uid);
    appendList(list);
    return list;
}

Version::Ptr Index::get(const QString& uid, const QString& version)
{
    return get(uid)->getVersion(version);
}

Task::Ptr Index::loadVersion(const QString& uid, const QString& version, Net::Mode mode, bool force)
{
    if (mode == Net::Mode::Offline)
        return get(uid, version)->loadTask(mode);

    //: This is for the task name that loads the meta index.
    auto task = makeShared<SequentialTask>(tr("Load meta for %1:%2").arg(uid, version));
    if (force || status() != LoadStatus::Remote)
        task->addTask(loadTask(mode));
    task->addTask(get(uid)->loadTask(mode));
    task->addTask(get(uid, version)->loadTask(mode));
    return task;
}

Version::Ptr Index::getLoadedVersion(const QString& uid, const QString& version)
{
    const Version::Ptr entry = get(uid, version); // first, as the arguments may be deleted during the load
    runToEnd(*loadVersion(uid, version, Net::Mode::Online));
    return entry;
}

void Index::merge(const Index& other)
{
    if (m_lists.isEmpty()) {
        beginResetModel();
        setLists(other.m_lists);
        endResetModel();
        return;
    }
    for (const VersionList::Ptr& list : other.m_lists) {
        if (const auto known = m_lookup.value(list->uid()))
            known->mergeFromIndex(*list);
        else
            appendList(list);
    }
}

void Index::onServerChanged()
{
    emit serverChanged();
    // The new server could answer "not modified" for the old one's index, as no digest tells that the copy is outdated.
    HttpMetaCache* const cache = AppServices::instance()->metacache();
    if (const MetaEntryPtr copy = cache->getEntry("meta", localFilename())) {
        copy->markForRefetch();
        cache->SaveEventually();
    }
    resetServerState();
    const QList<VersionList::Ptr> lists = m_lists; // copied, as slots of aborted loads may add lists
    for (const VersionList::Ptr& list : lists)
        list->resetServerState();
}

void Index::setLists(const QList<VersionList::Ptr>& lists)
{
    m_lists = lists;
    for (int row = 0; row < rowCount(); ++row) {
        m_lookup.insert(m_lists[row]->uid(), m_lists[row]);
        connectList(row);
    }
}

void Index::appendList(const VersionList::Ptr& list)
{
    const int row = rowCount();
    beginInsertRows({}, row, row);
    m_lists.append(list);
    m_lookup.insert(list->uid(), list);
    connectList(row);
    endInsertRows();
}

/// Updates views when a package gets its name.
void Index::connectList(int row)
{
    connect(m_lists[row].get(), &VersionList::nameChanged, this,
            [this, row] { emit dataChanged(index(row), index(row), {Qt::DisplayRole, PackageNameRole}); });
}

} // namespace Meta
