// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/TranslationsModel.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/HttpServer.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "net/HttpMetaCache.h"
#include "ui/settings/LanguagePage.h"

#include <QCheckBox>
#include <QTest>
#include <QTreeView>

// Drives a LanguagePage through clicks on its list and checks three states that may differ: the
// row that is current, the language the model has selected and the "Language" setting. Each test
// starts with a fresh Launcher from init(), then calls open(), which stores a language, writes the
// index of offered ones and builds the model before the page. The helpers read m_page and
// m_languages, so they work only after open().
class tst_LanguagePage : public QObject
{
    Q_OBJECT

    struct Launcher
    {
        Launcher()
        {
            m_services.m_metacache = &m_cache;
            m_cache.addBase("translations", "translations");
            FS::write("translations/tok.po", "msgctxt \"LanguagePage\"\nmsgid \"Language\"\nmsgstr \"Toki\"\n");
        }
        // The default locale belongs to the whole process, so a language chosen in one test would
        // otherwise carry over into the next.
        ~Launcher() { QLocale::setDefault(QLocale::system()); }

        // Members are built in this order before the constructor's body runs and destroyed in
        // reverse, so m_data exists before the services, the cache and the server, and outlives
        // them.
        TemporaryData m_data;
        TestServices m_services;
        HttpMetaCache m_cache;
        HttpServer m_server;
    };

    std::unique_ptr<Launcher> m_launcher;
    std::unique_ptr<TranslationsModel> m_languages;
    std::unique_ptr<LanguagePage> m_page;

    /// Opens the page in a launcher whose service offers these languages. "tok" is a translator's own file.
    void open(const QString& language, const QStringList& offered)
    {
        m_launcher->m_services.settings()->set("Language", language);
        offer(offered);
        m_languages =
            std::make_unique<TranslationsModel>("translations", nullptr, m_launcher->m_server.url("/").toString());
        // With the watcher silent, a test that rewrites the index has to call reloadLocalFiles()
        // itself, as keepsTheLanguageWhileTheListChanges() does.
        m_languages->findChild<QFileSystemWatcher*>()->blockSignals(true); // some file systems do not report changes
        m_launcher->m_services.m_translations = m_languages.get();
        m_page = std::make_unique<LanguagePage>();
        m_page->show();
    }

    static void offer(const QStringList& keys)
    {
        QJsonObject languages;
        for (const QString& key : keys)
            languages[key] = QJsonObject{{"file", key + ".qm"}, {"size", 1}, {"sha1", ""}};
        FS::write("translations/index_v2.json",
                  Json::toText({{"file_type", "BWR-TRANSLATION-INDEX"}, {"version", 2}, {"languages", languages}}));
    }

    QTreeView* view() const { return m_page->findChild<QTreeView*>("languageView"); }
    QString current() const { return view()->currentIndex().data(Qt::UserRole).toString(); }
    QVariant stored() const { return m_launcher->m_services.settings()->get("Language"); }

    void click(const QString& key) const
    {
        // The key must be in the list: without a match, value(0) is an invalid index that has no
        // row to click.
        const QModelIndex row = m_languages->match(m_languages->index(0), Qt::UserRole, key).value(0);
        QTest::mouseClick(view()->viewport(), Qt::LeftButton, {}, view()->visualRect(row).center());
    }

private slots:
    void init() { m_launcher = std::make_unique<Launcher>(); }
    void cleanup()
    {
        m_page.reset();
        m_languages.reset();
        m_launcher.reset();
    }

    void translatesAtOnceAndStoresLater()
    {
        open("en_US", {"eo"});
        QCOMPARE(current(), "en_US");
        click("tok");
        QCOMPARE(m_page->displayName(), "Toki");
        QCOMPARE(stored(), "en_US");
        QVERIFY(m_page->apply());
        QCOMPARE(stored(), "tok");

        // The second click on the same language must not request its file again. The request runs
        // in the event loop, hence the waiting comparison.
        click("eo");
        click("eo");
        QTRY_COMPARE(m_launcher->m_server.hits("/eo.qm"), 1);
    }

    void leavesALanguageAloneThatIsNotListed()
    {
        // "fr" is stored but not offered, so no row stands for it. Applying must not replace it
        // with a language that happens to be listed.
        open("fr", {});
        QVERIFY(QTest::qWaitForWindowActive(m_page.get()));
        QVERIFY(view()->hasFocus()); // a focused list may select its first row
        QVERIFY(m_page->apply());
        QCOMPARE(stored(), "fr");
        QCOMPARE(m_languages->selectedLanguage(), "fr");

        click("en_US");
        QVERIFY(m_page->apply());
        QCOMPARE(stored(), "en_US");
    }

    void keepsTheLanguageWhileTheListChanges()
    {
        open("fr", {"de", "fr", "it"});
        // The first pass takes "fr" out of the list, which leaves no current row; the second
        // brings it back and its row must become current again. The selected and the stored
        // language stay "fr" in both.
        for (const QStringList& offered : {QStringList{"de", "it"}, {"de", "es", "fr"}}) {
            offer(offered);
            m_languages->reloadLocalFiles();
            QCOMPARE(m_languages->selectedLanguage(), "fr");
            QCOMPARE(current(), offered.contains("fr") ? "fr" : "");
            QVERIFY(m_page->apply());
            QCOMPARE(stored(), "fr");
        }
    }

    void followsTheSettings()
    {
        open("fr", {"de", "fr"});
        m_languages->selectLanguage("de");
        m_launcher->m_services.settings()->set("Language", "de");
        QCOMPARE(current(), "de");

        auto* systemFormats = m_page->findChild<QCheckBox*>("formatCheckbox");
        systemFormats->click();
        QCOMPARE(m_launcher->m_services.settings()->get("UseSystemLocale"), true);
        QCOMPARE(QLocale(), QLocale::system());
    }
};

QTEST_MAIN(tst_LanguagePage)
#include "tst_LanguagePage.moc"
