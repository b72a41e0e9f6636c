// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/FtbAppPage.h"

#include "PackPageTest.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/FtbAppFolder.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestPicture.h"
#include "ui/newinstance/FtbAppListModel.h"

using namespace FTBImportAPP;

// Checks how instances of the FTB app are found, listed and copied. init() points the home folder
// into the launcher's own data, where the tests write settings files and instance folders as the
// app would. getDynamicPath() is tested on its own first; the remaining tests prepare their
// folders, then call open(), which shows the page and waits for rows, and go on through the
// dialog. Folders must exist before open(), since it fails when the list stays empty.
class tst_FtbAppPage : public QObject, PackPageTest
{
    Q_OBJECT

public:
    tst_FtbAppPage() : PackPageTest("import_ftb") {}

private slots:
    void init()
    {
        m_launcher = std::make_unique<NewInstanceServices>();
        m_launcher->m_tree.add("net.minecraft", "1.9");
        // On Unix QDir::home() follows this variable, so the settings of a real app on the machine
        // are not read. It needs the launcher first, because the path lies in its folder.
        qputenv("HOME", m_launcher->path("home").toUtf8());
    }
    void cleanup() { m_launcher.reset(); }

    void findsTheInstancesOfTheApp_data()
    {
        QTest::addColumn<QStringList>("files");
        QTest::addColumn<QString>("folder");
        QTest::newRow("Linux") << QStringList{".ftba/storage/settings.json"} << "0";
        // The expected folder is the index of the winning file. Here it is "1", so the settings
        // under Library must be preferred although the other file exists as well.
        QTest::newRow("macOS first") << QStringList{".ftba/storage/settings.json",
                                                    "Library/Application Support/.ftba/bin/settings.json"}
                                     << "1";
        QTest::newRow("older app") << QStringList{".ftba/bin/settings.json"} << "0";
        // When both files exist, the one under storage goes before the one under bin.
        QTest::newRow("both") << QStringList{".ftba/storage/settings.json", ".ftba/bin/settings.json"} << "0";
        QTest::newRow("no app") << QStringList() << "";
    }
    void findsTheInstancesOfTheApp()
    {
        QFETCH(QStringList, files);
        for (int i = 0; i < files.size(); ++i)
            FS::write(home(files[i]), Json::toText({{"instanceLocation", QString::number(i)}}));
        QTEST(getDynamicPath(), "folder");
    }

    void takesNoFolderFromBrokenSettings()
    {
        // A readable file of the older app is present throughout. Broken settings under storage
        // must still give an empty path, not fall back to "old".
        FS::write(home(".ftba/bin/settings.json"), R"({"instanceLocation": "old"})");
        // In turn: cut off, not an object, without the key, and with a number where a string is
        // needed.
        for (const char* broken : {"{", "[]", "{}", R"({"instanceLocation": 1})"}) {
            FS::write(home(".ftba/storage/settings.json"), broken);
            QCOMPARE(getDynamicPath(), "");
        }
    }

    void listsInstances()
    {
        makeInstances();
        makeInstance("mine/d", "Lamps 11", "1.20.1");
        // An instance file without a name or game version must not add a row.
        FS::write(m_launcher->path("mine/other/instance.json"), "{}");
        m_launcher->set("FTBAppInstancesPath", m_launcher->path("mine"));
        open();
        // Rows of the app's folder and of the chosen folder come in one list. Numbers inside names
        // compare as numbers, so "Lamps 2" stands before "Lamps 10".
        QTRY_COMPARE(rows(), QStringList({"Lamps 2", "Lamps 10", "Lamps 11", "Skies"}));
        QCOMPARE(view().model()->index(3, 0).data(DescriptionRole), "Minecraft 1.9");
        sorting().setCurrentText("Sort by Name");
        // The leading blank and the letter case must not matter: "lamps 1" keeps 10 and 11 and
        // drops 2.
        search().setText(" lamps 1");
        QCOMPARE(rows(), QStringList({"Lamps 10", "Lamps 11"}));
    }

    void makesACopy_data()
    {
        QTest::addColumn<QString>("pictureFile");
        QTest::addColumn<QByteArray>("before");
        QTest::newRow("picture of the folder") << "folder.jpg" << QByteArray();
        // The logo file has one zero byte before the picture. The stored icon is compared with the
        // bare picture, so that byte must be removed on the way.
        QTest::newRow("logo of the pack") << ".ftbapp/logo" << QByteArray(1, 0);
    }
    void makesACopy()
    {
        makeInstances();
        QFETCH(QString, pictureFile);
        QFETCH(QByteArray, before);
        const QByteArray picture = testPicture(64, 64);
        FS::write(m_launcher->path("app/c/" + pictureFile), before + picture);
        open();
        choose("Skies");
        QCOMPARE(m_launcher->suggestedName(), "Skies");
        // The logo is a temporary copy that belongs to the dialog. The instance has to be created
        // before the dialog is destroyed, and afterwards the copy must be gone.
        QTRY_VERIFY(!logo().isEmpty());
        const QString copy = logo();
        QCOMPARE(m_launcher->createInstance(), "");
        m_launcher->m_dialog.reset();
        QVERIFY(!QFileInfo::exists(copy));
        // The icon name joins the name of the instance and its id, 12 from makeInstance().
        QCOMPARE(FS::read("icons/ftb_Skies_12.jpg"), picture);
        QCOMPARE(m_launcher->createdInstance().iconKey(), "ftb_Skies_12");
        QVERIFY(QFileInfo::exists("instances/Skies/minecraft/instance.json"));
    }

    void looksInTheChosenFolder()
    {
        makeInstances();
        makeInstance("mine/d", "Lanterns", "1.20.1");
        open();
        choose("Skies");
        // An empty path stands for a player who chooses nothing: the selection and OK have to stay
        // as they were.
        browse({});
        QVERIFY(m_launcher->ok().isEnabled());
        browse(m_launcher->path("mine"));
        // Checked before and after the rows arrive: a new folder drops the selection, and loading
        // must not select a row by itself.
        QVERIFY(!m_launcher->ok().isEnabled());
        QTRY_COMPARE(rows().size(), 4);
        QVERIFY(!m_launcher->ok().isEnabled());
        QCOMPARE(m_launcher->services().settings()->get("FTBAppInstancesPath"), m_launcher->path("mine"));
        // Choosing the default folder must not list its three instances twice.
        browse(m_launcher->path("app")); // the default folder of the app
        QTRY_COMPARE(rows().size(), 3);
    }

private:
    static QString home(const QString& path) { return QDir::home().filePath(path); }

    void makeInstance(const QString& folder, const QString& name, const QString& gameVersion) const
    {
        // The same id is used throughout, so instances are told apart by name.
        FS::write(m_launcher->path(folder + "/instance.json"),
                  ftbAppInstance({{"id", 12}, {"name", name}, {"mcVersion", gameVersion}}));
    }
    void makeInstances() const
    {
        FS::write(home(".ftba/storage/settings.json"), Json::toText({{"instanceLocation", m_launcher->path("app")}}));
        makeInstance("app/a", "Lamps 10", "1.20.1");
        // The folder name starts with a dot, which makes it hidden on Unix; it has to be listed
        // all the same.
        makeInstance("app/.b", "Lamps 2", "1.20.1");
        makeInstance("app/c", "Skies", "1.9");
    }

    void open()
    {
        m_launcher->open();
        m_launcher->select("import_ftb");
        QTRY_VERIFY(!rows().isEmpty());
    }

    void browse(const QString& chosen) const
    {
        MessageBoxAnswerer player;
        // Must be set before the click, as the dialog is answered while click() is still running.
        // The answerer ends with this function.
        player.expectFileDialog("Select FTBApp instances directory", chosen);
        find<QPushButton>("browseButton").click();
    }
};

QTEST_MAIN(tst_FtbAppPage)
#include "tst_FtbAppPage.moc"
