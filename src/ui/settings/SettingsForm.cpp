// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/SettingsForm.h"

#include "core/SettingsObject.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QFontComboBox>
#include <QGroupBox>
#include <QMetaProperty>

namespace {

/// Unchecks a button, also in a group in which one is always checked.
void uncheck(QAbstractButton* button)
{
    QButtonGroup* const group = button->group();
    // Buttons without a QButtonGroup can still exclude their siblings through autoExclusive, so
    // the flag is taken from whichever of the two applies.
    const bool wasExclusive = group ? group->exclusive() : button->autoExclusive();
    const auto setExclusive = [&](bool exclusive) {
        if (group)
            group->setExclusive(exclusive);
        else
            button->setAutoExclusive(exclusive);
    };
    // Qt ignores setChecked(false) on the checked button of an exclusive group, so the rule is
    // lifted for this one call.
    setExclusive(false);
    button->setChecked(false);
    setExclusive(wasExclusive);
}

/// Compares values, of which the stored one may still be a text from the file. A missing value equals an empty one.
bool isEqual(QVariant stored, const QVariant& value)
{
    // Must be noted before convert, which changes `stored` even when it fails. A missing value
    // becomes the empty value of the type, such as 0. The text "abc" also turns into 0 for a spin
    // box, but it must not count as equal to 0.
    const bool isMissing = !stored.isValid();
    return (stored.convert(value.metaType()) || isMissing) && stored == value;
}

} // namespace

SettingsForm::SettingsForm(SettingsObject* settings) : m_settings(settings)
{
    connect(settings, &SettingsObject::SettingChanged, this, &SettingsForm::follow);
    connect(settings, &SettingsObject::settingReset, this, &SettingsForm::follow);
}

bool SettingsForm::Group::isOn() const
{
    // The first group, which exists before any startGroup, has neither gates nor a box, so the
    // gates must be tested first.
    return gates.isEmpty() || box->isChecked();
}

void SettingsForm::startGroup(QGroupBox* box, const QStringList& gates)
{
    Group group;
    group.box = box;
    for (const QString& gate : gates) {
        // Gates that these settings do not know are dropped. If none remains, the group is treated
        // as global.
        if (m_settings->contains(gate))
            group.gates += gate;
    }
    box->setCheckable(!group.gates.isEmpty());
    m_groups += group;
}

void SettingsForm::bind(QWidget* control, const QString& id)
{
    if (auto* fonts = qobject_cast<QFontComboBox*>(control)) {
        bind(
            id, [fonts](const QVariant& value) { fonts->setCurrentFont(QFont(value.toString())); },
            [fonts] { return fonts->currentFont().family(); });
        return;
    }
    // The user property is the one that Qt marks as the value to edit, such as `checked` of a
    // check box or `value` of a spin box.
    const QMetaProperty property = control->metaObject()->userProperty();
    const auto show = [control, property](const QVariant& value) {
        if (!isEqual(value, property.read(control))) // else the text cursor would move
            property.write(control, value);
    };
    bind(id, show, [control, property] { return property.read(control); });
}

void SettingsForm::bindInverted(QCheckBox* box, const QString& id)
{
    bind(id, [box](const QVariant& value) { box->setChecked(!value.toBool()); }, [box] { return !box->isChecked(); });
}

void SettingsForm::bindChoice(const QList<std::pair<QAbstractButton*, QString>>& buttons, const QString& id)
{
    const auto read = [buttons] {
        for (const auto& [button, text] : buttons) {
            if (button->isChecked())
                return QVariant(text);
        }
        // An invalid value makes `apply` skip the setting.
        return QVariant();
    };
    const auto show = [buttons](const QVariant& value) {
        for (const auto& [button, text] : buttons) {
            if (text == value.toString())
                button->setChecked(true);
            else
                uncheck(button);
        }
    };
    bind(id, show, read);
}

void SettingsForm::bind(const QString& id, Show show, Read read)
{
    // Goes to the group started last, so the order of startGroup and bind calls decides which box
    // a control belongs to.
    m_groups.last().bindings.append({id, std::move(show), std::move(read), {}});
}

void SettingsForm::load()
{
    for (Group& group : m_groups)
        load(group);
}

void SettingsForm::show(Binding& binding)
{
    binding.show(m_settings->get(binding.id));
    // Read back from the control, which may not take the value as it is. A spin box with a maximum
    // of 100 turns 500 into 100, and comparing with 500 would look like a change by the player.
    binding.shown = binding.read();
}

void SettingsForm::load(Group& group)
{
    // The box stays checked until all values are shown. Unchecking it disables its controls, and slots for the values
    // could enable them again.
    if (!group.gates.isEmpty())
        group.box->setChecked(true);
    for (Binding& binding : group.bindings)
        show(binding);
    if (!group.gates.isEmpty())
        group.box->setChecked(std::any_of(group.gates.begin(), group.gates.end(),
                                          [this](const QString& gate) { return m_settings->get(gate).toBool(); }));
}

void SettingsForm::apply()
{
    for (Group& group : m_groups) {
        for (Binding& binding : group.bindings) {
            // Equal values mean that the control was not edited since the last `show`, so it can
            // take the current setting. Edited controls keep their values.
            if (binding.read() == binding.shown)
                show(binding);
        }
    }

    // All values are read first, because writing one may change what other controls show.
    struct Change
    {
        QString id;
        QVariant value;
        bool isReset = false;
    };
    QList<Change> gates;
    QList<Change> values;
    for (const Group& group : std::as_const(m_groups)) {
        for (const QString& gate : group.gates)
            gates.append({gate, group.isOn()});
        for (const Binding& binding : group.bindings) {
            const QVariant value = binding.read();
            // With the box unchecked, its gates are saved as false and its values are reset. In a
            // group without gates, only `unset()` leads to a reset.
            values.append({binding.id, value, !group.isOn() || value.typeId() == QMetaType::Nullptr});
        }
    }

    // Keeps `follow` from reloading controls after each write, while only some of the changes are
    // saved.
    m_isApplying = true;
    // Gates come first, so each value is compared and written with the new state of its gate.
    for (const Change& change : gates + values) {
        if (change.isReset)
            m_settings->reset(change.id);
        else if (change.value.isValid() && !isEqual(m_settings->get(change.id), change.value))
            m_settings->set(change.id, change.value);
    }
    m_isApplying = false;
    // Shows what the settings return after the resets, and renews `shown` for the next `apply`.
    load();
}

void SettingsForm::follow(const Setting& setting)
{
    if (m_isApplying)
        return;
    const QString id = setting.id();
    for (Group& group : m_groups) {
        const auto binding = std::find_if(group.bindings.begin(), group.bindings.end(),
                                          [&](const Binding& binding) { return binding.id == id; });
        // A group with gates is loaded as a whole, because only load(group) keeps the box checked
        // while values are shown and then sets it from the gates. Without gates, the one control
        // is enough.
        if (group.gates.contains(id) || (binding != group.bindings.end() && !group.gates.isEmpty()))
            load(group);
        else if (binding != group.bindings.end())
            show(*binding);
    }
}
