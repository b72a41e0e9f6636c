// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/Resource.h"

#include "core/DisabledName.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "core/StringUtils.h"
#include "instances/BaseInstance.h"
#include "instances/ModTarget.h"
#include "modplatform/ResourceRecords.h"
#include "resources/SameResource.h"

#include <QMetaEnum>

namespace {

/// The name without a leading "the", or the common misspelling "teh".
QStringView withoutArticle(const QString& name)
{
    // The result is a view into `name`, so the caller must keep that string alive, as compare does
    // with its two local copies.
    QStringView rest(name);
    // The space belongs to the prefix: "The Forest" becomes "Forest", but "Thermal" stays whole.
    // Both prefixes have four characters.
    if (rest.startsWith(u"the ", Qt::CaseInsensitive) || rest.startsWith(u"teh ", Qt::CaseInsensitive))
        rest = rest.mid(4);
    return rest.trimmed();
}

} // namespace

QDebug operator<<(QDebug debug, ResourceType type)
{
    // The names are indexed by the enum's value, so they must keep its order. A value beyond the
    // end is printed as UNKNOWN.
    static constexpr const char* names[] = {"UNKNOWN", "ZIPFILE", "SINGLEFILE", "FOLDER", "LITEMOD"};
    const QDebugStateSaver saver(debug);
    return debug.nospace().noquote() << names[size_t(type) < std::size(names) ? size_t(type) : 0];
}

// Details stay valid when time, size and type are the same, as after the rename in enable. The old
// values must be saved before parseFile overwrites them.
void Resource::setFile(const QFileInfo& file)
{
    const QDateTime oldTime = m_modifiedTime;
    const qint64 oldSize = m_size;
    const ResourceType oldType = m_type;
    m_file = file;
    parseFile();
    if (m_modifiedTime != oldTime || m_size != oldSize || m_type != oldType)
        m_isResolved = false; // the old details are outdated
}

void Resource::parseFile()
{
    m_internalId = m_file.fileName();
    m_modifiedTime = m_file.lastModified();
    m_type = ResourceType::UNKNOWN;
    // The cached answers about links belong to the previous file.
    m_isLinked.reset();
    m_isHardLinked.reset();

    if (m_file.isDir()) {
        m_type = ResourceType::FOLDER;
        m_name = m_internalId;
        // For a folder, the size is the number of its direct entries, not bytes. sizeText and
        // compare depend on this.
        m_size =
            QDir(m_file.absoluteFilePath()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot, QDir::NoSort).size();
        return;
    }
    m_size = m_file.size();
    // A path that doesn't exist ends here, with the type UNKNOWN and its previous name.
    if (!m_file.isFile())
        return;

    m_name = enabledName(m_internalId);
    // Only switches the flag off. A name without the mark for disabled files doesn't switch it on;
    // enable does that itself.
    if (isDisabledName(m_internalId))
        m_isEnabled = false;
    m_type = ResourceType::SINGLEFILE;
    static const std::pair<QString, ResourceType> kinds[] = {
        {".zip", ResourceType::ZIPFILE},
        {".jar", ResourceType::ZIPFILE},
        {".nilmod", ResourceType::ZIPFILE},
        {".litemod", ResourceType::LITEMOD},
    };
    for (const auto& [suffix, type] : kinds) {
        // Looks at the name without the mark for disabled files, so a disabled "a.jar" is still a
        // ZIPFILE named "a". The comparison is case-sensitive: "A.JAR" stays a SINGLEFILE and
        // keeps its ending.
        if (m_name.endsWith(suffix)) {
            m_name.chop(suffix.size());
            m_type = type;
            break;
        }
    }
}

// The name under which the metadata is looked up and removed. It is the same for the enabled and
// the disabled file, so switching between them keeps the record.
QString Resource::enabledFileName() const
{
    return m_isEnabled ? m_internalId : enabledName(m_internalId);
}

QString Resource::sizeText() const
{
    if (m_type != ResourceType::FOLDER)
        return StringUtils::humanReadableFileSize(double(m_size), true, 1);
    return QString("%1 %2").arg(QString::number(m_size), m_size == 1 ? tr("item") : tr("items"));
}

QString Resource::homepage() const
{
    return m_metadata ? ModPlatform::getMetaURL(m_metadata->provider, m_metadata->projectId) : QString();
}

QString Resource::provider() const
{
    return m_metadata ? ModPlatform::ProviderCapabilities::readableName(m_metadata->provider) : tr("Unknown");
}

void Resource::setMetadata(std::shared_ptr<const Packwiz::V1::Mod> metadata)
{
    // Any other status stays as it is.
    if (m_status == ResourceStatus::NO_METADATA)
        m_status = ResourceStatus::INSTALLED;
    m_metadata = std::move(metadata);
}

int Resource::compare(const Resource& other, SortType type) const
{
    switch (type) {
    case SortType::NAME: {
        const QString left = name();
        const QString right = other.name();
        return withoutArticle(left).compare(withoutArticle(right), Qt::CaseInsensitive);
    }
    case SortType::DATE:
        return compareValues(m_modifiedTime, other.m_modifiedTime);
    case SortType::PROVIDER:
        return provider().compare(other.provider(), Qt::CaseInsensitive);
    case SortType::SIZE: {
        const bool isFolder = m_type == ResourceType::FOLDER;
        const bool isOtherFolder = other.m_type == ResourceType::FOLDER;
        // Folders come before files, because a number of entries can't be compared with bytes.
        return isFolder == isOtherFolder ? compareValues(m_size, other.m_size) : isFolder ? -1 : 1;
    }
    default:
        // Also reached for types without a case of their own here, such as PACK_FORMAT.
        return compareValues(m_isEnabled, other.m_isEnabled);
    }
}

QStringList Resource::issues() const
{
    return m_fitsGameVersion ? QStringList()
                             : QStringList(tr("Not marked as compatible with the instance's game version."));
}

void Resource::updateIssues(const BaseInstance* instance)
{
    const auto* game = dynamic_cast<const ModTarget*>(instance);
    // Stays empty if the instance is null or no ModTarget, or if the metadata names no game
    // versions. The resource then counts as fitting, so missing knowledge raises no issue.
    const auto version = game && m_metadata && !m_metadata->mcVersions.isEmpty() ? game->gameVersion() : std::nullopt;
    m_fitsGameVersion = !version || m_metadata->mcVersions.contains(*version);
}

void Resource::setResolving(bool resolving, int ticket)
{
    m_isResolving = resolving;
    m_resolutionTicket = ticket;
}

bool Resource::enable(EnableAction action)
{
    // UNKNOWN also covers a resource that destroy has removed.
    if (m_type == ResourceType::UNKNOWN || m_type == ResourceType::FOLDER)
        return false;
    const bool enable = action == EnableAction::TOGGLE ? !m_isEnabled : action == EnableAction::ENABLE;
    if (enable == m_isEnabled)
        return false;

    const QString path = m_file.absoluteFilePath();
    if (enable && !isDisabledName(path))
        return false;
    QString newPath = enable ? enabledName(path) : disabledName(path);
    // A disabled file of that name may be left from before, so a unique name is used. Enabling has
    // no such way out: QFile::rename doesn't overwrite, so it fails and the method returns false.
    if (!enable && QFileInfo::exists(newPath))
        newPath = getUniqueResourceName(newPath);
    if (!QFile(path).rename(newPath))
        return false;
    setFile(QFileInfo(newPath));
    // Comes after setFile, whose parsing can clear the flag but not set it.
    m_isEnabled = enable;
    return true;
}

bool Resource::destroy(const QDir& indexFolder)
{
    const QString path = m_file.absoluteFilePath();
    // Deletes for good only when the trash doesn't take the file.
    if (!FS::trash(path) && !FS::deletePath(path)) {
        setFile(QFileInfo(path)); // a folder may have lost some of its files
        return false;
    }
    m_type = ResourceType::UNKNOWN;
    // Keep the metadata if it belongs to another file, which has taken the name meanwhile.
    const QString enabledPath = m_file.dir().filePath(enabledFileName());
    // A file under either name counts only if its hash matches the record. An unrelated file that
    // happens to have the name doesn't keep the metadata.
    const auto hasRecord = [&](const QString& other) {
        return QFileInfo::exists(other) &&
               ResourceRecords::hasRecordedHash(ResourceRecords(indexFolder).find(enabledFileName()), other);
    };
    if (!hasRecord(enabledPath) && !hasRecord(disabledName(enabledPath)))
        destroyMetadata(indexFolder);
    return true;
}

void Resource::destroyMetadata(const QDir& indexFolder)
{
    ResourceRecords(indexFolder).remove(enabledFileName());
    m_metadata.reset();
    if (m_status == ResourceStatus::INSTALLED) // so that the file's origin is looked up again
        m_status = ResourceStatus::NO_METADATA;
}

bool Resource::isSymLinkUnder(const QString& folder) const
{
    // Computed once and kept until parseFile resets it, so the answer holds for the folder of the
    // first call.
    if (!m_isLinked)
        m_isLinked = FS::hasSymLinkBetween(folder, m_file);
    return *m_isLinked;
}

bool Resource::isMoreThanOneHardLink() const
{
    if (!m_isHardLinked)
        m_isHardLinked = m_file.isFile() && FS::hardLinkCount(m_file.absoluteFilePath()) > 1;
    return *m_isHardLinked;
}
