// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/VersionChoice.h"

#include "modplatform/RecordReading.h"

#include <QRegularExpression>
#include <QSet>

#include <algorithm>
#include <bit>

namespace ModPlatform {

namespace {

/// Returns the loaders that the platform names, or else those in the file name.
ModLoaderTypes loadersOf(const IndexedVersion& version)
{
    static const QRegularExpression name("(?<!\\pL)(neoforge|forge|fabric|quilt|liteloader)(?!\\pL)",
                                         QRegularExpression::CaseInsensitiveOption);
    ModLoaderTypes loaders = version.loaders;
    for (const QString& other : version.unsupportedLoaders)
        loaders |= getModLoaderFromString(other);
    if (loaders || !version.unsupportedLoaders.isEmpty())
        return loaders;
    for (const QRegularExpressionMatch& match : name.globalMatch(version.fileName))
        loaders |= supportedLoaderFromName(match.captured().toLower());
    return loaders;
}

/// Ranks versions by how well their games and loaders fit the instance.
class Ranking
{
public:
    static constexpr qsizetype unfit = -1;

    Ranking(const QList<IndexedVersion>& versions, const VersionCriteria& criteria, const IndexedVersion* installed)
        : m_games(criteria.games), m_loaders(criteria.loaders), m_otherLoaderRank(m_loaders.size())
    {
        m_games.removeAll(QString());
        ModLoaderTypes named;
        for (const IndexedVersion& version : versions) {
            if (isForGame(version))
                named |= loadersOf(version);
        }
        if (std::popcount(named.toInt()) == 1)
            m_onlyLoader = named;
        if (installed && !m_loaders.isEmpty() && loaderRank(loadersOf(*installed)) == unfit)
            m_otherLoaders = loadersOf(*installed);
    }

    /// Lower ranks are better. Versions without a loader come last, unless all others are for the same loader.
    qsizetype rank(const IndexedVersion& version) const
    {
        const ModLoaderTypes loaders = loadersOf(version);
        // Otherwise it is a server plugin or a data pack.
        const bool isMod = loaders || version.unsupportedLoaders.isEmpty();
        if (!isMod || !isForGame(version))
            return unfit;
        const qsizetype rank = loaderRank(loaders ? loaders : m_onlyLoader);
        return rank == unfit && !loaders ? m_otherLoaderRank + 1 : rank;
    }

    /// Whether `other` must be newer than the installed version to replace it. An installed version for another loader
    /// may also be replaced by an older one for the instance's loaders.
    bool mustBeNewer(const IndexedVersion& installed, const IndexedVersion& other) const
    {
        const qsizetype installedRank = rank(installed);
        return installedRank != unfit && (installedRank != m_otherLoaderRank || rank(other) >= m_otherLoaderRank);
    }

private:
    bool isForGame(const IndexedVersion& version) const
    {
        const auto isNamed = [&version](const QString& game) { return version.gameVersions.contains(game); };
        return m_games.isEmpty() || std::ranges::any_of(m_games, isNamed);
    }

    qsizetype loaderRank(ModLoaderTypes loaders) const
    {
        for (qsizetype i = 0; i < m_loaders.size(); ++i) {
            if (loaders.testFlag(m_loaders[i]))
                return i;
        }
        if (!loaders || m_loaders.isEmpty())
            return m_otherLoaderRank + 1;
        return (loaders & m_otherLoaders) ? m_otherLoaderRank : unfit;
    }

    QStringList m_games;
    const QList<ModLoaderType> m_loaders;
    const qsizetype m_otherLoaderRank; ///< the rank of versions for other loaders; those without a loader come next
    ModLoaderTypes m_otherLoaders;     ///< the loaders of the installed version, if it is for none of the wanted ones
    ModLoaderTypes m_onlyLoader;       ///< the loader of all versions, if they have only one
};

/// Returns the installed version as the platform lists it, or else `criteria.installed`. Null if there is none.
const IndexedVersion* findInstalled(const QList<IndexedVersion>& versions, const VersionCriteria& criteria)
{
    if (!criteria.installed)
        return nullptr;
    const auto found = std::ranges::find_if(
        versions, [&criteria](const IndexedVersion& version) { return isSameVersion(version, *criteria.installed); });
    return found != versions.end() ? &*found : &*criteria.installed;
}

/// Compares dates. Files that are no longer listed have none, but the ids of CurseForge are ascending.
bool isOlder(const IndexedVersion& one, const IndexedVersion& other)
{
    if (one.date.isEmpty() || other.date.isEmpty())
        return one.fileId.toInt() < other.fileId.toInt();
    return one.date < other.date;
}

/// Splits a file name into the words that may stand for a variant, and the rest, which is the same for all variants of
/// a version: "Pack-16x-1.0.zip" into "pack", "16x", "zip" and "1 0".
std::pair<QStringList, QString> splitFileName(const QString& fileName)
{
    static const QRegularExpression word(
        "(?<![\\d.])\\d+(x\\d*|(px|k)(?!\\pL))|(?<![\\pL\\d])x\\d+|"
        "(?<!\\pL)(?!(alpha|beta|pre(release)?|rc|snapshot|release|final|(hot|bug)?fix(ed|es)?|patch(ed)?|updated?)"
        "(?!\\pL))\\pL{2,}");
    static const QRegularExpression separators("[^\\pL\\d]+");
    const QString name = fileName.toLower();
    QStringList words;
    QString rest;
    qsizetype end = 0;
    for (const QRegularExpressionMatch& match : word.globalMatch(name)) {
        words.append(match.captured());
        rest += name.sliced(end, match.capturedStart() - end) + ' ';
        end = match.capturedEnd();
    }
    rest += name.sliced(end);
    return {words, rest.replace(separators, " ").trimmed()};
}

/// A version that fits the instance, with its rank.
using Candidate = std::pair<const IndexedVersion*, qsizetype>;

/// CurseForge has a file for each variant of a version, such as a size or a colour. Removes those of other variants
/// than the installed one, except for versions that lack this variant.
void removeOtherVariants(QList<Candidate>& candidates, const IndexedVersion& installed)
{
    if (std::ranges::none_of(installed.fileName, [](QChar character) { return character.isDigit(); }))
        return; // the words may stand for versions, such as "Winter.zip"
    const QStringList variant = splitFileName(installed.fileName).first;
    using Release = std::pair<QString, qsizetype>;
    QSet<Release> available;
    QHash<Candidate, Release> others;
    for (const Candidate& candidate : std::as_const(candidates)) {
        const auto [words, rest] = splitFileName(candidate.first->fileName);
        if (words == variant)
            available.insert({rest, candidate.second});
        else
            others.insert(candidate, {rest, candidate.second});
    }
    candidates.removeIf([&](const Candidate& candidate) {
        return others.contains(candidate) && available.contains(others.value(candidate));
    });
}

} // namespace

std::optional<IndexedVersion> chooseVersion(const QList<IndexedVersion>& versions, const VersionCriteria& criteria)
{
    const IndexedVersion* const installed = findInstalled(versions, criteria);
    const Ranking ranking(versions, criteria, installed);
    QList<Candidate> candidates;
    for (const IndexedVersion& version : versions) {
        const qsizetype rank = ranking.rank(version);
        if (rank != Ranking::unfit && (criteria.types.isEmpty() || criteria.types.contains(version.versionType)))
            candidates.append({&version, rank});
    }
    if (installed)
        removeOtherVariants(candidates, *installed);
    if (candidates.isEmpty())
        return {};

    const auto quality = [installed](const Candidate& candidate) {
        const auto [version, rank] = candidate;
        return std::tuple(-rank, version->date, version == installed);
    };
    const IndexedVersion& best = *std::ranges::max_element(candidates, {}, quality)->first;
    if (!installed || !isOlder(best, *installed) || !ranking.mustBeNewer(*installed, best))
        return best;
    candidates.removeIf([installed](const Candidate& candidate) { return !isOlder(*installed, *candidate.first); });
    return candidates.isEmpty() ? *installed : *std::ranges::max_element(candidates, {}, quality)->first;
}

bool isSameVariant(const QString& fileName, const QString& other)
{
    return splitFileName(fileName).first == splitFileName(other).first;
}

bool isSameVersion(const IndexedVersion& one, const IndexedVersion& other)
{
    return (!one.fileId.isNull() && one.fileId == other.fileId) || (!one.hash.isEmpty() && one.hash == other.hash);
}

} // namespace ModPlatform
