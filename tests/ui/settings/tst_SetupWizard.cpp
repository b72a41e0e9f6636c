// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/SetupWizard.h"

#include "core/BuildConfig.h"
#include "kit/MarkingTranslator.h"
#include "ui/settings/BaseWizardPage.h"

#include <QPushButton>
#include <QTest>

namespace {

// A page that tells the wizard whether it wants the refresh button and counts how often it is
// refreshed, so a test can see which page a click has reached.
class TestPage : public BaseWizardPage
{
public:
    // A virtual call in a constructor runs this class's version anyway; the qualified name makes
    // that visible. Without the call, the page would have no title until the language changes.
    explicit TestPage(bool wantsRefresh) : m_wantsRefresh(wantsRefresh) { TestPage::retranslate(); }

    bool wantsRefreshButton() override { return m_wantsRefresh; }
    void refresh() override { ++m_refreshed; }
    void retranslate() override { setTitle(QCoreApplication::translate("TestPage", "Title")); }

    int m_refreshed = 0;

private:
    const bool m_wantsRefresh;
};

} // namespace

// Shows a SetupWizard with small pages and checks its buttons, the Enter key, its size and its
// texts. The wizard owns the pages added to it, so no test deletes them.
class tst_SetupWizard : public QObject
{
    Q_OBJECT

private slots:
    void refreshesThePageThatAsksForIt()
    {
        SetupWizard wizard;
        auto* list = new TestPage(true);
        auto* question = new TestPage(false);
        wizard.addPage(list);
        wizard.addPage(question);
        wizard.addPage(new QWizardPage); // not one of the launcher's own pages
        wizard.show();

        const QAbstractButton* button = wizard.button(QWizard::CustomButton1);
        QVERIFY(button->isVisible());
        wizard.next();
        QVERIFY(!button->isVisible());
        wizard.next();
        // The third page is a plain QWizardPage, for which the wizard has no base page to return.
        // Reaching and leaving it must work all the same.
        QVERIFY(!wizard.getCurrentBasePage());
        wizard.back();
        wizard.back();
        QVERIFY(button->isVisible());
        // The click must reach the current page only, so the counter of the second page stays at
        // 0.
        wizard.button(QWizard::CustomButton1)->click();
        QCOMPARE(list->m_refreshed, 1);
        QCOMPARE(question->m_refreshed, 0);
        QVERIFY(!wizard.button(QWizard::CancelButton)->isVisible());
    }

    /// Enter means "Next", even if a page begins with a button.
    void goesOnWithEnter()
    {
        SetupWizard wizard;
        // With three pages, Enter has to go on twice and finish the wizard the third time.
        for (int count = 0; count < 3; ++count) {
            auto* page = new TestPage(false);
            auto* button = new QPushButton(page);
            // QFAIL only leaves the lambda, but it still marks the running test as failed.
            connect(button, &QPushButton::clicked, &wizard, [] { QFAIL("pressed by the way"); });
            wizard.addPage(page);
        }
        wizard.show();
        // Without an active window, focusWidget may return null and there would be nothing to send
        // the key to.
        QVERIFY(QTest::qWaitForWindowActive(&wizard));
        for (const int id : wizard.pageIds()) {
            QCOMPARE(wizard.currentId(), id);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        }
        QCOMPARE(wizard.result(), int(QDialog::Accepted));
    }

    void cutsNothingOffItsPage()
    {
        SetupWizard wizard;
        auto* page = new TestPage(false);
        wizard.addPage(page);
        wizard.show();
        wizard.resize(1, 1);
        // expandedTo takes the larger value for each dimension, so the sizes are equal only if the
        // wizard is at least 300 by 400. A size of 250x400 would become 300x400 and fail.
        QCOMPARE(wizard.size().expandedTo({300, 400}), wizard.size());
        page->setMinimumSize(500, 450);
        // The layout reacts to the new minimum through the event loop, so the check has to wait.
        QTRY_VERIFY(wizard.width() > 500 && wizard.height() > 450);
    }

    void followsTheLanguage()
    {
        SetupWizard wizard;
        auto* page = new TestPage(true);
        wizard.addPage(page);
        wizard.show();
        QCOMPARE(wizard.windowTitle(), BuildConfig.displayName + " Quick Setup");

        const MarkingTranslator translator;
        // The translator puts "~" before each text. Only this comparison waits for the language
        // change to arrive; the ones below expect the wizard's texts to be up to date by then.
        QTRY_COMPARE(page->title(), "~Title");
        QCOMPARE(wizard.windowTitle(), "~" + BuildConfig.displayName + " Quick Setup");
        QCOMPARE(wizard.button(QWizard::CustomButton1)->text(), "~&Refresh");
        QCOMPARE(wizard.button(QWizard::FinishButton)->text(), "~&Finish");
    }
};

QTEST_MAIN(tst_SetupWizard)
#include "tst_SetupWizard.moc"
