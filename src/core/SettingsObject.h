// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/SecurityBookmarkFileAccess.h"
#include "core/Setting.h"

#include <QHash>

/// The registry of settings over a storage that a subclass provides. Every setting is registered before it is
/// read. Used from the GUI thread only: a change is stored, then announced, before `set` returns.
///
/// An id that ends in "Dir" holds a folder. It is registered together with a setting of the same id followed
/// by "Bookmark", which keeps the folder reachable (see SecurityBookmarkFileAccess), and it always reads as text.
class SettingsObject : public QObject
{
    Q_OBJECT

public:
    explicit SettingsObject(QObject* parent = nullptr, std::unique_ptr<BookmarkBackend> bookmarks = nullptr);
    ~SettingsObject() override;

    /// These answer null when the id is taken.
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

    /// Reads the storage again. Nobody is told of values that changed there.
    virtual bool reload();

    /// Each change is saved at once. Many changes together belong between these two.
    virtual void suspendSave() = 0;
    virtual void resumeSave() = 0;

signals:
    void SettingChanged(const Setting& setting, QVariant value);
    void settingReset(const Setting& setting);

protected slots:
    virtual void changeSetting(const Setting& setting, QVariant value) = 0;
    virtual void resetSetting(const Setting& setting) = 0;

protected:
    /// Invalid when nothing is stored under any key of the setting.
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
