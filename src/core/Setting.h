// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>
#include <QPointer>
#include <QStringList>
#include <QVariant>

#include <memory>

class SettingsObject;

/// One configurable value, kept by the `SettingsObject` that registered it. Signals are emitted after a new value is
/// stored. Without a `SettingsObject`, `get` returns the default.
class Setting : public QObject
{
    Q_OBJECT

public:
    /// The first id names the setting. The others are keys under which earlier versions stored the same value.
    Setting(const QStringList& ids, const QVariant& defaultValue);

    virtual QString id() const { return m_ids.first(); }
    virtual QStringList configKeys() const { return m_ids; }
    virtual QVariant get() const;
    virtual QVariant defValue() const { return m_defaultValue; }

public slots:
    /// Does nothing when the value is already the effective one, so a value equal to the default is not stored.
    virtual void set(QVariant value);
    virtual void reset();
    /// Stores the effective value, so that it outlives a change of the default.
    void keep();

signals:
    void SettingChanged(const Setting& setting, QVariant value);
    void settingReset(const Setting& setting);

private:
    friend class SettingsObject;

    QPointer<SettingsObject> m_storage;
    QStringList m_ids;
    QVariant m_defaultValue;
};

/// An instance's own value for a global setting, in effect while `gate` is on.
class OverrideSetting : public Setting
{
public:
    OverrideSetting(std::shared_ptr<Setting> other, std::shared_ptr<Setting> gate);

    bool isOverriding() const;
    QVariant get() const override;
    QVariant defValue() const override;

private:
    std::shared_ptr<Setting> m_other;
    std::shared_ptr<Setting> m_gate;
};

/// Like `OverrideSetting`, but always writes the other setting too, and its own value only while `gate` is on. Without
/// a gate, it is an alias of the other setting.
class PassthroughSetting : public Setting
{
public:
    PassthroughSetting(std::shared_ptr<Setting> other, std::shared_ptr<Setting> gate);

    bool isOverriding() const;
    QVariant get() const override;
    QVariant defValue() const override;
    void set(QVariant value) override;
    void reset() override;

private:
    std::shared_ptr<Setting> m_other;
    std::shared_ptr<Setting> m_gate;
};
