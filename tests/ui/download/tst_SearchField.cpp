// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/SearchField.h"

#include <QDialog>
#include <QPushButton>
#include <QSignalSpy>
#include <QTest>
#include <QVBoxLayout>

// Checks when a search field asks for a search: once after a pause in typing, or at once on
// Return. The field sits in a shown dialog beside a default button, since a dialog passes
// unhandled Enter keys on to such a button.
class tst_SearchField : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_dialog = std::make_unique<QDialog>();
        m_field = new SearchField;
        m_defaultButton = new QPushButton;
        m_defaultButton->setDefault(true);
        auto* layout = new QVBoxLayout(m_dialog.get());
        layout->addWidget(m_field);
        layout->addWidget(m_defaultButton);
        m_dialog->show();
        QVERIFY(QTest::qWaitForWindowExposed(m_dialog.get()));
    }

    void aPauseInTypingSearchesOnce()
    {
        QSignalSpy searches(m_field, &SearchField::searchWanted);
        QTest::keyClicks(m_field, "abc");
        // The typing has just ended, so the signal may only come from the wait below.
        QCOMPARE(searches.size(), 0);
        QVERIFY(searches.wait());
        QCOMPARE(m_field->text(), "abc");
        // Here wait() has to run out: three letters give one search, not three.
        QVERIFY(!searches.wait(500));
    }

    void neitherEnterKeyPressesTheDefaultButton()
    {
        QSignalSpy searches(m_field, &SearchField::searchWanted);
        QSignalSpy clicks(m_defaultButton, &QPushButton::clicked);
        QTest::keyClick(m_field, Qt::Key_Enter);
        // The Enter key of the number pad neither searches nor reaches the dialog.
        QCOMPARE(searches.size(), 0);
        QTest::keyClick(m_field, Qt::Key_Return);
        QCOMPARE(searches.size(), 1);
        QCOMPARE(clicks.size(), 0);
    }

private:
    std::unique_ptr<QDialog> m_dialog;
    // The layout makes the dialog the parent of both widgets, so they are deleted with it.
    SearchField* m_field = nullptr;
    QPushButton* m_defaultButton = nullptr;
};

QTEST_MAIN(tst_SearchField)
#include "tst_SearchField.moc"
