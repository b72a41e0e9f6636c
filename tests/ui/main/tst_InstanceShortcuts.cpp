// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/InstanceShortcuts.h"

#include "appearance/IconList.h"
#include "kit/MessageBoxAnswerer.h"
#include "ui/common/InstanceGuards.h"
#include "ui/common/InstanceServices.h"

#include <QFileDialog>
#include <QStandardPaths>
#include <QTest>

using ShortcutUtils::Shortcut;

// Creates desktop shortcuts for an instance and reads the written files back to check the command,
// the icon and the place. Each test gets a fresh instance "Pack", two icons of different colours
// and a home folder of its own. The shortcuts go to the desktop, the applications folder or a path
// that the player picks, and the messages shown on the way are answered and compared. The
// remaining tests cover failures, where neither a file nor a crash may result.
class tst_InstanceShortcuts : public QObject
{
    Q_OBJECT

    std::optional<InstanceServices> m_services;
    std::unique_ptr<IconList> m_icons;
    // Belongs to the list in the services and is looked up again by each init().
    BaseInstance* m_instance = nullptr;

    // The extra argument contains quotes on purpose, so that the escaping in the command is
    // tested. The empty icon key leaves the choice of icon to the instance.
    Shortcut shortcut(const QString& name) const
    {
        return {.instance = m_instance,
                .name = name,
                .targetText = "world",
                .parent = nullptr,
                .extraArguments = {"--world", "New \"World\""},
                .iconKey = {},
                .target = ShortcutTarget::Other};
    }

    // Returns the rest of the line after "key=". The line break before the key keeps longer keys
    // that end alike from matching, but it also means that a key on the first line is not found. A
    // missing key gives an empty text.
    static QString valueIn(const QString& path, const QString& key)
    {
        return contentOf(path).section('\n' + key + '=', 1).section('\n', 0, 0);
    }

private slots:
    void init()
    {
        m_services.emplace();
        QDir().mkpath("home/Desktop");
        qputenv("HOME", QDir::current().filePath("home").toUtf8());
        // An earlier test may have set XDG_DATA_HOME, which decides whether the command names the
        // data folder.
        for (const char* folder : {"XDG_DATA_HOME", "XDG_CONFIG_HOME"})
            qunsetenv(folder);

        QDir().mkdir("icons");
        // One plain colour per icon lets a single pixel tell which icon a shortcut has.
        for (const auto& [key, colour] : {std::pair("grass", Qt::green), std::pair("other", Qt::red)}) {
            QImage picture(64, 64, QImage::Format_RGB32);
            picture.fill(colour);
            QVERIFY(picture.save(QString("icons/%1.png").arg(key)));
        }
        m_icons = std::make_unique<IconList>(QStringList(), "icons");
        m_services->m_icons = m_icons.get();
        m_services->add({"Pack"});
        m_instance = m_services->instances()->getInstanceById("Pack");
    }

    void startsTheInstanceFromTheDesktop()
    {
        qputenv("XDG_DATA_HOME", QDir::currentPath().toUtf8()); // makes this the default data folder
        MessageBoxAnswerer player;
        player.expect("Create Shortcut", QMessageBox::Ok);
        player.expect("Create Shortcut", QMessageBox::Ok);
        QVERIFY(ShortcutUtils::createInstanceShortcutOnDesktop(shortcut("Pack: One?")));
        // The same name a second time has to fail, since the file already exists, and must not
        // replace it.
        QVERIFY(!ShortcutUtils::createInstanceShortcutOnDesktop(shortcut("Pack: One?")));
        QCOMPARE(player.texts(), QStringList({"Created a shortcut to this world on your desktop!",
                                              "Failed to create world shortcut!"}));

        // The colon and the question mark become "-" in the file name, while the recorded shortcut
        // keeps the name as typed.
        const QString path = QDir::current().filePath("home/Desktop/Pack- One-.desktop");
        // A quote within an argument is escaped twice, once for the command and once for the
        // desktop file's text, so two backslashes stand before it.
        QCOMPARE(valueIn(path, "Exec"), QString(R"("%1" "--launch" "%2" "--world" "New \\"World\\"")")
                                            .arg(QCoreApplication::applicationFilePath(), m_instance->uuid()));
        const QList<ShortcutData> made = m_instance->shortcuts();
        // The failed second attempt is not recorded.
        QCOMPARE(made.size(), 1);
        QCOMPARE(made.first().name, "Pack: One?");
        QCOMPARE(made.first().filePath, path);
        QCOMPARE(made.first().target, ShortcutTarget::Other);
    }

    void namesTheFolderOfALauncherThatWasGivenOne()
    {
        // XDG_DATA_HOME is unset here, so the current folder is not the default data folder and
        // the command has to name it. The path is given without an ending, and ".desktop" is
        // added.
        QVERIFY(ShortcutUtils::createInstanceShortcut(shortcut("Pack"), "pack"));
        const QString command = valueIn("pack.desktop", "Exec");
        QVERIFY2(command.endsWith(" \"--dir\" \"" + QDir::currentPath() + '"'), qPrintable(command));
    }

    void startsTheImageThatHoldsTheLauncher()
    {
        qputenv("APPDIR", QCoreApplication::applicationDirPath().toUtf8());
        qputenv("APPIMAGE", "/home/a/Launcher.AppImage");
        // The result is checked only after both variables are unset. A failed QVERIFY leaves the
        // method at once, and the variables would then affect the tests that follow.
        const bool isMade = ShortcutUtils::createInstanceShortcut(shortcut("Pack"), "pack");
        qunsetenv("APPDIR");
        qunsetenv("APPIMAGE");
        QVERIFY(isMade);
        QVERIFY(valueIn("pack.desktop", "Exec").startsWith("\"/home/a/Launcher.AppImage\" \"--launch\" "));
    }

    void keepsTheIconOfEachShortcut()
    {
        // No icon has this key, so the green "grass" is expected in its place. The slash also
        // shows that a key cannot serve as a file name as it stands.
        m_instance->setIconKey("unknown/key");
        Shortcut other = shortcut("Other");
        other.iconKey = "other";
        QVERIFY(ShortcutUtils::createInstanceShortcut(shortcut("Own"), "own"));
        QVERIFY(ShortcutUtils::createInstanceShortcut(other, "other"));
        m_services->settings()->set("InstRenamingMode", "PhysicalDir");
        // Renaming moves the instance's folder after the shortcuts were made. The icon paths in
        // both files must still lead to a picture, each to its own.
        QVERIFY(!askToUpdateInstanceDirName(m_instance, "Pack", "New", nullptr).isEmpty());
        QCOMPARE(QImage(valueIn("own.desktop", "Icon")).pixelColor(0, 0), QColor(Qt::green));
        QCOMPARE(QImage(valueIn("other.desktop", "Icon")).pixelColor(0, 0), QColor(Qt::red));
    }

    void goesIntoTheApplicationsFolder()
    {
        MessageBoxAnswerer player;
        player.expect("Create Shortcut", QMessageBox::Ok);
        QVERIFY(ShortcutUtils::createInstanceShortcutInApplications(shortcut("Pack")));
        QCOMPARE(player.texts(), QStringList("Created a shortcut to this world in your applications folder!"));
        // With XDG_DATA_HOME unset, the folder is ".local/share" in the home folder, and the
        // shortcuts get a subfolder of their own.
        QVERIFY(QFileInfo::exists("home/.local/share/applications/Tarnwick Launcher Instances/Pack.desktop"));
    }

    void goesWhereThePlayerWants()
    {
        MessageBoxAnswerer player;
        // Cancelling the file dialog makes the call return false, shows no message and records no
        // shortcut.
        player.expectDialog("Create Shortcut", [](QDialog& dialog) { dialog.reject(); });
        QVERIFY(!ShortcutUtils::createInstanceShortcutInOther(shortcut("Pack")));
        QVERIFY(m_instance->shortcuts().isEmpty());

        player.expectDialog("Create Shortcut", [](QDialog& dialog) {
            auto& files = dynamic_cast<QFileDialog&>(dialog);
            // The desktop is the suggested place. The handler then picks another path, and the
            // file has to appear there.
            QCOMPARE(files.selectedFiles(), QStringList(QDir::current().filePath("home/Desktop/Pack.desktop")));
            files.selectFile(QDir::current().filePath("chosen.desktop"));
            dialog.accept();
        });
        player.expect("Create Shortcut", QMessageBox::Ok);
        QVERIFY(ShortcutUtils::createInstanceShortcutInOther(shortcut("Pack")));
        QCOMPARE(player.texts(), QStringList("Created a shortcut to this world!"));
        QVERIFY(QFileInfo::exists("chosen.desktop"));
    }

    void copesWithoutTheInstance()
    {
        // No dialog is announced to the answerer, as the calls have to fail without asking or
        // telling the player anything.
        const MessageBoxAnswerer nobodyAsks;
        const Shortcut gone;
        QVERIFY(!ShortcutUtils::createInstanceShortcut(gone, "gone"));
        QVERIFY(!ShortcutUtils::createInstanceShortcutOnDesktop(gone));
        QVERIFY(!ShortcutUtils::createInstanceShortcutInApplications(gone));
        QVERIFY(!ShortcutUtils::createInstanceShortcutInOther(gone));
    }

    void tellsWhenThereIsNoPlaceForTheIcon()
    {
        // Without the instance's folder the icon cannot be stored. This has to be noticed before
        // the shortcut is written, so that no file with a missing icon remains.
        QDir(m_services->path("Pack")).removeRecursively();
        MessageBoxAnswerer player;
        player.expect("Create Shortcut", QMessageBox::Ok);
        QVERIFY(!ShortcutUtils::createInstanceShortcut(shortcut("Pack"), "pack"));
        QVERIFY(player.texts().first().startsWith("Failed to create icon for application: "));
        QVERIFY(!QFileInfo::exists("pack.desktop"));
    }
};

QTEST_MAIN(tst_InstanceShortcuts)
#include "tst_InstanceShortcuts.moc"
