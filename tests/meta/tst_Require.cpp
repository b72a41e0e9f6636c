// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Json.h"
#include "meta/Require.h"

#include <QTest>

// Checks how the format version and the lists of requirements are read from JSON, and how the
// lists are written back. A format version that is not understood gives a value for "invalid",
// while a list of the wrong shape throws. Requirements go through a set, so what is written can
// differ from what was read.
class tst_Require : public QObject
{
    Q_OBJECT

private slots:
    void formatVersion_data();
    void formatVersion();
    void readAndWrite();
    void wrongShape();
};

void tst_Require::formatVersion_data()
{
    QTest::addColumn<QJsonValue>("value");
    QTest::addColumn<bool>("valid");

    QTest::newRow("0") << QJsonValue(0) << true;
    QTest::newRow("1") << QJsonValue(1) << true;
    // A number that is not whole is accepted as version 1, while the whole numbers 2 and -1 are
    // refused.
    QTest::newRow("not whole") << QJsonValue(1.5) << true;
    QTest::newRow("2") << QJsonValue(2.0) << false;
    QTest::newRow("negative") << QJsonValue(-1) << false;
    QTest::newRow("text") << QJsonValue("1") << false;
}

void tst_Require::formatVersion()
{
    QFETCH(QJsonValue, value);
    QFETCH(bool, valid);

    const auto expected = valid ? Meta::MetadataVersion::Version1 : Meta::MetadataVersion::Invalid;
    QCOMPARE(Meta::parseFormatVersion({{"formatVersion", value}}, true), expected);
    // The second argument decides what a missing version means: invalid if it is required,
    // otherwise version 1.
    QCOMPARE(Meta::parseFormatVersion({}, true), Meta::MetadataVersion::Invalid);
    QCOMPARE(Meta::parseFormatVersion({}, false), Meta::MetadataVersion::Version1);
}

void tst_Require::readAndWrite()
{
    const QJsonObject document{{"requires", QJsonArray{QJsonObject{{"uid", "b"}, {"equals", "1"}, {"suggests", 3}},
                                                       QJsonObject{{"uid", "b"}, {"equals", "2"}}, //
                                                       QJsonObject{{"uid", "a"}}}}};
    Meta::RequireSet requirements;
    Meta::parseRequires(document, &requirements, "requires");
    // There is no such member here, which adds nothing and is no error.
    Meta::parseRequires(document, &requirements, "conflicts");

    QJsonObject written;
    Meta::serializeRequires(written, &requirements, "requires");
    // A uid occurs once in the set and the first entry stays, so "b" keeps "1" and not "2". The
    // entries are written in order of their uid, and 'suggests' is gone because 3 is no text.
    const QJsonArray expected{QJsonObject{{"uid", "a"}}, QJsonObject{{"uid", "b"}, {"equals", "1"}}};
    QCOMPARE(written, QJsonObject({{"requires", expected}}));

    const Meta::RequireSet none;
    Meta::serializeRequires(written, &none, "conflicts");
    // An empty set writes no member at all, rather than an empty list.
    QVERIFY(!written.contains("conflicts"));
}

void tst_Require::wrongShape()
{
    Meta::RequireSet out;
    try {
        Meta::parseRequires({{"requires", QJsonArray{"text"}}}, &out, "requires");
        // Without an exception the test has to fail here, as the check of the message below would
        // simply be skipped.
        QFAIL("accepted");
    } catch (const Json::JsonException& error) {
        QCOMPARE(error.what(), "Value is not an object");
    }
    // This time the list itself has the wrong type, not one of its entries.
    QVERIFY_THROWS_EXCEPTION(Json::JsonException, Meta::parseRequires({{"requires", 1}}, &out, "requires"));
}

QTEST_GUILESS_MAIN(tst_Require)
#include "tst_Require.moc"
