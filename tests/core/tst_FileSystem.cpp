// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"

#include <QTest>

class tst_FileSystem : public QObject
{
    Q_OBJECT

private slots:
    void joinsPaths()
    {
        QCOMPARE(FS::PathCombine("", "a/../b"), "a/../b");
        QCOMPARE(FS::PathCombine("x", "a/../b"), "x/b");
        QCOMPARE(FS::PathCombine("/a/", "/b"), "/a/b");
    }
};

QTEST_GUILESS_MAIN(tst_FileSystem)
#include "tst_FileSystem.moc"
