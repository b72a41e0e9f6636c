// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/SettingsForm.h"

#include "core/FileSystem.h"
#include "core/INISettingsObject.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QFontComboBox>
#include <QFontDatabase>
#include <QGroupBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QSpinBox>
#include <QTemporaryDir>
#include <QTest>
#include <QVBoxLayout>

/// Controls for memory and a name, in a group that an instance may override. Controls outside the group have no gate.
struct SettingsPage : QWidget
{
    // Binds the controls in two parts: those bound before startGroup have no gate, while Memory
    // and Name belong to the box and its two override settings.
    explicit SettingsPage(SettingsObject* settings) : m_form(settings)
    {
        auto* rows = new QVBoxLayout(this);
        for (QWidget* row : std::initializer_list<QWidget*>{&m_box, &m_isOn, &m_isOff, &m_slider, &m_text, &m_font,
                                                            &m_first, &m_second})
            rows->addWidget(row);
        auto* inBox = new QVBoxLayout(&m_box);
        inBox->addWidget(&m_memory);
        inBox->addWidget(&m_name);
        // The limits must be set before load. A spin box ends at 99 by default, so 2048 would be
        // shown as 99 and later saved as such. The same goes for the slider and its 200.
        m_memory.setRange(8, 100000);
        m_slider.setMaximum(200);

        m_form.bind(&m_isOn, "On");
        m_form.bindInverted(&m_isOff, "Off");
        m_form.bind(&m_slider, "Opacity");
        m_form.bind(&m_text, "Args");
        m_form.bind(&m_font, "Font");
        m_form.bindChoice({{&m_first, "First"}, {&m_second, "Second"}}, "Choice");
        m_form.startGroup(&m_box, {"OverrideMemory", "OverrideName"});
        m_form.bind(&m_memory, "Memory");
        m_form.bind(&m_name, "Name");
        // Loading comes last, when every control is bound and has its range.
        m_form.load();
    }

    // The box is declared before the two controls inside it and so is destroyed after them. In the
    // opposite order it would delete its children, which are members and not heap objects.
    QGroupBox m_box;
    QSpinBox m_memory;
    QLineEdit m_name;
    QCheckBox m_isOn;
    QCheckBox m_isOff;
    QSlider m_slider;
    QPlainTextEdit m_text;
    QFontComboBox m_font;
    QRadioButton m_first;
    QRadioButton m_second;
    // Declared last so that it is destroyed first, while the controls bound to it still exist.
    SettingsForm m_form;
};

// Each test opens a SettingsPage on one of two settings objects backed by files. The global one
// holds plain values, and the instance one overrides Memory and Name through gates. The tests
// compare the controls with both the settings and the file contents, which shows when something is
// really saved.
class tst_SettingsForm : public QObject
{
    Q_OBJECT

    QTemporaryDir m_folder;
    // The instance's overrides refer to settings of the global object, so this one has to live
    // longer. The order of declaration and the order in cleanup both ensure that.
    std::unique_ptr<INISettingsObject> m_global;
    std::unique_ptr<INISettingsObject> m_instance;

    // A file that was never written counts as empty, so a test can check that nothing was saved
    // without caring whether the file exists.
    QByteArray stored(const QString& file) const
    {
        const QString path = m_folder.filePath(file);
        return QFile::exists(path) ? FS::read(path) : QByteArray();
    }

private slots:
    void init()
    {
        // These values differ from the defaults registered below, so a control that shows a
        // default by mistake is noticed. "Third" matches neither radio button.
        FS::write(m_folder.filePath("global.cfg"), "Memory=2048\nOn=true\nOff=true\nChoice=Third\nOpacity=200\n");
        m_global = std::make_unique<INISettingsObject>(m_folder.filePath("global.cfg"));
        m_instance = std::make_unique<INISettingsObject>(m_folder.filePath("instance.cfg"));
        for (const auto& [id, value] : std::initializer_list<std::pair<QString, QVariant>>{{"Memory", 512},
                                                                                           {"Name", "everybody"},
                                                                                           {"On", false},
                                                                                           {"Off", false},
                                                                                           {"Opacity", 100},
                                                                                           {"Args", "-a"},
                                                                                           {"Font", "DejaVu Sans"},
                                                                                           {"Choice", "First"}})
            m_global->registerSetting(id, value);
        // While its gate is false, an overriding setting yields the global value, for example 2048
        // for Memory.
        for (const auto& [id, gate] : {std::pair("Memory", "OverrideMemory"), {"Name", "OverrideName"}})
            m_instance->registerOverride(m_global->getSetting(id), m_instance->registerSetting(gate, false));
        // These settings are independent of the global ones and share only their defaults. "On" is
        // therefore false here although the global file says true.
        for (const char* id : {"On", "Off", "Opacity", "Args", "Font", "Choice"})
            m_instance->registerSetting(id, m_global->getSetting(id)->defValue());
    }
    void cleanup()
    {
        m_instance.reset();
        m_global.reset();
        // Values saved by one test would otherwise be loaded by the next. The global file needs no
        // removal because init overwrites it.
        QFile::remove(m_folder.filePath("instance.cfg"));
    }

    void showsAndStoresEachKind()
    {
        SettingsPage page(m_global.get());
        // The global object has no override settings registered, so there is nothing that a check
        // mark on the box could switch.
        QVERIFY(!page.m_box.isCheckable());
        QCOMPARE(page.m_memory.value(), 2048);
        QVERIFY(page.m_isOn.isChecked());
        // The binding is inverted, so the stored "true" appears as an unchecked box.
        QVERIFY(!page.m_isOff.isChecked());
        QCOMPARE(page.m_slider.value(), 200);
        QCOMPARE(page.m_text.toPlainText(), "-a");
        QCOMPARE(page.m_font.currentFont().family(), "DejaVu Sans");
        QVERIFY(!page.m_first.isChecked() && !page.m_second.isChecked());

        // Applying an untouched page must leave the file as it is, byte for byte. That includes
        // "Third", which no button can represent.
        const QByteArray before = stored("global.cfg");
        page.m_form.apply();
        QCOMPARE(stored("global.cfg"), before);

        page.m_memory.setValue(1024);
        page.m_isOff.setChecked(true);
        page.m_text.setPlainText("-b");
        page.m_font.setCurrentFont(QFont("DejaVu Sans Mono"));
        page.m_second.setChecked(true);
        // Editing the controls changes nothing on disk until apply is called.
        QCOMPARE(stored("global.cfg"), before);
        page.m_form.apply();
        // "Off" is saved as false because its inverted box was checked. "On" was not touched and
        // keeps its value from the file.
        for (const auto& [id, value] : {std::pair("Memory", "1024"),
                                        {"Off", "false"},
                                        {"Args", "-b"},
                                        {"Font", "DejaVu Sans Mono"},
                                        {"Choice", "Second"},
                                        {"On", "true"}})
            QCOMPARE(m_global->get(id).toString(), value);
    }

    void groupsFollowTheLauncherUntilTheyAreOn()
    {
        SettingsPage page(m_instance.get());
        QVERIFY(page.m_box.isCheckable() && !page.m_box.isChecked());
        QCOMPARE(page.m_memory.value(), 2048);
        page.m_form.apply();
        // With the group off, the values shown belong to the global settings and must not be
        // copied into the instance.
        QCOMPARE(stored("instance.cfg"), "");

        page.m_box.setChecked(true);
        page.m_memory.setValue(4096);
        page.m_form.apply();
        QVERIFY(stored("instance.cfg").contains("Memory=4096"));
        // The group is on, but the name still equals the global one, so it is not stored as the
        // instance's own. That is why it follows the change to "somebody" below.
        QVERIFY(!stored("instance.cfg").contains("Name=everybody"));
        m_global->set("Name", "somebody");
        page.m_form.apply();
        QCOMPARE(page.m_name.text(), "somebody");
        // "body" is part of both "everybody" and "somebody", so one check rules out both names.
        QVERIFY(!stored("instance.cfg").contains("body"));

        // Switching the group off and applying drops the instance's 4096 and shows the global 2048
        // again.
        page.m_box.setChecked(false);
        page.m_form.apply();
        QCOMPARE(page.m_memory.value(), 2048);
        QVERIFY(!stored("instance.cfg").contains("4096"));

        // Loading a value may enable other controls of a group that is off. The form disables them again.
        connect(&page.m_memory, &QSpinBox::valueChanged, &page.m_name, [&page] { page.m_name.setEnabled(true); });
        // 1000 differs from the 2048 on display, so the spin box emits valueChanged and the
        // connected lambda enables the name field.
        m_global->set("Memory", 1000);
        page.m_form.load();
        QCOMPARE(page.m_memory.value(), 1000);
        QVERIFY(!page.m_name.isEnabled());

        m_instance->set("OverrideName", true); // one of the two gates is enough
        QVERIFY(page.m_box.isChecked());
    }

    void followsWhatOthersChange()
    {
        SettingsPage page(m_global.get());
        // Text that has not been applied must survive when a different setting changes and its
        // control is refreshed.
        page.m_name.setText("typed");
        m_global->set("Memory", 3000);
        QCOMPARE(page.m_memory.value(), 3000);
        QCOMPARE(page.m_name.text(), "typed");
        // Resetting removes the stored value, so the default of 512 appears and not the 2048 from
        // the file.
        m_global->reset("Memory");
        QCOMPARE(page.m_memory.value(), 512);

        // A signal emitted during `apply` must not change the values that are still to be saved.
        connect(m_global.get(), &SettingsObject::SettingChanged, &page, [this](const Setting& setting) {
            if (setting.id() == "On")
                m_global->set("Name", "changed in between");
        });
        // Saving "On" triggers the lambda, which changes Name before the form has saved it. If the
        // form took that over into the name field, "typed" would be lost.
        page.m_isOn.setChecked(false);
        page.m_form.apply();
        QCOMPARE(m_global->get("Name"), "typed");

        SettingsPage own(m_instance.get());
        // The page also follows gates that are changed from outside, and with the gate on the
        // instance's own 700 is the value in effect.
        m_instance->set("OverrideMemory", true);
        QVERIFY(own.m_box.isChecked());
        m_instance->set("Memory", 700);
        QCOMPARE(own.m_memory.value(), 700);
    }
};

QTEST_MAIN(tst_SettingsForm)
#include "tst_SettingsForm.moc"
