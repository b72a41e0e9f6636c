// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/OneSixVersionFormat.h"

#include "meta/JavaMetadata.h"
#include "meta/MojangVersionFormat.h"
#include "meta/OptionalMembers.h"

#include <QUuid>

using Json::JsonException;
using Json::requireIsType;
using Meta::optionalList;
using Meta::optionalMember;

namespace {

// Accepts groups of letters, digits, "_" and "-" that are joined by single dots. "net.minecraft"
// passes, but "a..b", ".a", "a/b" and an empty uid do not. A bad uid is recorded as an error on
// the file and does not throw, so the rest is still read.
void checkUid(VersionFile& file)
{
    // The pattern is anchored because a plain match would accept any text that merely contains a
    // valid part. Being static, it is built only once.
    static const QRegularExpression pattern(
        QRegularExpression::anchoredPattern("[a-zA-Z0-9_-]+(?:\\.[a-zA-Z0-9_-]+)*"));
    if (pattern.match(file.uid).hasMatch())
        return;
    qCritical() << "The component's 'uid' contains illegal characters! UID:" << file.uid;
    file.addProblem(ProblemSeverity::Error,
                    QObject::tr("The component's 'uid' contains illegal characters! This can cause security issues."));
}

/// Returns the main jar for files that have the game's version, but no main jar.
LibraryPtr createMainJar(VersionFile& file)
{
    auto jar = std::make_shared<Library>();
    jar->name = GradleSpecifier("com.mojang:minecraft:" + file.minecraftVersion + ":client");
    // value() returns null for a missing key without inserting it, which `operator[]` would do on
    // this map. The jar then shares the download object with the file.
    if (const auto client = file.downloads.value("client")) {
        jar->downloads = std::make_shared<MojangLibraryDownloadInfo>();
        jar->downloads->artifact = client;
    } else {
        // The jar is returned in this case too, so the file gets a main jar without `downloads`
        // along with the error.
        file.addProblem(ProblemSeverity::Error, QObject::tr("URL for the main jar could not be determined - Mojang "
                                                            "removed the server that we used as fallback."));
    }
    return jar;
}

// Each of these members gets its own error, and its content is ignored. "tweakers" is not the same
// as "+tweakers", which is still read.
void reportRetiredMembers(const QJsonObject& root, VersionFile& file)
{
    for (const char* key : {"tweakers", "-libraries", "-tweakers", "-minecraftArguments", "+minecraftArguments"}) {
        if (root.contains(QLatin1String(key))) {
            file.addProblem(ProblemSeverity::Error,
                            QObject::tr("Version file contains unsupported element '%1'").arg(key));
        }
    }
}

// An empty list writes no key. The pointers are dereferenced, so none of them may be null.
void writeLibraries(QJsonObject& to, const QString& key, const QList<LibraryPtr>& libraries)
{
    QJsonArray array;
    for (const LibraryPtr& library : libraries)
        array.append(OneSixVersionFormat::libraryToJson(library.get()));
    if (!array.isEmpty())
        to[key] = array;
}

// The argument is stored in the same object as the library's members, which is where
// versionFileFromJson() looks for it.
void writeAgents(QJsonObject& to, const QList<Agent>& agents)
{
    QJsonArray array;
    for (const Agent& agent : agents) {
        QJsonObject object = OneSixVersionFormat::libraryToJson(agent.library.get());
        Json::writeString(object, "argument", agent.argument);
        array.append(object);
    }
    if (!array.isEmpty())
        to["+agents"] = array;
}

} // namespace

// Reads the publisher's members first and then adds the launcher's own to the same object.
// Exceptions and problems from the first step reach the caller unchanged.
LibraryPtr OneSixVersionFormat::libraryFromJson(ProblemContainer& problems, const QJsonObject& object,
                                                const QString& filename)
{
    LibraryPtr library = MojangVersionFormat::libraryFromJson(problems, object, filename);
    // Any text is accepted and written back. Only "local" and "always-stale" change how Library
    // behaves.
    library->hint = optionalMember<QString>(object, "BWR-hint");
    const auto misspelt = optionalMember<QString>(object, "BWR-absulute_url"); // written by earlier versions
    // The old spelling is just the default for the current one, so the current one wins if both
    // are present. As libraryToJson() writes only the current key, saving a file converts it.
    library->absoluteUrl = optionalMember<QString>(object, "BWR-absoluteUrl", misspelt);
    library->fileNameOverride = optionalMember<QString>(object, "BWR-filename");
    library->displayNameOverride = optionalMember<QString>(object, "BWR-displayname");
    return library;
}

QJsonObject OneSixVersionFormat::libraryToJson(const Library* library)
{
    QJsonObject object = MojangVersionFormat::libraryToJson(library);
    Json::writeString(object, "BWR-absoluteUrl", library->absoluteUrl);
    Json::writeString(object, "BWR-hint", library->hint);
    Json::writeString(object, "BWR-filename", library->fileNameOverride);
    Json::writeString(object, "BWR-displayname", library->displayNameOverride);
    return object;
}

// Converts an entry of the older "+jarMods" list, where "name" is a file name and not a Maven
// specifier, into a local library.
LibraryPtr OneSixVersionFormat::plusJarModFromJson(ProblemContainer&, const QJsonObject& object,
                                                   const QString& filename, const QString& patchName)
{
    if (!object.contains("name"))
        throw JsonException(filename + "contains a jarmod that doesn't have a 'name' field");

    auto library = std::make_shared<Library>();
    // The id is random, so reading the same entry twice gives two different names. It becomes
    // lasting once the file is saved, since the mod is then written under "jarMods" with its full
    // name.
    const QString id = QUuid::createUuid().toString(QUuid::WithoutBraces);
    library->name = GradleSpecifier("org.bellweir.jarmods:" + id + ":1");
    library->fileNameOverride = object["name"].toString();
    library->hint = "local";
    library->displayNameOverride = object["originalName"].toString();
    // Without an original name, the name of the file that lists the mod is shown: "Foo (jar mod)"
    // becomes "Foo". The caller must therefore have read that name already.
    if (library->displayNameOverride.isEmpty())
        library->displayNameOverride = QString(patchName).remove(" (jar mod)");
    return library;
}

// Throws if the document is empty, is not an object or has an unknown format version. Lesser
// faults are collected in the returned file, so callers need to look at its problems as well.
VersionFilePtr OneSixVersionFormat::versionFileFromJson(const QJsonDocument& document, const QString& filename,
                                                        bool requireOrder)
{
    if (document.isEmpty() || document.isNull())
        throw JsonException(filename + " is empty or null");
    const QJsonObject root = Json::requireObject(document, filename);
    if (Meta::parseFormatVersion(root, false) == Meta::MetadataVersion::Invalid)
        throw JsonException(filename + " does not contain a recognizable version of the metadata format.");

    auto file = std::make_shared<VersionFile>();
    // Captures by reference and reports to `file`, which therefore has to exist before the first
    // call. The key is looked up in `root`.
    const auto readLibraries = [&](const QString& key) {
        QList<LibraryPtr> libraries;
        for (const QJsonObject& object : optionalList<QJsonObject>(root, key))
            libraries.append(libraryFromJson(*file, object, filename));
        return libraries;
    };

    // A missing order is logged but does not fail, even when the caller requires one.
    if (requireOrder) {
        if (!root.contains("order"))
            qCritical() << filename << "doesn't contain an order field";
        file->order = optionalMember<int>(root, "order");
    }
    file->name = root["name"].toString();
    // "fileId" is read only if there is no "uid" at all. An empty "uid" is not replaced by it, and
    // checkUid() reports it.
    file->uid = root[root.contains("uid") ? "uid" : "fileId"].toString();
    file->version = root["version"].toString();
    checkUid(*file);

    MojangVersionFormat::readVersionProperties(root, file.get());
    file->appletClass = optionalMember<QString>(root, "appletClass");
    file->tweakers = optionalList<QString>(root, "+tweakers");
    const auto traits = optionalList<QString>(root, "+traits");
    file->traits = {traits.begin(), traits.end()};
    file->addnJvmArguments = optionalList<QString>(root, "+jvmArgs");

    // The mere presence of "jarMods", even as an empty list, means that "+jarMods" is ignored.
    if (root.contains("jarMods")) {
        file->jarMods = readLibraries("jarMods");
    } else {
        for (const QJsonObject& object : optionalList<QJsonObject>(root, "+jarMods"))
            file->jarMods.append(plusJarModFromJson(*file, object, filename, file->name));
    }
    file->mods = readLibraries("mods");
    if (root.contains("+libraries") && root.contains("libraries")) {
        file->addProblem(
            ProblemSeverity::Warning,
            QObject::tr("Version file has both '+libraries' and 'libraries'. This is no longer supported."));
    }
    // Despite the warning both lists are used, with the entries of "libraries" in front.
    file->libraries = readLibraries("libraries") + readLibraries("+libraries");
    file->mavenFiles = readLibraries("mavenFiles");
    for (const QJsonObject& object : optionalList<QJsonObject>(root, "+agents"))
        file->agents.append({libraryFromJson(*file, object, filename), optionalMember<QString>(object, "argument")});

    // An explicit main jar wins. Otherwise one is created if the file states a game version, and a
    // file with neither keeps its main jar unset.
    if (root.contains("mainJar"))
        file->mainJar = libraryFromJson(*file, requireIsType<QJsonObject>(root, "mainJar"), filename);
    else if (!file->minecraftVersion.isEmpty())
        file->mainJar = createMainJar(*file);

    // This has to come before "mcVersion" is handled, so that a requirement on the game that is
    // stated here takes precedence over the older member.
    Meta::parseRequires(root, &file->requirements, "requires");
    if (const QString gameVersion = root["mcVersion"].toString(); !gameVersion.isEmpty())
        file->requirements.insert({"net.minecraft", gameVersion, {}}); // unless "requires" names the game
    Meta::parseRequires(root, &file->conflicts, "conflicts");
    if (root.contains("volatile"))
        file->isVolatile = requireIsType<bool>(root, "volatile");
    // An entry that is not an object is passed on as an empty object, because toObject() does not
    // throw.
    for (const QJsonValue& runtime : optionalMember<QJsonArray>(root, "runtimes"))
        file->runtimes.append(Java::parseJavaMeta(runtime.toObject()));
    reportRetiredMembers(root, *file);
    return file;
}

// Writes the current spellings only: what was read from "fileId", "+libraries" or "+jarMods" comes
// out as "uid", "libraries" or "jarMods", and "mcVersion" becomes part of "requires".
QJsonDocument OneSixVersionFormat::versionFileToJson(const VersionFilePtr& file)
{
    QJsonObject root;
    Json::writeString(root, "name", file->name);
    Json::writeString(root, "uid", file->uid);
    Json::writeString(root, "version", file->version);
    Meta::serializeFormatVersion(root, Meta::MetadataVersion::Version1);
    MojangVersionFormat::writeVersionProperties(file.get(), root);

    // This includes a jar made by createMainJar(), so the next reading finds it here and does not
    // create it again.
    if (file->mainJar)
        root["mainJar"] = libraryToJson(file->mainJar.get());
    Json::writeString(root, "appletClass", file->appletClass);
    Json::writeStringList(root, "+tweakers", file->tweakers);
    QStringList traits(file->traits.begin(), file->traits.end());
    traits.sort(); // a set has another order in each run, and the file would seem to change
    Json::writeStringList(root, "+traits", traits);
    Json::writeStringList(root, "+jvmArgs", file->addnJvmArguments);
    writeAgents(root, file->agents);
    writeLibraries(root, "libraries", file->libraries);
    writeLibraries(root, "mavenFiles", file->mavenFiles);
    writeLibraries(root, "jarMods", file->jarMods);
    writeLibraries(root, "mods", file->mods);
    Meta::serializeRequires(root, &file->requirements, "requires");
    Meta::serializeRequires(root, &file->conflicts, "conflicts");
    if (file->isVolatile)
        root["volatile"] = true;
    return QJsonDocument(root);
}
