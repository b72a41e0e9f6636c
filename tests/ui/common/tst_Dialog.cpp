// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/Dialog.h"

#include "kit/TestServices.h"
#include "ui/common/PageScrollArea.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QScreen>
#include <QTest>
#include <QVBoxLayout>

// Checks how Dialog keeps its place, its size and its lifetime. Each test builds real dialogs,
// shows them and compares their geometry with the screen or waits for them to end. The dialogs of
// the first test share one stored geometry, so each step there depends on what the step before
// left behind. Tests that destroy the parent do so from a queued call, because exec() blocks and
// the call has to run inside its event loop.
class tst_Dialog : public QObject
{
    Q_OBJECT

    TestServices m_services;

private slots:
    void initTestCase()
    {
        // Tests close their only window again and again. Without this, Qt would quit the
        // application and end later event loops.
        QApplication::setQuitOnLastWindowClosed(false);
        m_services.settings()->registerSetting("SomeGeometry", "");
    }

    void comesBackWhereItWasLeft()
    {
        const QRect place(60, 70, 350, 250);
        Dialog first(nullptr, "SomeGeometry");
        first.show();
        first.setGeometry(place);
        // Closing the dialog is what stores its geometry for the second one.
        first.reject();

        Dialog second(nullptr, "SomeGeometry");
        second.resize(100, 100); // used until there is a stored geometry
        second.show();
        // The stored place wins over the size that was set before show().
        QCOMPARE(second.geometry(), place);

        second.setGeometry(1000, 1000, 9000, 9000); // on a screen that has since been removed
        second.reject();
        second.show();
        QVERIFY(second.screen()->availableGeometry().contains(second.geometry()));

        // Only 50 pixels of the 400 fit beside the right edge. The dialog has to move left by the
        // rest but keep its size, unlike the case above, where it is too large for any position.
        second.setGeometry(second.screen()->size().width() - 50, 300, 400, 300);
        second.reject();
        second.show();
        QVERIFY(second.screen()->availableGeometry().contains(second.geometry()));
        QCOMPARE(second.size(), QSize(400, 300));
    }

    void opensNoLargerThanTheScreen()
    {
        Dialog dialog;
        // Only the height is too large, by 25 pixels, while the width fits.
        dialog.resize(dialog.screen()->availableSize() + QSize(-100, 25));
        dialog.show();
        QVERIFY(dialog.height() < dialog.screen()->availableSize().height());
    }

    void scrollsWhatDoesNotFit_data()
    {
        QTest::addColumn<bool>("isOpen");
        QTest::newRow("from the beginning") << false;
        QTest::newRow("once it is open") << true;
    }
    void scrollsWhatDoesNotFit()
    {
        QFETCH(bool, isOpen);
        Dialog dialog;
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
        auto* field = new QLineEdit;
        auto* form = new QVBoxLayout(&dialog);
        form->addWidget(field);
        form->addWidget(buttons);
        field->setFocus();
        // In the second case the tall label arrives while the dialog is visible. The later show()
        // changes nothing then, so the dialog has to notice the growth itself.
        if (isOpen)
            dialog.show();
        auto* picture = new QLabel;
        picture->setMinimumSize(100, 5000);
        form->insertWidget(1, picture);
        dialog.show();

        // The scroll area may only appear once events have been processed, hence the waiting
        // check.
        QTRY_VERIFY(dialog.findChild<PageScrollArea*>());
        QVERIFY(dialog.height() < dialog.screen()->availableSize().height());
        // This geometry is relative to the parent of the buttons, so it can be compared with the
        // dialog's rectangle only because that parent is the dialog, as checked next. The buttons
        // stay outside the scrolled part.
        QTRY_VERIFY(dialog.rect().contains(buttons->geometry()));
        QCOMPARE(buttons->parentWidget(), &dialog);
        QVERIFY(picture->isVisible());
        // The full height shows that the label is scrolled and not squeezed.
        QCOMPARE(picture->height(), 5000);
        // Moving the field into another parent could take the focus away from it.
        QCOMPARE(dialog.focusWidget(), field);
    }

    void outlivesItsParentOnTheStack()
    {
        auto window = std::make_unique<QWidget>();
        Dialog dialog(window.get());
        // A parent deletes its children, but this dialog lives on the stack and would be destroyed
        // twice. It has to leave its parent before that, while exec() is still running.
        QMetaObject::invokeMethod(&dialog, [&window] { window.reset(); }, Qt::QueuedConnection);
        QCOMPARE(dialog.exec(), QDialog::Rejected);
        QVERIFY(!dialog.parent());
        // Taking a widget from its parent can reset its window flags, so the type is checked too.
        QCOMPARE(dialog.windowType(), Qt::Dialog);
    }

    void endsWithItsParentWhateverIsOnTop()
    {
        auto window = std::make_unique<QWidget>();
        Dialog dialog(window.get());
        // Queues the action, so it runs once the exec() that follows has started its event loop.
        const auto onceItShows = [](QDialog& shown, const std::function<void()>& act) {
            QMetaObject::invokeMethod(&shown, act, Qt::QueuedConnection);
        };
        // Two event loops are nested here: the inner dialog is a child of the outer one, and both
        // are on the stack. Destroying the window has to end the inner exec() first, then the
        // outer one.
        onceItShows(dialog, [&] {
            Dialog onTop(&dialog);
            onceItShows(onTop, [&] { window.reset(); });
            QCOMPARE(onTop.exec(), QDialog::Rejected);
        });
        QCOMPARE(dialog.exec(), QDialog::Rejected);
    }

    void goesByItselfWhenItWasOpened_data()
    {
        QTest::addColumn<bool>("withItsParent");
        QTest::newRow("closed") << false;
        QTest::newRow("with its parent") << true;
    }

    void goesByItselfWhenItWasOpened()
    {
        QFETCH(bool, withItsParent);
        auto window = std::make_unique<QWidget>();
        // QPointer turns null when the dialog is deleted, which is how the test sees the deletion.
        const QPointer dialog(new Dialog(window.get()));
        dialog->open();
        QVERIFY(dialog->isVisible());
        if (withItsParent)
            window.reset();
        else
            dialog->accept();
        // After accept() the deletion may wait for the event loop, so this check keeps processing
        // events.
        QTRY_VERIFY(!dialog);
    }

    void growsWithItsTexts()
    {
        Dialog dialog;
        auto* label = new QLabel("One line");
        label->setWordWrap(true);
        (new QVBoxLayout(&dialog))->addWidget(label);
        dialog.resize(200, 60);
        // The height that a wrapped label needs depends on its width, so it is computed anew for
        // each check.
        const auto fits = [&] { return label->height() >= label->heightForWidth(label->width()); };

        // This text is set before show(), so the dialog has to be tall enough at once. The longer
        // one below comes while it is open and may take a few events.
        label->setText(QString("Many words ").repeated(30));
        dialog.show();
        QVERIFY(fits());
        label->setText(QString("Many words ").repeated(60));
        QTRY_VERIFY(fits());
        QCOMPARE(dialog.width(), 200);

        const int height = dialog.height();
        label->setText("One line");
        // Processes pending events, so a dialog that shrank with its text would have done so
        // before the comparison.
        QTest::qWait(0);
        QCOMPARE(dialog.height(), height);
    }

    void growsOnTheScreen()
    {
        Dialog dialog;
        auto* label = new QLabel("One line");
        label->setWordWrap(true);
        (new QVBoxLayout(&dialog))->addWidget(label);
        const QRect screen = dialog.screen()->availableGeometry();
        // The top edge is about 100 pixels above the lower end of the screen.
        dialog.setGeometry(10, screen.bottom() - 100, 200, 60);
        dialog.show();
        label->setText(QString("Many words ").repeated(60));
        // More than 100 pixels no longer fit below the top edge, so the next check holds only if
        // the dialog has also moved up.
        QTRY_VERIFY(dialog.height() > 100);
        QVERIFY(screen.contains(dialog.geometry()));
    }
};

QTEST_MAIN(tst_Dialog)
#include "tst_Dialog.moc"
