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

/// Binds the controls of a page to settings. `load` shows the settings, and `apply` saves the values of the controls.
/// Between these calls, a control also shows changes that others make to its setting.
class SettingsForm : public QObject
{
public:
    using Show = std::function<void(const QVariant& value)>;
    /// Returns the value to save. An invalid one leaves the setting as it is, and `unset()` resets it.
    using Read = std::function<QVariant()>;
    static QVariant unset() { return QVariant::fromValue(nullptr); }

    /// The settings and the bound controls must outlive the form.
    explicit SettingsForm(SettingsObject* settings);

    /// Starts a group: the controls that are bound next belong to `box`. `gates` are the settings with which an
    /// instance overrides the global values. The box is checked if any of them is on. When it is not, `apply` resets
    /// the values. Global settings have no gates: their box is not checkable, and `apply` always saves the values.
    void startGroup(QGroupBox* box, const QStringList& gates = {});

    /// For a check box, spin box, slider, line or text editor, or a font box, whose value is the font family.
    void bind(QWidget* control, const QString& id);
    void bindInverted(QCheckBox* box, const QString& id);
    /// For buttons with a value each. While the setting has another value, none is checked, and `apply` keeps it.
    void bindChoice(const QList<std::pair<QAbstractButton*, QString>>& buttons, const QString& id);
    /// For any other control.
    void bind(const QString& id, Show show, Read read);

    void load();
    /// First reloads the controls that the player has not changed, as the global settings may have changed meanwhile.
    void apply();

private:
    struct Binding
    {
        QString id;
        Show show;
        Read read;
        QVariant shown; ///< the value of `read` after the last `show`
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
