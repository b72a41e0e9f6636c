// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/FakeJava.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TemporaryData.h"

#include <QInputDialog>
#include <QProcess>
#include <QPushButton>
#include <QTest>

// Checks two test helpers: scripted answers to modal dialogs, and a fake Java program that runs as
// a real process. The dialog test queues its answers first, then opens blocking dialogs and
// compares the buttons, the input and the recorded texts. The process test compares what the fake
// printed, returned and noted down.
class tst_Kit : public QObject
{
    Q_OBJECT

private slots:
    void answersDialogs()
    {
        MessageBoxAnswerer player;
        // Answers are matched by title, then in order: "Update" is queued last of the message
        // boxes but asked first, and "Delete" gives No, then Yes.
        player.expect("Delete", QMessageBox::No);
        player.expect("Delete", QMessageBox::Yes);
        player.expect("Update", "Keep old");
        player.expectInput("Name", "World");

        QMessageBox update(QMessageBox::Question, "Update", "Which one?");
        const QAbstractButton* keep = update.addButton("&Keep old", QMessageBox::AcceptRole);
        update.addButton("Take &new", QMessageBox::AcceptRole);
        update.exec();
        QCOMPARE(update.clickedButton(), keep);

        QCOMPARE(QMessageBox::question(nullptr, "Delete", "Sure?"), QMessageBox::No);
        QCOMPARE(QMessageBox::question(nullptr, "Delete", "Really?"), QMessageBox::Yes);
        QCOMPARE(QInputDialog::getText(nullptr, "Name", "New name"), "World");
        QCOMPARE(player.texts(), QStringList({"Which one?", "Sure?", "Really?"}));
    }

    void posesAsJava()
    {
        TemporaryData data;
        // The apostrophes and the %s must survive unchanged, whatever quoting or formatting the
        // fake uses to print its text.
        const FakeJava java("it's/bin/java", "java.vendor=Tester's %s\n", 3);
        QCOMPARE(java.path(), data.path("it's/bin/java"));

        QProcess process;
        process.start(java.path(), {"-Xmx1g", "-jar", "a b.jar"});
        QVERIFY(process.waitForFinished());
        QCOMPARE(process.exitCode(), 3);
        QCOMPARE(process.readAllStandardOutput(), "java.vendor=Tester's %s\n");
        QCOMPARE(java.arguments(), QStringList({"-Xmx1g", "-jar", "a b.jar"}));
    }
};

QTEST_MAIN(tst_Kit)
#include "tst_Kit.moc"
