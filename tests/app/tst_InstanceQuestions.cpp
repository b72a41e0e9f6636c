// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/InstanceQuestionBoxes.h"

#include "instances/InstanceCommands.h"
#include "kit/MarkingTranslator.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestServices.h"

#include <QPlainTextEdit>
#include <QTest>

class tst_InstanceQuestions : public QObject
{
    Q_OBJECT

private slots:
    void tellsWhichAnswerWasChosen()
    {
        const auto afterPressing = [](const QString& title, auto button, auto question) {
            MessageBoxAnswerer player;
            player.expect(title, button);
            return question();
        };
        const auto afterClosing = [](const QString& title, auto question) {
            MessageBoxAnswerer player;
            player.expectDialog(title, [](QDialog& dialog) { dialog.close(); });
            return question();
        };

        QString title = "Change instance name";
        const auto rename = [this] { return m_questions.askForChangingInstanceName(nullptr, "Pack 1", "Pack 2"); };
        QCOMPARE(afterPressing(title, QMessageBox::Yes, rename), NameAnswer::ChangeName);
        QCOMPARE(afterPressing(title, QMessageBox::No, rename), NameAnswer::KeepName);
        QCOMPARE(afterClosing(title, rename), NameAnswer::KeepName);

        title = "Similar modpack was found!";
        const auto update = [this] { return m_questions.askIfShouldUpdate(nullptr, " (version 1)"); };
        QCOMPARE(afterPressing(title, "Update existing instance", update), UpdateAnswer::UpdateExisting);
        QCOMPARE(afterPressing(title, "Create new instance", update), UpdateAnswer::CreateNew);
        QCOMPARE(afterPressing(title, QMessageBox::Cancel, update), UpdateAnswer::Cancelled);
        QCOMPARE(afterClosing(title, update), UpdateAnswer::Cancelled);

        title = "Delete Existing Save Files";
        const auto deleteSaves = [this] { return m_questions.askIfShouldDeleteSaves(nullptr); };
        QCOMPARE(afterPressing(title, QMessageBox::Yes, deleteSaves), SavesAnswer::DeleteSaves);
        QCOMPARE(afterClosing(title, deleteSaves), SavesAnswer::KeepSaves);
        MessageBoxAnswerer player;
        player.expectDialog(title, [](QDialog& dialog) { QTest::keyClick(&dialog, Qt::Key_Enter); });
        QCOMPARE(deleteSaves(), SavesAnswer::KeepSaves);

        title = "Files from unknown places";
        const auto fetch = [this] { return m_questions.askIfShouldFetchForeignFiles(); };
        QVERIFY(afterPressing(title, QMessageBox::Yes, fetch));
        QVERIFY(!afterClosing(title, fetch));
    }

    /// The texts are translated in the context of the class that asks.
    void asksInThePlayersLanguage()
    {
        const auto ask = [](const char* context, const QString& title, auto question) {
            const MarkingTranslator language(context);
            MessageBoxAnswerer player;
            player.expect('~' + title, QMessageBox::No);
            question();
            return player.texts().value(0);
        };
        QVERIFY(ask("QObject", "Change instance name", [this] {
                    m_questions.askForChangingInstanceName(nullptr, "Pack 1", "Pack 2");
                }).startsWith('~'));
        QVERIFY(ask("EnsureAvailableMemory", "High memory pressure", [this] {
                    m_questions.askIfShouldLaunchWithLittleMemory(true);
                }).startsWith('~'));
        QVERIFY(ask("ResourceFolderModel", "Confirm toggle", [this] {
                    m_questions.askIfShouldToggleWhileRunning();
                }).startsWith('~'));
        QCOMPARE(ask("ModFolderModel", "Confirm enable", [this] { m_questions.askForRelatedMods(2, 0); }).count('~'),
                 2);
    }

    void showsCommandsAsTheyAre()
    {
        const QList<InstanceCommand> commands = {
            {InstanceCommand::PreLaunch, QString::fromUtf8("rm a\u2028After the game has ended\nb\u202e <b>c</b>")},
            {InstanceCommand::EnvironmentVariable, QString::fromUtf8("A=é\u2800;")},
            {InstanceCommand::EnvironmentVariable, "B=2"}};
        MessageBoxAnswerer player;
        const QString title = "Keep these commands?";
        QString shown;
        player.expectDialog(title, [&shown](QDialog& dialog) {
            shown = dialog.findChild<QPlainTextEdit*>()->toPlainText();
            QTest::keyClick(&dialog, Qt::Key_Enter);
        });
        QVERIFY(!m_questions.askIfShouldKeepCommands(nullptr, commands));
        QCOMPARE(shown, "Before the game starts\n"
                        "rm a\\u2028After the game has ended\\u000ab\\u202e <b>c</b>\n\n"
                        "Environment variables\nA=é\\u2800;\nB=2");
        player.expect(title, "Keep");
        QVERIFY(m_questions.askIfShouldKeepCommands(nullptr, commands));
    }

    void asksBeforeALaunchWithLittleMemory()
    {
        MessageBoxAnswerer player;
        const QString title = "High memory pressure";
        player.expect(title, QMessageBox::Yes);
        QVERIFY(m_questions.askIfShouldLaunchWithLittleMemory(false));
        player.expect(title, QMessageBox::No);
        QVERIFY(!m_questions.askIfShouldLaunchWithLittleMemory(true));
        player.expectDialog(title, [](QDialog& dialog) { QTest::keyClick(&dialog, Qt::Key_Enter); });
        QVERIFY(!m_questions.askIfShouldLaunchWithLittleMemory(true));
        QVERIFY(player.texts().first().startsWith("The system is under increased memory pressure."));
        QVERIFY(player.texts().last().startsWith("Your system is under critical memory pressure."));
    }

    void asksBeforeModsAreToggled()
    {
        MessageBoxAnswerer player;
        player.expect("Confirm toggle", QMessageBox::Yes);
        QVERIFY(m_questions.askIfShouldToggleWhileRunning());
        player.expectDialog("Confirm toggle", [](QDialog& dialog) { QTest::keyClick(&dialog, Qt::Key_Enter); });
        QVERIFY(!m_questions.askIfShouldToggleWhileRunning());

        player.expect("Confirm toggle", "Toggle Required Mods");
        QCOMPARE(m_questions.askForRelatedMods(2, 3), RelatedModsAnswer::ChangeToo);
        QVERIFY(player.texts().last().contains("2 mod(s) will be enabled\n3 mod(s) will be disabled\n"));
        player.expect("Confirm enable", "Only Enable Selected");
        QCOMPARE(m_questions.askForRelatedMods(2, 0), RelatedModsAnswer::OnlySelected);
        player.expect("Confirm disable", QMessageBox::Cancel);
        QCOMPARE(m_questions.askForRelatedMods(0, 1), RelatedModsAnswer::Cancelled);
        player.expectDialog("Confirm disable", [](QDialog& dialog) { dialog.close(); });
        QCOMPARE(m_questions.askForRelatedMods(0, 1), RelatedModsAnswer::Cancelled);
    }

    void doesNotAskWhatTheSettingsAnswer()
    {
        m_services.settings()->set("SkipModpackUpdatePrompt", true);
        const MessageBoxAnswerer player; // fails if a message box opens
        QCOMPARE(m_questions.askIfShouldUpdate(nullptr, {}), UpdateAnswer::CreateNew);
    }

private:
    TestServices m_services;
    InstanceQuestionBoxes m_questions;
};

QTEST_MAIN(tst_InstanceQuestions)
#include "tst_InstanceQuestions.moc"
