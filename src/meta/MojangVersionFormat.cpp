// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/MojangVersionFormat.h"

#include "core/BuildConfig.h"
#include "meta/OptionalMembers.h"
#include "meta/TimeStamp.h"

using Json::requireIsType;
using Meta::optionalList;
using Meta::optionalMember;

namespace {

using DownloadMap = QMap<QString, std::shared_ptr<MojangDownloadInfo>>;

// The limit itself is still accepted: 18 gives no warning in readVersionProperties(), 19 does.
constexpr int newestKnownLauncherVersion = 18;

// Fills the members that all downloads share. It takes a reference to the base type so that
// assetIndexFromJson() can pass its larger object and then add its own members. Only "path" may be
// absent.
void readDownload(const QJsonObject& object, MojangDownloadInfo& info)
{
    info.path = optionalMember<QString>(object, "path");
    info.sha1 = requireIsType<QString>(object, "sha1");
    info.url = requireIsType<QString>(object, "url");
    info.size = requireIsType<int>(object, "size");
}

QJsonObject downloadToJson(const MojangDownloadInfo& info)
{
    // These three are written even if they are empty or zero, because readDownload() requires
    // them.
    QJsonObject object{{"sha1", info.sha1}, {"size", info.size}, {"url", info.url}};
    Json::writeString(object, "path", info.path);
    return object;
}

std::shared_ptr<MojangDownloadInfo> downloadFromJson(const QJsonObject& object)
{
    auto info = std::make_shared<MojangDownloadInfo>();
    readDownload(object, *info);
    return info;
}

// Serves both the classifiers of a library and the downloads of a version. One malformed entry
// throws and so rejects the whole map, whereas nativesFromJson() skips what it cannot use.
DownloadMap downloadMapFromJson(const QJsonObject& object)
{
    DownloadMap downloads;
    for (auto it = object.begin(); it != object.end(); ++it)
        downloads.insert(it.key(), downloadFromJson(requireIsType<QJsonObject>(it.value())));
    return downloads;
}

QJsonObject downloadMapToJson(const DownloadMap& downloads)
{
    QJsonObject object;
    // Each value is dereferenced, so the map must not hold null pointers. Look up keys with
    // value(), as `operator[]` on a map that is not const would insert a null for a missing key.
    for (auto it = downloads.begin(); it != downloads.end(); ++it)
        object.insert(it.key(), downloadToJson(**it));
    return object;
}

// The default constructor leaves `known` true, so an index that was read here is written back in
// full.
std::shared_ptr<MojangAssetIndexInfo> assetIndexFromJson(const QJsonObject& object)
{
    auto index = std::make_shared<MojangAssetIndexInfo>();
    readDownload(object, *index);
    index->totalSize = requireIsType<int>(object, "totalSize");
    index->id = requireIsType<QString>(object, "id");
    return index;
}

QJsonObject assetIndexToJson(const MojangAssetIndexInfo& index)
{
    QJsonObject object = downloadToJson(index);
    object["totalSize"] = index.totalSize;
    object["id"] = index.id;
    return object;
}

// Both members are optional, and what is absent stays null or empty. Even an empty object gives a
// non-null result. That matters to Library::remoteFiles(), which then relies on the listed
// downloads alone and no longer composes an address from the repository.
std::shared_ptr<MojangLibraryDownloadInfo> libraryDownloadsFromJson(const QJsonObject& object)
{
    auto downloads = std::make_shared<MojangLibraryDownloadInfo>();
    if (object.contains("artifact"))
        downloads->artifact = downloadFromJson(requireIsType<QJsonObject>(object, "artifact"));
    if (object.contains("classifiers"))
        downloads->classifiers = downloadMapFromJson(requireIsType<QJsonObject>(object, "classifiers"));
    return downloads;
}

// The result can be an empty object. libraryToJson() writes it all the same, which keeps the
// difference between a library with no "downloads" and one with empty "downloads".
QJsonObject libraryDownloadsToJson(const MojangLibraryDownloadInfo& downloads)
{
    QJsonObject object;
    if (downloads.artifact)
        object["artifact"] = downloadToJson(*downloads.artifact);
    if (!downloads.classifiers.isEmpty())
        object["classifiers"] = downloadMapToJson(downloads.classifiers);
    return object;
}

// A value that is not a string costs only that platform, not the file. If no entry is left, the
// library no longer counts as native.
QMap<QString, QString> nativesFromJson(const QJsonObject& object, const QString& filename)
{
    QMap<QString, QString> natives;
    for (auto it = object.begin(); it != object.end(); ++it) {
        if (it->isString())
            natives.insert(it.key(), it->toString());
        else
            qWarning() << filename << "contains an invalid native (skipping)";
    }
    return natives;
}

// A time that was never set is invalid and leaves no key behind.
void writeTime(QJsonObject& to, const char* key, const QDateTime& time)
{
    if (time.isValid())
        to[QLatin1String(key)] = timeToS3Time(time);
}

} // namespace

// Fills the part of a version file that the publisher's format defines. versionFileFromJson() must
// call it before it chooses the main jar, which depends on `minecraftVersion` and the "client"
// entry of `downloads`.
void MojangVersionFormat::readVersionProperties(const QJsonObject& in, VersionFile* out)
{
    out->minecraftVersion = optionalMember<QString>(in, "id");
    out->mainClass = optionalMember<QString>(in, "mainClass");
    out->minecraftArguments = optionalMember<QString>(in, "minecraftArguments");
    out->type = optionalMember<QString>(in, "type");
    out->assets = optionalMember<QString>(in, "assets");
    // A full description wins over the bare id. With only "assets", the index is made from that
    // id, so `assets` has to be read first. With neither, `assetIndex` is left as it was.
    if (in.contains("assetIndex"))
        out->assetIndex = assetIndexFromJson(requireIsType<QJsonObject>(in, "assetIndex"));
    else if (!out->assets.isEmpty())
        out->assetIndex = std::make_shared<MojangAssetIndexInfo>(out->assets);

    // toString() turns a missing value, or one that is not a string, into an empty string, so no
    // type error is thrown here as it would be with requireIsType().
    out->releaseTime = timeFromS3Time(in["releaseTime"].toString());
    out->time = timeFromS3Time(in["time"].toString());

    // -1 stands for an absent value. It is below the limit and so gives no warning, and
    // writeVersionProperties() leaves it out again.
    out->minimumLauncherVersion = optionalMember<int>(in, "minimumLauncherVersion", -1);
    if (out->minimumLauncherVersion > newestKnownLauncherVersion) {
        // The arguments are numbered by position: %1 is the required version, %2 the supported one
        // and %3 the launcher's name, though %3 comes before %2 in the text. Passing them in one
        // call keeps a percent sign in one value from being taken for a placeholder.
        out->addProblem(ProblemSeverity::Warning,
                        QObject::tr("The 'minimumLauncherVersion' value of this version (%1) is higher than supported "
                                    "by %3 (%2). It might not work properly!")
                            .arg(QString::number(out->minimumLauncherVersion),
                                 QString::number(newestKnownLauncherVersion), BuildConfig.displayName));
    }

    out->compatibleJavaMajors = optionalList<int>(in, "compatibleJavaMajors");
    out->compatibleJavaName = optionalMember<QString>(in, "compatibleJavaName");
    if (in.contains("downloads"))
        out->downloads = downloadMapFromJson(requireIsType<QJsonObject>(in, "downloads"));
}

// The counterpart of readVersionProperties(). It adds to an object that the caller has begun, and
// leaves out values that stand for "not given".
void MojangVersionFormat::writeVersionProperties(const VersionFile* in, QJsonObject& out)
{
    Json::writeString(out, "id", in->minecraftVersion);
    Json::writeString(out, "mainClass", in->mainClass);
    Json::writeString(out, "minecraftArguments", in->minecraftArguments);
    Json::writeString(out, "type", in->type);
    writeTime(out, "releaseTime", in->releaseTime);
    writeTime(out, "time", in->time);
    if (in->minimumLauncherVersion != -1)
        out["minimumLauncherVersion"] = in->minimumLauncherVersion;
    Json::writeString(out, "assets", in->assets);
    // An index that was only derived from the id is not written. The "assets" member above is
    // enough for the reader to derive it again, and its missing checksum and size would otherwise
    // be saved as if they were known.
    if (in->assetIndex && in->assetIndex->known)
        out["assetIndex"] = assetIndexToJson(*in->assetIndex);
    if (!in->downloads.isEmpty())
        out["downloads"] = downloadMapToJson(in->downloads);
    if (!in->compatibleJavaMajors.isEmpty()) {
        QJsonArray majors;
        for (const int major : in->compatibleJavaMajors)
            majors.append(major);
        out["compatibleJavaMajors"] = majors;
    }
    Json::writeString(out, "compatibleJavaName", in->compatibleJavaName);
}

// A missing name throws and ends the reading of the file. A name that is present but malformed
// only adds an error to `problems`, and the library is still returned, so callers must not assume
// that its name is valid.
LibraryPtr MojangVersionFormat::libraryFromJson(ProblemContainer& problems, const QJsonObject& object,
                                                const QString& filename)
{
    if (!object.contains("name"))
        throw Json::JsonException(filename + "contains a library that doesn't have a 'name' field");

    auto library = std::make_shared<Library>();
    const QString name = object["name"].toString();
    library->name = GradleSpecifier(name);
    if (!library->name.isValid()) {
        problems.addProblem(ProblemSeverity::Error,
                            QObject::tr("Library %1 name is broken and cannot be processed.").arg(name));
    }

    library->repositoryUrl = optionalMember<QString>(object, "url");
    // "extract" itself is optional, but if it is present it must hold an "exclude" array of
    // strings.
    if (object.contains("extract")) {
        const auto extract = requireIsType<QJsonObject>(object["extract"]);
        for (const QJsonValue& path : requireIsType<QJsonArray>(extract["exclude"]))
            library->extractExcludes.append(requireIsType<QString>(path));
    }
    // This decides what kind of library it is: isNative() is true as soon as one entry was
    // accepted.
    library->natives = nativesFromJson(optionalMember<QJsonObject>(object, "natives"), filename);
    for (const QJsonObject& rule : optionalList<QJsonObject>(object, "rules"))
        library->rules.append(Rule::fromJson(rule));
    // `downloads` stays null without this member, and remoteFiles() then composes the address from
    // `repositoryUrl` or the default repository.
    if (object.contains("downloads"))
        library->downloads = libraryDownloadsFromJson(requireIsType<QJsonObject>(object["downloads"]));
    return library;
}

// Writes only the members of the publisher's format. The launcher's own ones, such as the hint and
// the overrides, are added by the function of the same name in OneSixVersionFormat.
QJsonObject MojangVersionFormat::libraryToJson(const Library* library)
{
    QJsonObject object{{"name", library->name.toString()}};
    Json::writeString(object, "url", library->repositoryUrl);
    // "extract" is written within this branch, so excludes are saved only for a library that has
    // natives.
    if (library->isNative()) {
        QJsonObject natives;
        for (auto it = library->natives.begin(); it != library->natives.end(); ++it)
            natives.insert(it.key(), it.value());
        object["natives"] = natives;
        if (!library->extractExcludes.isEmpty())
            object["extract"] = QJsonObject{{"exclude", QJsonArray::fromStringList(library->extractExcludes)}};
    }
    // An empty list is left out, which reads back as a library without rules, and that is one
    // allowed everywhere.
    if (!library->rules.isEmpty()) {
        QJsonArray rules;
        for (const Rule& rule : library->rules)
            rules.append(rule.toJson());
        object["rules"] = rules;
    }
    if (library->downloads)
        object["downloads"] = libraryDownloadsToJson(*library->downloads);
    return object;
}
