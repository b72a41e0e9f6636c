// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/FirstQuestions.h"

#include "kit/TestServices.h"

#include <QTest>

// Checks which questions the launcher asks at its start, given the stored settings, the name of
// the computer and whether Java can be downloaded. ask() turns the flags that FirstQuestions::find
// returns into a text of names, so a whole result can be compared at once. The rows store their
// settings in new services and ask once. The last test asks twice with the same settings, because
// asking leaves a trace in them.
class tst_FirstQuestions : public QObject
{
    Q_OBJECT

    static QString ask(SettingsObject& settings, bool canDownloadJava = true)
    {
        // The computer is always called tower here, and pe_colored is the only icon theme that
        // counts as present.
        const auto questions =
            FirstQuestions::find(settings, "tower", settings.get("IconTheme") == "pe_colored", canDownloadJava);
        QStringList names;
        for (const auto& [isAsked, name] :
             std::initializer_list<std::pair<bool, const char*>>{{questions.language, "language"},
                                                                 {questions.java, "java"},
                                                                 {questions.automaticJava, "automatic Java"},
                                                                 {questions.pasteService, "paste service"},
                                                                 {questions.iconTheme, "icon theme"}}) {
            if (isAsked)
                names += name;
        }
        // any() must be true exactly when there are names. Equal values are therefore an error:
        // true with an empty list, or false with a name in it.
        return questions.any() == names.isEmpty() ? "contradicts itself" : names.join(", ");
    }

private slots:
    void asksForWhatIsMissing_data()
    {
        QTest::addColumn<QVariantMap>("stored");
        QTest::addColumn<QString>("asked");

        const QVariantMap manual{{"AutomaticJavaDownload", false}, {"AutomaticJavaSwitch", false}};
        // Takes the settings by value, so the base stays as it is. Entries in more replace those
        // with the same key, as when JavaPath changes from sh to /no/java.
        const auto with = [](QVariantMap settings, const QVariantMap& more) {
            settings.insert(more);
            return settings;
        };
        // Nothing about the computer or the path gives a reason to ask for Java here, so each row
        // built on this shows the effect of its one change.
        const QVariantMap settled = with(manual, {{"LastHostname", "tower"}, {"JavaPath", "sh"}});

        QTest::newRow("nothing") << QVariantMap() << "";
        // An empty language is asked for, but one that was never stored is not, as the row above
        // shows.
        QTest::newRow("all else") << QVariantMap{{"Language", ""}, {"IconTheme", "lost"}, {"PastebinURL", "https://a"}}
                                  << "language, paste service, icon theme";
        QTest::newRow("a new machine") << with(settled, {{"LastHostname", "old"}}) << "java";
        QTest::newRow("no such Java") << with(settled, {{"JavaPath", "/no/java"}}) << "java";
        // Refusing the Java page silences that question alone; the one about automatic Java still
        // comes.
        QTest::newRow("no Java wanted") << with(manual, {{"IgnoreJavaWizard", true}}) << "automatic Java";
        QTest::newRow("a good Java") << settled << "automatic Java";
        QTest::newRow("chosen automatically") << with(settled, {{"AutomaticJavaSwitch", true}}) << "";
        QTest::newRow("asked before") << with(settled, {{"UserAskedAboutAutomaticJavaDownload", true}}) << "";
    }
    void asksForWhatIsMissing()
    {
        QFETCH(QVariantMap, stored);
        QFETCH(QString, asked);
        TestServices services;
        for (auto setting = stored.begin(); setting != stored.end(); ++setting)
            services.settings()->set(setting.key(), setting.value());
        QCOMPARE(ask(*services.settings()), asked);
    }

    void asksForJavaOnceOnEachMachine()
    {
        TestServices services;
        SettingsObject& settings = *services.settings();
        settings.set("JavaPath", "sh");
        // The path is good, but no computer has been recorded yet, so Java is asked for. find()
        // then stores tower, and the second call has nothing left to ask.
        QCOMPARE(ask(settings, false), "java"); // this build has no Java to download, whatever the settings contain
        QCOMPARE(settings.get("LastHostname"), "tower");
        QCOMPARE(ask(settings, false), "");
    }
};

QTEST_GUILESS_MAIN(tst_FirstQuestions)
#include "tst_FirstQuestions.moc"
