// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/TemporaryData.h"
#include "kit/TestPack.h"
#include "resources/ResourceUtils.h"

#include <QTest>

class tst_ResourceUtils : public QObject
{
    Q_OBJECT

private slots:
    void knowsWhatAFileIs_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QList<ArchivedEntry>>("entries");
        QTest::addColumn<ModPlatform::ResourceType>("expected");
        const auto row = [](const QString& name, const QList<ArchivedEntry>& entries, ModPlatform::ResourceType type) {
            QTest::addRow("%s with %s", qUtf8Printable(name), entries.value(0).name.constData())
                << name << entries << type;
        };
        using enum ModPlatform::ResourceType;
        const ArchivedEntry mod{"fabric.mod.json", R"({"id":"a"})"};
        const ArchivedEntry pack{"pack.mcmeta", R"({"pack":{"pack_format":15,"description":"a"}})"};
        row("a.jar", {mod, pack}, Mod);
        row("a.zip", {pack, {"data/"}}, ResourcePack); // this one is both
        row("a.zip", {{"pack.txt", "a"}, {"shaders/"}}, TexturePack);
        row("a.zip", {{"world/level.dat"}, {"shaders/"}}, WorldSave);
        row("a.zip", {{"shaders/"}}, ShaderPack);
        row("a.jar", {{"fabric.mod.json", "{}"}, {"shaders/"}}, ShaderPack);
        row("a.zip", {{"readme"}}, Unknown);
        row("folder", {mod}, Unknown);
    }
    void knowsWhatAFileIs()
    {
        QFETCH(const QString, name);
        QFETCH(const QList<ArchivedEntry>, entries);
        const TemporaryData data;
        QTEST(ResourceUtils::identify(makePack(name, entries)), "expected");
        QCOMPARE(ResourceUtils::identify(QFileInfo("missing.zip")), ModPlatform::ResourceType::Unknown);
    }
};

QTEST_GUILESS_MAIN(tst_ResourceUtils)
#include "tst_ResourceUtils.moc"
