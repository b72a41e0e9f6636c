// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/MetadataTree.h"

#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/HttpServer.h"
#include "kit/JsonText.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QTimeZone>

namespace {

// Builds a small tree of JSON documents linked by SHA-256 digests. `add()` collects the version
// documents, and `documents()` turns them into text from the bottom up: versions, then one list
// for each package, then the root index. `serve()` and `write()` both take such a snapshot, so
// versions added afterwards need another call.
QString digest(const QByteArray& data)
{
    return QCryptographicHash::hash(data, QCryptographicHash::Sha256).toHex();
}

} // namespace

void MetadataTree::add(const QString& uid, const QString& version, const QJsonObject& members)
{
    // The first version gets 2020-01-01T00:00:00Z, the second 2020-01-02 and so on. The counter is
    // shared by all packages, so the order of calls decides which is newer.
    const QDateTime time(QDate(2020, 1, 1).addDays(m_added++), {}, QTimeZone::utc());
    const QJsonObject document{{"formatVersion", 1}, {"uid", uid},        {"name", uid},
                               {"version", version}, {"type", "release"}, {"releaseTime", time.toString(Qt::ISODate)}};
    // Adding the same uid and version again replaces the earlier document.
    m_packages[uid][version] = with(document, members);
}

QJsonArray MetadataTree::needs(const QStringList& packages)
{
    QJsonArray array;
    for (const QString& package : packages) {
        // "a == 1.2" splits into "a" and "1.2" and becomes "equals"; "a ~ 1.2" becomes "suggests".
        // The spaces are part of the separators, so "a==1.2" would be taken as a uid.
        const QStringList exact = package.split(" == ");
        const QStringList suggested = package.split(" ~ ");
        if (exact.size() == 2)
            array.append(QJsonObject{{"uid", exact[0]}, {"equals", exact[1]}});
        else if (suggested.size() == 2)
            array.append(QJsonObject{{"uid", suggested[0]}, {"suggests", suggested[1]}});
        else
            array.append(QJsonObject{{"uid", package}});
    }
    return array;
}

QMap<QString, QByteArray> MetadataTree::documents() const
{
    QMap<QString, QByteArray> documents;
    QJsonArray packages;
    for (auto package = m_packages.begin(); package != m_packages.end(); ++package) {
        const QString& uid = package.key();
        QJsonArray versions;
        for (auto version = package->begin(); version != package->end(); ++version) {
            // The digest below must cover exactly the bytes that are handed out, so the text is
            // made once and used for both.
            const QByteArray text = Json::toText(*version);
            documents[uid + '/' + version.key() + ".json"] = text;

            QJsonObject entry{{"version", version.key()}, {"sha256", digest(text)}};
            for (const char* key : {"type", "releaseTime", "recommended", "volatile", "requires", "conflicts"}) {
                if (const QJsonValue value = version->value(QLatin1String(key)); !value.isUndefined())
                    entry[key] = value;
            }
            versions.append(entry);
        }
        // The last version by text order, not by time: "1.9" comes after "1.10". There is at least
        // one, since `add()` creates a package together with a version.
        const QJsonValue name = package->last()["name"];
        const QByteArray list =
            Json::toText({{"formatVersion", 1}, {"uid", uid}, {"name", name}, {"versions", versions}});
        documents[uid + "/index.json"] = list;
        packages.append(QJsonObject{{"uid", uid}, {"name", name}, {"sha256", digest(list)}});
    }
    documents["index.json"] = Json::toText({{"formatVersion", 1}, {"packages", packages}});
    return documents;
}

QUrl MetadataTree::serve(HttpServer& server) const
{
    const auto all = documents();
    for (auto document = all.begin(); document != all.end(); ++document) {
        // An ETag is a quoted text. Being the digest, it changes exactly when the document does.
        const QByteArray tag = '"' + digest(*document).toLatin1() + '"';
        server.on("/meta/" + document.key().toUtf8(), Answer(*document).with("ETag", tag));
    }
    return server.url("/meta/");
}

void MetadataTree::write(const QString& folder) const
{
    const auto all = documents();
    for (auto document = all.begin(); document != all.end(); ++document)
        FS::write(QDir(folder).filePath(document.key()), *document);
}
