// SPDX-License-Identifier: GPL-3.0-or-later
#include "java/JavaUtils.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"

#include <QDebug>
#include <QQueue>
#include <QSet>

#include <algorithm>
#include <clocale>
#include <langinfo.h>

namespace {

// Gathers paths where a `java` may be and prepares the environment for running one.
// `FindJavaPaths` joins the bare program name, the usual system places, the game's own runtimes,
// the managed ones and those named in a variable. The folder searches rest on `subFolders`, and
// the paths are built without checking that the program itself exists. `CleanEnviroment` works
// apart from the search: it copies the launcher's variables, drops or strips some of them and may
// set the locale.
QFileInfoList subFolders(const QString& folder)
{
    QFileInfoList found =
        QDir(folder).entryInfoList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot, QDir::Name | QDir::IgnoreCase);
    // A folder that was deleted meanwhile has no canonical path. `QFileInfo` caches the paths of the others.
    found.removeIf([](const QFileInfo& inner) { return inner.canonicalFilePath().isEmpty(); });
    return found;
}

/// Returns the paths `inner` in each subfolder of `parent`.
QStringList pathsInSubfolders(const QString& parent, const QStringList& inner)
{
    QStringList paths;
    for (const QFileInfo& folder : subFolders(parent)) {
        // Each folder yields all of its possible layouts, so some of the resulting paths may not
        // exist.
        for (const QString& path : inner)
            paths += folder.absoluteFilePath() + '/' + path;
    }
    return paths;
}

/// The folder where a version manager keeps its data.
QString versionManagerFolder(const char* variable, const QString& usualName)
{
    const QString folder = qEnvironmentVariable(variable);
    return folder.isEmpty() ? FS::PathCombine(QDir::homePath(), usualName) : folder;
}

/// Whether the locale in the environment uses UTF-8. Otherwise, Java does not find files such as "Küste".
bool hasUtf8Locale()
{
    // The empty name makes `newlocale` read the environment. The result is a separate object, so
    // the locale of the running process stays as it is.
    const locale_t locale = newlocale(LC_ALL_MASK, "", nullptr);
    if (!locale) // not installed on this system
        return false;
    const bool isUtf8 = qstrcmp(nl_langinfo_l(CODESET, locale), "UTF-8") == 0;
    freelocale(locale);
    return isUtf8;
}

/// Where systems, package managers and development tools put Java.
QStringList systemJavaCandidates()
{
    const QString home = QDir::homePath();
    QStringList javas = {
        "/Applications/Xcode.app/Contents/Applications/Application Loader.app/Contents/MacOS/itms/java/bin/java",
        "/Library/Internet Plug-Ins/JavaAppletPlugin.plugin/Contents/Home/bin/java",
        "/System/Library/Frameworks/JavaVM.framework/Versions/Current/Commands/java"};
    javas += pathsInSubfolders("/Library/Java/JavaVirtualMachines/",
                               {"Contents/Home/bin/java", "Contents/Home/jre/bin/java"});
    javas += pathsInSubfolders("/System/Library/Java/JavaVirtualMachines/",
                               {"Contents/Home/bin/java", "Contents/Commands/java"});
    javas += pathsInSubfolders(FS::PathCombine(versionManagerFolder("SDKMAN_DIR", ".sdkman"), "candidates/java"),
                               {"bin/java"});
    javas += pathsInSubfolders(FS::PathCombine(versionManagerFolder("ASDF_DATA_DIR", ".asdf"), "installs/java"),
                               {"bin/java"});
    javas += pathsInSubfolders(FS::PathCombine(home, "Library/Java/JavaVirtualMachines/"),
                               {"Contents/Home/bin/java", "Contents/Commands/java"});
    javas += pathsInSubfolders("/usr/lib/jvm", {"bin/java"});
    javas += pathsInSubfolders("/opt", {"bin/java"});
    javas += pathsInSubfolders(FS::PathCombine(home, ".jdks"), {"bin/java"});
    return javas;
}

} // namespace

JavaInstall::Ptr JavaUtils::GetDefaultJava()
{
    // The path is the bare name "java", which leaves it to PATH to find the program.
    return std::make_shared<JavaInstall>(javaExecutable, "unknown", javaExecutable);
}

QStringList JavaUtils::FindJavaPaths()
{
    QStringList javas = {GetDefaultJava()->path};
    javas += systemJavaCandidates();
    javas += getMinecraftJavaBundle();
    javas += getKorvelJavaBundle();
    javas = addJavasFromEnv(javas);
    // Keeps the first of equal paths, so the `java` in PATH stays in front and earlier sources go
    // before later ones. Only equal text counts as a duplicate.
    javas.removeDuplicates();
    return javas;
}

QString JavaUtils::getJavaCheckPath()
{
    const auto* services = AppServices::instance();
    return services ? services->getJarPath("JavaCheck.jar") : QString();
}

QProcessEnvironment CleanEnviroment()
{
    static const QSet<QString> ignored = {"JAVA_ARGS",    "CLASSPATH",         "CONFIGPATH",
                                          "JAVA_HOME",    "JRE_HOME",          "_JAVA_OPTIONS",
                                          "JAVA_OPTIONS", "JAVA_TOOL_OPTIONS", "XDG_ACTIVATION_TOKEN"};

    const auto own = QProcessEnvironment::systemEnvironment();
    QProcessEnvironment cleaned;
    for (const QString& name : own.keys()) {
        const QString value = own.value(name);
        // The variables with this prefix are not passed on, but those for the two Qt paths are
        // still read below, as the lists of entries to strip.
        if (ignored.contains(name) || name.startsWith("LAUNCHER_")) {
            qDebug() << "Env: ignoring" << name; // without the value: Java options may hold passwords
        } else if (name == "QT_PLUGIN_PATH" || name == "QT_FONTPATH") {
            // With "/a:/b" in the variable and "/b" in its "LAUNCHER_" counterpart, Java programs
            // get "/a".
            const QString stripped = stripVariableEntries(name, value, own.value("LAUNCHER_" + name));
            qDebug() << "Env: stripped" << name << value << "to" << stripped;
            cleaned.insert(name, stripped);
        } else {
            cleaned.insert(name, value);
        }
    }
    // With a null argument, `setlocale` only returns the current locale and changes nothing.
    if (!hasUtf8Locale())
        cleaned.insert("LC_ALL", std::setlocale(LC_CTYPE, nullptr)); // Qt has set the launcher's own locale to UTF-8
    return cleaned;
}

QString stripVariableEntries(const QString& name, const QString& target, const QString& remove)
{
    QStringList entries = target.split(':');
    for (const QString& entry : remove.split(':')) {
        // Removes one occurrence for each entry: taking "/app" from "/app:/usr:/app" leaves
        // "/usr:/app".
        if (!entries.removeOne(entry))
            qWarning() << "Entry" << entry << "could not be stripped from variable" << name;
    }
    return entries.join(':');
}

QStringList addJavasFromEnv(QStringList javas)
{
    const QString variable = BuildConfig.envName + "_JAVA_PATHS";
    // Skipping empty parts means that an unset variable or a doubled ":" adds no empty path.
    return javas + qEnvironmentVariable(variable.toUtf8()).split(':', Qt::SkipEmptyParts);
}

QStringList getMinecraftJavaBundle()
{
    const QString home = QDir::homePath();
    QQueue<QString> folders;
    folders += FS::PathCombine(home, "Library/Application Support/minecraft/runtime");
    folders += FS::PathCombine(home, ".minecraft/runtime");

    QStringList javas;
    QSet<QString> seen; // links may form a cycle, or lead to a parent folder
    // Searches level by level. A folder that contains "bin" counts as a runtime and is not
    // searched further, while the subfolders of any other folder join the queue.
    while (!folders.isEmpty()) {
        const QFileInfoList inner = subFolders(folders.dequeue());
        const auto bin = std::find_if(inner.begin(), inner.end(),
                                      [](const QFileInfo& folder) { return folder.baseName() == "bin"; });
        if (bin != inner.end()) {
            javas += FS::PathCombine(bin->canonicalFilePath(), JavaUtils::javaExecutable);
            continue;
        }
        for (const QFileInfo& folder : inner) {
            // The canonical path is the same for a folder and for every link to it, so `seen` lets
            // each real folder into the queue only once.
            const QString path = folder.canonicalFilePath();
            if (seen.contains(path) || (folder.isSymLink() && FS::isCyclicLink(folder.filePath())))
                continue;
            seen += path;
            folders += path;
        }
    }
    return javas;
}

QStringList getKorvelJavaBundle()
{
    const auto* services = AppServices::instance();
    const QString managed = services ? services->javaPath() : QString();
    if (managed.isEmpty()) // an empty path would stand for the working directory
        return {};

    QStringList javas;
    for (const QFileInfo& runtime : subFolders(managed)) {
        const QString folder = runtime.canonicalFilePath();
        // Three layouts are offered for each runtime: "jre/bin/java", "bin/java" and "java"
        // directly in its folder.
        javas += FS::PathCombine(folder, "jre", "bin", JavaUtils::javaExecutable);
        javas += FS::PathCombine(folder, "bin", JavaUtils::javaExecutable);
        javas += FS::PathCombine(folder, JavaUtils::javaExecutable);
    }
    return javas;
}
