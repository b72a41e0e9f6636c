// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/TomlText.h"

#include <QTest>

// Puts 100,000 repetitions of "a." into different places of a TOML text. As part of a key they
// would nest tables that deeply, so isShallowToml() must return false; within comments and
// complete texts they are harmless, and it must return true.
class tst_TomlText : public QObject
{
    Q_OBJECT

private slots:
    void countsWhatOpensTables_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::addColumn<bool>("isShallow");
        const QByteArray dots = QByteArray("a.").repeated(100'000);
        const auto row = [&](const char* name, const QByteArray& before, const QByteArray& behind, bool isShallow) {
            QTest::newRow(name) << before + dots + behind << isShallow;
        };
        row("key", "", "a=1", false);
        row("comment", "a=1 # ", "\n", true);
        // The escaped quote does not end the text, so the dots are still inside.
        row("text", "a=\"\\\"", "\"", true);
        // A backslash escapes nothing in a literal text, so '\' is complete and the dots form a
        // key.
        row("behind a literal text", "a=['\\',{", "a=1,b=''}]", false);
        row("text of lines", "a=\"\"\"\n\"\" \\\"\"\" \\\\", "\"\"\"", true);
        row("literal text of lines", "a='''\n''", "'''", true);
        // Extra quotes directly before the closing ones belong to the text, which ends with the
        // whole run.
        row("behind quotes that end a text of lines", "a=[\"\"\"\"\"\"\"\",{", "a=1,b=\"\"}]", false);
        row("behind quotes that end a literal text of lines", "a=['''''''',{", "a=1,b=''}]", false);
        row("text without an end", "a=\"", "\n", false);
    }
    void countsWhatOpensTables()
    {
        QFETCH(const QByteArray, text);
        QTEST(isShallowToml(text), "isShallow");
    }
};

QTEST_GUILESS_MAIN(tst_TomlText)
#include "tst_TomlText.moc"
