// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/CopyInstanceDialog.h"

#include "MainWindowServices.h"
#include "kit/MessageBoxAnswerer.h"
#include "ui/common/IconPickerDialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <QToolButton>

// Clicks through the dialog for copying an instance and checks which options result. Each test
// starts with two instances in different groups and a dialog for "Pack". The tests about links set
// a filesystem type, click boxes by name and compare a short string of signs, which covers both
// the widgets and the options behind them. The others check the box that selects everything, and
// the name, group and icon that the player enters.
class tst_CopyInstanceDialog : public QObject
{
    Q_OBJECT

    std::optional<MainWindowServices> m_services;
    // Refers to an instance that the services own, so it has to be destroyed before them.
    std::optional<CopyInstanceDialog> m_dialog;

    // Takes the name without its ending, so "hardLinks" finds "hardLinksCheckbox".
    QCheckBox* box(const QString& name) const { return m_dialog->findChild<QCheckBox*>(name + "Checkbox"); }

    /// One character for each check box about links: enabled "o", enabled and checked "x", disabled "-", disabled but
    /// still checked "X".
    QString linkBoxes() const
    {
        // The signs follow the order of the list below. For example, "x-oo-" means that symbolic
        // links are on, hard links and clones are blocked, and the two options for recursion and
        // saves can be chosen.
        const InstanceCopyPrefs& options = m_dialog->getChosenOptions();
        QString signs;
        for (const auto& [name, isOn] : {std::pair("symbolicLinks", options.isUseSymLinksEnabled()),
                                         {"hardLinks", options.isUseHardLinksEnabled()},
                                         {"recursiveLink", options.isLinkRecursivelyEnabled()},
                                         {"dontLinkSaves", options.isDontLinkSavesEnabled()},
                                         {"useClone", options.isUseCloneEnabled()}}) {
            const bool isChecked = box(name)->isChecked();
            // A "?" shows that a box and its stored option disagree. No row expects that sign, so
            // each such mismatch fails the test.
            signs += isChecked != isOn        ? '?'
                     : box(name)->isEnabled() ? (isChecked ? 'x' : 'o')
                                              : (isChecked ? 'X' : '-');
        }
        return signs;
    }

private slots:
    void init()
    {
        m_services.emplace();
        m_services->addInstances({"Pack", "Other"});
        m_services->instances()->setInstanceGroup("Pack", "Modded");
        m_services->instances()->setInstanceGroup("Other", "Adventure");
        m_dialog.emplace(m_services->instances()->getInstanceById("Pack"));
    }

    // The next init() replaces the services, and the dialog must not outlive the instance it was
    // made for.
    void cleanup() { m_dialog.reset(); }

    void excludesWaysToCarryOverTheFiles_data()
    {
        using FS::FilesystemType;
        QTest::addColumn<FilesystemType>("type");
        QTest::addColumn<QString>("clicks");
        QTest::addColumn<QString>("boxes");
        // Uses the filesystem and the clicks as the row's name, so a failure tells how to repeat
        // it.
        const auto row = [](FilesystemType type, const char* clicks, const char* boxes) {
            QTest::addRow("%s: %s", qUtf8Printable(FS::getFilesystemTypeName(type)), clicks) << type << clicks << boxes;
        };
        // Without any clicks, the rows show what each filesystem offers: nothing on FAT, both
        // kinds of links on EXT, and clones in addition on BTRFS.
        row(FilesystemType::FAT, "", "-----");
        row(FilesystemType::EXT, "", "oo---");
        row(FilesystemType::BTRFS, "", "oo--o");
        row(FilesystemType::BTRFS, "symbolicLinks", "x-oo-");
        row(FilesystemType::BTRFS, "symbolicLinks symbolicLinks", "oo--o");
        // Recursion that was ticked does not come back when symbolic links are switched off and on
        // again.
        row(FilesystemType::BTRFS, "symbolicLinks recursiveLink symbolicLinks symbolicLinks", "x-oo-");
        // Hard links bring recursion with them: its box is ticked and locked, hence the "X".
        row(FilesystemType::BTRFS, "hardLinks", "-xXo-");
        row(FilesystemType::BTRFS, "hardLinks dontLinkSaves hardLinks", "oo--o");
        row(FilesystemType::BTRFS, "useClone", "----x");
        row(FilesystemType::BTRFS, "useClone useClone", "oo--o");
        // Leaving out the saves also clears the option not to link them, and copying them again
        // does not restore it.
        row(FilesystemType::BTRFS, "hardLinks dontLinkSaves copySaves", "-xXo-");
        row(FilesystemType::BTRFS, "hardLinks dontLinkSaves copySaves copySaves", "-xXo-");
        // The saves are in a folder that would be linked as a whole.
        row(FilesystemType::BTRFS, "symbolicLinks dontLinkSaves", "x-xx-");
        // The reverse of the row above: once recursion is switched off, the saves can no longer be
        // kept apart, so that option is cleared too.
        row(FilesystemType::BTRFS, "symbolicLinks dontLinkSaves recursiveLink", "x-oo-");
    }
    void excludesWaysToCarryOverTheFiles()
    {
        QFETCH(FS::FilesystemType, type);
        QFETCH(QString, clicks);
        m_dialog->setFilesystemType(type);
        // An empty text must give no names at all, hence SkipEmptyParts. Clicking a disabled box
        // has no effect.
        for (const QString& name : clicks.split(' ', Qt::SkipEmptyParts))
            box(name)->click();
        QTEST(linkBoxes(), "boxes");
    }

    // A choice made on one filesystem must not survive a change to another that lacks it. Both the
    // box and the option have to be cleared, or linkBoxes() would show "X" or "?".
    void withdrawsWhatTheFilesystemCannotDo()
    {
        m_dialog->setFilesystemType(FS::FilesystemType::BTRFS);
        box("hardLinks")->click();
        m_dialog->setFilesystemType(FS::FilesystemType::FAT);
        QCOMPARE(linkBoxes(), "-----");
    }

    void selectsAllOrSome()
    {
        // A reference to the dialog's own options, so the checks below see the effect of each
        // click without asking again.
        const InstanceCopyPrefs& options = m_dialog->getChosenOptions();
        QVERIFY(options.allTrue());
        QVERIFY(box("selectAll")->isChecked());
        box("copyMods")->click();
        QVERIFY(!box("selectAll")->isChecked());
        QVERIFY(!options.isCopyModsEnabled() && options.isCopySavesEnabled() && options.isKeepPlaytimeEnabled());
        box("selectAll")->click();
        QVERIFY(options.allTrue());
        // Everything was selected, so this click clears it all. The loop then ticks the boxes one
        // by one, and the last one must tick "selectAll" again by itself.
        box("selectAll")->click();
        for (const char* name : {"keepPlaytime", "copySaves", "copyGameOptions", "copyResPacks", "copyShaderPacks",
                                 "copyServers", "copyMods", "copyScreenshots"}) {
            QVERIFY2(!box(name)->isChecked(), name);
            box(name)->click();
        }
        QVERIFY(options.allTrue());
        QVERIFY(box("selectAll")->isChecked());
    }

    void asksForNameGroupAndIcon()
    {
        auto* name = m_dialog->findChild<QLineEdit*>("instNameTextBox");
        auto* group = m_dialog->findChild<QComboBox*>("groupBox");
        const auto* ok = m_dialog->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
        QCOMPARE(m_dialog->instName(), "Pack");
        QCOMPARE(m_dialog->instGroup(), "Modded");
        QCOMPARE(group->itemText(0), "");
        QVERIFY(ok->isEnabled());
        // A name of nothing but spaces counts as empty.
        name->setText("  ");
        QVERIFY(!ok->isEnabled());
        name->setText(" Copy ");
        QVERIFY(ok->isEnabled());
        QCOMPARE(m_dialog->instName(), "Copy");
        // Spaces are trimmed at the ends and runs of them are reduced to one, so "New  group "
        // becomes "New group".
        group->setEditText("New  group ");
        QCOMPARE(m_dialog->instGroup(), "New group");

        MessageBoxAnswerer player;
        // Has to be registered before the click below that opens the picker. The cast throws if a
        // dialog of another type appears under this title.
        player.expectDialog("Pick icon", [](QDialog& dialog) {
            dynamic_cast<IconPickerDialog&>(dialog).selectedIconKey = "creeper";
            dialog.accept();
        });
        m_dialog->findChild<QToolButton*>("iconButton")->click();
        QCOMPARE(m_dialog->iconKey(), "creeper");
    }
};

QTEST_MAIN(tst_CopyInstanceDialog)
#include "tst_CopyInstanceDialog.moc"
