// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/PathPrefixTree.h"

#include <algorithm>

namespace {

// Keeps paths in an order that puts everything below a folder directly before the folder itself,
// so the paths below any path form one run that ends at its lower bound. `insert`, `erase` and
// `hasPathsBelow` look backwards from that bound, while `coveringPath` looks up each leading
// folder in turn.
bool liesBelow(const QString& path, const QString& folder)
{
    return path.size() > folder.size() && path[folder.size()] == '/' && path.startsWith(folder);
}

} // namespace

bool PathPrefixTree::FoldersLast::operator()(QStringView a, QStringView b) const
{
    const auto [inA, inB] = std::mismatch(a.begin(), a.end(), b.begin(), b.end());
    // "a/b" comes before "a", and that before "a-b".
    const auto rank = [](auto place, auto end) { return place == end ? 1 : *place == '/' ? 0 : 2 + place->unicode(); };
    return rank(inA, a.end()) < rank(inB, b.end());
}

void PathPrefixTree::insert(const QString& path)
{
    eraseBelow(path);
    m_paths.insert(path);
}

bool PathPrefixTree::erase(const QString& path)
{
    return m_paths.erase(path) > 0 || eraseBelow(path);
}

std::optional<QString> PathPrefixTree::coveringPath(const QString& path) const
{
    // For "a/b/c" this tries "a", then "a/b", so the path nearest to the root wins. The whole path
    // is tried after the loop.
    for (qsizetype end = path.indexOf('/'); end >= 0; end = path.indexOf('/', end + 1)) {
        const auto folder = m_paths.find(QStringView(path).first(end));
        if (folder != m_paths.end())
            return *folder;
    }
    return m_paths.contains(path) ? std::optional(path) : std::nullopt;
}

bool PathPrefixTree::hasPathsBelow(const QString& path) const
{
    const auto next = m_paths.lower_bound(path);
    return next != m_paths.begin() && liesBelow(*std::prev(next), path);
}

bool PathPrefixTree::eraseBelow(const QString& path)
{
    // With "a/b", "a/c", "a" and "a-b" stored, the bound for "a" is "a" itself, and the walk back
    // takes in "a/c" and "a/b". The path itself stays.
    const auto end = m_paths.lower_bound(path);
    auto begin = end;
    while (begin != m_paths.begin() && liesBelow(*std::prev(begin), path))
        --begin;
    const bool found = begin != end;
    m_paths.erase(begin, end);
    return found;
}
