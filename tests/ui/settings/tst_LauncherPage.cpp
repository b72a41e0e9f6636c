// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/LauncherPage.h"

#include "core/BuildConfig.h"
#include "core/SettingsObject.h"
#include "kit/FakeUpdater.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

#include <QCheckBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMetaProperty>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QSpinBox>
#include <QTest>

// Checks how LauncherPage loads settings into its controls, writes them back on apply() and reacts
// to signals while it is open. The settings live in m_services, so a test usually sets values
// first, calls open() to build a page from them, changes controls through find(), applies and
// reads the settings again. Folder tests also create real directories below m_data. Messages and
// file dialogs are answered by a MessageBoxAnswerer, whose expectations have to be registered
// before the click that raises them.
class tst_LauncherPage : public QObject
{
    Q_OBJECT

    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<TestServices> m_services;
    std::unique_ptr<LauncherPage> m_page;

    // A second call builds the new page before the old one is destroyed, so pointers to controls
    // of the earlier page must be looked up again.
    void open() { m_page = std::make_unique<LauncherPage>(); }

    // Returns null if no child has this name and type. The callers use the result without checking
    // it, so a renamed control crashes the test instead of failing a comparison.
    template <typename Control = QWidget>
    Control* find(const QString& name) const
    {
        return m_page->findChild<Control*>(name);
    }
    QLineEdit* folder() const { return find<QLineEdit>("instDirTextBox"); }

    void set(const QString& id, const QVariant& value) const { m_services->settings()->set(id, value); }
    QVariant get(const QString& id) const { return m_services->settings()->get(id); }

private slots:
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_services = std::make_unique<TestServices>();
    }
    // The page goes first because it uses the services, and the data folder goes last.
    void cleanup()
    {
        m_page.reset();
        m_services.reset();
        m_data.reset();
    }

    void showsAndStoresTheSettings()
    {
        // One row follows a setting through the page: "stored" is set before opening, "shown" is
        // what the control then holds, "entered" is written into the control and "kept" is the
        // setting after apply().
        struct Case
        {
            const char* control;
            const char* id;
            QVariant stored;
            QVariant shown;
            QVariant entered;
            QVariant kept;
        };
        // Stored and shown values differ where the page converts them. A line limit of 5000 is
        // shown as 10000, and ModMetadataDisabled is inverted: true shows an unticked box, and
        // ticking it stores false. Radio buttons show true or false but store a text such as
        // "LastLaunch".
        const Case cases[] = {
            {"preferMenuBarCheckBox", "MenuBarInsteadOfToolBar", true, true, false, false},
            {"lineLimitSpinBox", "ConsoleMaxLines", 5000, 10000, 20000, 20000},
            {"checkStopLogging", "ConsoleOverflowStop", false, false, true, true},
            {"numberOfConcurrentTasksSpinBox", "NumberOfConcurrentTasks", 3, 3, 13, 13},
            {"numberOfConcurrentDownloadsSpinBox", "NumberOfConcurrentDownloads", 4, 4, 14, 14},
            {"numberOfManualRetriesSpinBox", "NumberOfManualRetries", 5, 5, 15, 15},
            {"timeoutSecondsSpinBox", "RequestTimeout", 6, 6, 16, 16},
            {"instDirTextBox", "InstanceDir", "a", "a", "A", "A"},
            {"modsDirTextBox", "CentralModsDir", "b", "b", "B", "B"},
            {"iconsDirTextBox", "IconsDir", "c", "c", "C", "C"},
            {"downloadsDirTextBox", "DownloadsDir", "d", "d", "D", "D"},
            {"skinsDirTextBox", "SkinsDir", "e", "e", "E", "E"},
            {"javaDirTextBox", "JavaDir", "f", "f", "F", "F"},
            {"downloadsDirWatchRecursiveCheckBox", "DownloadsDirWatchRecursive", true, true, false, false},
            {"downloadsDirMoveCheckBox", "MoveModsFromDownloadsDir", true, true, false, false},
            {"sortLastLaunchedBtn", "InstSortMode", "LastLaunch", true, true, "LastLaunch"},
            {"neverRenameDirBtn", "InstRenamingMode", "MetadataOnly", true, true, "MetadataOnly"},
            {"metadataEnableBtn", "ModMetadataDisabled", true, false, true, false},
            {"dependenciesEnableBtn", "ModDependenciesDisabled", true, false, true, false},
            {"showModIncompatCheckBox", "ShowModIncompat", true, true, false, false},
            {"modpackUpdatePromptBtn", "SkipModpackUpdatePrompt", true, false, true, false},
        };
        // All settings are stored before the page exists, because this test is about what the page
        // loads when it is built.
        for (const Case& each : cases)
            set(each.id, each.stored);
        open();
        for (const Case& each : cases) {
            QWidget* const control = find(each.control);
            // Qt marks one property of an input widget as its user property: the checked state of
            // buttons, the value of spin boxes and the text of line edits. This lets one loop
            // handle all these kinds of control.
            const QMetaProperty property = control->metaObject()->userProperty();
            QVERIFY2(property.read(control) == each.shown, each.control);
            property.write(control, each.entered);
        }
        QVERIFY(m_page->apply());
        for (const Case& each : cases)
            QVERIFY2(get(each.id) == each.kept, each.id);
    }

    void showsChoicesThatNobodyOffers()
    {
        set("InstSortMode", "lastlaunch");
        set("InstRenamingMode", "Sometimes");
        open();
        // "lastlaunch" differs from "LastLaunch" in case and is not recognised, so sorting by name
        // is shown and then stored. The unknown renaming mode checks no button, and apply() leaves
        // it as it was.
        QVERIFY(find<QRadioButton>("sortByNameBtn")->isChecked());
        for (const char* name : {"askToRenameDirBtn", "alwaysRenameDirBtn", "neverRenameDirBtn"})
            QVERIFY(!find<QRadioButton>(name)->isChecked());
        m_page->apply();
        QCOMPARE(get("InstSortMode"), "Name");
        QCOMPARE(get("InstRenamingMode"), "Sometimes");
    }

    void warnsWhileMetadataIsOff()
    {
        open();
        const auto* warning = find<QLabel>("metadataWarningLabel");
        QVERIFY(warning->isHidden());
        // The warning follows the box at once, before anything is applied.
        find<QCheckBox>("metadataEnableBtn")->click();
        QVERIFY(!warning->isHidden());
        set("ModMetadataDisabled", true);
        set("ModMetadataDisabled", false);
        // Passing through true makes the last set() a real change to false, which the open page
        // must follow although its box was switched off by hand.
        QVERIFY(warning->isHidden());
    }

    /// An empty path would mean the data folder itself.
    void resetsFoldersThatAreEmptied()
    {
        set("InstanceDir", "others");
        open();
        // Both the setting and the field have to return to the default after apply(), so that the
        // page shows what was stored.
        folder()->clear();
        m_page->apply();
        QCOMPARE(get("InstanceDir"), "instances");
        QCOMPARE(folder()->text(), "instances");
    }

    void keepsTheInstancesFolderWhileAGameRuns()
    {
        open();
        folder()->setText("others");
        m_services->m_updatesAreAllowed = false;
        // An open page learns of the lock from the signal. The flag is set as well because a page
        // opened later has only the flag to go by.
        emit m_services->updateAllowedChanged(false);
        // The tooltip is part of the lock: a disabled button has to tell the player why it cannot
        // be used.
        const auto isLocked = [this] {
            const auto* button = find<QPushButton>("instDirBrowseBtn");
            return !folder()->isEnabled() && !button->isEnabled() && !button->toolTip().isEmpty();
        };
        QVERIFY(isLocked());
        // Locking discards the text that was typed but not applied and shows the stored folder
        // again.
        QCOMPARE(folder()->text(), "instances");
        // setText() works on a disabled field too, so this checks that apply() itself ignores the
        // folder while locked.
        folder()->setText("others");
        m_page->apply();
        QCOMPARE(get("InstanceDir"), "instances");

        // No signal is sent to this new page; it must find out about the running game while it is
        // being built.
        open();
        QVERIFY(isLocked());
        // m_updatesAreAllowed is still false here, so the page has to go by the signal's argument.
        emit m_services->updateAllowedChanged(true);
        QVERIFY(!isLocked());
        folder()->setText("others");
        m_page->apply();
        QCOMPARE(get("InstanceDir"), "others");

        QVERIFY(QDir().mkdir("new"));
        MessageBoxAnswerer player;
        // The game starts after the dialog has opened, so the check made when the button was
        // clicked is no longer enough. The chosen folder "new" must be dropped and the field keeps
        // "others".
        player.expectDialog("Instance Folder", [&](QDialog& dialog) {
            emit m_services->updateAllowedChanged(false); // while the player selects a folder
            static_cast<QFileDialog&>(dialog).selectFile(m_data->path("new"));
            dialog.accept();
        });
        find<QPushButton>("instDirBrowseBtn")->click();
        QCOMPARE(folder()->text(), "others");
    }

    void choosesFolders()
    {
        for (const char* name : {"instances", "here", "wow!"})
            QVERIFY(QDir().mkdir(name));
        open();
        QVERIFY(find<QLabel>("labelJavaDir")->toolTip().contains(BuildConfig.displayName));
        MessageBoxAnswerer player;
        // Builds both control names from one prefix: "inst" gives "instDirBrowseBtn" and
        // "instDirTextBox". The result is the text of the field after the dialog has been
        // answered.
        const auto browse = [&](const QString& name, const QString& title, const QString& path) {
            player.expectFileDialog(title, path);
            find<QPushButton>(name + "DirBrowseBtn")->click();
            return find<QLineEdit>(name + "DirTextBox")->text();
        };
        // A folder inside the data folder is shown relative to it, so the absolute path that ends
        // in "here" becomes just "here".
        QCOMPARE(browse("inst", "Instance Folder", m_data->path("here")), "here");
        // A dialog that yields no path leaves the field alone.
        QCOMPARE(browse("inst", "Instance Folder", {}), "here");
        // An instance folder with "!" in its path raises a question first: No keeps "here", Yes
        // takes "wow!". The mods folder below accepts the same path with no question registered.
        player.expect("", QMessageBox::No);
        QCOMPARE(browse("inst", "Instance Folder", m_data->path("wow!")), "here");
        player.expect("", QMessageBox::Yes);
        QCOMPARE(browse("inst", "Instance Folder", m_data->path("wow!")), "wow!");

        QCOMPARE(browse("mods", "Mods Folder", m_data->path("wow!")), "wow!");
        QCOMPARE(browse("icons", "Icons Folder", m_data->path("here")), "here");
        // The root lies outside the data folder and therefore stays absolute.
        QCOMPARE(browse("java", "Java Folder", QDir::rootPath()), QDir::rootPath());
        QCOMPARE(browse("skins", "Skins Folder", m_data->path("here")), "here");
        QCOMPARE(browse("downloads", "Downloads Folder", m_data->path("here")), "here");
    }

    void isAsWideAsItsTexts()
    {
        open();
        // One pixel is less than the page can take, so it ends up at its minimum width. A
        // horizontal scroll range of 0 then proves that no text is cut off.
        m_page->resize(1, 400);
        m_page->show();
        const auto* area = find<QScrollArea>("scrollArea");
        QCOMPARE(area->horizontalScrollBar()->maximum(), 0);
        const int width = m_page->width();
        // The longer text reaches the page's width through layout events, so the test waits for
        // the growth before it looks at the scroll bar again.
        find<QCheckBox>("checkStopLogging")->setText(QString(200, 'm'));
        QTRY_VERIFY(m_page->width() > width);
        QCOMPARE(area->horizontalScrollBar()->maximum(), 0);
    }

    void setsUpTheUpdater()
    {
        open();
        QVERIFY(find("updateSettingsBox")->isHidden());

        FakeUpdater updater;
        updater.m_isAutomatic = true;
        // 5400 seconds are one and a half hours. The spin box holds whole hours and shows 1, so
        // applying without an edit stores 1 × 3600 = 3600 seconds.
        updater.m_seconds = 5400;
        m_services->m_updater = &updater;
        set("Language", "fr_CA");
        open();
        QVERIFY(!find("updateSettingsBox")->isHidden());
        QVERIFY(find<QCheckBox>("autoUpdateCheckBox")->isChecked());
        auto* hours = find<QSpinBox>("updateIntervalSpinBox");
        QCOMPARE(hours->text(), "Every 1 hours");
        m_page->apply();
        QCOMPARE(updater.m_seconds, 3600);
        // Zero has a text of its own in place of a number of hours, and is stored as 0 seconds.
        hours->setValue(0);
        QCOMPARE(hours->text(), "On Launch");
        find<QCheckBox>("autoUpdateCheckBox")->click();
        m_page->apply();
        QCOMPARE(updater.m_seconds, 0);
        QVERIFY(!updater.m_isAutomatic);

        auto* check = find<QPushButton>("checkLauncherUpdateButton");
        // The button is French after opening with "fr_CA" as the language, and retranslate() must
        // replace the text of the existing button.
        QCOMPARE(check->text(), "Vérifier les mises à jour du launcher");
        m_page->retranslate();
        QCOMPARE(check->text(), "Check for launcher updates");
        // A click while updates are not allowed must start no check. The count stays 0 until the
        // signal allows them again, then rises to 1.
        emit m_services->updateAllowedChanged(false);
        check->click();
        QCOMPARE(m_services->m_updateChecks, 0);
        emit m_services->updateAllowedChanged(true);
        check->click();
        QCOMPARE(m_services->m_updateChecks, 1);
    }
};

QTEST_MAIN(tst_LauncherPage)
#include "tst_LauncherPage.moc"
