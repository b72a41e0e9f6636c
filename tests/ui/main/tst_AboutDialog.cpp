// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/AboutDialog.h"

#include "core/BuildConfig.h"
#include "kit/LogCapture.h"
#include "kit/TestServices.h"

#include <QLabel>
#include <QTest>
#include <QTextBrowser>

// Builds the about dialog without showing it and compares its labels, credits and licence text
// with the build configuration, while a log capture checks that no warnings were written.
class tst_AboutDialog : public QObject
{
    Q_OBJECT

private slots:
    void tellsWhatTheLauncherIs()
    {
        // Comes before the dialog, so that warnings written during its construction are captured
        // as well.
        const LogCapture log;
        const TestServices services;
        const AboutDialog dialog;
        // The widgets are found by object name. A renamed label gives a null pointer here, and the
        // test then crashes instead of reporting a failure.
        const auto label = [&dialog](const QString& name) { return dialog.findChild<QLabel*>(name); };
        const auto text = [&dialog](const QString& name) {
            return dialog.findChild<QTextBrowser*>(name)->toPlainText();
        };

        QCOMPARE(dialog.windowTitle(), "About Tarnwick Launcher");
        QCOMPARE(label("title")->text(), "Tarnwick Launcher");
        QCOMPARE(label("versionLabel")->text(), BuildConfig.printableVersionString());
        QCOMPARE(label("icon")->pixmap().size(), QSize(64, 64));
        QCOMPARE(label("buildDateLabel")->text(), "Build date: " + BuildConfig.buildDate);
        QCOMPARE(label("platformLabel")->text(), "Platform: " + BuildConfig.buildPlatform);
        QCOMPARE(label("channelLabel")->text(), "Channel: stable");
        // A build without options has neither a commit nor an address.
        QVERIFY(label("commitLabel")->isHidden());
        // isHidden() is true here only for a label that was hidden explicitly. isVisible() would
        // be false for each label, as the dialog is never shown.
        QVERIFY(label("urlLabel")->isHidden());

        const QString credits = text("creditsText");
        const auto first = credits.indexOf("Tarnwick Launcher Developers");
        const auto second = credits.indexOf("Bellweir Developers");
        // The first position needs its own check, because -1 would count as before the second. The
        // other two need none: if either text is missing, its -1 makes a comparison fail.
        QVERIFY(first != -1 && first < second && second < credits.indexOf("With special thanks to"));
        QVERIFY(text("licenseText").startsWith("Tarnwick Launcher\n"));
        QVERIFY(log.texts(QtWarningMsg).isEmpty());
    }
};

QTEST_MAIN(tst_AboutDialog)
#include "tst_AboutDialog.moc"
