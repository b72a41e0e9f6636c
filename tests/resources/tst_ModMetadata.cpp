// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/BuildConfig.h"
#include "kit/LogCapture.h"
#include "resources/ModMetadata.h"

#include <QTest>

using namespace ModUtils;

namespace {

using Reader = ModDetails (*)(const QByteArray&);

/// All details that a reader found, one member per line.
QString summary(const ModDetails& details)
{
    // A plain "MIT" comes out as MIT/MIT//MIT: name, id, no address, description. Empty places are
    // kept, so an entry without any text still shows as ///.
    QStringList licenses;
    for (const LicenseEntry& license : details.licenses)
        licenses << QStringList{license.name, license.id, license.url, license.description}.join('/');
    // The expected texts follow this order, so moving a member breaks rows that show it next to
    // another one.
    const std::pair<const char*, QString> members[] = {
        {"id", details.mod_id},
        {"others", details.other_ids.join('|')},
        {"provides", details.provided_ids.join('|')},
        {"name", details.name},
        {"version", details.version},
        {"game", details.mc_version},
        {"homepage", details.homepage},
        {"description", details.description},
        {"authors", details.authors.join('|')},
        {"issues", details.issue_tracker},
        {"licenses", licenses.join('|')},
        {"icon", details.icon_file},
        {"needs", details.dependencies.join('|')},
    };
    QString lines;
    for (const auto& [name, value] : members) {
        // Empty members are skipped, so an empty expectation means that nothing was found. A value
        // read as empty cannot be told from a missing one.
        if (!value.isEmpty())
            lines += QString("%1=%2\n").arg(name, value);
    }
    return lines;
}

} // namespace

// Rows keep the reader in a QVariant, which needs this declaration. It stands outside the unnamed
// namespace because the macro specialises a Qt template.
Q_DECLARE_METATYPE(Reader)

class tst_ModMetadata : public QObject
{
    Q_OBJECT

private:
    // Call this first in a _data function, since columns must exist before a row is added. The
    // lambda copies the reader pointer and may outlive this call. Because of the deduced return
    // type, the body has to stand before its callers.
    static auto rowsFor(Reader reader)
    {
        QTest::addColumn<Reader>("reader");
        QTest::addColumn<QByteArray>("contents");
        QTest::addColumn<QString>("expected");
        return [reader](const char* name, const QByteArray& contents, const QString& expected) {
            QTest::newRow(name) << reader << contents << expected;
        };
    }

    // Qt Test runs private slots as tests, so the helpers sit in a plain private section. A
    // failing QCOMPARE returns from this function only, not from the slot that called it.
    static void checkRow()
    {
        QFETCH(const Reader, reader);
        QFETCH(const QByteArray, contents);
        QFETCH(const QString, expected);
        QCOMPARE(summary(reader(contents)), expected);
    }

private slots:
    void readsOldForge_data()
    {
        const auto row = rowsFor(ReadMCModInfo);
        // The second entry only adds its id to the others. The prefixes and the versions behind @
        // are cut off, and the three spellings of Forge leave one entry. An empty authorList gives
        // way to authors, where 5 becomes an empty name, hence "a|". As requiredMods is there,
        // dependencies is not used.
        row("first of two", R"([
                {"modid":"mod_foo", "name":"Foo", "version":"1", "url":" foo.net/a ", "description":" d ",
                 "authorList":[], "authors":["a", 5], "logoFile":"l.png",
                 "requiredMods":["mod_Foo@[1.0,2]", "required-after:Bar@[1,2]", "Forge", "mod_MinecraftForge",
                                 "required-after:Forge@[10,11]"],
                 "dependencies":["no"]},
                {"modid":"bar"}])",
            "id=foo\nothers=bar\nname=Foo\nversion=1\nhomepage=http://foo.net/a\ndescription= d "
            "\nauthors=a|\nicon=l.png\n"
            "needs=Foo|Bar|Forge\n");
        row("versioned", R"({"modinfoversion":"2", "modList":[{"modid":"a", "name":"Example Mod", "url":"  "}]})",
            "id=a\n");
        // modlist is preferred even when it holds no list, so the good modList behind it is not
        // tried.
        row("list of the wrong kind", R"({"modListVersion":2, "modlist":5, "modList":[{"modid":"a"}]})", "");
        // The mere presence of requiredMods blocks the fallback to dependencies. The next row
        // lacks that key and so gets needs=c.
        row("requirements of the wrong kind", R"([{"modid":"a", "requiredMods":"b", "dependencies":["c"]}])", "id=a\n");
        row("other dependencies", R"([{"modid":"a", "url":"https://b.c", "dependencies":["c"]}])",
            "id=a\nhomepage=https://b.c\nneeds=c\n");
        row("empty", "[]", "");
        row("no object", "[5]", "");
        row("no JSON", "[{", "");
    }
    void readsOldForge() { checkRow(); }

    void warnsOfOldForgeFormats()
    {
        // An unexpected version is reported, yet the mod is still read. 2.5 is no whole number and
        // is reported as 0, like a missing version.
        const std::pair<QByteArray, QString> cases[] = {
            {R"({"modListVersion":1, "modList":[{"modid":"a"}]})", R"(is "1" (expected "2"))"},
            {R"({"modListVersion":2.5, "modList":[{"modid":"a"}]})", R"(is "0" (expected "2"))"},
            {R"({"modList":[{"modid":"a"}]})", R"(is "0" (expected "2"))"},
            {R"({"modListVersion":2, "modList":[{"modid":"a"}]})", ""},
        };
        for (const auto& [contents, warning] : cases) {
            // A new capture in each round keeps the counts apart: the last case expects no warning
            // after three cases that warned.
            const LogCapture log;
            QCOMPARE(ReadMCModInfo(contents).mod_id, "a");
            QCOMPARE(log.texts(QtWarningMsg).size(), warning.isEmpty() ? 0 : 3);
            QVERIFY(warning.isEmpty() || log.contains(warning));
        }
    }

    void readsForge_data()
    {
        const auto row = rowsFor(ReadMCModTOML);
        row("first of two", R"(
                license = 'MIT'
                issueTrackerURL = 'i'
                [[mods]]
                modId = 'a'
                version = '${file.jarVersion}'
                displayName = 'A'
                description = ' d '
                authors = 'b, c'
                displayURL = ' a.b'
                logoFile = 'l.png'
                license = 'GPL'
                [[mods]]
                modId = 'b')",
            "id=a\nothers=b\nname=A\nversion=${file.jarVersion}\nhomepage=http:// a.b\ndescription= d \nauthors=b, c\n"
            "issues=i\nlicenses=MIT/MIT//MIT\nicon=l.png\n");
        // A root license that is no string does not hide the one of the mod, so GPL is found here.
        row("wrong kinds count as missing", R"(
                license = 5
                authors = ['x']
                mods = [{modId = 'a', license = 'GPL', version = 1}])",
            "id=a\nlicenses=GPL/GPL//GPL\n");
        // Either type 'required' or a boolean mandatory = true makes a need, which leaves b and e.
        // c fails because case matters, d because 1 is no boolean.
        row("dependencies", R"(
                mods = [{modId = 'a'}]
                [dependencies]
                a = [{modId = 'b', type = 'required'}, {modId = 'c', type = 'REQUIRED'}, {modId = 'd', mandatory = 1},
                     {modId = 'e', type = 'optional', mandatory = true}, {modId = 'forge', mandatory = true},
                     {modId = 'neoforge', mandatory = true}, {modId = 'minecraft', mandatory = true},
                     {modId = '', mandatory = true}, {mandatory = true}, 5])",
            "id=a\nneeds=b|e\n");
        // Without a table for a, another one is used: Z (0x5A), which sorts before z (0x7A)
        // although the file has z first.
        row("dependencies of another id", R"(
                mods = [{modId = 'a'}]
                dependencies.z = [{modId = 'z', mandatory = true}]
                dependencies.Z = [{modId = 'Z', mandatory = true}])",
            "id=a\nneeds=Z\n");
        row("plain list of dependencies", R"(
                mods = [{modId = 'a'}]
                dependencies = [{modId = 'b', mandatory = true}])",
            "id=a\nneeds=b\n");
        // The id stands before the syntax error, but nothing of a broken file is kept.
        row("no TOML", "[[mods]]\nmodId='a'\n=", "");
        row("no mods", "mods=5", "");
        row("empty mods", "mods=[]", "");
        row("mods of another kind", "mods=['a']", "");
    }
    void readsForge() { checkRow(); }

    void readsForgeItself()
    {
        // One arg call fills both places, so a % in the address is not taken for a placeholder.
        // Absent numbers read as 0, hence 14.0.0.0.
        const QString expected = "id=Forge\nname=Minecraft Forge\nversion=%1.0.0.0\nhomepage=%2\n";
        QCOMPARE(summary(ReadForgeInfo("#Tue\r\nforge.major.number=14\r\n")),
                 expected.arg("14", BuildConfig.forgeForumURL));
        // QSettings would read this as a list of two thousand million entries.
        QCOMPARE(summary(ReadForgeInfo("ConfigVersion=1.3\nx=@Variant(\\0\\0\\0\\t\\x7f\\xff\\xff\\xff)\n")),
                 expected.arg("0", BuildConfig.forgeForumURL));
    }

    void readsFabric_data()
    {
        const auto row = rowsFor(ReadFabricModInfo);
        // This tail has no opening brace: each of the next two rows puts one in front, with a
        // first member and a comma.
        const QByteArray rest = R"(
                "id":"a", "version":"1", "description":"d",
                "authors":["b", {"name":"c", "contact":{}}, 5], "contact":{"homepage":"h", "issues":"i"},
                "license":["MIT", {"name":"n", "id":"i", "url":"u", "description":"d"}, 5],
                "icon":{"16":"s", "128x128":"l", "32":"m"},
                "provides":["x", "y"],
                "depends":{"java":"17", "fabricloader":"*", "minecraft":"*", "fabric-resource-loader-v0":"*",
                           "fabric-api":"*", "fabric-language-kotlin":"*", "b":"*"}})";
        // The missing name is replaced by the id, and the widest icon, 128x128, wins. A 5 among
        // the authors leaves an empty name, but among the licenses it is dropped.
        row("of today", R"({"schemaVersion":1,)" + rest,
            "id=a\nprovides=x|y\nname=a\nversion=1\nhomepage=h\ndescription=d\nauthors=b|c|\nissues=i\n"
            "licenses=MIT/MIT//MIT|n/i/u/d\nicon=l\nneeds=b|fabric-api|fabric-language-kotlin|java\n");
        // Without schemaVersion, only id, name, version and description are taken from the same
        // tail.
        row("old", R"({"name":"A",)" + rest, "id=a\nname=A\nversion=1\ndescription=d\n");
        // The key of the expected icon exceeds a 32-bit int. It is also the first of the three in
        // sorted order, as digits come before letters.
        row("icons without widths", R"({"schemaVersion":1, "id":"a", "icon":{"x":"2", "b":"1", "99999999999":"3"},
                                        "license":{"id":"i"}})",
            "id=a\nname=a\nlicenses=/i//\nicon=3\n");
        // Only a missing name is replaced by the id. Here it is present with the wrong kind and
        // stays empty.
        row("wrong kinds", R"({"schemaVersion":1, "id":"a", "name":5, "icon":{}, "contact":[], "depends":["b"]})",
            "id=a\n");
        row("no object", "[]", "");
    }
    void readsFabric() { checkRow(); }

    void readsQuilt_data()
    {
        const auto row = rowsFor(ReadQuiltModInfo);
        // Authors are the keys of contributors in sorted order, whatever their values. Needs keep
        // the order of the file, without the optional x.
        row("whole", R"({"schema_version":1, "quilt_loader":{
                "id":"a", "version":"1", "provides":["x", {"id":"y", "version":"1"}],
                "metadata":{"name":"A", "description":"d", "contributors":{"z":"Owner", "b":5},
                            "contact":{"homepage":"h", "issues":"i"}, "license":"MIT", "icon":"p"},
                "depends":["quilt_base", {"id":"minecraft"}, {"id":"x", "optional":true},
                           {"id":"b", "optional":false}, {"id":"d"}, "c", 5]}})",
            "id=a\nprovides=x|y\nname=A\nversion=1\nhomepage=h\ndescription=d\nauthors=b|z\nissues=i\n"
            "licenses=MIT/MIT//MIT\nicon=p\nneeds=b|d|c\n");
        // Reading stops at the first fault and keeps what came before, so not even the name is
        // filled in from the id.
        row("fault at the beginning", R"({"schema_version":1, "quilt_loader":{"id":"a", "version":1}})", "id=a\n");
        // The homepage is read before the faulty issues, the icon would have come after them and
        // is lost.
        row("fault in the contact", R"({"schema_version":1, "quilt_loader":{
                "id":"a", "version":"1", "metadata":{"contact":{"homepage":"h", "issues":5}, "icon":"p"}}})",
            "id=a\nname=a\nversion=1\nhomepage=h\n");
    }
    void readsQuilt() { checkRow(); }

    void saysWhatIsWrongWithQuilt()
    {
        const LogCapture log;
        QCOMPARE(summary(ReadQuiltModInfo(R"({"schema_version":2, "quilt_loader":{"id":"a", "version":"1"}})")), "");
        // Check this before the next read, whose warning goes to the same capture. An unknown
        // schema version is refused silently.
        QVERIFY(log.lines().isEmpty());
        QCOMPARE(summary(ReadQuiltModInfo("[]")), "");
        QCOMPARE(log.texts(QtWarningMsg), QStringList("Unable to parse mod info: quilt.mod.json is not an object"));
    }

    void readsLiteLoader_data()
    {
        const auto row = rowsFor(ReadLiteModInfo);
        row("whole", R"({"name":"A", "revision":"5", "mcversion":"1.8", "author":"b", "description":"d", "url":"u"})",
            "id=A\nname=A\nversion=5\ngame=1.8\nhomepage=u\ndescription=d\nauthors=b\n");
        // A version of the wrong kind still shuts out revision, which counts only when version is
        // missing.
        row("a number is no version", R"({"name":"A", "version":5, "revision":"5"})", "id=A\nname=A\n");
    }
    void readsLiteLoader() { checkRow(); }

    void readsNil()
    {
        // The id is the file name without .nilmod.css, and a missing version becomes "?". Values
        // may be quoted either way or bare.
        QCOMPARE(summary(ReadNilModInfo("@nilmod { name: \"A b\"; authors: 'c, d'; description: e }", "a.nilmod.css")),
                 "id=a\nname=A b\nversion=?\ndescription=e\nauthors=c, d\n");
        QCOMPARE(summary(ReadNilModInfo("@nilmod { version: 1 }", {})), "version=1\n");
    }

    void findsAddressesInLicenses()
    {
        // Addresses are cut out of the name, and of two the last is kept. "all rights" and "a: b"
        // give no id, unlike the single word MIT.
        const std::pair<QString, QString> cases[] = {
            {"MIT", "MIT/MIT//MIT"},
            {"MIT (http://a.b/c)", "MIT/MIT/http://a.b/c/MIT"},
            {"http://a.b/c http://d.e all rights", "all rights//http://d.e/all rights"},
            {"a: b", "a: b///a: b"},
            {"", "///"},
        };
        for (const auto& [text, expected] : cases) {
            const LicenseEntry license(text);
            // The inner parentheses keep the commas between the braces from splitting the macro's
            // arguments.
            QCOMPARE((QStringList{license.name, license.id, license.url, license.description}.join('/')), expected);
        }
    }

    void outlivesDeepFiles()
    {
        // A parser that recurses for each bracket could exhaust the stack, which would end the
        // whole program and not just this test.
        const QByteArray brackets(1'000'000, '[');
        for (const Reader read : {ReadMCModInfo, ReadFabricModInfo, ReadQuiltModInfo, ReadLiteModInfo, ReadMCModTOML}) {
            QCOMPARE(summary(read(brackets)), "");
            QCOMPARE(summary(read("{\"a\":" + brackets)), "");
        }
        // Brackets are an early syntax error in TOML, so depth has to come from a dotted key, here
        // with 100,001 parts. The good id in front is dropped too.
        QCOMPARE(summary(ReadMCModTOML("[[mods]]\nmodId='a'\nb" + QByteArray(".b").repeated(100'000) + "=1\n")), "");
    }
};

QTEST_GUILESS_MAIN(tst_ModMetadata)
#include "tst_ModMetadata.moc"
