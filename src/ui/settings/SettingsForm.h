// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>
#include <QVariant>

#include <functional>
#include <utility>

class QAbstractButton;
class QCheckBox;
class QGroupBox;
class Setting;
class SettingsObject;

/// The controls of a page and the settings they stand for. `load` shows the settings, `apply` stores what is shown.
/// In between, a control follows its setting when somebody else changes that.
class SettingsForm : public QObject
{
public:
    using Show = std::function<void(const QVariant& value)>;
    /// An invalid value leaves the setting as it is, and `unset()` resets it.
    using Read = std::function<QVariant()>;
    static QVariant unset() { return QVariant::fromValue(nullptr); }

    /// The settings and the bound controls outlive the form.
    explicit SettingsForm(SettingsObject* settings);

    /// What is bound next belongs to this box. `gates` are the settings of an instance that say whether it has values
    /// of its own; the box is ticked while any of them is on. With the box off, `apply` resets its values. The settings
    /// of the launcher have no gates: there the box cannot be ticked, and its values always count.
    void startGroup(QGroupBox* box, const QStringList& gates = {});

    /// A check box, spin box, slider, line or text editor, or a box of fonts, which stands for the family's name.
    void bind(QWidget* control, const QString& id);
    void bindInverted(QCheckBox* box, const QString& id);
    /// One text for each button. With any other value stored, no button is checked, and `apply` leaves it alone.
    void bindChoice(const QList<std::pair<QAbstractButton*, QString>>& buttons, const QString& id);
    /// For any other control.
    void bind(const QString& id, Show show, Read read);

    void load();
    /// A control that nobody has touched since it was shown goes on following the launcher, in an instance too.
    void apply();

private:
    struct Binding
    {
        QString id;
        Show show;
        Read read;
        QVariant shown; ///< what `read` said then
    };
    struct Group
    {
        QGroupBox* box = nullptr;
        QStringList gates;
        QList<Binding> bindings;

        bool isOn() const;
    };

    void show(Binding& binding);
    void load(Group& group);
    void follow(const Setting& setting);

    SettingsObject* const m_settings;
    QList<Group> m_groups{Group()};
    bool m_isApplying = false;
};
