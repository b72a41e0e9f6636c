// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/SecurityBookmarkFileAccess.h"
#include "core/Setting.h"

#include <QHash>

/// A registry of settings, whose storage a subclass provides. A setting must be registered before it is read. GUI
/// thread only: `set` stores a change and emits the signals before it returns.
///
/// A setting whose id ends in "Dir" holds a folder, and is always read as a string. It is registered together with a
/// setting of the same id followed by "Bookmark", which keeps the folder accessible (see SecurityBookmarkFileAccess).
class SettingsObject : public QObject
{
    Q_OBJECT

public:
    explicit SettingsObject(QObject* parent = nullptr, std::unique_ptr<BookmarkBackend> bookmarks = nullptr);
    ~SettingsObject() override;

    /// These return null when the id is already registered.
    std::shared_ptr<Setting> registerSetting(const QStringList& ids, const QVariant& defaultValue);
    std::shared_ptr<Setting> registerSetting(const QString& id, const QVariant& defaultValue);
    std::shared_ptr<OverrideSetting> registerOverride(std::shared_ptr<Setting> other, std::shared_ptr<Setting> gate);
    std::shared_ptr<PassthroughSetting> registerPassthrough(std::shared_ptr<Setting> other,
                                                            std::shared_ptr<Setting> gate);

    bool contains(const QString& id) const { return m_settings.contains(id); }
    std::shared_ptr<Setting> getSetting(const QString& id) const { return m_settings.value(id); }
    std::shared_ptr<Setting> getOrRegisterSetting(const QString& id, const QVariant& defaultValue);

    QVariant get(const QString& id);
    bool set(const QString& id, const QVariant& value);
    void reset(const QString& id) const;

    /// Reads the storage again, without signals for values that changed there.
    virtual bool reload();

    /// Many changes between these two calls are saved together, instead of one by one.
    virtual void suspendSave() = 0;
    virtual void resumeSave() = 0;

signals:
    void SettingChanged(const Setting& setting, QVariant value);
    void settingReset(const Setting& setting);

protected slots:
    virtual void changeSetting(const Setting& setting, QVariant value) = 0;
    virtual void resetSetting(const Setting& setting) = 0;

protected:
    /// Returns an invalid value when nothing is stored under any key of the setting.
    virtual QVariant retrieveValue(const Setting& setting) = 0;

    bool m_saveSuspended = false;
    bool m_savePending = false;

private:
    friend class Setting;

    bool isFree(const QString& id) const;
    void add(const std::shared_ptr<Setting>& setting);

    QString getPathFromBookmark(const QString& id);
    bool setPathWithBookmark(const QString& id, const QString& path);

    SecurityBookmarkFileAccess m_bookmarkAccess;
    QHash<QString, std::shared_ptr<Setting>> m_settings;
};
