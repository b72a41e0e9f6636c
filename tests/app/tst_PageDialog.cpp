// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/PageDialog.h"

#include "kit/MarkingTranslator.h"
#include "kit/TestServices.h"
#include "ui/common/TestPage.h"
#include "ui/settings/GenericPageProvider.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QSignalSpy>
#include <QTest>

class tst_PageDialog : public QObject
{
    Q_OBJECT

    TestServices m_services;
    QStringList m_events;
    TestPage* m_page = nullptr;
    GenericPageProvider m_provider{"Settings"};

    QString savedGeometry() const { return m_services.settings()->get("PagedGeometry").toString(); }

private slots:
    void initTestCase()
    {
        m_provider.addPageCreator([this] { return m_page = new TestPage("a", m_events); });
    }

    void init()
    {
        m_services.settings()->reset("PagedGeometry");
        m_events.clear();
    }

    void asksItsPagesBeforeItCloses_data()
    {
        QTest::addColumn<bool>("titleBar");
        QTest::newRow("OK") << false;
        QTest::newRow("title bar") << true;
    }

    void asksItsPagesBeforeItCloses()
    {
        QFETCH(bool, titleBar);
        PageDialog dialog(&m_provider, "");
        QCOMPARE(dialog.windowTitle(), "Settings");
        const QSignalSpy applied(&dialog, &PageDialog::applied);
        const auto close = [&] {
            if (titleBar)
                dialog.close();
            else
                dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click();
        };
        dialog.show();
        m_events.clear();

        m_page->m_agrees = false;
        close();
        QVERIFY(dialog.isVisible());
        QCOMPARE(applied.count(), 0);
        QCOMPARE(savedGeometry(), "");

        m_page->m_agrees = true;
        dialog.resize(700, 500);
        close();
        QVERIFY(!dialog.isVisible());
        QCOMPARE(dialog.result(), int(titleBar ? QDialog::Rejected : QDialog::Accepted));
        QCOMPARE(applied.count(), 1);
        QCOMPARE(m_events, QStringList({"apply a", "apply a", "close a"}));

        PageDialog next(&m_provider, "");
        next.show();
        QCOMPARE(next.size(), QSize(700, 500));
    }

    void dropsTheEditsOnCancel()
    {
        PageDialog dialog(&m_provider, "");
        const QSignalSpy applied(&dialog, &PageDialog::applied);
        dialog.show();
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        QVERIFY(dialog.isVisible());
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Escape);
        QVERIFY(!dialog.isVisible());
        QCOMPARE(m_events, QStringList({"open a"}));
        QCOMPARE(applied.count(), 0);
    }

    void followsTheLanguage()
    {
        PageDialog dialog(&m_provider, "");
        dialog.show();
        const MarkingTranslator translator("PageDialog");
        for (const auto& [button, text] : {std::pair(QDialogButtonBox::Ok, "~&OK"),
                                           {QDialogButtonBox::Cancel, "~&Cancel"},
                                           {QDialogButtonBox::Help, "~Help"}})
            QTRY_COMPARE(dialog.findChild<QDialogButtonBox*>()->button(button)->text(), text);
    }
};

QTEST_MAIN(tst_PageDialog)
#include "tst_PageDialog.moc"
