// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/CustomMessageBox.h"

#include "kit/MessageBoxAnswerer.h"
#include "kit/Widgets.h"

#include <QCheckBox>
#include <QDesktopServices>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QTest>

// Checks the message boxes as a player meets them: by keyboard, by button, with links in the text,
// and when the parent window disappears. Boxes that block are answered through a
// MessageBoxAnswerer, whose expectations have to be set before the call. Those from showError()
// return at once and are found as children of their window. Links end up in takeUrl(), which
// collects them in m_opened; init() empties that list, because all tests share it.
class tst_MessageBoxes : public QObject
{
    Q_OBJECT

    QList<QUrl> m_opened;

public slots:
    void takeUrl(const QUrl& url) { m_opened << url; }

private slots:
    void initTestCase() { QDesktopServices::setUrlHandler("https", this, "takeUrl"); }
    void init() { m_opened.clear(); }
    void cleanupTestCase() { QDesktopServices::unsetUrlHandler("https"); }

    void givesTheKeyboardToTheDefaultButton()
    {
        MessageBoxAnswerer player;
        // Both keys press whichever button has the focus, so the results below show where the
        // focus was: on the given default, No, and on the sole button, Ok.
        player.expectDialog("Delete", [](QDialog& dialog) { QTest::keyClick(dialog.focusWidget(), Qt::Key_Return); });
        player.expectDialog("Error", [](QDialog& dialog) { QTest::keyClick(dialog.focusWidget(), Qt::Key_Space); });

        QWidget window;
        auto* keep = new QCheckBox("Keep the worlds");
        auto* box = CustomMessageBox::selectable(&window, "Delete", "Really?", QMessageBox::Question,
                                                 QMessageBox::Yes | QMessageBox::No, QMessageBox::No, keep);
        QVERIFY(!box->isVisible());
        QCOMPARE(box->exec(), QMessageBox::No);
        QCOMPARE(box->parent(), &window);
        QCOMPARE(box->icon(), QMessageBox::Question);
        QCOMPARE(box->checkBox(), keep);

        // Without any buttons given, the box gets Ok.
        box = CustomMessageBox::selectable(&window, "Error", "The disk is full.", QMessageBox::Critical);
        QCOMPARE(box->exec(), QMessageBox::Ok);
    }

    void opensLinksInItsText()
    {
        QWidget window;
        auto* box = CustomMessageBox::selectable(&window, "Help", "Read <a href=\"https://example.org/a\">this</a>",
                                                 QMessageBox::Information);
        box->show();
        // QMessageBox gives its text label this name. Within the label, Tab moves to the first
        // link and Return follows it.
        auto* label = box->findChild<QLabel*>("qt_msgbox_label");
        QVERIFY(label->textInteractionFlags() & Qt::TextSelectableByMouse);
        label->setFocus();
        QTest::keyClick(label, Qt::Key_Tab);
        QTest::keyClick(label, Qt::Key_Return);
        QCOMPARE(m_opened, QList<QUrl>({QUrl("https://example.org/a")}));
    }

    void opensNoLinkFromOutsideThatLeadsToNoPage()
    {
        // Files are caught here as well, so a link that was followed by mistake would show up in
        // m_opened instead of reaching the desktop. The handler is removed again before the
        // comparison, which may leave the function early.
        QDesktopServices::setUrlHandler("file", this, "takeUrl");
        MessageBoxAnswerer player;
        player.expectDialog("Help", [](QDialog& dialog) {
            auto* label = dialog.findChild<QLabel*>("qt_msgbox_informativelabel");
            label->setFocus();
            QTest::keyClick(label, Qt::Key_Tab);
            QTest::keyClick(label, Qt::Key_Return);
            dialog.accept();
        });
        QWidget window;
        auto* box = CustomMessageBox::selectable(&window, "Help", "Read", QMessageBox::Information);
        box->setInformativeText("<a href=\"file:///bin/sh\">this</a>");
        box->exec();
        QDesktopServices::unsetUrlHandler("file");
        QCOMPARE(m_opened, QList<QUrl>());
    }

    void confirms_data()
    {
        QTest::addColumn<QString>("button"); // empty: press Enter instead
        QTest::addColumn<QMessageBox::StandardButton>("defaultButton");
        QTest::addColumn<bool>("confirmed");
        // In the first two rows the default is the opposite of the button clicked, so the result
        // can only come from the click. The Enter rows depend on the default alone.
        QTest::newRow("yes") << "Yes" << QMessageBox::No << true;
        QTest::newRow("no") << "No" << QMessageBox::Yes << false;
        QTest::newRow("Enter") << "" << QMessageBox::No << false;
        QTest::newRow("Enter, with another default") << "" << QMessageBox::Yes << true;
    }

    void confirms()
    {
        QFETCH(QString, button);
        QFETCH(QMessageBox::StandardButton, defaultButton);
        QFETCH(bool, confirmed);
        MessageBoxAnswerer player;
        player.expectDialog("Delete", [&button](QDialog& dialog) {
            // The question is "<b>World</b>". As plain text its tags are shown literally, so a
            // name cannot format the message.
            QCOMPARE(static_cast<QMessageBox&>(dialog).textFormat(), Qt::PlainText);
            if (button.isEmpty())
                QTest::keyClick(&dialog, Qt::Key_Return);
            else
                findButton(dialog, button)->click();
        });
        QCOMPARE(CustomMessageBox::confirm(nullptr, "Delete", "<b>World</b>", QMessageBox::Warning, defaultButton),
                 confirmed);
    }

    void confirmsNothingWhenTheWindowGoes()
    {
        auto window = std::make_unique<QWidget>();
        MessageBoxAnswerer player;
        // Destroying the window takes its dialog along while confirm() is still waiting in it.
        // That has to count as No, and confirm() must not touch the dialog afterwards.
        player.expectDialog("Delete", [&window](QDialog&) { window.reset(); });
        QVERIFY(!CustomMessageBox::confirm(window.get(), "Delete", "World"));
    }

    // The window usually owns its boxes and would destroy an open one with it. An error that has
    // not been read yet has to survive as a window of its own.
    void keepsAnErrorWhenTheWindowGoes()
    {
        auto window = std::make_unique<QWidget>();
        CustomMessageBox::showError(window.get(), "Error", "The disk is full");
        // A QPointer becomes null when the box is destroyed, so it can tell survival from
        // deletion.
        const QPointer box(window->findChild<QMessageBox*>());
        QVERIFY(box->isVisible());
        window.reset();
        QVERIFY(box && box->isVisible());
        QCOMPARE(box->windowType(), Qt::Dialog);
        QTest::keyClick(box, Qt::Key_Return);
        // The box has no parent any more, so it has to delete itself once closed. That may happen
        // later, hence the wait.
        QTRY_VERIFY(!box);
    }

    // The counterpart of the test above: a box that was already answered must not be rescued and
    // come back as a window when its parent goes.
    void staysClosedWhenTheWindowGoes()
    {
        auto window = std::make_unique<QWidget>();
        CustomMessageBox::showError(window.get(), "Error", "The disk is full");
        window->findChild<QMessageBox*>()->button(QMessageBox::Ok)->click();
        window.reset();
        QVERIFY(QApplication::topLevelWidgets().isEmpty());
    }

    void showsItsButtonsBelowAnyText()
    {
        QWidget window;
        CustomMessageBox::showError(&window, "Error", QString("A mod is missing.\n").repeated(200));
        const auto* box = window.findChild<QMessageBox*>();
        // 200 lines would need more height than a usual screen offers, and the buttons would end
        // up below its edge.
        QVERIFY(box->height() < box->screen()->availableSize().height());
    }

    void showsTheWholeTextWhenItGetsNarrower()
    {
        QWidget window;
        CustomMessageBox::showError(&window, "Error", QString("A mod is missing. ").repeated(20));
        auto* box = window.findChild<QMessageBox*>();
        const auto* text = box->findChild<QLabel*>("qt_msgbox_label");
        // At two thirds of the width, the text wraps into more lines. The label has to grow to the
        // height they need, or the last ones would be cut off.
        box->setFixedWidth(box->width() * 2 / 3); // like a window manager
        QVERIFY(text->height() >= text->heightForWidth(text->width()));
    }
};

QTEST_MAIN(tst_MessageBoxes)
#include "tst_MessageBoxes.moc"
