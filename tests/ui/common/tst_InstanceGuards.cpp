// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/InstanceGuards.h"

#include "InstanceServices.h"
#include "kit/MessageBoxAnswerer.h"

#include <QCheckBox>
#include <QTest>

namespace {

// Window titles, by which the tests say which dialog an answer is meant for.
const auto question = "Rename instance folder";
const auto linkWarning = "There are linked instances";

} // namespace

// Checks when the folder of an instance follows its new name, and what the player is asked or told
// on the way. Each test starts with the folders "Old" and "Taken", may choose a mode in the
// settings, and prepares the answers to the dialogs before it calls rename(), since the dialogs
// block. rename() passes the call on and compares the outcome with the disk. An empty result means
// that the folder stayed where it was.
class tst_InstanceGuards : public QObject
{
    Q_OBJECT

    std::optional<InstanceServices> m_services;
    QWidget m_window;

    /// Renames the folder of the instance "Old". Returns the folder's new name.
    QString rename(const QString& newName)
    {
        BaseInstance* instance = m_services->instances()->getInstanceById("Old");
        // The old name differs from the folder "Old" on purpose, so that a new name can equal
        // either the one or the other.
        const QString path = askToUpdateInstanceDirName(instance, "Old name", newName, &m_window);
        // A returned path counts only if the new folder exists and the old one is gone. Otherwise
        // the text returned here matches no expected value and fails the test.
        if (!path.isEmpty() && (!QFileInfo::exists(path) || QFileInfo::exists(m_services->path("Old"))))
            return "Not renamed";
        return path.isEmpty() ? QString() : QDir(m_services->path()).relativeFilePath(path);
    }

    void setMode(const QString& mode) { m_services->settings()->set("InstRenamingMode", mode); }

private slots:
    void init()
    {
        // emplace() destroys the previous services first, so neither folders nor settings carry
        // over from one test to the next.
        m_services.emplace();
        m_services->add({"Old", "Taken"});
    }

    void choosesTheFolderName_data()
    {
        QTest::addColumn<QString>("mode");
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("folder");
        QTest::newRow("new") << "PhysicalDir"
                             << "New"
                             << "New";
        // The slash and the colon each become a hyphen: "../a:b" turns into "..-a-b", a single
        // folder name that cannot lead out of the instances folder.
        QTest::newRow("with invalid characters") << "PhysicalDir"
                                                 << "../a:b"
                                                 << "..-a-b";
        // This folder exists already, so a number is appended instead of merging the two.
        QTest::newRow("taken") << "PhysicalDir"
                               << "Taken"
                               << "Taken(1)";
        QTest::newRow("same name") << "PhysicalDir"
                                   << "Old name"
                                   << "";
        // The name changes from "Old name" to "Old", but the folder is called that already. It
        // must not count as taken by itself and become "Old(1)".
        QTest::newRow("same folder") << "PhysicalDir"
                                     << "Old"
                                     << "";
        QTest::newRow("only the name") << "MetadataOnly"
                                       << "New"
                                       << "";
    }
    void choosesTheFolderName()
    {
        QFETCH(QString, mode);
        QFETCH(QString, name);
        setMode(mode);
        // No answer is prepared, as none of these rows should open a dialog.
        const MessageBoxAnswerer nobodyAsks;
        QTEST(rename(name), "folder");
    }

    void leavesAFolderThatFitsTheCleanedName()
    {
        setMode("PhysicalDir");
        m_services->add({"Pack- One"});
        // "Pack: One" is cleaned to "Pack- One", which is the folder's present name. The
        // comparison therefore has to use the cleaned name, or the folder would move to "Pack-
        // One(1)".
        BaseInstance* instance = m_services->instances()->getInstanceById("Pack- One");
        QCOMPARE(askToUpdateInstanceDirName(instance, "Pack", "Pack: One", &m_window), "");
    }

    // "mode" is the setting after the answer. It changes only when the box is ticked: Yes is then
    // stored as "PhysicalDir" and No as "MetadataOnly".
    void asksThePlayer_data()
    {
        QTest::addColumn<bool>("accept");
        QTest::addColumn<bool>("remember");
        QTest::addColumn<QString>("mode");
        QTest::newRow("yes") << true << false << "AskEverytime";
        QTest::newRow("no") << false << false << "AskEverytime";
        QTest::newRow("always") << true << true << "PhysicalDir";
        QTest::newRow("never") << false << true << "MetadataOnly";
    }
    void asksThePlayer()
    {
        QFETCH(bool, accept);
        QFETCH(bool, remember);
        MessageBoxAnswerer player;
        player.expectDialog(question, [=](QDialog& dialog) {
            // The box has to be set before the click, which ends the dialog.
            dialog.findChild<QCheckBox*>()->setChecked(remember);
            dynamic_cast<QMessageBox&>(dialog).button(accept ? QMessageBox::Yes : QMessageBox::No)->click();
        });
        QCOMPARE(rename("New"), accept ? "New" : "");
        QCOMPARE(
            player.texts(),
            QStringList("Would you also like to rename the instance folder?\n\nOld name: Old name\nNew name: New"));
        QTEST(m_services->settings()->get("InstRenamingMode").toString(), "mode");
    }

    void warnsOfLinkedInstances()
    {
        setMode("PhysicalDir");
        // The link works in one direction: renaming "Old" now warns about "Taken", while "Taken"
        // itself has nothing that depends on it.
        m_services->instances()->getInstanceById("Taken")->addLinkedInstanceId("Old");
        MessageBoxAnswerer player;
        // Return presses the button that has the focus. The empty result shows that this one
        // declines, so a hasty key press renames nothing.
        player.expectDialog(linkWarning,
                            [](QDialog& dialog) { QTest::keyClick(dialog.focusWidget(), Qt::Key_Return); });
        QCOMPARE(rename("New"), "");
        QVERIFY(player.texts().first().contains("\n\nTaken\n\nRenaming it could break"));
        player.expect(linkWarning, QMessageBox::Yes);
        QCOMPARE(rename("New"), "New");
        // No instance is linked to "Taken", so this agrees at once, without a further answer being
        // prepared.
        QVERIFY(checkLinkedInstances("Taken", &m_window, "Deleting"));
    }

    // Ticking the box settles the mode even if the player then declines the warning about links.
    // The folder stays, yet "PhysicalDir" is stored.
    void remembersTheAnswerWhateverFollows()
    {
        m_services->instances()->getInstanceById("Taken")->addLinkedInstanceId("Old");
        MessageBoxAnswerer player;
        player.expectDialog(question, [](QDialog& dialog) {
            dialog.findChild<QCheckBox*>()->setChecked(true);
            dynamic_cast<QMessageBox&>(dialog).button(QMessageBox::Yes)->click();
        });
        player.expect(linkWarning, QMessageBox::No);
        QCOMPARE(rename("New"), "");
        QCOMPARE(m_services->settings()->get("InstRenamingMode"), "PhysicalDir");
    }

    void leavesTheFolderOfAGameInUse()
    {
        BaseInstance* instance = m_services->instances()->getInstanceById("Old");
        MessageBoxAnswerer player;
        player.expect("Cannot rename instance folder", QMessageBox::Ok);
        instance->setRunning(true);
        QCOMPARE(rename("New"), "");
        setMode("MetadataOnly"); // in this mode, no message is needed
        QCOMPARE(rename("New"), "");

        setMode("AskEverytime");
        instance->setRunning(false);
        // This message appears after the question, although its answer is prepared first; the
        // titles tell the two apart. The instance is idle when the question opens and running when
        // it is answered, so its state has to be checked again afterwards.
        player.expect("Cannot rename instance folder", QMessageBox::Ok);
        player.expectDialog(question, [instance](QDialog& dialog) {
            instance->setRunning(true); // as when a shortcut launches the instance meanwhile
            dynamic_cast<QMessageBox&>(dialog).button(QMessageBox::Yes)->click();
        });
        QCOMPARE(rename("New"), "");
        instance->setRunning(false);

        // An update blocks renaming just as a running game does. The mode is still "AskEverytime",
        // but no question is expected, so this check comes before asking.
        instance->setBeingUpdated(true);
        player.expect("Cannot rename instance folder", QMessageBox::Ok);
        QCOMPARE(rename("New"), "");
    }

    void copesWithAnInstanceThatVanishesMeanwhile()
    {
        MessageBoxAnswerer player;
        player.expectDialog(question, [this](QDialog& dialog) {
            // The folder and its entry in the list disappear while the question is open. The
            // pointer that rename() passed in may be invalid from here on, so the instance must be
            // looked up anew after the answer. No message is expected either.
            QDir(m_services->path("Old")).removeRecursively();
            m_services->instances()->loadList();
            dynamic_cast<QMessageBox&>(dialog).button(QMessageBox::Yes)->click();
        });
        QCOMPARE(rename("New"), "");
    }

    void tellsOfAFailure()
    {
        setMode("PhysicalDir");
        MessageBoxAnswerer player;
        player.expect("Cannot rename instance", QMessageBox::Ok);
        QCOMPARE(rename(".tmp"), ""); // otherwise the next start would delete the instance

        // With its source gone, the folder cannot be moved, which forces the failure.
        QDir(m_services->path("Old")).removeRecursively();
        player.expect("Cannot rename instance", QMessageBox::Ok);
        QCOMPARE(rename("<i>&New"), "");
        // The message is rich text, as its line break shows, so the name has to be escaped: "&New"
        // appears as "&amp;New". Otherwise a name could bring its own markup.
        QVERIFY(player.texts().last().contains("&amp;New<br/>"));
    }
};

QTEST_MAIN(tst_InstanceGuards)
#include "tst_InstanceGuards.moc"
