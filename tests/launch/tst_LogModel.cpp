// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/LogModel.h"

#include <QAbstractItemModelTester>
#include <QSignalSpy>
#include <QTest>

namespace {

// Each character becomes a line of its own, so "abc" appends three lines.
void appendEach(LogModel& model, const QString& lines)
{
    for (const QChar line : lines)
        model.append(MessageLevel::Info, line);
}

} // namespace

class tst_LogModel : public QObject
{
    Q_OBJECT

private slots:
    void dropsTheOldestLines()
    {
        LogModel model;
        // Watches the model's signals and checks its consistency with each change, so it has to be
        // attached before the first line is added.
        QAbstractItemModelTester tester(&model);
        model.setMaxLines(3);
        appendEach(model, "abcd");
        model.append(MessageLevel::Error, "e");

        QCOMPARE(model.toPlainText(), "c\nd\ne\n");
        QCOMPARE(model.previousLevel(), MessageLevel::Error);
        // Row 2 is "e", the only line added as an error. The user role gives the level of a line
        // as a number.
        QCOMPARE(model.index(2).data(Qt::UserRole), QVariant(9));
        QVERIFY(!model.isOverFlow());

        model.clear();
        QCOMPARE(model.toPlainText(), "");
        QCOMPARE(model.previousLevel(), MessageLevel::Unknown);
        // Four lines after clear() leave the last three. This would go wrong if clear() kept the
        // old start position or line count.
        appendEach(model, "fghi");
        QCOMPARE(model.toPlainText(), "g\nh\ni\n");
    }

    void stopsOnOverflow()
    {
        LogModel model;
        QAbstractItemModelTester tester(&model);
        model.setMaxLines(3);
        model.setStopOnOverflow(true);
        model.setOverflowMessage("full");
        // The third line would fill the model, so the message takes its place: "c" is lost along
        // with "d", and the message counts towards the limit of 3.
        appendEach(model, "abcd");

        QCOMPARE(model.toPlainText(), "a\nb\nfull\n");
        QCOMPARE(model.previousLevel(), MessageLevel::Fatal);
        QVERIFY(model.isOverFlow());

        // A higher limit makes room again and ends the overflow. The message stays as a normal
        // line, and the lost lines do not come back.
        model.setMaxLines(5);
        QVERIFY(!model.isOverFlow());
        appendEach(model, "e");
        QCOMPARE(model.toPlainText(), "a\nb\nfull\ne\n");
    }

    // Lines that arrive during the suspension are not stored for later: "b" is missing even after
    // the model resumes.
    void losesLinesWhileSuspended()
    {
        LogModel model;
        appendEach(model, "a");
        model.suspend(true);
        appendEach(model, "b");
        model.suspend(false);
        appendEach(model, "c");
        QCOMPARE(model.toPlainText(), "a\nc\n");
    }

    void changesTheLimit_data()
    {
        QTest::addColumn<QString>("lines");
        QTest::addColumn<int>("limit");
        QTest::addColumn<int>("effective");
        QTest::addColumn<QString>("kept");
        QTest::addColumn<QString>("keptAfterOneMore");

        QTest::newRow("smaller") << "abc" << 2 << 2 << "b\nc\n"
                                 << "c\n+\n";
        // Seven lines at a limit of 5 have already pushed out "a" and "b", so the oldest line kept
        // is "c". Changing the limit must keep the order from there and drop from the old end.
        QTest::newRow("smaller, wrapped") << "abcdefg" << 2 << 2 << "f\ng\n"
                                          << "g\n+\n";
        QTest::newRow("larger, wrapped") << "abcdefg" << 10 << 10 << "c\nd\ne\nf\ng\n"
                                         << "c\nd\ne\nf\ng\n+\n";
        // A limit of zero is raised to 1, so the newest line is always kept.
        QTest::newRow("zero") << "abc" << 0 << 1 << "c\n"
                              << "+\n";
        // The largest int must work as a limit without any sum based on it overflowing.
        QTest::newRow("huge") << "a" << INT_MAX << INT_MAX << "a\n"
                              << "a\n+\n";
    }

    void changesTheLimit()
    {
        QFETCH(QString, lines);
        QFETCH(int, limit);

        LogModel model;
        QAbstractItemModelTester tester(&model);
        model.setMaxLines(5);
        appendEach(model, lines);
        model.setMaxLines(limit);
        QTEST(model.getMaxLines(), "effective");
        QTEST(model.toPlainText(), "kept");
        // One more line shows that the new limit also holds for appending, not just for the lines
        // kept during the change.
        appendEach(model, "+");
        QTEST(model.toPlainText(), "keptAfterOneMore");
    }
};

QTEST_GUILESS_MAIN(tst_LogModel)
#include "tst_LogModel.moc"
