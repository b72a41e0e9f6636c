// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/FileListing.h"
#include "kit/TemporaryData.h"
#include "ui/community/TarnwickPack.h"

#include <QCryptographicHash>
#include <QTest>

namespace {

using Damage = std::function<void(QJsonObject& notes)>;

// Gives a digest in the form of the installer's notes, as lower-case hex beside the name of its
// algorithm. Pass one of the three types in the table: the lookup gives a default algorithm for
// other names, without an error.
QJsonObject digestOf(const QByteArray& content, const QString& type = "sha256")
{
    static const QHash<QString, QCryptographicHash::Algorithm> algorithms{{"md5", QCryptographicHash::Md5},
                                                                          {"sha256", QCryptographicHash::Sha256},
                                                                          {"sha512", QCryptographicHash::Sha512}};
    return {{"type", type}, {"value", QString(QCryptographicHash::hash(content, algorithms[type]).toHex())}};
}

// Changes the text of the digest but not the number it stands for. The argument is a copy, so the
// caller's digest stays as it is. The rows that use it expect a fault, so digests are compared as
// text, with regard to case.
QJsonObject upperCase(QJsonObject digest)
{
    digest["value"] = digest["value"].toString().toUpper();
    return digest;
}

const QByteArray manifest = "name = \"Tarnwick\"";
// Must stay below `manifest`, since globals of one file are initialised in the order of their
// definition.
const QByteArray manifestHash = digestOf(manifest)["value"].toString().toLatin1();
const QString ownMod = "mods/tarnwick.pw.toml";
const QString optionalMod = "mods/lamp.pw.toml";
const QString optionsFile = "options.txt";

/// Creates the installer's files, and a mod that the player has disabled since. The content of each file is its path.
QJsonObject makeInstalledPack(const QString& folder)
{
    makeFiles(folder, {"mods/tarnwick.jar", "mods/lamp.jar.disabled", "mods/map.jar", "options.txt"});
    // The digests must fit the contents, which are the paths: the one of the lamp is made from
    // "mods/lamp.jar.disabled", the name on the disk, although its record says "mods/lamp.jar".
    // The `hash` of the own mod fits no file here, so a check that used it instead of
    // `linkedFileHash` would fail in the row "none". The map has no `optionValue`, so it counts as
    // not chosen, and the record without a `cachedLocation` has no file to check.
    const QJsonObject files{
        {ownMod, QJsonObject{{"cachedLocation", "mods/tarnwick.jar"},
                             {"optionValue", true},
                             {"hash", digestOf("of the metadata file")},
                             {"linkedFileHash", digestOf("mods/tarnwick.jar", "sha512")}}},
        {optionalMod, QJsonObject{{"cachedLocation", "mods/lamp.jar"},
                                  {"isOptional", true},
                                  {"optionValue", true},
                                  {"linkedFileHash", digestOf("mods/lamp.jar.disabled")}}},
        {"mods/map.pw.toml", QJsonObject{{"cachedLocation", "mods/map.jar"}, {"isOptional", true}}},
        {"mods/gone.pw.toml", QJsonObject{{"hash", digestOf("gone")}}},
        {optionsFile, QJsonObject{{"cachedLocation", "options.txt"}, {"hash", digestOf("options.txt")}}},
    };
    return {{"packFileHash", digestOf(manifest)}, {"cachedSide", "client"}, {"cachedFiles", files}};
}

// Replaces one member in the record of a file. `toObject` returns copies, so the record and then
// the list of files must be written back, or the change would be lost. The lambda captures by
// value, since it runs long after the arguments are gone.
Damage setOf(const QString& file, const QString& member, const QJsonValue& value)
{
    return [=](QJsonObject& notes) {
        QJsonObject files = notes["cachedFiles"].toObject();
        QJsonObject record = files[file].toObject();
        record[member] = value;
        files[file] = record;
        notes["cachedFiles"] = files;
    };
}

Damage set(const QString& member, const QJsonValue& value)
{
    return [=](QJsonObject& notes) { notes[member] = value; };
}

// The path is relative and is resolved when the damage is done, not when the row is made. A file
// that does not exist yet is created, as "mods/lamp.jar" is in one of the rows.
Damage changed(const QString& file)
{
    return [=](QJsonObject&) { FS::write(file, "other"); };
}

Damage removed(const QString& file)
{
    return [=](QJsonObject&) { QFile::remove(file); };
}

} // namespace

// Each test writes the files of an installation into a temporary folder, calls one of the checks
// in TarnwickPack and compares the text that it returns. Several files are written by relative
// paths, so the tests depend on the current folder.
class tst_TarnwickPackVerification : public QObject
{
    Q_OBJECT

private slots:
    void findsTheFirstFault_data()
    {
        QTest::addColumn<QList<Damage>>("damages");
        QTest::addColumn<QString>("fault");
        // Gives the braced lists and literals the types of the columns, as `operator<<` takes no
        // braced list.
        const auto row = [](const char* title, const QList<Damage>& damages, const QString& fault) {
            QTest::newRow(title) << damages << fault;
        };
        row("none", {}, "");
        row("none in what was not chosen", {changed("mods/map.jar")}, "");

        const QString notVerified = "The pack has not yet been verified for the client profile.";
        row("another manifest", {set("packFileHash", digestOf("older"))}, notVerified);
        row("manifest in capitals", {set("packFileHash", upperCase(digestOf(manifest)))}, notVerified);
        // The value is the expected one, so the fault can come from the type alone.
        row("manifest with another digest",
            {set("packFileHash", QJsonObject{{"type", "sha512"}, {"value", QString(manifestHash)}})}, notVerified);
        row("of a server", {set("cachedSide", "server")}, notVerified);
        row("no notes", {[](QJsonObject& notes) { notes = {}; }}, notVerified);

        const QString noOwnMod = "The verified profile is missing the Tarnwick mod.";
        row("own mod not installed", {setOf(ownMod, "cachedLocation", "")}, noOwnMod);
        row("own mod not chosen", {setOf(ownMod, "optionValue", false)}, noOwnMod);
        // The mod is still chosen and intact here. Being optional is enough for the fault.
        row("own mod optional", {setOf(ownMod, "isOptional", true)}, noOwnMod);

        const QString modified = "Managed file missing or modified: ";
        row("changed file", {changed("options.txt")}, modified + "options.txt");
        row("missing file", {removed("options.txt")}, modified + "options.txt");
        row("changed mod that is disabled", {changed("mods/lamp.jar.disabled")}, modified + "mods/lamp.jar");
        // The intact disabled copy is still there, but the file with the plain name is the one
        // that counts.
        row("changed mod beside its disabled copy", {changed("mods/lamp.jar")}, modified + "mods/lamp.jar");
        // A disabled copy stands in for a mod only while the mod is optional.
        row("disabled mod that must be there", {setOf(optionalMod, "isOptional", false)}, modified + "mods/lamp.jar");
        row("no digest", {setOf(optionsFile, "hash", {})}, modified + "options.txt");
        row("missing file without a digest",
            {removed("options.txt"), setOf(optionsFile, "hash", QJsonObject{{"type", "sha256"}, {"value", ""}})},
            modified + "options.txt");
        // The digest fits the content, so it is the algorithm that is refused.
        row("weak digest", {setOf(optionsFile, "hash", digestOf("options.txt", "md5"))}, modified + "options.txt");
        row("digest in capitals", {setOf(optionsFile, "hash", upperCase(digestOf("options.txt")))},
            modified + "options.txt");

        const QString leadsOut = "Invalid managed file path.";
        row("path out", {setOf(optionsFile, "cachedLocation", "../options.txt")}, leadsOut);
        // Moves the mod out of the game folder and leaves a link to it. The target is relative to
        // the link's own folder: from "mods", "../../lamp.jar" is the file that "../lamp.jar"
        // names from the game folder. The content still fits its digest, so just the place is
        // wrong.
        row("disabled mod that is a link out", {[](QJsonObject&) {
                QFile::rename("mods/lamp.jar.disabled", "../lamp.jar");
                QFile::link("../../lamp.jar", "mods/lamp.jar.disabled");
            }},
            leadsOut);
        // QJsonObject sorts its keys, so "mods/lamp.pw.toml" comes before "mods/tarnwick.pw.toml"
        // and "options.txt". The order of the damages does not matter.
        row("several", {changed("options.txt"), changed("mods/tarnwick.jar"), changed("mods/lamp.jar.disabled")},
            modified + "mods/lamp.jar");
    }

    void findsTheFirstFault()
    {
        const TemporaryData data;
        // A folder within the temporary one, so that files which the rows move to "../" still end
        // up in temporary data.
        const QString game = data.path("game");
        QJsonObject notes = makeInstalledPack(game);
        // Must come before the damages, whose paths are relative to the game folder.
        QDir::setCurrent(game);
        QFETCH(QList<Damage>, damages);
        for (const Damage& damage : damages)
            damage(notes);
        // Written last, because the damages change the notes in memory.
        Json::write(notes, "packwiz.json");

        QFETCH(QString, fault);
        QCOMPARE(TarnwickPack::verifyManagedFiles(game, manifestHash, false), fault);
    }

    // The removed file would be a fault, as in the row "missing file". None is expected, as the
    // callback asks to stop from its first call on.
    void readsNoFileOnceItIsAborted()
    {
        const TemporaryData data;
        Json::write(makeInstalledPack(data.path()), "packwiz.json");
        QFile::remove("options.txt");
        QCOMPARE(TarnwickPack::verifyManagedFiles(data.path(), manifestHash, false, [] { return true; }), "");
    }

    void acceptsNoPackWhenNoneIsExpected()
    {
        const TemporaryData data;
        FS::write("packwiz.json", R"({"packFileHash": {"type": "sha256", "value": ""}, "cachedSide": "client"})");
        // The third argument chooses the language: with `true` the text is the French form of the
        // one in the rows above.
        QCOMPARE(TarnwickPack::verifyManagedFiles(data.path(), "", true),
                 "Le pack n'a pas encore été vérifié pour le profil client.");
    }

    /// The services file of this test has the digests of short texts.
    void knowsTheProgramsOfTheInstaller()
    {
        const TemporaryData data;
        const auto faultOf = [&](const QByteArray& bootstrap, const QByteArray& installer) {
            FS::write("packwiz-installer-bootstrap.jar", bootstrap);
            FS::write("packwiz-installer.jar", installer);
            // Keeps what follows the last ": ", which is the file name at the end of the message.
            // A text without this separator is kept whole.
            return TarnwickPack::verifyTools(data.path(), false).section(": ", -1);
        };
        QCOMPARE(faultOf("bootstrap", "installer"), "");
        // A second content is accepted for the installer, so more than one digest can be valid for
        // a program.
        QCOMPARE(faultOf("bootstrap", "next installer"), "");
        // Both files are wrong here, and the bootstrap is the one reported.
        QCOMPARE(faultOf("other", "other"), "packwiz-installer-bootstrap.jar");
        QCOMPARE(faultOf("bootstrap", "other"), "packwiz-installer.jar");
    }
};

QTEST_GUILESS_MAIN(tst_TarnwickPackVerification)
#include "tst_TarnwickPackVerification.moc"
