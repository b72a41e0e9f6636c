// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/TranslationsModel.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "net/HttpMetaCache.h"

#include "kit/CompiledTranslation.h"
#include "kit/HttpServer.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

#include <QCryptographicHash>
#include <QSignalSpy>
#include <QTest>
#include <QWidget>

namespace {

/// Translates "a" into `text`.
QByteArray compiledFile(const QString& text)
{
    return compiledTranslation({{"a", text}, {"another", "?"}});
}

// Gives back "a" itself while no installed translator knows it, so a test that compares the result
// with "a" checks that no translation is loaded.
QString translated()
{
    return QCoreApplication::translate("Any", "a");
}

/// A launcher with its data folder, and the translation service.
class Launcher
{
public:
    Launcher()
    {
        m_app.m_metacache = &m_cache;
        m_cache.addBase("translations", "translations");
    }

    // Choosing a language changes the default locale of the whole process, so it is put back here
    // for the next test.
    ~Launcher() { QLocale::setDefault(QLocale::system()); }

    /// Makes the service offer a translation of "a" into `text`.
    void publish(const QString& key, const QString& text)
    {
        // The index entry takes its size and hash from the very bytes that the server offers. A
        // test that later replaces the answer for the file alone therefore makes it disagree with
        // the index.
        const QByteArray file = compiledFile(text);
        m_server.on("/files/" + key.toUtf8(), Answer(file));
        publish(key, QJsonObject{{"file", "files/" + key},
                                 {"size", file.size()},
                                 {"sha1", QString(QCryptographicHash::hash(file, QCryptographicHash::Sha1).toHex())}});
    }

    // Replaces the entry if the key is already listed. The server holds a finished copy of the
    // index, so the answer has to be set again after each change; a model that is already running
    // sees the change at its next download.
    void publish(const QString& key, const QJsonObject& language)
    {
        m_languages[key] = language;
        m_server.on("/index_v2.json", Answer(index()));
    }

    QByteArray index() const
    {
        return Json::toText({{"file_type", "BWR-TRANSLATION-INDEX"}, {"version", 2}, {"languages", m_languages}});
    }

    /// Writes the index, as if downloaded by an earlier run.
    void keepIndex() const { FS::write("translations/index_v2.json", index()); }

    // The index names its files relative to this address, so "files/fr" is fetched as /files/fr
    // from m_server. The model must go before the launcher whose folder and server it uses; the
    // tests ensure that by keeping it in a local variable.
    std::unique_ptr<TranslationsModel> start() const
    {
        return std::make_unique<TranslationsModel>("translations", nullptr, m_server.url("/").toString());
    }

    // Declared first, so the folder is there before the other members are built and goes only
    // after they are destroyed.
    TemporaryData m_data;
    TestServices m_app;
    HttpMetaCache m_cache;
    HttpServer m_server;
    QJsonObject m_languages;
};

/// Simulates a file system that does not report changes.
void ignoreFolder(const TranslationsModel& model)
{
    // The watcher is found as a child of the model. With its signals blocked, a test shows that
    // the model loads a file by its own steps and not because the folder changed.
    model.findChild<QFileSystemWatcher*>()->blockSignals(true);
}

// Keeps the order of the rows, so comparing the result checks the sorting as well as the content.
QStringList keysOf(const TranslationsModel& model)
{
    QStringList keys;
    for (int row = 0; row < model.rowCount(); row++)
        keys.append(model.index(row).data(Qt::UserRole).toString());
    return keys;
}

} // namespace

// Checks how TranslationsModel lists, chooses, downloads and loads languages. A test first
// publishes languages on the server or writes files into the folder, and then calls start(),
// because the constructor already reads the folder. Results that come through the network or the
// folder watcher need the event loop and are awaited with the QTRY macros; a plain QCOMPARE states
// that something holds at once.
class tst_TranslationsModel : public QObject
{
    Q_OBJECT

    std::unique_ptr<Launcher> m_launcher;

public:
    // Qt Test calls this before it creates the application object, so the variables are set before
    // Qt looks up the system's locale.
    static void initMain()
    {
        qputenv("LC_ALL", "C.UTF-8");
        // Makes Brazilian Portuguese the language of the system. The expected choices in
        // choosesTheLanguageOfTheSystem and the order of the rows in listsLanguages depend on it.
        qputenv("LANGUAGE", "pt_BR");
    }

private slots:
    // Runs before each data row as well as each test, so no row sees the files, settings or hit
    // counts of another.
    void init() { m_launcher = std::make_unique<Launcher>(); }
    void cleanup() { m_launcher.reset(); }

    // Starts with an empty folder, so the model has to fetch the index, then the file of the
    // language, and then load it. The test sets no language itself: "fr" is already the stored
    // choice, but it has no valid index until the downloaded index lists it.
    void translatesFromTheFirstStart()
    {
        m_launcher->publish("fr", "un");
        const auto model = m_launcher->start();
        QCOMPARE(keysOf(*model), QStringList("en_US"));
        QVERIFY(!model->selectedIndex().isValid());
        model->downloadIndex(); // already started by the constructor
        ignoreFolder(*model);

        QTRY_COMPARE(translated(), "un");
        // This text is not in the published file. It comes from Qt's own French translations,
        // which have to be loaded along with the launcher's.
        QCOMPARE(QCoreApplication::translate("QPlatformTheme", "Cancel"), "Annuler");
        QCOMPARE(QLocale().language(), QLocale::French);
        QCOMPARE(model->selectedIndex().data(), "français");
        // The constructor and the call above both asked for the index, yet it must be fetched only
        // once.
        QCOMPARE(m_launcher->m_server.hits("/index_v2.json"), 1);
        QCOMPARE(m_launcher->m_server.hits("/files/fr"), 1);
    }

    void fallsBackOnItsFiles_data()
    {
        QTest::addColumn<QByteArray>("path");
        QTest::addColumn<Answer>("answer");
        QTest::newRow("no index") << QByteArray("/index_v2.json") << Answer(404);
        QTest::newRow("page of the network") << QByteArray("/index_v2.json") << Answer("<html>Please sign in</html>");
        QTest::newRow("no file") << QByteArray("/files/fr") << Answer(404);
        // The index still holds the size and hash of the file with "un", so this well-formed file
        // has to be rejected because it does not match them.
        QTest::newRow("forged file") << QByteArray("/files/fr") << Answer(compiledFile("forged"));
    }

    void fallsBackOnItsFiles()
    {
        QFETCH(QByteArray, path);
        QFETCH(Answer, answer);
        m_launcher->publish("fr", "un");
        m_launcher->keepIndex();
        FS::write("translations/bwr_fr.qm", compiledFile("un"));
        // Has to follow publish(), which would otherwise put the good answers back.
        m_launcher->m_server.on(path, answer);
        const auto model = m_launcher->start();
        ignoreFolder(*model);
        // The index and the file are both on disk, but starting alone loads no translation. That
        // happens only once the attempted download has ended, here with the older file because one
        // of the answers is unusable.
        QCOMPARE(translated(), "a");
        model->downloadIndex();
        QTRY_COMPARE(translated(), "un");
    }

    void needsNoService()
    {
        m_launcher->publish("fr", "un");
        m_launcher->keepIndex();
        FS::write("translations/bwr_fr.qm", compiledFile("un"));
        TranslationsModel model("translations", nullptr, "");
        // Begins after the model is built, so the check for "NetJob" below covers just the two
        // calls that could start a download.
        LogCapture log;
        model.downloadIndex();
        model.updateLanguage("fr");
        // Compared without waiting: the file on disk has to be loaded before the calls return, as
        // no event loop runs in between.
        QCOMPARE(translated(), "un");
        QVERIFY(!log.contains("NetJob"));
    }

    void keepsItsTextsWhileTheirFileIsOverwritten()
    {
        m_launcher->publish("fr", "un");
        m_launcher->keepIndex();
        FS::write("translations/bwr_fr.qm", compiledFile("un"));
        const auto model = m_launcher->start();
        QVERIFY(model->selectLanguage("fr"));
        QFile file("translations/bwr_fr.qm");
        QVERIFY(file.open(QIODevice::WriteOnly)); // empties the file
        // No event loop has run since the file was emptied, so the model cannot have reloaded
        // anything. The texts must come from memory that does not depend on the file.
        QCOMPARE(translated(), "un");
    }

    void waitsForTheIndexThatHasItsLanguage()
    {
        FS::write("translations/index_v2.json", "<html>");
        const auto model = m_launcher->start();
        LogCapture log;
        FS::write("translations/tok.po", "");
        // Waits until the model has handled the change in the folder. The index on disk is
        // unreadable, so "fr" is still unlisted at this point and must stay the wanted language
        // until the next download brings it.
        QTRY_VERIFY(log.contains("Dir changed:"));

        m_launcher->publish("fr", "un");
        model->downloadIndex();
        QTRY_COMPARE(translated(), "un");
    }

    // The system asks for pt_BR. An exact match wins over plain "pt"; without one, "pt" is taken
    // and the other country's pt_PT is passed over; with no Portuguese at all, the built-in en_US
    // remains.
    void choosesTheLanguageOfTheSystem_data()
    {
        QTest::addColumn<QStringList>("listed");
        QTest::addColumn<QString>("chosen");
        QTest::newRow("with its country") << QStringList{"fr", "pt", "pt_BR"} << "pt_BR";
        QTest::newRow("without") << QStringList{"fr", "pt", "pt_PT"} << "pt";
        QTest::newRow("unknown") << QStringList{"fr"} << "en_US";
    }

    void choosesTheLanguageOfTheSystem()
    {
        QFETCH(QStringList, listed);
        QFETCH(QString, chosen);
        // Each file translates "a" into its own key, so translated() tells which language was
        // loaded.
        for (const QString& key : listed)
            m_launcher->publish(key, key);
        SettingsObject* settings = m_launcher->m_app.settings();
        settings->set("Language", "");
        const auto model = m_launcher->start();
        QTRY_COMPARE(settings->get("Language"), chosen);
        // The built-in en_US leaves the source text as it is, hence "a".
        QTRY_COMPARE(translated(), chosen == "en_US" ? "a" : chosen);
        QCOMPARE(model->selectedLanguage(), chosen);
    }

    void keepsTheChoiceOfThePlayer_data()
    {
        QTest::addColumn<bool>("isStored");
        QTest::newRow("clicked in the list") << false;
        QTest::newRow("left as it stood at the first start") << true;
    }
    // The choice is made while the index is still being downloaded, either through the model or by
    // storing it directly in the settings. The system would prefer "pt", so the arriving index
    // must not override en_US in either case.
    void keepsTheChoiceOfThePlayer()
    {
        QFETCH(bool, isStored);
        m_launcher->publish("pt", "um");
        m_launcher->m_app.settings()->set("Language", "");
        const auto model = m_launcher->start();
        QVERIFY(model->selectLanguage(isStored ? "" : "en_US"));
        if (isStored)
            m_launcher->m_app.settings()->set("Language", "en_US");
        // The built-in language is there from the start; a second row means that the index with
        // "pt" has been read.
        QTRY_COMPARE(model->rowCount(), 2);
        QCOMPARE(model->selectedLanguage(), "en_US");

        // Without a chosen language, the downloaded index decides again.
        LogCapture log;
        QVERIFY(model->selectLanguage(""));
        QVERIFY(log.contains("Selected invalid language \"\" , defaulting to \"en_US\""));
        model->downloadIndex();
        QTRY_COMPARE(m_launcher->m_app.settings()->get("Language"), "pt");
    }

    void listsLanguages()
    {
        // A key becomes part of a file name, such as bwr_fr.qm for "fr". The last two contain path
        // separators and must therefore not be listed.
        for (const char* key : {"de", "pt", "pt_BR", "fr", "en@pirate", "x/../../../evil", "x\\evil"})
            m_launcher->publish(key, key);
        m_launcher->keepIndex();
        // Of these names only tok.po adds a language. A compiled file alone, a name with a further
        // dot, an upper-case ending and another kind of file do not.
        for (const char* name : {"tok.po", "bwr_eo.qm", "old.de.po", "it.PO", "readme.txt"})
            FS::write(QString("translations/") + name, "");
        const auto model = m_launcher->start();
        // The system's languages come first, then en_US, then the others by key, with en@pirate at
        // the very end.
        QCOMPARE(keysOf(*model), QStringList({"pt", "pt_BR", "en_US", "de", "fr", "tok", "en@pirate"}));
    }

    void followsTheFolder()
    {
        m_launcher->publish("de", "eins");
        m_launcher->publish("fr", "un");
        m_launcher->publish("it", "uno");
        m_launcher->keepIndex();
        const auto model = m_launcher->start();
        QVERIFY(model->selectLanguage("fr")); // loads the translations of Qt
        // Has to keep pointing to French while "de" is removed above it and "es" is inserted,
        // which works only if the model announces its row changes properly.
        const QPersistentModelIndex french = model->selectedIndex();
        QSignalSpy changes(model.get(), &QAbstractItemModel::dataChanged);

        m_launcher->m_languages.remove("de");
        // One text is translated and one is fuzzy, so 1 of 2 gives the 50.0% expected below.
        m_launcher->publish("fr", {{"file", "f"}, {"size", 1}, {"sha1", ""}, {"translated", 1}, {"fuzzy", 1}});
        m_launcher->publish("es", "uno");
        // A translator's own .po file takes precedence over the published translation, so "a"
        // becomes "une" and not "un".
        FS::write("translations/fr.po", "msgctxt \"Any\"\nmsgid \"a\"\nmsgstr \"une\"\n");
        m_launcher->keepIndex();
        QTRY_COMPARE(keysOf(*model), QStringList({"en_US", "es", "fr", "it"}));
        QTRY_COMPARE(translated(), "une");
        QCOMPARE(french, model->selectedIndex());
        // The change has to cover both columns, or a view would keep showing the old completeness.
        QCOMPARE(changes.last()[0].toModelIndex().column(), 0);
        QCOMPARE(changes.last()[1].toModelIndex().column(), 1);
        QCOMPARE(french.sibling(french.row(), 1).data(), "50.0%");

        // Without an index, the languages stay as they are, and no new index is downloaded.
        LogCapture log;
        QVERIFY(QFile::remove("translations/index_v2.json"));
        // Without this wait the checks below could pass before the model has noticed that the
        // index is gone.
        QTRY_VERIFY(log.contains("Dir changed:"));
        QCOMPARE(model->selectedLanguage(), "fr");
        QCOMPARE(translated(), "une");
        QVERIFY(!log.contains("Downloading Translations Index..."));
    }

    void reportsAFaultyIndex_data()
    {
        QTest::addColumn<QByteArray>("index");
        QTest::addColumn<QString>("message");
        QTest::addColumn<QStringList>("keys");
        const QString failed = "Translations Download Failed: index file ";
        // The language from tok.po is listed even if nothing can be read from the index.
        const QStringList none{"en_US", "tok"};
        QTest::newRow("no JSON") << QByteArray("<html>") << failed + "could not be parsed as json" << none;
        // Differs from the accepted type only in case, so the comparison has to be exact.
        QTest::newRow("another type") << QByteArray(R"({"file_type": "bwr-translation-index"})")
                                      << failed + "is of unknown file type \"bwr-translation-index\"" << none;
        QTest::newRow("newer") << QByteArray(R"({"file_type": "BWR-TRANSLATION-INDEX", "version": 3})")
                               << failed + "is of unknown format version 3" << none;
        // The entry for "es" lacks its hash. Entries are read in the order of their keys, so "de"
        // is kept from before the fault, while "fr" after it is not reached.
        QTest::newRow("half") << QByteArray(R"({"file_type": "BWR-TRANSLATION-INDEX", "version": 2, "languages": {
                                     "de": {"file": "d", "sha1": "", "size": 1},
                                     "es": {"file": "e", "size": 1},
                                     "fr": {"file": "f", "sha1": "", "size": 1}}})")
                              << failed + "could not be parsed as json" << QStringList{"en_US", "de", "tok"};
    }

    void reportsAFaultyIndex()
    {
        QFETCH(QByteArray, index);
        QFETCH(QString, message);
        FS::write("translations/index_v2.json", index);
        FS::write("translations/tok.po", "");
        // Has to exist before start(), because the constructor reads the index and reports its
        // faults.
        LogCapture log;
        const auto model = m_launcher->start();
        QVERIFY(log.texts(QtCriticalMsg).contains(message));
        QTEST(keysOf(*model), "keys");
    }

    void describesLanguages_data()
    {
        QTest::addColumn<QString>("key");
        QTest::addColumn<QString>("name");
        const auto row = [](const char* key, const char* name) { QTest::newRow(key) << QString(key) << QString(name); };
        row("de", "Deutsch");
        row("ja_KANJI", "日本語 (漢字)");
        row("es_UY", "Español de Latinoamérica");
        row("en@pirate", "Tongue of the High Seas");
        row("nan", "閩南語");
        // A key that no name is known for is shown as it stands.
        row("xx", "xx");
    }

    void describesLanguages()
    {
        QFETCH(QString, key);
        QTEST(LanguageEntry(key).displayName(), "name");
    }

    void showsHowCompleteALanguageIs()
    {
        // Fuzzy texts count towards the total but not as translated: 10 of 10 + 2 + 3 = 15 gives
        // 66.7%.
        const QJsonObject index{{"file", "f"},      {"sha1", ""}, {"size", 1},
                                {"translated", 10}, {"fuzzy", 2}, {"untranslated", 3}};
        m_launcher->publish("de", index);
        m_launcher->keepIndex();
        const auto model = m_launcher->start();
        const QModelIndex german = model->index(1, 1);
        QCOMPARE(german.data(), "66.7%");
        QCOMPARE(german.data(Qt::ToolTipRole), "de:\n10 translated\n2 fuzzy\n15 total");
        // The built-in language has no entry in the index and counts as complete.
        QCOMPARE(model->index(0, 1).data(), "100.0%");
        QCOMPARE(model->headerData(1, Qt::Horizontal), "Completeness");
    }

    void selectsLanguages()
    {
        m_launcher->publish("fr", "un");
        m_launcher->publish("tok", "wan");
        m_launcher->keepIndex();
        FS::write("translations/bwr_fr.qm", compiledFile("un"));
        FS::write("translations/bwr_eo.qm", compiledFile("unu"));
        // Esperanto has a compiled file too; "unu!" below shows that the .po file is preferred.
        FS::write("translations/eo.po", "msgctxt \"Any\"\nmsgid \"a\"\nmsgstr \"unu!\"\n");
        // A lone quotation mark is no valid .po file, so loading it has to fail.
        FS::write("translations/it.po", "\"");
        const auto model = m_launcher->start();
        ignoreFolder(*model);
        QWidget openWindow;
        // Setting the default locale does not reach widgets that already exist. The model has to
        // update the open window, from which this child inherits its locale.
        const auto* part = new QWidget(&openWindow);

        QVERIFY(model->selectLanguage("fr"));
        QCOMPARE(translated(), "un");
        QVERIFY(model->selectLanguage("eo"));
        QCOMPARE(translated(), "unu!");
        QCOMPARE(QLocale().language(), QLocale::Esperanto);
        QCOMPARE(part->locale().language(), QLocale::Esperanto);

        LogCapture log;
        QVERIFY(model->selectLanguage("it")); // loads the translations of Qt
        QVERIFY(log.texts(QtCriticalMsg).contains("Loading Application Language File failed."));
        // Neither the launcher nor Qt has a file for this language, so the call returns false. The
        // language is selected all the same, and the texts of the previous one are unloaded.
        QVERIFY(!model->selectLanguage("tok"));
        QCOMPARE(model->selectedLanguage(), "tok");
        QCOMPARE(translated(), "a");

        model->selectLanguage("fr");
        // The system's locale now wins over that of the selected language and stays through the
        // next selection. Switching it off applies the locale of the selected language at once.
        model->setUseSystemLocale(true);
        QCOMPARE(QLocale(), QLocale::system());
        QVERIFY(model->selectLanguage("en_US"));
        QCOMPARE(translated(), "a");
        QCOMPARE(QLocale(), QLocale::system());
        model->setUseSystemLocale(false);
        QCOMPARE(QLocale(), QLocale("en_US"));
    }

    void downloadsOneAfterTheOther_data()
    {
        QTest::addColumn<Answer>("first");
        QTest::newRow("good") << Answer(compiledFile("un"));
        QTest::newRow("missing") << Answer(404);
        // Promises 100 bytes, sends one and closes the connection.
        QTest::newRow("cut off") << Answer("x").announcing(100).thenClose();
    }

    // While "fr" is being downloaded, each further request replaces the one that waits: "es" gives
    // way to "de" and "de" to "it". Only "it" follows, whether the first download succeeds or
    // fails, and the request for the index is dropped.
    void downloadsOneAfterTheOther()
    {
        QFETCH(Answer, first);
        for (const char* key : {"de", "es", "fr", "it"})
            m_launcher->publish(key, key);
        m_launcher->keepIndex();
        m_launcher->m_server.on("/files/fr", first);
        const auto model = m_launcher->start();
        for (const char* key : {"fr", "es", "de", "it"})
            model->updateLanguage(key);
        model->downloadIndex();
        QTRY_COMPARE(m_launcher->m_server.hits("/files/it"), 1);
        // Waits for the last download to be stored, so that any wrongly queued request would have
        // had time to show up in the hits.
        QTRY_VERIFY(QFile::exists("translations/bwr_it.qm"));
        for (const char* path : {"/files/es", "/files/de", "/index_v2.json"})
            QCOMPARE(m_launcher->m_server.hits(path), 0);
    }

    void refusesDownloads_data()
    {
        QTest::addColumn<QString>("key");
        QTest::addColumn<QString>("message");
        QTest::newRow("built in") << "en_US"
                                  << "Cannot update builtin language \"en_US\"";
        QTest::newRow("unknown") << "xx"
                                 << "Cannot update invalid language \"xx\"";
        // This language is known only from the file tok.po, so the index offers nothing to
        // download for it.
        QTest::newRow("a translator's own") << "tok"
                                            << "Will not download an unknown translation \"tok\"";
    }

    void refusesDownloads()
    {
        QFETCH(QString, key);
        QFETCH(QString, message);
        m_launcher->publish("fr", "un");
        m_launcher->keepIndex();
        FS::write("translations/tok.po", "");
        const auto model = m_launcher->start();
        LogCapture log;
        model->updateLanguage(key);
        // Compares the whole list, so a second warning would fail the test too.
        QCOMPARE(log.texts(QtWarningMsg), QStringList(message));
        QVERIFY(log.texts(QtDebugMsg).isEmpty()); // a download would log messages
    }
};

// Creates a full QApplication, which the QWidget objects in selectsLanguages need.
QTEST_MAIN(tst_TranslationsModel)
#include "tst_TranslationsModel.moc"
