// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/NewComponentDialog.h"

#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>

// Fills in the dialog's two text boxes and compares the name, the UID and the state of the OK
// button with what each row expects. A typed UID is used as it is, apart from blanks around it,
// while an empty box makes the dialog build one from the name. OK needs a name and a UID that is
// not on the blacklist.
class tst_NewComponentDialog : public QObject
{
    Q_OBJECT

private slots:
    void makesAUidFromTheName_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("typedUid");
        QTest::addColumn<QString>("uid");
        QTest::addColumn<bool>("isAccepted");
        const QString own = "org.bellweir.custom.";
        // Only the letters a to z survive, in lower case: ó, the blanks, the dot and the 2 are
        // dropped, which leaves "mdnrb".
        QTest::newRow("letters alone") << " Mód Nr. 2b "
                                       << "" << own + "mdnrb" << true;
        QTest::newRow("no letters") << "1 + 1"
                                    << ""
                                    << "" << false;
        QTest::newRow("typed") << "Mod"
                               << " a.b "
                               << "a.b" << true;
        // A blank counts as typed, so no UID is made from "Mod".
        QTest::newRow("typed blanks") << "Mod"
                                      << " "
                                      << "" << false;
        QTest::newRow("no name") << " "
                                 << "a.b"
                                 << "a.b" << false;
        QTest::newRow("typed and taken") << "Mod"
                                         << "net.minecraft"
                                         << "net.minecraft" << false;
        QTest::newRow("made and taken") << "Taken"
                                        << "" << own + "taken" << false;
    }
    void makesAUidFromTheName()
    {
        QFETCH(QString, name);
        QFETCH(QString, typedUid);
        QFETCH(QString, uid);
        QFETCH(bool, isAccepted);
        NewComponentDialog dialog("First");
        const auto* ok = dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
        QVERIFY(ok->isEnabled());
        dialog.setBlacklist({"net.minecraft", "org.bellweir.custom.taken"});
        // The UID goes in before the name, so the state of OK that is compared below comes from
        // both texts.
        dialog.findChild<QLineEdit*>("uidTextBox")->setText(typedUid);
        dialog.findChild<QLineEdit*>("nameTextBox")->setText(name);
        QCOMPARE(dialog.name(), name.trimmed());
        QCOMPARE(dialog.uid(), uid);
        QCOMPARE(ok->isEnabled(), isAccepted);
    }
};

QTEST_MAIN(tst_NewComponentDialog)
#include "tst_NewComponentDialog.moc"
