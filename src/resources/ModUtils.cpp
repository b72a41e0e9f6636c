// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ModUtils.h"

#include "core/FileSystem.h"
#include "core/ForeignPicture.h"
#include "formats/ArchiveReader.h"
#include "resources/Mod.h"
#include "resources/ModMetadata.h"
#include "resources/PackFiles.h"

#include <QDebug>

#include <optional>

namespace ModUtils {

using BWRZip::ArchiveReader;
using PackFiles::emptyIfTooLarge;

namespace {

/// The placeholder in "mods.toml" for the version in the manifest.
const QString jarVersion = "${file.jarVersion}";

// This entry only marks the archive as a nil mod; the details come from a style sheet with a name
// in ".nilmod.css".
const QString nilMappings = "META-INF/nil/mappings.json";
const QString liteInfo = "litemod.json";

bool isTOML(const QString& entryName)
{
    return entryName == "META-INF/mods.toml" || entryName == "META-INF/neoforge.mods.toml";
}

/// The parser for a metadata file that needs no other file. Null for any other entry.
auto readerOf(const QString& entryName)
{
    static const QHash<QString, ModDetails (*)(const QByteArray&)> readers = {
        {"mcmod.info", ReadMCModInfo},
        {"quilt.mod.json", ReadQuiltModInfo},
        {"fabric.mod.json", ReadFabricModInfo},
        {"forgeversion.properties", ReadForgeInfo},
    };
    return readers.value(entryName);
}

QString versionInManifest(const QByteArray& manifest)
{
    static const QString key = "Implementation-Version: ";
    // `(*ANYCRLF)` lets a line end at CR, LF or both. Otherwise a manifest with CRLF could leave a
    // carriage return at the end of the version.
    static const QRegularExpression entry("(*ANYCRLF)^" + key + ".*", QRegularExpression::MultilineOption |
                                                                          QRegularExpression::CaseInsensitiveOption);
    // Without a match, the captured text is empty, and the function returns "NONE".
    const QString line = entry.match(QString::fromUtf8(manifest)).captured();
    const QString version = QString(line).remove(key, Qt::CaseInsensitive);
    // Some build scripts have written this text instead of the version.
    return version.isEmpty() || version.contains("task ':jar' property 'archiveVersion'") ? "NONE" : version;
}

/// Searches the entries of an archive for metadata, until the rest cannot change the result.
class ModSearch
{
public:
    /// Reads an entry. Returns true when the search is complete.
    bool look(ArchiveReader::File& file);
    std::optional<ModDetails> result() const;

private:
    bool readTOML(ArchiveReader::File& file);
    bool readManifest(ArchiveReader::File& file);

    std::optional<ModDetails> m_details;
    // While this is set and the search goes on, `m_details` holds a TOML file's content that still
    // lacks its version.
    bool m_hasTOML = false;
    // Empty means that the manifest was not read yet, since `versionInManifest` returns "NONE"
    // rather than an empty text.
    QString m_manifestVersion;
    bool m_isNil = false;
    QByteArray m_nilSheet;
    // Not empty once a style sheet was found. The sheet and the mark in `m_isNil` can turn up in
    // either order.
    QString m_nilSheetName;
};

// Entries come in the order of the archive, so files that belong together can arrive either way
// round. Each branch stores its part, and reports completion only if the other part is there or
// not needed.
bool ModSearch::look(ArchiveReader::File& file)
{
    const QString name = file.filename();
    if (isTOML(name))
        return readTOML(file);
    if (name == "META-INF/MANIFEST.MF")
        return readManifest(file);
    if (const auto read = readerOf(name)) {
        // Also replaces the details of a TOML file that was still waiting for the manifest.
        m_details = read(emptyIfTooLarge(file.readAll()));
        return true;
    }
    if (name == nilMappings) {
        m_isNil = true;
        return !m_nilSheetName.isEmpty();
    }
    if (name.endsWith(".nilmod.css") && name != "nilloader.nilmod.css") {
        // Kept before it is known whether this is a nil mod; `result` ignores the sheet unless
        // `nilMappings` is found too.
        m_nilSheet = emptyIfTooLarge(file.readAll());
        m_nilSheetName = name;
        return m_isNil;
    }
    return false;
}

// A fixed version such as "2.0" completes the search at once. For the placeholder, a manifest that
// was read earlier with "1.2" makes the version "1.2"; if none was read yet, the search goes on
// until `readManifest` supplies it.
bool ModSearch::readTOML(ArchiveReader::File& file)
{
    m_details = ReadMCModTOML(emptyIfTooLarge(file.readAll()));
    m_hasTOML = true;
    if (m_details->version == jarVersion && !m_manifestVersion.isEmpty())
        m_details->version = m_manifestVersion;
    return m_details->version != jarVersion;
}

bool ModSearch::readManifest(ArchiveReader::File& file)
{
    // Signatures can make the manifest several MiB large, but the main section comes first.
    m_manifestVersion = versionInManifest(file.readAll().left(1024 * 1024));
    // Needs no comparison with the placeholder: had the TOML file given any other version, the
    // search would have stopped before this entry.
    if (m_hasTOML)
        m_details->version = m_manifestVersion;
    return m_hasTOML;
}

std::optional<ModDetails> ModSearch::result() const
{
    // The mark of a nil mod outweighs details that a TOML file has left. Null when no metadata was
    // found at all.
    return m_isNil ? ReadNilModInfo(m_nilSheet, m_nilSheetName) : m_details;
}

std::optional<ModDetails> readArchivedMod(const QString& path)
{
    ModSearch search;
    const bool isArchive = ArchiveReader(path).parse([&search](ArchiveReader::File* file, bool& stop) {
        stop = search.look(*file);
        return true;
    });
    // If parsing fails, details that were found up to then are dropped too.
    return isArchive ? search.result() : std::nullopt;
}

std::optional<ModDetails> readModFolder(const Mod& mod)
{
    // A missing file and an empty one both become empty contents, and so give no details.
    const QByteArray contents = emptyIfTooLarge(PackFiles::readFromFolder(mod, "mcmod.info").value_or(QByteArray()));
    return contents.isEmpty() ? std::nullopt : std::optional(ReadMCModInfo(contents));
}

std::optional<ModDetails> readLitemod(const QString& path)
{
    const auto file = ArchiveReader(path).goToFile(liteInfo);
    return file ? std::optional(ReadLiteModInfo(emptyIfTooLarge(file->readAll()))) : std::nullopt;
}

std::optional<ModDetails> readDetails(const Mod& mod)
{
    switch (mod.type()) {
    case ResourceType::ZIPFILE:
        return readArchivedMod(mod.fileInfo().absoluteFilePath());
    case ResourceType::LITEMOD:
        return readLitemod(mod.fileInfo().absoluteFilePath());
    case ResourceType::FOLDER:
        return readModFolder(mod);
    default:
        qWarning() << "Invalid type" << mod.type() << "for mod parse task!";
        return std::nullopt;
    }
}

/// Returns an error message, or an empty string.
QString readIcon(const Mod& mod, QByteArray& data)
{
    const QString name = mod.details().icon_file;
    const QString modPath = mod.fileInfo().absoluteFilePath();
    switch (mod.type()) {
    case ResourceType::ZIPFILE: {
        // Entries in an archive are named without a leading slash, so "/icon.png" is looked up as
        // "icon.png".
        const auto file = ArchiveReader(modPath).goToFile(name.startsWith('/') ? name.mid(1) : name);
        if (!file)
            return "Failed to set '" + name + "' as current file in zip archive";
        data = file->readAll();
        return {};
    }
    case ResourceType::FOLDER: {
        QFile file(FS::PathCombine(modPath, name));
        // The name comes from the mod's metadata and may contain "..", so the path is checked
        // before the file is opened.
        if (!FS::isInside(modPath, file.fileName()) || !QFileInfo(file).isFile())
            return "file '" + file.fileName() + "' does not exists or is not a file";
        if (!file.open(QIODevice::ReadOnly))
            return "failed to open file " + file.fileName() + ' ' + file.errorString();
        data = file.readAll();
        return {};
    }
    case ResourceType::LITEMOD:
        return "litemods do not have icons";
    default:
        return "Invalid type for mod, can not load icon.";
    }
}

// Takes a const `Mod` because `setIcon` changes only the mutable cache and its flag.
bool processIconPNG(const Mod& mod, const QByteArray& data)
{
    const QImage image = ForeignPicture::read(data);
    if (image.isNull())
        qWarning() << "Failed to parse mod logo:" << mod.details().icon_file << "from" << mod.name();
    else
        mod.setIcon(image);
    return !image.isNull();
}

} // namespace

// When nothing could be read, the mod keeps the details that it had. Success only means that a
// metadata file was found, not that it names a mod.
bool process(Mod& mod)
{
    const auto details = readDetails(mod);
    if (details)
        mod.setDetails(*details);
    return details.has_value();
}

bool isModMetadata(const QString& entryName)
{
    // A format that is added to `readerOf` is covered here at once, but names that other functions
    // handle themselves have to be listed.
    return isTOML(entryName) || readerOf(entryName) || entryName == nilMappings || entryName == liteInfo;
}

bool validate(const QFileInfo& file)
{
    Mod mod(file);
    // `process` also succeeds for metadata without a mod id, which `valid` then rejects.
    return process(mod) && mod.valid();
}

// Works in two steps, reading the bytes and then decoding them, and collects the first failure in
// `reason`. The picture ends up in the mod through `setIcon`. It waits for the file on the calling
// thread, so `ModFolderModel` calls it from a worker with a separate `Mod`.
bool loadIconFile(const Mod& mod)
{
    if (mod.details().icon_file.isEmpty()) {
        qWarning("No Iconfile set, be sure to parse the mod first");
        return false;
    }
    QByteArray data;
    QString reason = readIcon(mod, data);
    // Decodes only if reading gave no error, so that the first message is not overwritten.
    if (reason.isEmpty() && !processIconPNG(mod, data))
        reason = "invalid png image";
    if (!reason.isEmpty())
        qWarning().noquote() << "Mod at" << mod.fileInfo().filePath() << "does not have a valid icon:" << reason;
    return reason.isEmpty();
}

} // namespace ModUtils
