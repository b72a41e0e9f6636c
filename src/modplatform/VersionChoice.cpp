// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/VersionChoice.h"

#include <algorithm>
#include <bit>

namespace ModPlatform {

namespace {

/// How well versions fit the instance, by their games and loaders.
class Ranking
{
public:
    static constexpr qsizetype unfit = -1;

    Ranking(const QList<IndexedVersion>& versions, const VersionWish& wish, const IndexedVersion* installed)
        : m_games(wish.games), m_loaders(wish.loaders), m_others(m_loaders.size())
    {
        m_games.removeAll(QString());
        ModLoaderTypes named;
        for (const IndexedVersion& version : versions) {
            if (isForGame(version))
                named |= version.loaders;
        }
        if (std::popcount(named.toInt()) == 1)
            m_onlyLoader = named;
        if (installed && !m_loaders.isEmpty() && rankByLoader(installed->loaders) == unfit)
            m_otherLoaders = installed->loaders;
    }

    /// The lower, the better. Versions that name no loader come last, unless the project is for one loader anyway.
    qsizetype rank(const IndexedVersion& version) const
    {
        if (!isForGame(version))
            return unfit;
        const qsizetype rank = rankByLoader(version.loaders ? version.loaders : m_onlyLoader);
        return rank == unfit && !version.loaders ? m_others + 1 : rank;
    }

    /// Whether the installed version may only give way to newer ones. What is for another loader may give way to any
    /// that is for the instance's own.
    bool outlasts(const IndexedVersion& installed, const IndexedVersion& other) const
    {
        const qsizetype installedRank = rank(installed);
        return installedRank != unfit && (installedRank != m_others || rank(other) >= m_others);
    }

private:
    bool isForGame(const IndexedVersion& version) const
    {
        const auto isNamed = [&version](const QString& game) { return version.gameVersions.contains(game); };
        return m_games.isEmpty() || std::ranges::any_of(m_games, isNamed);
    }

    qsizetype rankByLoader(ModLoaderTypes loaders) const
    {
        for (qsizetype i = 0; i < m_loaders.size(); ++i) {
            if (loaders.testFlag(m_loaders[i]))
                return i;
        }
        return !loaders || m_loaders.isEmpty() ? m_others + 1 : (loaders & m_otherLoaders) ? m_others : unfit;
    }

    QStringList m_games;
    const QList<ModLoaderType> m_loaders;
    const qsizetype m_others;      ///< the rank of versions for other loaders; those that name none come behind
    ModLoaderTypes m_otherLoaders; ///< of the installed version, where that is for none of the wanted ones
    ModLoaderTypes m_onlyLoader;   ///< that any version names
};

/// What the platform tells of the installed version, else what is known of it. Null when nothing is installed.
const IndexedVersion* findInstalled(const QList<IndexedVersion>& versions, const VersionWish& wish)
{
    if (!wish.installed)
        return nullptr;
    const auto found = std::ranges::find_if(
        versions, [&wish](const IndexedVersion& version) { return isSameVersion(version, *wish.installed); });
    return found != versions.end() ? &*found : &*wish.installed;
}

/// A file that its platform does not list any more has no date, but CurseForge counts its files up.
bool isOlder(const IndexedVersion& one, const IndexedVersion& other)
{
    if (one.date.isEmpty() || other.date.isEmpty())
        return one.fileId.toInt() < other.fileId.toInt();
    return one.date < other.date;
}

} // namespace

std::optional<IndexedVersion> chooseVersion(const QList<IndexedVersion>& versions, const VersionWish& wish)
{
    const IndexedVersion* const installed = findInstalled(versions, wish);
    const Ranking ranking(versions, wish, installed);
    const auto isNewer = [installed](const IndexedVersion& one, const IndexedVersion& other) {
        return one.date > other.date || (one.date == other.date && &one == installed);
    };
    const IndexedVersion* best = nullptr;
    const IndexedVersion* newest = nullptr;
    for (const IndexedVersion& version : versions) {
        const qsizetype rank = ranking.rank(version);
        if (rank == Ranking::unfit || (!wish.types.isEmpty() && !wish.types.contains(version.versionType)))
            continue;
        const qsizetype bestRank = best ? ranking.rank(*best) : rank + 1;
        if (rank < bestRank || (rank == bestRank && isNewer(version, *best)))
            best = &version;
        if (!newest || isNewer(version, *newest))
            newest = &version;
    }
    if (!best)
        return {};
    if (!installed || !isOlder(*best, *installed) || !ranking.outlasts(*installed, *best))
        return *best;
    return isOlder(*installed, *newest) ? *newest : *installed;
}

bool isSameVersion(const IndexedVersion& one, const IndexedVersion& other)
{
    return (!one.fileId.isNull() && one.fileId == other.fileId) || (!one.hash.isEmpty() && one.hash == other.hash);
}

} // namespace ModPlatform
