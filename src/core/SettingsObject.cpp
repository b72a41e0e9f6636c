// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/SettingsObject.h"

#include "core/FileSystem.h"

namespace {

constexpr auto missingSetting = "Error changing setting %1. Setting doesn't exist.";
constexpr auto missingBookmark = "Error changing setting %1. Bookmark setting doesn't exist.";

void logRefusedSetting(const char* message, const QString& id)
{
    qCritical() << QString(message).arg(id);
}

bool isFolderSetting(const QString& id)
{
    return id.endsWith("Dir");
}

/// The working directory is the data directory, which is always accessible in a sandbox.
bool isInDataDirectory(const QString& path)
{
    const QString dataDirectory = QDir::currentPath();
    return QDir::cleanPath(QDir(path).absolutePath()) == dataDirectory || FS::isInside(dataDirectory, path);
}

} // namespace

SettingsObject::SettingsObject(QObject* parent, std::unique_ptr<BookmarkBackend> bookmarks)
    : QObject(parent), m_bookmarkAccess(std::move(bookmarks))
{
}

SettingsObject::~SettingsObject() = default;

std::shared_ptr<Setting> SettingsObject::registerSetting(const QStringList& ids, const QVariant& defaultValue)
{
    if (ids.isEmpty() || !isFree(ids.first()))
        return nullptr;
    auto setting = std::make_shared<Setting>(ids, defaultValue);
    add(setting);
    return setting;
}

std::shared_ptr<Setting> SettingsObject::registerSetting(const QString& id, const QVariant& defaultValue)
{
    return registerSetting(QStringList(id), defaultValue);
}

std::shared_ptr<OverrideSetting> SettingsObject::registerOverride(std::shared_ptr<Setting> other,
                                                                  std::shared_ptr<Setting> gate)
{
    if (!isFree(other->id()))
        return nullptr;
    auto setting = std::make_shared<OverrideSetting>(std::move(other), std::move(gate));
    add(setting);
    return setting;
}

std::shared_ptr<PassthroughSetting> SettingsObject::registerPassthrough(std::shared_ptr<Setting> other,
                                                                        std::shared_ptr<Setting> gate)
{
    if (!isFree(other->id()))
        return nullptr;
    auto setting = std::make_shared<PassthroughSetting>(std::move(other), std::move(gate));
    add(setting);
    return setting;
}

bool SettingsObject::isFree(const QString& id) const
{
    if (!contains(id))
        return true;
    logRefusedSetting("Failed to register setting %1. ID already exists.", id);
    return false;
}

void SettingsObject::add(const std::shared_ptr<Setting>& setting)
{
    setting->m_storage = this;
    m_settings.insert(setting->id(), setting);
}

std::shared_ptr<Setting> SettingsObject::getOrRegisterSetting(const QString& id, const QVariant& defaultValue)
{
    return contains(id) ? getSetting(id) : registerSetting(id, defaultValue);
}

QVariant SettingsObject::get(const QString& id)
{
    if (isFolderSetting(id))
        return getPathFromBookmark(id);
    const auto setting = getSetting(id);
    return setting ? setting->get() : QVariant();
}

bool SettingsObject::set(const QString& id, const QVariant& value)
{
    const auto setting = getSetting(id);
    if (!setting) {
        logRefusedSetting(missingSetting, id);
        return false;
    }
    if (isFolderSetting(id) && value.typeId() == QMetaType::QString) {
        const bool isKept = setPathWithBookmark(id, value.toString()) || setting->get() == value;
        if (!isKept)
            reset(id + "Bookmark"); // the old bookmark would still lead to the previous folder
    }
    setting->set(value);
    return true;
}

void SettingsObject::reset(const QString& id) const
{
    if (const auto setting = getSetting(id))
        setting->reset();
}

bool SettingsObject::reload()
{
    // Affects only a `PassthroughSetting`, which writes its reloaded value to the other setting.
    const auto settings = m_settings;
    for (const auto& setting : settings)
        setting->set(setting->get());
    return true;
}

QString SettingsObject::getPathFromBookmark(const QString& id)
{
    const auto setting = getSetting(id);
    if (!setting) {
        logRefusedSetting(missingSetting, id);
        return {};
    }
    const QVariant value = setting->get();
    const QString path = value.toString();
    if (value == setting->defValue() || isInDataDirectory(path))
        return path;

    const auto bookmarkSetting = getSetting(id + "Bookmark");
    if (!bookmarkSetting) {
        logRefusedSetting(missingBookmark, id);
        return {};
    }
    QByteArray bookmark = bookmarkSetting->get().toByteArray();
    if (bookmark.isEmpty()) {
        qDebug() << "Creating bookmark for" << id << "at" << path;
        setPathWithBookmark(id, path);
        return setting->get().toString();
    }

    bool stale = false;
    const QUrl url = m_bookmarkAccess.securityScopedBookmarkToURL(bookmark, stale);
    if (!url.isValid())
        return path;
    const QString bookmarked = url.path(QUrl::FullyDecoded);
    if (stale) {
        setting->set(bookmarked);
        bookmarkSetting->set(bookmark);
    }
    m_bookmarkAccess.startUsingSecurityScopedBookmark(bookmark, stale);
    return isInDataDirectory(bookmarked) ? QDir::current().relativeFilePath(bookmarked) : bookmarked;
}

bool SettingsObject::setPathWithBookmark(const QString& id, const QString& path)
{
    const auto setting = getSetting(id);
    if (!setting) {
        logRefusedSetting(missingSetting, id);
        return false;
    }
    const QDir folder(path);
    if (!folder.exists()) {
        logRefusedSetting("Error changing setting %1. Path doesn't exist.", id);
        return false;
    }
    const auto bookmarkSetting = getSetting(id + "Bookmark");
    if (!bookmarkSetting) {
        logRefusedSetting(missingBookmark, id);
        return false;
    }
    if (path == setting->defValue().toString() || isInDataDirectory(path)) {
        bookmarkSetting->reset();
        return true;
    }

    QByteArray bookmark = m_bookmarkAccess.pathToSecurityScopedBookmark(folder.absolutePath());
    if (bookmark.isEmpty()) {
        logRefusedSetting("Failed to create bookmark for %1 - no access?", id);
        return false;
    }
    m_bookmarkAccess.stopUsingSecurityScopedBookmark(bookmarkSetting->get().toByteArray());
    bookmarkSetting->set(bookmark);
    bool stale = false;
    m_bookmarkAccess.startUsingSecurityScopedBookmark(bookmark, stale);
    setting->set(path);
    return true;
}
