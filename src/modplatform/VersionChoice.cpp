// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/VersionChoice.h"

#include <algorithm>
#include <bit>

namespace ModPlatform {

namespace {

/// How well versions fit, by their loaders.
class Ranking
{
public:
    static constexpr qsizetype unfit = -1;

    Ranking(const QList<IndexedVersion>& versions, const VersionWish& wish, const IndexedVersion* installed)
        : m_games(wish.games), m_loaders(wish.loaders)
    {
        ModLoaderTypes named;
        for (const IndexedVersion& version : versions)
            named |= version.loaders;
        if (std::popcount(named.toInt()) == 1)
            m_onlyLoader = named;
        if (installed && !m_loaders.isEmpty() && !isForWanted(*installed))
            m_loaders += modLoaderTypesToList(installed->loaders);
    }

    /// The lower, the better. Versions that name no loader come last, unless the project is for one loader anyway.
    qsizetype rank(const IndexedVersion& version) const
    {
        const auto isWanted = [&version](const QString& game) { return version.gameVersions.contains(game); };
        if (!m_games.isEmpty() && std::ranges::none_of(m_games, isWanted))
            return unfit;
        const ModLoaderTypes loaders = version.loaders ? version.loaders : m_onlyLoader;
        for (qsizetype i = 0; i < m_loaders.size(); ++i) {
            if (loaders.testFlag(m_loaders[i]))
                return i;
        }
        return m_loaders.isEmpty() || !version.loaders ? m_loaders.size() : unfit;
    }

private:
    bool isForWanted(const IndexedVersion& version) const
    {
        return !version.loaders || std::ranges::any_of(m_loaders, [&version](ModLoaderType loader) {
            return version.loaders.testFlag(loader);
        });
    }

    const QStringList m_games;
    QList<ModLoaderType> m_loaders;
    ModLoaderTypes m_onlyLoader; ///< that any version names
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

} // namespace

std::optional<IndexedVersion> chooseVersion(const QList<IndexedVersion>& versions, const VersionWish& wish)
{
    const IndexedVersion* const installed = findInstalled(versions, wish);
    const Ranking ranking(versions, wish, installed);
    const IndexedVersion* best = nullptr;
    const IndexedVersion* newest = nullptr;
    for (const IndexedVersion& version : versions) {
        const qsizetype rank = ranking.rank(version);
        if (rank == Ranking::unfit || (!wish.types.isEmpty() && !wish.types.contains(version.versionType)))
            continue;
        const qsizetype bestRank = best ? ranking.rank(*best) : rank + 1;
        if (rank < bestRank || (rank == bestRank && version.date > best->date))
            best = &version;
        if (!newest || version.date > newest->date)
            newest = &version;
    }
    if (!best)
        return {};
    const bool isStepBack = installed && ranking.rank(*installed) != Ranking::unfit && best->date < installed->date;
    if (!isStepBack)
        return *best;
    return newest->date > installed->date ? *newest : *installed;
}

bool isSameVersion(const IndexedVersion& one, const IndexedVersion& other)
{
    return (!one.fileId.isNull() && one.fileId == other.fileId) || (!one.hash.isEmpty() && one.hash == other.hash);
}

} // namespace ModPlatform
