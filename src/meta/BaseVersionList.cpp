// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/BaseVersionList.h"

// Presents versions as a flat Qt model with one column. Everything rests on `count` and `at`: the
// model functions, the search by descriptor and the recommended version, which is simply the first
// row. Roles without a case in `data` yield an empty value, even if they have a name in
// `roleNames`.
QList<int> BaseVersionList::providesRoles() const
{
    return {VersionPointerRole, VersionRole, VersionIdRole, TypeRole};
}

BaseVersion::Ptr BaseVersionList::findVersion(const QString& descriptor)
{
    for (int row = 0; row < count(); ++row) {
        if (const auto version = at(row); version->descriptor() == descriptor)
            return version;
    }
    // Null tells the caller that no row has this descriptor.
    return nullptr;
}

BaseVersion::Ptr BaseVersionList::getRecommended() const
{
    return count() > 0 ? at(0) : nullptr;
}

int BaseVersionList::rowCount(const QModelIndex& parent) const
{
    // A valid parent is a version, which has no children; otherwise each row would appear to
    // contain the whole list again.
    return parent.isValid() ? 0 : count();
}

int BaseVersionList::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : 1;
}

QVariant BaseVersionList::data(const QModelIndex& index, int role) const
{
    // An index can outlive a change of the list, so its row is checked before `at` is called.
    if (!index.isValid() || index.model() != this || index.row() >= count())
        return {};

    const auto version = at(index.row());
    switch (role) {
    case VersionPointerRole:
        return QVariant::fromValue(version);
    case VersionRole:
        return version->name();
    case VersionIdRole:
        return version->descriptor();
    case TypeRole:
        return version->typeString();
    case JavaMajorRole:
        return javaMajorText(version->name());
    default:
        return {};
    }
}

QHash<int, QByteArray> BaseVersionList::roleNames() const
{
    auto names = QAbstractListModel::roleNames();
    // Adds to Qt's standard names, which stay usable.
    names.insert({
        {VersionRole, "version"},
        {VersionIdRole, "versionId"},
        {ParentGameVersionRole, "parentGameVersion"},
        {RecommendedRole, "recommended"},
        {LatestRole, "latest"},
        {TypeRole, "type"},
        {BranchRole, "branch"},
        {PathRole, "path"},
        {JavaNameRole, "javaName"},
        {JavaMajorRole, "javaMajor"},
        {ArchitectureRole, "architecture"},
    });
    return names;
}

QString BaseVersionList::javaMajorText(const QString& name)
{
    // "java17" becomes "Java 17"; a name without the lower-case prefix is returned unchanged.
    return name.startsWith("java") ? "Java " + name.mid(4) : name;
}
