// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Setting.h"

#include "core/SettingsObject.h"

Setting::Setting(const QStringList& ids, const QVariant& defaultValue) : m_ids(ids), m_defaultValue(defaultValue) {}

QVariant Setting::get() const
{
    const QVariant stored = m_storage ? m_storage->retrieveValue(*this) : QVariant();
    return stored.isValid() ? stored : defValue();
}

void Setting::set(QVariant value)
{
    if (value == get())
        return;
    if (m_storage) {
        m_storage->changeSetting(*this, value);
        emit m_storage->SettingChanged(*this, value);
    }
    emit SettingChanged(*this, value);
}

void Setting::reset()
{
    if (m_storage) {
        m_storage->resetSetting(*this);
        emit m_storage->settingReset(*this);
    }
    emit settingReset(*this);
}

void Setting::keep()
{
    if (m_storage)
        m_storage->changeSetting(*this, get());
}

OverrideSetting::OverrideSetting(std::shared_ptr<Setting> other, std::shared_ptr<Setting> gate)
    : Setting(other->configKeys(), {}), m_other(std::move(other)), m_gate(std::move(gate))
{
}

bool OverrideSetting::isOverriding() const
{
    return m_gate->get().toBool();
}

QVariant OverrideSetting::get() const
{
    return isOverriding() ? Setting::get() : m_other->get();
}

QVariant OverrideSetting::defValue() const
{
    return m_other->get();
}

PassthroughSetting::PassthroughSetting(std::shared_ptr<Setting> other, std::shared_ptr<Setting> gate)
    : Setting(other->configKeys(), {}), m_other(std::move(other)), m_gate(std::move(gate))
{
}

bool PassthroughSetting::isOverriding() const
{
    return m_gate && m_gate->get().toBool();
}

QVariant PassthroughSetting::get() const
{
    return isOverriding() ? Setting::get() : m_other->get();
}

QVariant PassthroughSetting::defValue() const
{
    return isOverriding() ? m_other->get() : m_other->defValue();
}

void PassthroughSetting::set(QVariant value)
{
    if (isOverriding())
        Setting::set(value);
    m_other->set(value);
}

void PassthroughSetting::reset()
{
    if (isOverriding())
        Setting::reset();
    m_other->reset();
}
