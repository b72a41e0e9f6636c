// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/NewInstanceDialog.h"

#include "NewInstanceServices.h"
#include "core/FileSystem.h"
#include "kit/MarkingTranslator.h"
#include "kit/MessageBoxAnswerer.h"
#include "ui/common/BasePage.h"
#include "ui/common/IconPickerDialog.h"

#include <QComboBox>
#include <QTest>
#include <QToolButton>

namespace {

// A task that does nothing, for tests that need something to hand to the dialog. As it is a
// `QObject`, a `QPointer` can tell when the dialog has deleted it.
class IdleTask : public InstanceTask
{
protected:
    void executeTask() override {}
};

} // namespace

// Tests the frame around the pages: the name, group and icon fields, the OK button and the life of
// the suggested task. Most tests play the part of a page by calling `setSuggestedPack` themselves,
// then take the result with `extractTask`. `init` does not open the dialog, because groups,
// capabilities and translators have to be in place before it is built.
class tst_NewInstanceDialog : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_launcher = std::make_unique<NewInstanceServices>();
        // Each picture has a single colour, so one pixel tells which of them is shown. The cover
        // lies outside the icon folder and is thus unknown to the icon list until the dialog
        // installs it.
        for (const auto& [file, colour] :
             {std::pair("icons/grass.png", Qt::green), {"icons/other.png", Qt::blue}, {"cover.png", Qt::red}}) {
            QImage picture(80, 80, QImage::Format_RGB32);
            picture.fill(colour);
            QVERIFY(picture.save(file));
        }
        // Called directly, so the list knows the new files without waiting for a notice from the
        // file system.
        m_launcher->m_icons.directoryChanged("icons");
    }
    void cleanup() { m_launcher.reset(); }

    void namesTheInstance_data()
    {
        QTest::addColumn<QString>("suggested");
        QTest::addColumn<QString>("version");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("name"); ///< empty if no instance can be created
        const auto row = [](const char* title, const QString& suggested, const QString& version, const QString& typed,
                            const QString& name) { QTest::newRow(title) << suggested << version << typed << name; };
        row("suggested", " Pack ", "", "", "Pack");
        // The version is appended to a suggested name but not to a typed one: "Pack" with "1.2"
        // gives "Pack 1.2", while a typed " Mine " gives just "Mine".
        row("with a version", "Pack", "1.2", "", "Pack 1.2");
        row("typed", "Pack", "1.2", " Mine ", "Mine");
        // Typed blanks count as nothing typed, so the suggestion is used. Without a usable
        // suggestion, as in the last row, OK stays disabled.
        row("blanks", "Pack", "", "  ", "Pack");
        row("only typed", "", "", "Mine", "Mine");
        row("none", " ", "", "  ", "");
    }
    void namesTheInstance()
    {
        QFETCH(QString, name);
        QFETCH(QString, suggested);
        QFETCH(QString, version);
        QFETCH(QString, typed);
        NewInstanceDialog& dialog = m_launcher->open();
        dialog.setSuggestedPack(suggested, version, std::make_unique<IdleTask>());
        // The name field has the focus once a pack is suggested, so the player can type at once;
        // the keys below are sent to whatever has it.
        QCOMPARE(dialog.focusWidget()->objectName(), "instNameTextBox");
        QTest::keyClicks(dialog.focusWidget(), typed);
        QCOMPARE(m_launcher->ok().isEnabled(), !name.isEmpty());
        const auto task = dialog.extractTask();
        // Without a name the task is not looked at, just the empty name of the dialog.
        QVERIFY(!name.isEmpty() ? task->name() == name : dialog.instName().isEmpty());
        // The first call handed the task over to the caller, so the dialog has none left.
        QCOMPARE(dialog.extractTask(), nullptr);
    }

    void offersTheGroups_data()
    {
        QTest::addColumn<QString>("initial");
        QTest::addColumn<QStringList>("groups");
        QTest::newRow("none") << "" << QStringList{"", "A", "B"};
        QTest::newRow("known") << "B" << QStringList{"", "A", "B"};
        // Groups are compared with case: "b" is not "B", so it is added as a new entry, right
        // after the empty one and before the sorted known groups.
        QTest::newRow("new") << "b" << QStringList{"", "b", "A", "B"};
        // The trailing blank is removed before the comparison, so "B " selects the known group B
        // instead of adding another.
        QTest::newRow("of older times") << "B " << QStringList{"", "A", "B"};
    }
    void offersTheGroups()
    {
        QFETCH(QString, initial);
        QFETCH(QStringList, groups);
        // The file names B before A, which shows that the box sorts the groups. It has to be
        // loaded before the dialog opens and fills the box.
        FS::write("instances/instgroups.json",
                  R"({"formatVersion": "1", "groups": {"B": {"instances": ["x"]}, "A": {"instances": ["y"]}}})");
        m_launcher->m_instances.loadGroupList();
        NewInstanceDialog& dialog = m_launcher->open(initial);
        // `extractTask` below needs a task to put the group on.
        dialog.setSuggestedPack("Pack", std::make_unique<IdleTask>());
        auto& box = m_launcher->find<QComboBox>("groupBox");
        QCOMPARE(box.count(), groups.size());
        for (int i = 0; i < box.count(); ++i)
            QCOMPARE(box.itemText(i), groups.at(i));
        QCOMPARE(box.currentText(), initial.simplified());
        box.setEditText(" C ");
        // A group typed by the player is trimmed as well.
        QCOMPARE(dialog.extractTask()->groupName(), "C");
    }

    void hasPages_data()
    {
        QTest::addColumn<bool>("hasKey");
        QTest::newRow("with a key for CurseForge") << true;
        QTest::newRow("without") << false;
    }
    void hasPages()
    {
        QFETCH(const bool, hasKey);
        // The capabilities decide which pages are built, so they are set before the dialog opens.
        m_launcher->services().m_capabilities = hasKey ? AppServices::SupportsFlame : AppServices::None;
        const MarkingTranslator other; // most services have the same name in all languages
        m_launcher->open();
        QStringList pages;
        // The order of the pages is compared too, along with the id, name and help page of each
        // one.
        for (const BasePage* page : m_launcher->m_dialog->findChild<PageContainer*>()->getPages())
            pages.append(page->id() + ", " + page->displayName() + ", " + page->helpPage());
        // The translator puts a ~ before each text that went through translation. Names without
        // it, such as Technic, are shown as they are.
        QStringList expected{"vanilla, ~Custom, Vanilla-platform",
                             "import, ~Import, Zip-import",
                             "atl, ATLauncher, ATL-platform",
                             "flame, CurseForge, Flame-platform",
                             "ftb, FTB, FTB-platform",
                             "legacy_ftb, FTB Legacy, FTB-legacy",
                             "import_ftb, ~FTB App Import, FTB-import",
                             "modrinth, ~Modrinth, Modrinth-platform",
                             "technic, Technic, Technic-platform"};
        if (!hasKey)
            expected.removeAt(3);
        QCOMPARE(pages, expected);
    }

    /// Most pages are never opened, so they load nothing in advance.
    void asksForNothingButVersionsWhenItOpens()
    {
        m_launcher->services().m_network.m_internet = &m_launcher->m_server;
        m_launcher->m_tree.add("net.minecraft", "1.20.1");
        m_launcher->open();
        // Once the version is suggested, the first page has loaded its list, so there are requests
        // to look at.
        QTRY_COMPARE(m_launcher->suggestedName(), "1.20.1");
        for (const HttpRequest& request : m_launcher->m_server.requests())
            QVERIFY2(request.target.startsWith("/meta/"), request.target);
    }

    void takesTheSearchAlong()
    {
        m_launcher->services().m_network.m_internet = &m_launcher->m_server;
        m_launcher->open();
        m_launcher->select("atl");
        m_launcher->find<QLineEdit>("atl", "searchEdit").setText("lamps");
        // The text has to survive a visit to a page in between.
        m_launcher->select("vanilla");
        m_launcher->select("technic");
        QCOMPARE(m_launcher->find<QLineEdit>("technic", "searchEdit").text(), "lamps");
        // A single search and no request for the trending list show that the text was in place
        // before the page loaded anything.
        QTRY_COMPARE(m_launcher->m_server.hits("/search"), 1);
        QCOMPARE(m_launcher->m_server.hits("/trending"), 0); // the list without a search text
    }

    /// Shared texts are translated in the context of each page.
    void translatesSharedTextsForEachPage()
    {
        // Marks just the texts of this context, so the same words carry a ~ on one page and not on
        // the other.
        const MarkingTranslator other("LegacyFTB::Page");
        m_launcher->open();
        for (const auto& [page, text] :
             {std::pair("legacy_ftb", "~Search and filter..."), {"import_ftb", "Search and filter..."}}) {
            m_launcher->select(page);
            QCOMPARE(m_launcher->find<QLineEdit>(page, "searchEdit").placeholderText(), text);
        }
    }

    void keepsOnlyTheSuggestionOfTheShownPage()
    {
        NewInstanceDialog& dialog = m_launcher->open();
        // The pointers only watch. Ownership passes to the dialog below, and they become null when
        // it deletes the tasks.
        const QPointer<InstanceTask> first = new IdleTask;
        const QPointer<InstanceTask> second = new IdleTask;
        dialog.setSuggestedPack("first", std::unique_ptr<InstanceTask>(first));
        dialog.setSuggestedPack("second", std::unique_ptr<InstanceTask>(second));
        // A new suggestion replaces the earlier one and deletes its task.
        QVERIFY(!first);
        QVERIFY(second);
        auto* pages = dialog.findChild<PageContainer*>();
        // Connected before the page changes, because the check must run during the signal: whoever
        // reacts to it must no longer find the old suggestion. The lambda holds a copy of the
        // pointer, which keeps watching the same task.
        connect(pages, &PageContainer::selectedPageChanged, this, [second] { QVERIFY(!second); }); // deleted by now
        pages->selectPage("import");
        QVERIFY(!m_launcher->ok().isEnabled());
        QCOMPARE(m_launcher->suggestedName(), "");
    }

    void showsTheSuggestionOfAPageThatOpensAgain()
    {
        m_launcher->m_tree.add("net.minecraft", "1.20.1");
        auto* pages = m_launcher->open().findChild<PageContainer*>();
        QTRY_COMPARE(m_launcher->suggestedName(), "1.20.1");
        pages->selectPage("import");
        // The name is taken from the file in the address: pack.zip suggests "pack".
        m_launcher->find<QLineEdit>("modpackEdit").setText("https://example.org/pack.zip");
        // Opening a page drops the suggestion of the previous one, so each page has to make its
        // own again, at once and without new input.
        for (const auto& [page, name] : {std::pair("vanilla", "1.20.1"), {"import", "pack"}}) {
            pages->selectPage(page);
            QCOMPARE(m_launcher->suggestedName(), name);
            QVERIFY(m_launcher->ok().isEnabled());
        }
    }

    void installsASuggestedPictureWhenItIsNeeded_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("key");
        // Only the last suffix is cut off for the key, so the dot in 1.2 survives.
        QTest::newRow("plain") << "ftb_1.2.png"
                               << "ftb_1.2.png"
                               << "ftb_1.2";
        // A slash would name a subfolder, so it is replaced by a hyphen.
        QTest::newRow("with a slash") << "A/B pack.png"
                                      << "A-B pack.png"
                                      << "A-B pack";
        // The icon folder already has other.png, whose key is "other". The new file would get the
        // same key despite its different suffix, so a number is added.
        QTest::newRow("taken") << "other.jpg"
                               << "other 2.jpg"
                               << "other 2";
    }
    void installsASuggestedPictureWhenItIsNeeded()
    {
        QFETCH(QString, name);
        QFETCH(QString, file);
        QFETCH(QString, key);
        NewInstanceDialog& dialog = m_launcher->open();
        dialog.setSuggestedPack("Pack", std::make_unique<IdleTask>());
        dialog.setSuggestedIconFromFile("cover.png", name);
        // The picture is shown at once, but nothing is copied and the key stays "default" until
        // the dialog is accepted. Packs that are merely looked at thus leave no icons behind.
        QCOMPARE(shownColour(), QColor(Qt::red));
        QCOMPARE(dialog.iconKey(), "default");
        QVERIFY(!QFile::exists("icons/" + file));

        // Return accepts the dialog, which is the moment the picture is installed. The task must
        // be taken after that to carry the new key.
        QTest::keyClick(&dialog, Qt::Key_Return);
        QCOMPARE(dialog.extractTask()->iconKey(), key);
        QVERIFY(QFile::exists("icons/" + file));
        QCOMPARE(colourOf(m_launcher->m_icons.getIcon(key)), QColor(Qt::red));
    }

    void dropsASuggestedPicture()
    {
        NewInstanceDialog& dialog = m_launcher->open();
        m_launcher->pickIcon("other");
        dialog.setSuggestedIconFromFile("cover.png", "cover.png");
        dialog.setSuggestedPack(); // as when another page opens
        // The suggestion hid the picked icon without replacing it, so clearing the suggestion
        // brings that icon back.
        QCOMPARE(shownColour(), QColor(Qt::blue));
        dialog.accept();
        QCOMPARE(dialog.iconKey(), "other");
        // Accepting must not install a picture that was dropped.
        QVERIFY(!QFile::exists("icons/cover.png"));
    }

    void letsThePlayerPickAnIcon()
    {
        NewInstanceDialog& dialog = m_launcher->open();
        dialog.setSuggestedIconFromFile("cover.png", "cover.png");
        MessageBoxAnswerer player;
        player.expectDialog("Pick icon", [](QDialog& picker) {
            // Opening the picker installs the suggested picture first, so that it can be
            // preselected there. It therefore stays the icon even though the picker is rejected.
            QCOMPARE(static_cast<IconPickerDialog&>(picker).selectedIconKey, "cover");
            picker.reject();
        });
        m_launcher->find<QToolButton>("iconButton").click();
        QCOMPARE(dialog.iconKey(), "cover");
        QCOMPARE(shownColour(), QColor(Qt::red));
        dialog.setSuggestedPack(); // the next pack may have no picture
        // The player has picked nothing, so the key of the earlier suggestion must not carry over.
        QCOMPARE(dialog.iconKey(), "default");

        m_launcher->pickIcon("other");
        dialog.setSuggestedPack();
        // An icon that the player did pick outlasts any change of the suggestion.
        QCOMPARE(dialog.iconKey(), "other");
        QCOMPARE(shownColour(), QColor(Qt::blue));
    }

    void remembersItsSize()
    {
        NewInstanceDialog& first = m_launcher->open();
        QVERIFY(first.height() <= 710);
        first.resize(750, 600);
        const QPointer<InstanceTask> task = new IdleTask;
        first.setSuggestedPack("Pack", std::unique_ptr<InstanceTask>(task));
        // Escape rejects the dialog, and the size must be remembered in that case too.
        QTest::keyClick(&first, Qt::Key_Escape);
        QCOMPARE(first.result(), int(QDialog::Rejected));
        QCOMPARE(m_launcher->open().size(), QSize(750, 600));
        // The task was never extracted, so it was still the dialog's to delete.
        QVERIFY(!task);
    }

private:
    QColor shownColour() const { return colourOf(m_launcher->find<QToolButton>("iconButton").icon()); }
    // Takes the centre of a 16 pixel version, which is enough for pictures of one colour. An icon
    // without a picture gives an invalid colour, which equals none of the expected ones.
    static QColor colourOf(const QIcon& icon) { return icon.pixmap(16).toImage().pixelColor(8, 8); }

    std::unique_ptr<NewInstanceServices> m_launcher;
};

QTEST_MAIN(tst_NewInstanceDialog)
#include "tst_NewInstanceDialog.moc"
