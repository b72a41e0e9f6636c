// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/UntrustedModsDialog.h"

#include "kit/Widgets.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QListWidget>
#include <QPushButton>
#include <QTest>
#include <QTimer>

// Checks that a player cannot hurry past the warning: the box is disabled until a timer ends, and
// OK is enabled only while the box is ticked. The early Space and Return must therefore have no
// effect.
class tst_UntrustedModsDialog : public QObject
{
    Q_OBJECT

private slots:
    void goesOnWithTheTrustOfThePlayer()
    {
        UntrustedModsDialog dialog({"b.jar", "<a>.jar"}, nullptr);
        dialog.show();
        QCOMPARE(rowsOf(*findOne<QListWidget>(dialog)->model()), QStringList({"b.jar", "<a>.jar"}));
        auto* trust = findOne<QCheckBox>(dialog);
        QPushButton* ok = findOne<QDialogButtonBox>(dialog)->button(QDialogButtonBox::Ok);
        QTest::keyClick(trust, Qt::Key_Space);
        QTest::keyClick(&dialog, Qt::Key_Return);
        QVERIFY(dialog.isVisible());

        findOne<QTimer>(dialog)->start(0); // ends the time that the player gets to read
        QTRY_VERIFY(trust->isEnabled());
        QVERIFY(!ok->isEnabled());
        // Ticks and unticks the box, since OK has to be disabled again and not just enabled once.
        trust->click();
        trust->click();
        QVERIFY(!ok->isEnabled());
        trust->click();
        ok->click();
        QCOMPARE(dialog.result(), int(QDialog::Accepted));
    }
};

QTEST_MAIN(tst_UntrustedModsDialog)
#include "tst_UntrustedModsDialog.moc"
