// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "core/Json.h"
#include "meta/VersionList.h"

#include <QCryptographicHash>
#include <QTimeZone>

namespace {

// Compares how the launcher and jq merge two version lists of 5,000 entries. One function makes
// both documents, so their versions have the same names and dates and differ in their type. The
// type thus tells after merging which document won.
constexpr int versionCount = 5000;

/// Like the version list of a mod loader, where each version requires one of the game.
QByteArray versionListDocument(const QByteArray& type)
{
    QJsonArray versions;
    QDateTime time({2015, 1, 1}, {12, 0}, QTimeZone::utc());
    for (int i = 0; i < versionCount; ++i) {
        // Steps of about 11 hours give each version a later date than the one before, so sorting
        // by date has a single result.
        time = time.addSecs(40'000);
        // For i = 1234, the game is 1.4.4, as 1234 / 250 = 4 and 24 % 5 = 4, and the version is
        // 1.4.4-12.0.34. No two versions share a name.
        const QString game = QString("1.%1.%2").arg(i / 250).arg(i / 50 % 5);
        const QString version = QString("%1-%2.0.%3").arg(game).arg(i / 100).arg(i % 100);
        versions.append(QJsonObject{
            {"version", version},
            {"releaseTime", time.toString(Qt::ISODate)},
            {"type", QString::fromLatin1(type)},
            {"recommended", i % 100 == 0},
            {"requires", QJsonArray{QJsonObject{{"uid", "net.minecraft"}, {"equals", game}}}},
            {"sha256",
             QString::fromLatin1(QCryptographicHash::hash(version.toUtf8(), QCryptographicHash::Sha256).toHex())},
        });
    }
    return Json::toText({{"formatVersion", 1}, {"uid", "loader"}, {"name", "Loader"}, {"versions", versions}});
}

} // namespace

/// The launcher reads its cached copy first, and then merges the service's newer list.
Comparison mergeVersionList(const QDir& input)
{
    const QStringList documents = {input.filePath("copy.json"), input.filePath("new.json")};
    writeFile(documents[0], versionListDocument("snapshot"));
    writeFile(documents[1], versionListDocument("release"));

    return {
        .tool = "jq",
        .byLauncher =
            [documents](const QDir&) {
                Meta::VersionList list("loader");
                for (const QString& path : documents)
                    list.parse(Json::requireObject(Json::requireDocument(path)));
                // The count stays at 5,000 if equal versions were merged and not appended. The
                // type has to come from the second document.
                require(list.count() == versionCount && list.getRecommended()->typeString() == "release", "merging");
            },
        .byTool =
            [documents](const QDir& folder) {
                // With -n, inputs yields both files; without it, jq would take the first as its
                // input. In add, the later object's values win.
                const QString merge = "[inputs.versions[]] | group_by(.version) | map(add) | sort_by(.releaseTime)";
                runTool("jq", QStringList{"-n", merge} + documents, folder);
            },
    };
}
