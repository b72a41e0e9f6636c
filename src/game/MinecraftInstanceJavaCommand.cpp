// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/MinecraftInstance.h"

#include "core/AppServices.h"
#include "core/DisabledName.h"
#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "core/Platform.h"
#include "game/AssetsIndex.h"
#include "java/JavaUtils.h"
#include "meta/JavaVersion.h"
#include "meta/LaunchProfile.h"
#include "net/HttpMetaCache.h"

#include <QRegularExpression>

namespace {

// The two results of one `getLibraryFiles` call, held together so that each caller can take the
// half it needs.
struct LibraryFiles
{
    QStringList jars;
    QStringList natives;
};

// Resolves the files for the instance's current runtime context. The launch profile is used
// without a null check, so the components must have loaded successfully before this is called.
LibraryFiles gatherLibraryFiles(const MinecraftInstance& instance)
{
    LibraryFiles files;
    instance.launchProfile()->getLibraryFiles(instance.runtimeContext(), files.jars, files.natives,
                                              instance.getLocalLibraryPath(), instance.binRoot(), true);
    return files;
}

// Decides the kind from the name, not from the content. The suffix is tested on the result of
// `enabledName`, so the mark of a disabled file does not change its kind; the third field records
// that state instead. An unknown ending means a single file. A folder returns early and leaves the
// third field at its default.
BWRZip::JarMod jarModOf(const QString& path)
{
    using Kind = BWRZip::JarMod::Kind;

    const QFileInfo file(path);
    if (file.isDir())
        return {file, Kind::Folder};
    const QString name = enabledName(file.fileName());
    const auto endsIn = [&](const char* suffix) { return name.endsWith(QLatin1String(suffix)); };
    Kind kind = Kind::SingleFile;
    if (endsIn(".zip") || endsIn(".jar") || endsIn(".nilmod"))
        kind = Kind::ZipFile;
    else if (endsIn(".litemod"))
        kind = Kind::Other;
    return {file, kind, !isDisabledName(file.fileName())};
}

/// Returns the argument for a native library that the player has chosen instead of the game's own, if there is one.
QStringList nativeLibraryOverride(SettingsObject* settings, const QString& gate, const QString& pathId,
                                  const QString& property)
{
    // The switch alone is not enough: an empty path, a missing file or a folder adds no argument,
    // and the game then uses its own library.
    if (!settings->get(gate).toBool())
        return {};
    const QFileInfo file(settings->get(pathId).toString());
    // A relative path is made absolute here, because Java runs in the game's folder and would
    // resolve it from there.
    return file.isFile() ? QStringList("-D" + property + '=' + file.absoluteFilePath()) : QStringList();
}

/// The path of an agent for the command line. If it contains a "=", it is relative to the game's folder, where Java
/// runs, as Java takes everything after the first "=" as the agent's argument.
QString agentPath(const QString& jar, const QString& gameRoot)
{
    // For the jar "/i/a=b/libs/x.jar" and the game's folder "/i/a=b/game" the result is
    // "../libs/x.jar", which has no "=" left. If the paths cannot be resolved, the jar's path is
    // returned unchanged.
    if (!jar.contains('='))
        return jar;
    std::error_code error; // resolves both paths, as ".." behind a link leads elsewhere
    const auto path = std::filesystem::relative(FS::toFilesystemPath(jar), FS::toFilesystemPath(gameRoot), error);
    return error ? jar : FS::decodeName(path);
}

QString nativeAbsolutePath(const QString& path)
{
    return QDir::toNativeSeparators(QDir(path).absolutePath());
}

} // namespace

QString expandProfileTokens(const QString& text, const QMap<QString, QString>& variables)
{
    // The lazy `+?` ends a token at the nearest "}", so "${a}-${b}" gives two tokens and not one
    // long one.
    static const QRegularExpression token(R"(\$\{(.+?)\})");

    QString expanded;
    qsizetype end = 0;
    // Works in a single pass, so a value that itself contains "${...}" is not expanded again.
    // `end` marks where the uncopied text begins: for "x${a}y" with a = "1", the match spans 1 to
    // 5, the loop produces "x1", and the last line adds "y".
    for (auto matches = token.globalMatch(text); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        expanded += text.sliced(end, match.capturedStart() - end) + variables.value(match.captured(1));
        end = match.capturedEnd();
    }
    return expanded + text.sliced(end);
}

// Gathers all library files anew on each call, as `getNativeJars` does, and keeps only its own
// half. Nothing is cached, so the result follows the current profile and settings.
QStringList MinecraftInstance::getClassPath()
{
    return gatherLibraryFiles(*this).jars;
}

QStringList MinecraftInstance::getNativeJars()
{
    return gatherLibraryFiles(*this).natives;
}

QString MinecraftInstance::getMainClass() const
{
    return launchProfile()->getMainClass();
}

QList<BWRZip::JarMod> MinecraftInstance::getJarMods() const
{
    const auto profile = launchProfile();
    QList<BWRZip::JarMod> mods;
    for (const LibraryPtr& library : profile->getJarMods()) {
        const QString jar = library->jarPath(m_runtimeContext, jarModsDir());
        // A jar mod that has no path or is not active here is skipped with a warning rather than
        // ending the launch. The others keep the order of the profile.
        if (!jar.isEmpty() && library->isActive(m_runtimeContext))
            mods.append(jarModOf(jar));
        else
            qWarning() << "Skipping" << library->name.toString() << "because it has no jar for this system";
    }
    return mods;
}

QStringList MinecraftInstance::extraArguments()
{
    QStringList arguments = BaseInstance::extraArguments();
    const auto profile = launchProfile();

    // Merging jar mods alters the game's jar, so its signature and contents no longer match what
    // Forge's loader expects. These switches let it continue.
    if (!profile->getJarMods().isEmpty())
        arguments << "-Dfml.ignoreInvalidMinecraftCertificates=true"
                  << "-Dfml.ignorePatchDiscrepancies=true";

    // The mapping is built only when there is a template to fill in, as it reads the profile's
    // assets and several paths.
    if (const QStringList& templates = profile->getAddnJvmArguments(); !templates.isEmpty()) {
        const auto variables = makeProfileVarMapping(*profile);
        for (const QString& argument : templates)
            arguments << expandProfileTokens(argument, variables);
    }

    for (const Agent& agent : profile->getAgents()) {
        const QString jar = agentPath(agent.library->jarPath(m_runtimeContext, getLocalLibraryPath()), gameRoot());
        // Java splits this at the first "=", which has to be the one added here: "a.jar" with the
        // argument "x=1" becomes "-javaagent:a.jar=x=1".
        arguments << "-javaagent:" + jar + (agent.argument.isEmpty() ? QString() : '=' + agent.argument);
    }

    arguments << nativeLibraryOverride(settings(), "UseNativeOpenAL", "CustomOpenALPath", "org.lwjgl.openal.libname");
    arguments << nativeLibraryOverride(settings(), "UseNativeGLFW", "CustomGLFWPath", "org.lwjgl.glfw.libname");
    return arguments;
}

QStringList MinecraftInstance::javaArguments()
{
    // Comes first, as Java uses the last definition of a property: an argument from
    // `extraArguments` can still replace it.
    QStringList arguments{"-Duser.language=en"};
    arguments << extraArguments();
    // The relative icon path refers to the game's folder, where `createLaunchTask` stores
    // "icon.png".
    arguments << "-Xdock:icon=icon.png"
              << "-Xdock:name=\"" + windowTitle() + '"';
    if (traits().contains("FirstThreadOnMacOS"))
        arguments << "-XstartOnFirstThread";

    // Swap the two if necessary, as Java does not start with a minimum above the maximum.
    const auto [smaller, larger] =
        std::minmax({settings()->get("MinMemAlloc").toInt(), settings()->get("MaxMemAlloc").toInt()});
    // A minimum of 4096 and a maximum of 1024 give "-Xms1024m -Xmx4096m". The braces in the
    // `std::minmax` call matter, as that overload returns copies; with two plain arguments it
    // would return references to temporaries. Both limits follow the extra arguments, so they win
    // over limits given there.
    arguments << QString("-Xms%1m").arg(smaller) << QString("-Xmx%1m").arg(larger);

    const JavaVersion java = getJavaVersion();
    const int permGen = settings()->get("PermGen").toInt();
    if (java.requiresPermGen() && permGen != 64) // Java's own default
        arguments << QString("-XX:PermSize=%1m").arg(permGen);
    // Modular Java refuses reflection into `java.net` unless the package is opened. Java versions
    // without modules do not know the option and would not start with it. The option and its value
    // must stay neighbours in the list.
    if (java.isModular() && shouldApplyOnlineFixes())
        arguments << "--add-opens"
                  << "java.base/java.net=ALL-UNNAMED";
    return arguments;
}

QString MinecraftInstance::getJavaProgram()
{
    return FS::ResolveExecutable(settings()->get("JavaPath").toString());
}

QString MinecraftInstance::getLauncher()
{
    return isLegacy() ? "legacy" : "standard";
}

bool MinecraftInstance::shouldApplyOnlineFixes()
{
    return traits().contains("legacyServices") && settings()->get("OnlineFixes").toBool();
}

QMap<QString, QString> MinecraftInstance::makeProfileVarMapping(const LaunchProfile& profile) const
{
    const QString assetsId = profile.getMinecraftAssets()->id;
    // These are the names that `expandProfileTokens` can fill in for a component's arguments; one
    // that is missing here expands to nothing. Note that "assets_root" is resolved from the
    // launcher's working directory, not from the game's folder.
    return {
        {"profile_name", name()},
        {"version_name", profile.getMinecraftVersion()},
        {"version_type", profile.getMinecraftVersionType()},
        {"game_directory", QDir(gameRoot()).absolutePath()},
        {"game_assets", AssetsUtils::getAssetsDir(assetsId, resourcesDir()).absolutePath()},
        {"assets_root", QDir("assets").absolutePath()},
        {"assets_index_name", assetsId},
        {"library_directory", AppServices::instance()->metacache()->getBasePath("libraries")},
    };
}

// Builds the complete Java arguments, so it needs a launch profile just as `javaArguments` does.
QMap<QString, QString> MinecraftInstance::getVariables()
{
    // Leave out the window name, as each word of it would become a separate argument.
    QStringList arguments = Platform::filterJavaArguments(javaArguments());
    arguments.removeIf([](const QString& argument) { return argument.startsWith("-Xdock:name="); });
    QMap<QString, QString> variables = {
        {"INST_NAME", name()},
        {"INST_ID", id()},
        {"INST_DIR", nativeAbsolutePath(instanceRoot())},
        {"INST_MC_DIR", nativeAbsolutePath(gameRoot())},
        {"INST_JAVA", getJavaProgram()},
        {"INST_JAVA_ARGS", arguments.join(' ')},
        {"NO_COLOR", "1"},
    };
    // Passes the value on under the name that the loader of macOS reads, so that the game gets
    // these libraries too.
    if (const QString libraries = qEnvironmentVariable("STEAM_DYLD_INSERT_LIBRARIES"); !libraries.isEmpty())
        variables.insert("DYLD_INSERT_LIBRARIES", libraries);
    return variables;
}

// Later sources replace entries of the same name: first the cleaned environment, then the
// instance's variables, then the player's own. An "INST_NAME" in "Env" therefore wins over the one
// from `getVariables`.
QProcessEnvironment MinecraftInstance::createEnvironment()
{
    QProcessEnvironment environment = CleanEnviroment();
    for (const auto& [name, value] : getVariables().asKeyValueRange())
        environment.insert(name, value);
    for (const auto& [name, value] : Json::toMap(settings()->get("Env").toString()).asKeyValueRange())
        environment.insert(name, value.toString());
    return environment;
}
