// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/InstallJavaDialog.h"

#include "core/SysInfo.h"
#include "kit/FileListing.h"
#include "kit/HttpServer.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/MetadataTree.h"
#include "kit/TestArchive.h"
#include "kit/TestGame.h"
#include "kit/Widgets.h"
#include "ui/common/BasePage.h"
#include "ui/common/PageContainer.h"
#include "ui/common/VersionSelectWidget.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QTest>
#include <QThreadPool>

namespace {

// Runs the dialog that installs Java against a local server. Tests describe the offered versions
// in m_tree; open() serves that tree, points the launcher at it and shows the dialog, and offer()
// does so for a single runtime. Accepting the dialog then downloads /jdk.zip and unpacks it into
// the "java" folder, whose listing shows what really happened. Lists and downloads arrive through
// the event loop, so the tests wait with retries before they look.
const QString mojang = "net.minecraft.java";
// Besides naming its versions in the metadata, this id also selects a page of the dialog.
const QString azul = "com.azul.java";

} // namespace

class tst_InstallJavaDialog : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_game = std::make_unique<TestGame>();
        m_server = std::make_unique<HttpServer>();
        m_player = std::make_unique<MessageBoxAnswerer>();
        // Unlike the objects above, the tree is not created anew, so it is emptied here; otherwise
        // the versions of the previous test would still be served.
        m_tree = {};
        // "jre" is an earlier install under the name that the tests use again. "other" belongs to
        // nobody's download and must survive every test.
        makeFiles("java", {"jre/old", "other/bin/java"});
    }

    void cleanup()
    {
        // The dialog may hold a pointer to the game's instance, so it goes first. The server stays
        // until the next init() replaces it.
        m_dialog.reset();
        m_player.reset();
        m_game.reset();
    }

    void recommendsMajors_data()
    {
        QTest::addColumn<bool>("forInstance");
        QTest::addColumn<QJsonArray>("compatible");
        QTest::addColumn<QStringList>("recommended");
        const QStringList all{"Java 25", "Java 21", "Java 17", "Java 8"};
        // Of the four majors that are served, only 21 and 17 are in the game's list. The newest
        // comes first.
        QTest::newRow("for its game") << true << QJsonArray{17, 21} << QStringList{"Java 21", "Java 17"};
        QTest::newRow("for a game that does not tell") << true << QJsonArray() << all;
        // Without an instance the game's 17 does not count. The majors that exist under mojang
        // decide instead, and those are 21 and 8.
        QTest::newRow("for all games") << false << QJsonArray{17} << QStringList{"Java 21", "Java 8"};
    }
    void recommendsMajors()
    {
        QFETCH(bool, forInstance);
        QFETCH(QJsonArray, compatible);
        QFETCH(QStringList, recommended);
        m_game->add("net.minecraft", {{"compatibleJavaMajors", compatible}});
        for (const char* major : {"java8", "java17", "java21", "java25"})
            m_tree.add(azul, major);
        for (const char* major : {"java8", "java21"})
            m_tree.add(mojang, major);

        open(azul, forInstance ? &m_game->instance() : nullptr);
        QTRY_COMPARE(shown(majors()), recommended);
        auto* box = m_dialog->findChild<QCheckBox*>();
        // The box switches between all four majors and the recommended ones, with no need to load
        // anything again.
        box->click();
        QCOMPARE(shown(majors()).size(), 4);
        box->click();
        QCOMPARE(shown(majors()), recommended);
    }

    void showsTheRuntimesOfTheMajor()
    {
        m_tree.add(mojang, "java17", {{"runtimes", QJsonArray{runtime("a"), runtime("b")}}});
        // The newest major comes first and is selected, but it has a runtime for this one system
        // only. Elsewhere its list is loaded and still empty.
        m_tree.add(mojang, "java21", {{"runtimes", QJsonArray{runtime("c", "archive", "mac-os-x64")}}});
        open();
        const QString unavailable = "No Java versions are currently available for your OS.";
        QCOMPARE(runtimes().view()->currentEmptyString(), ""); // empty until the list has been loaded
        QTRY_COMPARE(runtimes().view()->currentEmptyString(), unavailable);
        QVERIFY(!canDownload());

        majors().view()->setCurrentIndex(majors().view()->model()->index(1, 0));
        QTRY_VERIFY(canDownload());
        QCOMPARE(runtimes().view()->model()->rowCount(), 2);
        // The second runtime is chosen so that a refresh which falls back to the first would be
        // noticed.
        runtimes().view()->setCurrentIndex(runtimes().view()->model()->index(1, 0));
        const auto chosen = runtimes().selectedVersion();

        const int loads = m_server->hits("/meta/net.minecraft.java/java17.json");
        m_dialog->findChild<QPushButton*>()->click(); // the button "Refresh"
        // The button could still be enabled by the old list, so the new request has to be seen
        // before canDownload() means anything.
        QTRY_VERIFY(m_server->hits("/meta/net.minecraft.java/java17.json") > loads);
        QTRY_VERIFY(canDownload());
        QCOMPARE(runtimes().selectedVersion()->name(), chosen->name());

        m_player->expect("Error", QMessageBox::Ok);
        // Taken before the page changes, because runtimes() looks at the selected page and would
        // lead to another list afterwards.
        const VersionSelectWidget& hidden = runtimes();
        m_dialog->findChild<PageContainer*>()->selectPage(azul); // the service does not offer this vendor
        QVERIFY(!canDownload());
        hidden.view()->setCurrentIndex(hidden.view()->model()->index(0, 0)); // as when a hidden list is loaded late
        QVERIFY(!canDownload());
        QTRY_COMPARE(majors().view()->currentEmptyString(), "Couldn't load or download the Java version lists!");
        QTRY_COMPARE(m_player->texts().size(), 1);
    }

    void installs_data()
    {
        QTest::addColumn<QByteArray>("file");
        QTest::addColumn<QString>("error");
        QTest::addColumn<QStringList>("folder");
        const QStringList others{"other/", "other/bin/", "other/bin/java"};
        // The new runtime replaces the old one as a whole, so jre/old is gone. The archive's top
        // folder "jdk" gives way to the name from the metadata.
        QTest::newRow("a runtime") << QByteArray("jdk/bin/java") << ""
                                   << QStringList{"jre/", "jre/bin/", "jre/bin/java"} + others;
        // Without bin/java the archive is of no use, and the earlier install must stay.
        QTest::newRow("none") << QByteArray("jdk/readme") << "Java download failed: Failed to find Java binary path"
                              << QStringList{"jre/", "jre/old"} + others;
    }
    void installs()
    {
        QFETCH(QByteArray, file);
        QFETCH(QString, error);
        m_server->on("/jdk.zip", Answer(archiveOf({{file, "x"}})));
        offer(runtime("jre"));
        if (!error.isEmpty())
            m_player->expect("Error", QMessageBox::Ok);
        // The signal carries an invalid index, so the runtime to install must come from the
        // selection.
        emit runtimes().view()->doubleClicked({});
        // This holds for both rows: the dialog is accepted even if the archive turns out to hold
        // no Java, and the message reports that.
        QCOMPARE(m_dialog->result(), int(QDialog::Accepted));
        QVERIFY(!m_dialog->isVisible());
        QTRY_COMPARE(m_player->texts().join('\n'), error);
        // Work on the files may still be running in other threads, so the listing has to wait for
        // it.
        QThreadPool::globalInstance()->waitForDone();
        QFile::remove("java/jdk.zip"); // the cached archive
        QTEST(listingOf("java"), "folder");
    }

    void aborts_data()
    {
        QTest::addColumn<bool>("dialogGoes");
        QTest::newRow("by the button") << false;
        QTest::newRow("after the window has gone") << true;
    }
    void aborts()
    {
        QFETCH(bool, dialogGoes);
        // The download never ends by itself, so only the abort can finish it.
        m_server->on("/jdk.zip", Answer::never());
        offer(runtime("jre"));
        m_player->expectDialog("Please wait...", [&](QDialog& progress) {
            // The request must have reached the server, so that a running download is aborted and
            // not one that has yet to start.
            QTRY_COMPARE(m_server->hits("/jdk.zip"), 1);
            // The dialog is destroyed while its accept() is still running. The progress window
            // must outlast it, as its button is clicked next.
            if (dialogGoes)
                m_dialog.reset();
            progress.findChild<QPushButton*>()->click();
        });
        m_dialog->accept();
        QCOMPARE(m_dialog == nullptr, dialogGoes);
        QThreadPool::globalInstance()->waitForDone();
        QCOMPARE(listingOf("java"), QStringList({"jre/", "jre/old", "other/", "other/bin/", "other/bin/java"}));
    }

    void refusesWhatItCannotInstall_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("type");
        QTest::newRow("unknown type") << "jre"
                                      << "torrent";
        // A name becomes a folder below "java", so it must be a single plain one. "." and
        // "../java" would both mean "java" itself, and "other/bin" would end up inside another
        // runtime.
        for (const char* name : {"", ".", "..", "other/bin", "../java", "a\\b"})
            QTest::addRow("name \"%s\"", name) << name << "archive";
    }
    void refusesWhatItCannotInstall()
    {
        QFETCH(QString, name);
        QFETCH(QString, type);
        offer(runtime(name, type));
        m_player->expect("Error", QMessageBox::Ok);
        m_dialog->accept();
        QTRY_COMPARE(m_player->texts(), QStringList("Could not determine Java download type!"));
        // Unlike a failed download, a refusal leaves the dialog open, requests nothing and touches
        // no installed runtime.
        QVERIFY(m_dialog->isVisible());
        QCOMPARE(m_server->hits("/jdk.zip"), 0);
        QVERIFY(QFileInfo::exists("java/jre/old"));
        QVERIFY(QFileInfo::exists("java/other/bin/java"));
    }

private:
    // By default the runtime fits the system the test runs on and so gets listed. The address is
    // that of m_server, which must exist already.
    QJsonObject runtime(const QString& name, const QString& type = "archive",
                        const QString& system = SysInfo::getSupportedJavaArchitecture())
    {
        return {{"name", name},
                {"runtimeOS", system},
                {"downloadType", type},
                {"url", m_server->url("/jdk.zip").toString()}};
    }

    void open(const QString& page = {}, BaseInstance* instance = nullptr)
    {
        // The dialog loads its lists from this address, so the tree has to be filled and served
        // before the dialog is created.
        m_game->set("MetaURLOverride", m_tree.serve(*m_server).toString());
        m_dialog = std::make_unique<Java::InstallDialog>(page, instance);
        m_dialog->show();
    }

    /// Opens the dialog with a single runtime, which is selected.
    void offer(const QJsonObject& runtime)
    {
        m_tree.add(mojang, "java21", {{"runtimes", QJsonArray{runtime}}});
        open();
        // The button is enabled only once the lists have arrived and the runtime is selected, so
        // callers can accept right away.
        QTRY_VERIFY(canDownload());
    }

    VersionSelectWidget& selector(int index) const
    {
        const BasePage* page = m_dialog->findChild<PageContainer*>()->selectedPage();
        // The page is looked up at each call, so the result follows a change of page. Its lists
        // are told apart by their order in the widget tree: majors first, then runtimes.
        return *dynamic_cast<const QWidget*>(page)->findChildren<VersionSelectWidget*>().at(index);
    }
    VersionSelectWidget& majors() const { return selector(0); }
    VersionSelectWidget& runtimes() const { return selector(1); }

    static QStringList shown(const VersionSelectWidget& selector) { return rowsOf(*selector.view()->model()); }

    bool canDownload() const
    {
        return m_dialog->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->isEnabled();
    }

    std::unique_ptr<TestGame> m_game;
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<MessageBoxAnswerer> m_player;
    std::unique_ptr<Java::InstallDialog> m_dialog;
    MetadataTree m_tree;
};

QTEST_MAIN(tst_InstallJavaDialog)
#include "tst_InstallJavaDialog.moc"
