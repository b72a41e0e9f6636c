// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

#include <optional>
#include <set>

/// A set of relative paths, each of which covers all paths below it. Paths are compared by their components: "su" does
/// not cover "sub".
class PathPrefixTree
{
public:
    /// Adds the path, and removes the stored paths below it, which it now covers.
    void insert(const QString& path);

    /// Removes the path or, if it is not stored itself, all paths below it. Returns false when there were none.
    bool erase(const QString& path);

    /// The stored path that covers this one, the nearest to the root.
    std::optional<QString> coveringPath(const QString& path) const;
    bool isCovered(const QString& path) const { return coveringPath(path).has_value(); }

    /// Whether the path or one below it is stored.
    bool hasNode(const QString& path) const { return m_paths.contains(path) || hasPathsBelow(path); }
    bool hasPathsBelow(const QString& path) const;

    /// Sorted by name, with the contents of a folder before the folder.
    QStringList listPaths() const { return {m_paths.begin(), m_paths.end()}; }
    void removeAll() { m_paths.clear(); }

private:
    /// Sorts the contents of a folder right before the folder.
    struct FoldersLast
    {
        using is_transparent = void;
        bool operator()(QStringView a, QStringView b) const;
    };
    using Paths = std::set<QString, FoldersLast>;

    bool eraseBelow(const QString& path);

    Paths m_paths;
};
