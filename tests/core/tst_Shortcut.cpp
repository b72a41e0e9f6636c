// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Shortcut.h"

#include "core/FileSystem.h"
#include "kit/FileListing.h"

#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QTest>
#include <QXmlStreamReader>

// Creates shortcuts and starts them for real. The target is a small shell script that writes down
// the arguments it gets, which are then compared with those handed to FS. This covers application
// bundles, desktop entries and links of a URL scheme. init() gives each test a fresh folder and
// points the XDG data directories into it, so entries and caches land there and not in the user's
// own.
class tst_Shortcut : public QObject
{
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    // Each argument is a trap for one layer of quoting: shell expansion, backslashes before a
    // closing quote, the "%f" and "%u" codes of desktop entries, an empty argument, a line break
    // and text beyond ASCII.
    const QStringList m_args = {
        "--launch", "a b",  "$HOME `id` $(id)", "back\\slash\\",       "\"quoted\" \\\"twice\\\"", "100% %f %u",
        "",         "it's", "two\nlines",       "Grüße; & | > < * ~ !"};

    QString at(const QString& path) const { return m_folder->filePath(path); }

    /// Creates a program that records its arguments, at a path that itself needs quoting.
    QString makeTarget() const
    {
        // The folder has to exist first, since QFile creates no parent folders.
        makeFiles(m_folder->path(), {"100% $mine/target", "icon"});
        QFile target(at("100% $mine/target"));
        if (!target.open(QIODevice::WriteOnly))
            qFatal("Cannot write the target");
        // Each argument is followed by a NUL, the one byte that cannot occur inside it. The script
        // fills "part" and then renames it to "received", so a test that polls never reads half a
        // list.
        target.write("#!/bin/sh\nprintf '%s\\0' \"$@\" > '" + at("part").toUtf8() + "' && mv '" + at("part").toUtf8() +
                     "' '" + at("received").toUtf8() + "'\n");
        target.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        return target.fileName();
    }
    QStringList receivedArguments() const
    {
        QFile file(at("received"));
        // The NUL after the last argument is cut off, or split() would report one more, empty
        // argument. "a", NUL, NUL thus gives "a" and "". A missing file gives an empty list, so
        // callers can keep polling.
        return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll().chopped(1)).split(QChar::Null)
                                              : QStringList();
    }

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        // The variables are set anew each time because the folder's path changes with each test.
        qputenv("XDG_DATA_HOME", at("home").toUtf8());
        qputenv("XDG_DATA_DIRS", at("system").toUtf8());
    }

    void quotesArguments()
    {
        const QString quote = "\"";
        const QString escaped = "\\\"";
        // With true, only what needs quotes gets them: "c" stays bare. The empty argument adds
        // nothing after its separator, which explains the space at the end.
        QCOMPARE(FS::quoteArgs({"a b", "c", "d\"e", ""}, quote, escaped, true), "\"a b\" c \"d\\\"e\" ");
        QCOMPARE(FS::quoteArgs({"a b", "c"}, quote, escaped, false), "\"a b\" \"c\"");
        QCOMPARE(FS::quoteArgs({}, quote, escaped), "");
    }

    void makesAnApplicationThatRuns()
    {
        const QString target = makeTarget();
        const QString name = "Fish & <Chips>";
        const QString path = FS::createApplicationBundle(at("new/Fish"), target, m_args, name, at("icon"));
        // The ".app" is added to the given path, and the missing folder "new" is created.
        QCOMPARE(path, at("new/Fish.app"));
        QCOMPARE(listingOf(path),
                 QStringList({"Contents/", "Contents/Info.plist", "Contents/MacOS/", "Contents/MacOS/Run.command",
                              "Contents/Resources/", "Contents/Resources/Icon.icns"}));

        // execute() waits for the script, so the arguments can be read at once.
        QCOMPARE(QProcess::execute(path + "/Contents/MacOS/Run.command"), 0);
        QCOMPARE(receivedArguments(), m_args);

        QStringList texts;
        QXmlStreamReader info(contentOf(path + "/Contents/Info.plist"));
        // The loop steps down through the outer elements and collects keys and strings in document
        // order, so a value directly follows its key. readElementText() moves past each closing
        // tag, which keeps the loop from ending early.
        while (info.readNextStartElement()) {
            if (info.name() == u"key" || info.name() == u"string")
                texts << info.readElementText();
        }
        QVERIFY2(!info.hasError(), qUtf8Printable(info.errorString()));
        // The name went through an XML parser, so "&" and "<" must have been escaped in the file.
        // Without the key, indexOf() gives -1 and the first text is compared instead, which fails.
        QCOMPARE(texts[texts.indexOf("CFBundleName") + 1], name);

        QTest::ignoreMessage(QtWarningMsg, "Application already exists!");
        QCOMPARE(FS::createApplicationBundle(at("new/Fish"), "other", {}, name, {}), "");
        // The refused second call must leave the first bundle as it was.
        QVERIFY(contentOf(path + "/Contents/MacOS/Run.command").contains("target"));
    }

    void makesADesktopEntryThatRuns()
    {
        const QString target = makeTarget();
        const QString path = FS::createDesktopEntry(at("Fish"), target, m_args, " Fish\n\\Chips", at("icon"));
        QCOMPARE(path, at("Fish.desktop"));
        QVERIFY(QFileInfo(path).isExecutable());
        const QStringList lines = contentOf(path).split('\n');
        // A desktop entry holds one value per line: the leading space is dropped, the line break
        // becomes a space and the backslash is doubled.
        QVERIFY(lines.contains("Name=Fish \\\\Chips"));
        QVERIFY(lines.contains("Icon=" + at("icon")));

        const QString launcher = QStandardPaths::findExecutable("gio");
        if (launcher.isEmpty())
            QSKIP("Without gio the entry cannot be started");
        QCOMPARE(QProcess::execute(launcher, {"launch", path}), 0);
        // The launcher may return before the program has run, hence the polling.
        QTRY_COMPARE(receivedArguments(), m_args);
    }

    void followsItsIconToARenamedFolder()
    {
        makeFiles(at("old\\name"), {"icon"});
        const QString path = FS::createDesktopEntry(at("Fish"), "target", {}, "Fish", at("old\\name/icon"));
        FS::updateShortcutIconPath(path, at("old"), at("other"));
        // The folder is named "old\name", so "old" is only the start of its name and not a parent.
        // The entry stays as it was, with the backslash doubled as the format demands.
        QVERIFY(contentOf(path).contains("\nIcon=" + at("old\\\\name/icon\n")));
        FS::updateShortcutIconPath(path, at("old\\name"), at("new"));
        // The folder is found although the file spells it with two backslashes, so the comparison
        // works on the unescaped path.
        QVERIFY(contentOf(path).contains("\nIcon=" + at("new/icon\n")));
        QVERIFY(QFileInfo(path).isExecutable());
    }

    void opensLinksOfItsScheme()
    {
        const QString entry = at("home/applications/test-scheme-links.desktop");
        FS::registerUrlScheme("test-scheme", "/tmp/.mount_1/launcher");
        // A program below "/tmp/.mount_" gets no entry, as its path would not last.
        QVERIFY(!QFileInfo::exists(entry));
        const QString target = makeTarget();
        const QByteArray toolFolders = qgetenv("PATH");
        qputenv("PATH", "/nowhere"); // without the tools that register the scheme
        FS::registerUrlScheme("test-scheme", "where it was before");
        FS::registerUrlScheme("test-scheme", target);
        qputenv("PATH", toolFolders);
        // The entry already names this target from the call without tools. The tools still have to
        // run now, or the cache awaited below would never appear.
        FS::registerUrlScheme("test-scheme", target);
        QVERIFY(contentOf(entry).contains("target"));

        if (QStandardPaths::findExecutable("gio").isEmpty() ||
            QStandardPaths::findExecutable("update-desktop-database").isEmpty())
            QSKIP("Without these tools no link can be opened");
        QTRY_VERIFY(QFileInfo::exists(at("home/applications/mimeinfo.cache")));
        const QString link = "test-scheme://oauth/microsoft?code=a%2Fb&state=%25";
        QCOMPARE(QProcess::execute("gio", {"open", link}), 0);
        // "%2F" and "%25" must arrive as they are: decoding them on the way would change the link.
        QTRY_COMPARE(receivedArguments(), QStringList(link));
    }

    void leavesLinksToAnInstalledProgram()
    {
        const QString entry = at("home/applications/test-scheme-links.desktop");
        // The cache names two programs, but neither file exists yet. A listing alone does not
        // count as installed, so the own entry is written.
        FS::write(at("system/applications/mimeinfo.cache"),
                  "[MIME Cache]\nx-scheme-handler/test-scheme=gone.desktop;installed.desktop;\n");
        FS::registerUrlScheme("test-scheme", "program");
        QVERIFY(QFileInfo::exists(entry));

        makeFiles(at("system/applications"), {"installed.desktop"});
        FS::registerUrlScheme("test-scheme", "program");
        // With "installed.desktop" in place the scheme has another owner, and the own entry from
        // the first call is withdrawn.
        QVERIFY(!QFileInfo::exists(entry));
    }

    void goesToTheDesktopUnderItsName()
    {
        const QByteArray home = qgetenv("HOME");
        qputenv("HOME", m_folder->path().toUtf8());
        const QString desktop = FS::getDesktopDir();
        const QString path = FS::createShortcut({}, "target", {}, "Pack: One", {});
        QTest::ignoreMessage(QtWarningMsg, "Application already exists!");
        const QString again = FS::createShortcut({}, "target", {}, "Pack: One", {});
        // HOME applies to the whole process. It is put back before the checks, because a failing
        // check leaves the function at once.
        qputenv("HOME", home);
        // The colon is replaced in the file name. The check ends at the dot since the suffix
        // depends on the kind of shortcut.
        QVERIFY(path.startsWith(desktop + "/Pack- One."));
        QVERIFY(QFileInfo::exists(path));
        QCOMPARE(again, "");
    }
};

QTEST_GUILESS_MAIN(tst_Shortcut)
#include "tst_Shortcut.moc"
