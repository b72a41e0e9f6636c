// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/LabeledToolButton.h"

#include <QLabel>
#include <QTest>

// Checks that a LabeledToolButton shows either a text or an icon in its label, and that both fit.
// The tests look at the QLabel inside the button, where the icon is a scaled pixmap and the text
// is wrapped. An empty icon leaves a text alone but removes a previous icon.
class tst_LabeledToolButton : public QObject
{
    Q_OBJECT

private slots:
    void showsAnIconInPlaceOfTheText_data()
    {
        QTest::addColumn<QSize>("icon");
        QTest::addColumn<QSize>("shown");
        // The icon is scaled to fit into 160 × 80 with its proportions kept: 640 × 160 is limited
        // by its width and becomes 160 × 40.
        QTest::newRow("square") << QSize(320, 320) << QSize(80, 80);
        QTest::newRow("2:1") << QSize(640, 320) << QSize(160, 80);
        QTest::newRow("4:1") << QSize(640, 160) << QSize(160, 40);
    }

    void showsAnIconInPlaceOfTheText()
    {
        QFETCH(QSize, icon);
        LabeledToolButton button;
        const auto* label = button.findChild<QLabel*>();
        button.setText("Sky Factory");
        button.setIcon({});
        QCOMPARE(button.text(), "Sky Factory");

        QPixmap pixmap(icon);
        pixmap.fill(Qt::red);
        button.setIcon(pixmap);
        QTEST(label->pixmap().size(), "shown");
        button.resize(300, 200);
        QCOMPARE(button.text(), "");
        QVERIFY(button.sizeHint().height() >= 80);

        button.setIcon({});
        QVERIFY(label->pixmap().isNull());
        button.setText("Sky Factory");
        QCOMPARE(label->textFormat(), Qt::PlainText);
        button.resize(button.sizeHint());
        button.show();
        QVERIFY(label->height() >= label->sizeHint().height());
        QVERIFY(button.rect().contains(label->geometry()));

        button.setText("Sky Factory with many more words");
        QVERIFY(label->height() >= label->heightForWidth(label->width()));

        // 64 letters without a space: they must be broken to fit the label, while text still
        // returns the word unchanged.
        const QString word = QString("Donaudampfschiff").repeated(4) + " Pack";
        button.setText(word);
        QCOMPARE(button.text(), word);
        QVERIFY(label->fontMetrics().boundingRect(label->rect(), Qt::TextWordWrap, label->text()).width() <=
                label->width());
    }
};

QTEST_MAIN(tst_LabeledToolButton)
#include "tst_LabeledToolButton.moc"
