// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

#include <optional>
#include <set>

/// A set of relative paths, each of which also stands for all that lies below it. Paths compare by their components:
/// "su" has nothing to do with "sub".
class PathPrefixTree
{
public:
    /// Drops what is stored below the path, which the path now stands for.
    void insert(const QString& path);

    /// Removes the path, or, when it is not stored itself, all below it. False when there was neither.
    bool erase(const QString& path);

    /// The stored path nearest to the root that stands for this one.
    std::optional<QString> coveringPath(const QString& path) const;
    bool isCovered(const QString& path) const { return coveringPath(path).has_value(); }

    /// Whether the path or one below it is stored.
    bool hasNode(const QString& path) const { return m_paths.contains(path) || hasPathsBelow(path); }
    bool hasPathsBelow(const QString& path) const;

    /// By name, and what lies in a folder before the folder.
    QStringList listPaths() const { return {m_paths.begin(), m_paths.end()}; }
    void removeAll() { m_paths.clear(); }

private:
    /// Puts all that lies below a path right before it.
    struct FoldersLast
    {
        using is_transparent = void;
        bool operator()(QStringView a, QStringView b) const;
    };
    using Paths = std::set<QString, FoldersLast>;

    bool eraseBelow(const QString& path);

    Paths m_paths;
};
