// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ChooseProviderDialog.h"

#include "kit/Widgets.h"

#include <QPushButton>
#include <QTest>

// Answers a ChooseProviderDialog by clicking its buttons, then turns its result and its choice()
// into a short phrase that is compared with the expected one. A second test checks which buttons
// the constructor's flags leave out.
class tst_ChooseProviderDialog : public QObject
{
    Q_OBJECT

private slots:
    void answers_data()
    {
        // The texts of the buttons to click one after another, separated by semicolons. An empty
        // text stands for pressing Return in the untouched dialog.
        QTest::addColumn<QString>("buttons");
        QTest::addColumn<QString>("answer");
        QTest::newRow("as it is") << ""
                                  << "Modrinth, then the other";
        QTest::newRow("for one") << "CurseForge;Confirm"
                                 << "CurseForge, then the other";
        QTest::newRow("for all") << "CurseForge;Confirm for all"
                                 << "CurseForge, then the other, for all";
        // Trying other providers is on from the start, so a single click turns it off.
        QTest::newRow("without the other") << "Try to automatically use other providers if the chosen one fails;Confirm"
                                           << "Modrinth";
        QTest::newRow("skipped") << "CurseForge;Skip this mod"
                                 << "skipped";
        QTest::newRow("all skipped") << "Skip all"
                                     << "skipped, for all";
    }
    void answers()
    {
        QFETCH(const QString, buttons);
        ChooseProviderDialog dialog(nullptr);
        dialog.show();
        if (buttons.isEmpty())
            QTest::keyClick(&dialog, Qt::Key_Return);
        for (const QString& button : buttons.split(';', Qt::SkipEmptyParts))
            findButton(dialog, button)->click();

        const ChooseProviderDialog::Choice choice = dialog.choice();
        // A provider is named only after the dialog was accepted, but the two endings are added in
        // either case. Skipping must therefore also clear tryOtherProviders, or the phrase would
        // become "skipped, then the other".
        QString answer = "skipped";
        if (dialog.result() == QDialog::Accepted)
            answer = ModPlatform::ProviderCapabilities::readableName(choice.provider);
        if (choice.tryOtherProviders)
            answer += ", then the other";
        if (choice.skipRemaining || choice.confirmRemaining)
            answer += ", for all";
        QVERIFY(!dialog.isVisible());
        QTEST(answer, "answer");
    }

    void offersOnlyWhatIsWanted()
    {
        const auto offered = [](ChooseProviderDialog&& dialog) {
            QStringList texts;
            for (const auto* button : dialog.findChildren<QPushButton*>()) {
                // The dialog is never shown, so isVisible() would be false for all its buttons.
                // isHidden() singles out those hidden on purpose.
                if (!button->isHidden())
                    texts.append(button->text());
            }
            return texts.join(", ");
        };
        // The second argument removes both buttons for all mods. With the third one false, both
        // skip buttons go.
        QCOMPARE(offered(ChooseProviderDialog(nullptr, true)), "Skip this mod, Confirm");
        QCOMPARE(offered(ChooseProviderDialog(nullptr, false, false)), "Confirm for all, Confirm");
    }
};

QTEST_MAIN(tst_ChooseProviderDialog)
#include "tst_ChooseProviderDialog.moc"
