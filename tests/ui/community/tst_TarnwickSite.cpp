// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickSite.h"

#include <QObject>
#include <QTest>

class tst_TarnwickSite : public QObject
{
    Q_OBJECT

private slots:
    void knowsTheSiteByHowAnAddressIsWritten_data()
    {
        QTest::addColumn<QString>("address");
        QTest::addColumn<bool>("isOurs");
        QTest::newRow("site") << "https://tarnwick.test/wiki?lang=fr#top" << true;
        QTest::newRow("letters of the host") << "HTTPS://Tarnwick.Test" << true;
        QTest::newRow("not encrypted") << "http://tarnwick.test/" << false;
        QTest::newRow("port") << "https://tarnwick.test:443/" << false;
        QTest::newRow("part of it") << "https://wiki.tarnwick.test/" << false;
        QTest::newRow("another host") << "https://tarnwick.test.evil.test/" << false;
        QTest::newRow("name for the host") << "https://tarnwick.test@evil.test/" << false;
        QTest::newRow("none") << "" << false;
    }

    void knowsTheSiteByHowAnAddressIsWritten()
    {
        QFETCH(QString, address);
        QFETCH(bool, isOurs);
        QCOMPARE(TarnwickSite::isOurs(QUrl(address)), isOurs);
    }
};

QTEST_GUILESS_MAIN(tst_TarnwickSite)
#include "tst_TarnwickSite.moc"
