// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/PixmapCache.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"
#include "kit/TestPack.h"
#include "kit/TestPicture.h"
#include "resources/DataPackUtils.h"
#include "resources/PackParseTasks.h"
#include "resources/ResourcePack.h"
#include "tasks/RunToEnd.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QTest>

using DataPackUtils::ProcessingLevel;

// Checks how the information, texts and picture of a pack are read, mostly with small packs
// written during the test. makePack() puts the entries on disk, DataPackUtils::process() or
// LocalDataPackParseTask reads them into a pack object, and the test asks that object for its
// label, description or picture. Tests about format numbers go through packWith(), which varies
// just the members inside "pack". Texts are also given straight to processComponent().
class tst_DataPack : public QObject
{
    Q_OBJECT

    std::optional<TemporaryData> m_data;

    // The members follow a comma and both braces are closed here, so the argument must be a
    // non-empty list without braces: "pack_format": 15 becomes {"pack": {"description": "",
    // "pack_format": 15}}.
    static ArchivedEntry info(const QByteArray& members)
    {
        return {"pack.mcmeta", R"({"pack": {"description": "", )" + members + "}}"};
    }

    template <typename Pack = DataPack>
    static std::unique_ptr<Pack> packWith(const QByteArray& members)
    {
        auto pack = std::make_unique<Pack>(makePack("pack.zip", {info(members)}));
        // process() succeeds even for formats that are not valid, so a failure here means unusable
        // test data. QVERIFY cannot stand here, because it returns without a value; qFatal() ends
        // the whole run instead.
        if (!DataPackUtils::process(*pack, ProcessingLevel::InfoOnly))
            qFatal("cannot read %s", members.data());
        return pack;
    }

private slots:
    // Qt Test calls this before each test function and each data row, and emplace() destroys the
    // old data before it makes the new.
    void init() { m_data.emplace(); }

    void namesTheVersionsOfItsFormat_data()
    {
        QTest::addColumn<QByteArray>("members");
        QTest::addColumn<QString>("label");
        QTest::addColumn<QString>("resourceLabel");
        QTest::addColumn<bool>("isValid");
        const auto row = [](const char* members, const char* label, const char* resourceLabel, bool isValid = true) {
            QTest::newRow(members) << QByteArray(members) << QString(label) << QString(resourceLabel) << isValid;
        };
        const char* const unknown = "Unrecognized";
        row(R"("pack_format": 3)", "3", "3 (1.11 - 1.12.2)");
        // Data packs and resource packs give the same number different versions, hence two
        // expected labels per row.
        row(R"("pack_format": 10)", "10 (1.19 - 1.19.3)", "10");
        row(R"("pack_format": 34)", "34 (24w10a - 24w10a)", "34 (1.21 - 1.21.1)");
        // A pack_format wins over a range beside it: the label is that of 15, not of 82 to 83.
        row(R"("pack_format": 15, "min_format": 82, "max_format": 83)", "15 (1.20 - 1.20.1)", "15 (1.20 - 1.20.1)");
        row(R"("min_format": 82, "max_format": [83, 1])", "[82 - 83.1] (25w31a - 25w33a)", unknown);
        row(R"("min_format": [94, 1], "max_format": [100])", "[94.1 - 100] (1.21.11-pre4 - 26.1-snap11)", unknown);
        // Well formed but unknown: 99.5 has no versions to name, yet the pack counts as valid,
        // unlike those in the rows below.
        row(R"("min_format": 82, "max_format": [99, 5])", unknown, unknown);
        row(R"("min_format": 18)", unknown, unknown, false);
        row(R"("min_format": [0, 5], "max_format": 18)", unknown, unknown, false);
        row(R"("min_format": "18", "max_format": 18)", unknown, unknown, false);
        row(R"("pack_format": 12.5)", unknown, unknown, false);
        row(R"("pack_format": 1e300, "min_format": [-1e300, {}], "max_format": [])", unknown, unknown, false);
    }

    void namesTheVersionsOfItsFormat()
    {
        QFETCH(QByteArray, members);
        QFETCH(bool, isValid);
        const auto pack = packWith(members);
        QTEST(pack->packFormatStr(), "label");
        QTEST(packWith<ResourcePack>(members)->packFormatStr(), "resourceLabel");
        QCOMPARE(pack->valid(), isValid);
        QCOMPARE(DataPackUtils::validate(QFileInfo("pack.zip")), isValid);
        QCOMPARE(DataPackUtils::validateResourcePack(QFileInfo("pack.zip")), isValid);
    }

    void isSortedAndFoundByItsFormat()
    {
        const auto single = packWith(R"("pack_format": 15)");
        const auto range = packWith(R"("min_format": 82, "max_format": [83, 1])");
        // The lower format compares as the greater one: 15 against 82 gives a positive result, and
        // swapping the sides turns the sign.
        QVERIFY(single->compare(*range, SortType::PACK_FORMAT) > 0);
        QVERIFY(range->compare(*single, SortType::PACK_FORMAT) < 0);
        QCOMPARE(range->compare(*range, SortType::PACK_FORMAT), 0);
        QCOMPARE(single->compare(*range, SortType::NAME), 0);

        single->setDescription("Golden cubes");
        const auto finds = [](const DataPack& pack, const char* text) {
            return pack.applyFilter(QRegularExpression(text));
        };
        // In turn these match the description, the format number, the version names of format 15
        // and the file name.
        for (const char* text : {"cubes", "15", "1.20", "pack"})
            QVERIFY2(finds(*single, text), text);
        for (const char* text : {"25w31a", "25w33a"})
            QVERIFY2(finds(*range, text) && !finds(*single, text), text);
    }

    void showsTextsAsSafeHtml_data()
    {
        QTest::addColumn<QByteArray>("component");
        QTest::addColumn<QString>("html");
        const auto row = [](const char* component, const char* html) { // ' stands for "
            QTest::newRow(component) << QByteArray(component).replace('\'', '"') << QString(html).replace('\'', '"');
        };
        row("'two\\nlines §l'", "two\nlines §l");
        // Parts are joined without a separator, numbers get six significant digits (1234567
        // becomes 1.23457e+06) and null adds nothing.
        row("[1.5, 1234567, true, null]", "1.51.23457e+06true");
        row("{'text': 'Hello', 'color': 'gold', 'bold': true, 'extra': [{'text': ' world', 'underlined': true}]}",
            "<span style='color: gold; font-weight: bold;'>Hello<u> world</u></span>");
        // Tags for lines do not enclose the children. Child objects inherit the lines and write
        // their own tags, so 'd' can drop the underline and keep the strike, while the bare string
        // 'b' gets neither.
        row("{'text': 'a', 'underlined': true, 'strikethrough': true, 'extra': ['b', {'text': 'c'}, "
            "{'text': 'd', 'underlined': false}]}",
            "<s><u>a</u></s>b<s><u>c</u></s><s>d</s>");
        // An explicit false is written out as normal weight, since leaving it out would let the
        // style of a bold parent show through.
        row("{'text': 'a', 'bold': false, 'italic': true}",
            "<span style='font-weight: normal; font-style: italic;'>a</span>");
        row("{'text': 'a', 'color': 'white'}", "<span style='color: black;'>a</span>"); // on a white ground
        row("{'text': 'a', 'color': '#f0f', 'clickEvent': {'action': 'open_url', 'value': 'https://b.example/?c&d'}}",
            "<a href='https://b.example/?c&amp;d'><span style='color: #f0f;'>a</span></a>");

        row("['I <3 cubes', {'text': '<img>'}]", "I &lt;3 cubes&lt;img&gt;");
        row("{'text': 'a', 'color': 'red; background-image: url(x)'}", "a");
        row("{'text': 'a', 'color': 'red\\'><b>'}", "a");
        // Quotes and angle brackets are percent-encoded, so they cannot end the attribute; §
        // becomes its UTF-8 bytes C2 A7.
        row("{'text': 'a', 'clickEvent': {'action': 'open_url', 'value': 'http://b.example/\\'><b>§l'}}",
            "<a href='http://b.example/%22%3E%3Cb%3E%C2%A7l'>a</a>");
        row("{'text': 'a', 'clickEvent': {'action': 'open_url', 'value': 'file:///etc/passwd'}}", "a");
        row("{'text': 'a', 'clickEvent': {'action': 'open_url', 'value': ''}}", "a");
        row("{'text': 'a', 'clickEvent': {'action': 'run_command', 'value': 'https://b.example'}}", "a");
    }

    void showsTextsAsSafeHtml()
    {
        QFETCH(QByteArray, component);
        // QJsonDocument expects an object or array at the top, so the component is wrapped in a
        // list and taken out again.
        const QJsonValue value = QJsonDocument::fromJson('[' + component + ']').array().first();
        QTEST(DataPackUtils::processComponent(value), "html");
    }

    void survivesDeepTexts()
    {
        const QByteArray open = R"({"text": "a", "color": "red", "extra": [)";
        const auto nested = [&](int depth) { return open.repeated(depth) + QByteArray("]}").repeated(depth); };
        const auto read = [&](const QByteArray& text) {
            DataPack pack(makePack("deep.zip", {{"pack.mcmeta", R"({"pack": {"description": )" + text + "}}"}}));
            // Every level has a color and so gives one span when shown, which makes the count the
            // number of levels shown; -1 stands for a pack that could not be read.
            return DataPackUtils::process(pack, ProcessingLevel::Full) ? pack.description().count("<span") : -1;
        };
        QCOMPARE(read(nested(3)), 3);
        // Of 500 levels 101 are shown, and the rest is left out without failing the pack.
        QCOMPARE(read(nested(500)), 101);
        QCOMPARE(read(nested(100'000)), -1);
    }

    void readsWhatThePackHolds_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QList<ArchivedEntry>>("entries");
        QTest::addColumn<bool>("isPack");
        QTest::addColumn<bool>("hasPicture");
        const ArchivedEntry good = info(R"("pack_format": 15)");
        const ArchivedEntry picture{"pack.png", testPicture(8, 8)};
        const ArchivedEntry noPicture{"pack.png", "no picture"};
        const ArchivedEntry drawing{"pack.png", R"(<svg width="8" height="8"/>)"};
        const auto row = [](const char* title, const QString& name, const QList<ArchivedEntry>& entries, bool isPack,
                            bool hasPicture = false) {
            QTest::newRow(title) << name << entries << isPack << hasPicture;
        };
        row("folder", "pack", {good, picture}, true, true);
        row("folder without a picture", "pack", {good}, true);
        row("folder with a broken picture", "pack", {good, noPicture}, true);
        row("folder without information", "pack", {picture}, false);
        row("folder in its place", "pack", {{"pack.mcmeta/"}, picture}, false);
        row("archive", "pack.zip", {{"data/x", "x"}, good, picture}, true, true);
        row("picture first", "pack.zip", {picture, good}, true, true);
        // The order in the archive counts with full processing: a broken picture ahead of
        // pack.mcmeta gives no pack, while the same one behind it just leaves the pack without a
        // picture.
        row("broken picture first", "pack.zip", {noPicture, good}, false);
        row("broken picture last", "pack.zip", {good, noPicture}, true);
        row("drawing, which could show other files", "pack.zip", {good, drawing}, true);
        row("further below", "pack.zip", {{"sub/pack.mcmeta", good.data}}, false);
        row("another case", "pack.zip", {{"Pack.mcmeta", good.data}}, false);
        row("garbage behind it", "pack.zip", {{"pack.mcmeta", good.data + "garbage"}}, true);
        // Padding with spaces keeps the JSON valid, so the length alone is the reason to refuse
        // it.
        row("far too long", "pack.zip", {{"pack.mcmeta", good.data.leftJustified(2'000'000)}}, false);
        row("no JSON", "pack.zip", {{"pack.mcmeta", "pack"}}, false);
        row("no information inside", "pack.zip", {{"pack.mcmeta", R"({"pack": 3})"}}, false);
        row("another kind of file", "pack.tar", {good}, false);
    }

    void readsWhatThePackHolds()
    {
        QFETCH(QString, name);
        QFETCH(QList<ArchivedEntry>, entries);
        PixmapCache cache;
        DataPack pack(makePack(name, entries));
        const LogCapture log;
        QTEST(DataPackUtils::process(pack, ProcessingLevel::Full), "isPack");
        QFETCH(bool, isPack);
        if (!isPack)
            return;
        QTEST(!log.contains("does not have a valid pack.png"), "hasPicture");
        QTEST(!pack.image({}, Qt::KeepAspectRatio).isNull(), "hasPicture");
    }

    void isKnownWithoutItsPicture()
    {
        // Full processing refuses this very archive in the row "broken picture first"; validate()
        // must accept it all the same.
        QVERIFY(
            DataPackUtils::validate(makePack("pack.zip", {{"pack.png", "no picture"}, info(R"("pack_format": 15)")})));
    }

    void handsOverWhatWasRead()
    {
        PixmapCache cache;
        const QByteArray text = R"({"pack": {"pack_format": 15, "description": "Cubes"}})";
        const QFileInfo file = makePack("pack.zip", {{"pack.mcmeta", text}, {"pack.png", testPicture(128, 64)}});
        ResourcePack shown(file);
        LocalDataPackParseTask task(shown);
        runToEnd(task);
        QVERIFY(task.wasSuccessful());
        // The task keeps its result to itself until applyTo(), so the pack on show is unchanged
        // even after success.
        QVERIFY(!shown.valid());
        task.applyTo(shown);
        QVERIFY(shown.valid());
        QCOMPARE(shown.description(), "Cubes");
        // Expanding covers the whole 32x32 square: 128x64 is halved until the shorter side is 32,
        // which gives 64x32.
        const auto shownSize = [&shown] { return shown.image({32, 32}, Qt::KeepAspectRatioByExpanding).size(); };
        QCOMPARE(shownSize(), QSize(64, 32));

        cache._clear();
        QCOMPARE(shownSize(), QSize(64, 32));
        cache._clear();
        // The call above has filled the cache again, so it was cleared once more. With the file
        // gone too, there is nothing left to take the picture from.
        QFile::remove("pack.zip");
        LogCapture log;
        QVERIFY(shownSize().isEmpty());
        QVERIFY(log.contains("does not have a valid pack.png"));

        LocalDataPackParseTask failing(shown);
        runToEnd(failing);
        QVERIFY(!failing.wasSuccessful());
        QCOMPARE(failing.failReason(), "process failed");
    }
};

// Pixmaps need a GUI application, so the guiless variant would not do here.
QTEST_MAIN(tst_DataPack)
#include "tst_DataPack.moc"
