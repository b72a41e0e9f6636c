// SPDX-License-Identifier: GPL-3.0-or-later
#include "skins/SkinList.h"

#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/TemporaryData.h"
#include "kit/TestPicture.h"

#include <QAbstractItemModelTester>
#include <QMimeData>
#include <QSignalSpy>
#include <QTest>
#include <QUrl>

// Checks how a SkinList merges a folder of pictures with the records of its index file. Before
// each test, init() makes a fresh data folder and a blank account. A test writes its pictures and
// perhaps an index under "skins" first and calls open() last, because the list is expected to have
// read the folder and rewritten the index by the time its constructor returns. The outcome is then
// compared through the model's rows and through the index on disk.
class tst_SkinList : public QObject
{
    Q_OBJECT

    std::unique_ptr<TemporaryData> m_data;
    MinecraftAccount::Ptr m_account;

    static QByteArray picture(const QString& name = "a") { return patternPicture(name, {64, 64}); }
    static void addSkin(const QString& name) { FS::write("skins/" + name + ".png", picture(name)); }

    static void writeIndex(const QJsonArray& skins) { Json::write({{"skins", skins}}, "skins/index.json"); }
    static QJsonArray readIndex() { return Json::requireDocument(QString("skins/index.json"))["skins"].toArray(); }
    // The defaults equal what the list is expected to write for a picture without a record, so
    // entry("new") can stand for such a record in a comparison.
    static QJsonObject entry(const QString& name, const QString& capeId = {}, const QString& url = {},
                             const QString& model = "CLASSIC")
    {
        return {{"name", name}, {"capeId", capeId}, {"url", url}, {"model", model}};
    }

    std::unique_ptr<SkinList> open() const { return std::make_unique<SkinList>(nullptr, "skins", m_account); }

    /// What the account wears according to the game services.
    void wear(const QString& url, const QByteArray& data, const QString& capeId = {}, const QString& variant = "SLIM")
    {
        MinecraftProfile& profile = m_account->accountData()->profile;
        profile.name = "Steve";
        profile.skin = {"id", url, variant, data};
        profile.currentCapeId = capeId;
    }

    static QStringList names(const SkinList& list)
    {
        QStringList names;
        for (int row = 0; row < list.rowCount(); ++row)
            names << list.index(row).data(Qt::UserRole).toString();
        return names;
    }

private slots:
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_account = MinecraftAccount::createBlankMSA();
    }
    void cleanup() { m_data.reset(); }

    void listsTheSkinsOfTheFolder()
    {
        for (const char* name : {"b", "new", "twice", "back\\slash"})
            addSkin(name);
        FS::write("skins/upper.PNG", picture());
        FS::write("skins/small.png", patternPicture("a", {32, 32}));
        FS::write("outside.png", picture());
        makeFiles("skins", {"no picture.png", "folder.png/file", "text.txt"});
        // Three of these eight records remain: the one for "b" and both for "twice". The others
        // drop out: "gone" has no picture, the picture of "small" is only 32x32, "../outside"
        // leads out of the folder although a picture is there, one name is empty, and 5 is no
        // object.
        writeIndex({entry("twice"), entry("b", "cape", "url", "SLIM"), entry("gone"), entry("small"),
                    entry("../outside"), entry(""), 5, entry("twice", "other")});

        const auto list = open();
        const QAbstractItemModelTester tester(list.get());
        // "new" gets a row although no record names it. A name with two records gets two rows.
        QCOMPARE(names(*list), QStringList({"b", "new", "twice", "twice"}));
        QCOMPARE(readIndex(), QJsonArray({entry("b", "cape", "url", "SLIM"), entry("new"), entry("twice"),
                                          entry("twice", "other")}));
        const QModelIndex first = list->index(0);
        QCOMPARE(first.data(), "b");
        QCOMPARE(first.data(Qt::DecorationRole).value<QImage>().size(), QSize(36, 36));
        // Rows 2 and 3 both have this name; the first of them counts.
        QCOMPARE(list->getSkinIndex("twice"), 2);
        // Names are compared with their case, so "B" does not find "b".
        QCOMPARE(list->skin("B"), nullptr);
        QCOMPARE(list->getSelectedAccountSkin(), 1); // the first without an address
    }

    void replacesAnIndexThatCannotBeRead()
    {
        addSkin("a");
        // The text ends inside the array, so it cannot be parsed. The list then has to come from
        // the pictures alone, and a valid index replaces the broken one.
        FS::write("skins/index.json", "{\"skins\": [");
        const auto list = open();
        QCOMPARE(readIndex(), QJsonArray({entry("a")}));
    }
};

QTEST_MAIN(tst_SkinList)
#include "tst_SkinList.moc"
