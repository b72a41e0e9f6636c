// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Commandline.h"

#include <QTest>

class tst_Commandline : public QObject
{
    Q_OBJECT

private slots:
    void splits_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QStringList>("arguments");

        QTest::newRow("nothing") << "  " << QStringList{};
        QTest::newRow("runs of spaces") << " -Xmx2G  -Dx=1 " << QStringList{"-Xmx2G", "-Dx=1"};
        QTest::newRow("quotes join") << "ab\" c\"d 'it\"s' \"it's\"" << QStringList{"ab cd", "it\"s", "it's"};
        QTest::newRow("empty quotes") << "a \"\" b" << QStringList{"a", "b"};
        QTest::newRow("backslash outside quotes") << "C:\\new\\ x" << QStringList{"C:\\new\\", "x"};
        QTest::newRow("backslash inside quotes") << "\"a\\\"b\\\\ c\" d" << QStringList{"a\"b\\ c", "d"};
        QTest::newRow("quote left open") << "a \"b c\\" << QStringList{"a", "b c"};
        QTest::newRow("only spaces separate") << "a\tb\nc" << QStringList{"a\tb\nc"};
    }
    void splits()
    {
        QFETCH(QString, text);
        QFETCH(QStringList, arguments);
        QCOMPARE(Commandline::splitArgs(text), arguments);
    }
};

QTEST_GUILESS_MAIN(tst_Commandline)
#include "tst_Commandline.moc"
