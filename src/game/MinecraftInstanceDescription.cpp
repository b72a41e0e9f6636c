// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/MinecraftInstance.h"

#include "accounts/AuthSession.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "core/TimeFormat.h"
#include "game/ComponentUpdateTask.h"
#include "game/PackProfile.h"
#include "meta/LaunchProfile.h"
#include "resources/Mod.h"
#include "resources/ModFolderModel.h"

#include <QLocale>

namespace {

/// A heading, indented lines, and an empty line.
QStringList section(const QString& heading, const QStringList& body)
{
    QStringList lines{heading};
    for (const QString& line : body)
        lines << "  " + line;
    return lines << QString();
}

// Drops the heading along with the empty body, so an instance without mods gets no bare "Mods:"
// line. Sections written through `section` directly, such as "Libraries:", keep their heading even
// when nothing follows.
QStringList sectionUnlessEmpty(const QString& heading, const QStringList& body)
{
    return body.isEmpty() ? QStringList() : section(heading, body);
}

QStringList describeComponents(const PackProfile& profile)
{
    QStringList lines;
    for (const ComponentPtr& component : profile.components()) {
        // The size is read before the new line is appended, so numbering starts at 1: with two
        // lines present, the next component gets "3)". The single `arg` call fills all
        // placeholders in one pass, which leaves a "%1" inside a component's name untouched.
        lines << QString("%1) %2 (%3) %4")
                     .arg(QString::number(lines.size() + 1), component->getName(), component->getID(),
                          component->getVersion());
    }
    return lines;
}

QStringList describeMods(const ModFolderModel& list)
{
    QList<Mod*> mods = list.loadedMods();
    // Cuts the file name at its last dot only, so "a-1.2.jar" is listed as "a-1.2".
    const auto nameOf = [](const Mod* mod) { return mod->fileInfo().completeBaseName(); };
    // Orders by the name that is printed, using the rules of the current locale. Only the local
    // copy of the pointer list is sorted; the model keeps its own order.
    std::ranges::sort(mods, [](const QString& a, const QString& b) { return a.localeAwareCompare(b) < 0; }, nameOf);
    QStringList lines;
    for (const Mod* mod : std::as_const(mods)) {
        // Folders are tested first, so their line never depends on `enabled()`.
        if (mod->type() == ResourceType::FOLDER)
            lines << "[🖿] " + nameOf(mod) + " (folder)";
        else
            lines << (mod->enabled() ? "[✔] " + nameOf(mod) : "[✘] " + nameOf(mod) + " (disabled)");
    }
    return lines;
}

QStringList describeJarMods(const LaunchProfile& profile, const RuntimeContext& context)
{
    QStringList lines;
    for (const LibraryPtr& mod : profile.getJarMods()) {
        const QString name = mod->displayName(context);
        const QString file = mod->filename(context);
        // The file is added only where it tells more: name "Foo" and file "foo-1.jar" give "Foo
        // (foo-1.jar)".
        lines << (name == file ? name : name + " (" + file + ')');
    }
    return lines;
}

// A line here says that the switch is on, not that a file was found; `nativeLibraryOverride` adds
// its argument only if the chosen path is a file. The closing empty line is left out when neither
// switch is on, so no gap appears.
QStringList describeNativeWorkarounds(SettingsObject* settings)
{
    QStringList lines;
    if (settings->get("UseNativeOpenAL").toBool())
        lines << "Using system OpenAL.";
    if (settings->get("UseNativeGLFW").toBool())
        lines << "Using system GLFW.";
    return lines.isEmpty() ? lines : lines << QString();
}

QString describeWindow(SettingsObject* settings)
{
    // Maximizing takes precedence, and the stored width and height are then not mentioned.
    if (settings->get("LaunchMaximized").toBool())
        return "Window size: max (if available)";
    return QString("Window size: %1 x %2")
        .arg(settings->get("MinecraftWinWidth").toInt())
        .arg(settings->get("MinecraftWinHeight").toInt());
}

QStringList describeEnvironment(SettingsObject* settings)
{
    QStringList lines;
    // `createEnvironment` parses the same JSON text, so a change to the format of "Env" has to be
    // made in both places.
    for (const auto& [name, value] : Json::toMap(settings->get("Env").toString()).asKeyValueRange())
        lines << name + '=' + value.toString();
    return lines;
}

} // namespace

// Needs loaded components, as the launch profile is dereferenced without a null check. The
// sections follow a fixed order, and each ends with its own empty line, so one can be left out
// without upsetting the spacing of the others.
QStringList MinecraftInstance::verboseDescription(std::shared_ptr<AuthSession>,
                                                  std::shared_ptr<MinecraftTarget> targetToJoin)
{
    QStringList lines = section("Components:", describeComponents(*getPackProfile()));
    lines << "Launcher: " + getLauncher() << "Main class: " + getMainClass() << QString();
    const auto profile = launchProfile();
    lines << sectionUnlessEmpty("Mods:", describeMods(*loaderModList()));
    lines << sectionUnlessEmpty("Core Mods:", describeMods(*coreModList()));
    lines << sectionUnlessEmpty("Jar Mods:", describeJarMods(*profile, m_runtimeContext));
    lines << sectionUnlessEmpty("Traits:", profile->getTraits().values());
    lines << describeNativeWorkarounds(settings());
    lines << section("Libraries:", getClassPath());
    lines << section("Native libraries:", getNativeJars());
    lines << section("Natives path:", {getNativePath()});
    // Without the session, whose secrets are not for the log.
    lines << section("Minecraft arguments:", {processMinecraftArgs(nullptr, targetToJoin.get()).join(' ')});
    lines << describeWindow(settings()) << QString();
    lines << sectionUnlessEmpty("Custom environment variables:", describeEnvironment(settings()));
    return lines;
}

// The keys are the secrets to search for, the values the texts shown instead. A null session gives
// an empty filter.
QMap<QString, QString> MinecraftInstance::createCensorFilterFromSession(const AuthSession* session)
{
    QMap<QString, QString> filter;
    const auto hide = [&](const QString& secret, const QString& placeholder) {
        // A blank text must not become a key, as an empty search text could match at every
        // position of a log line.
        if (!secret.trimmed().isEmpty())
            filter.insert(secret, placeholder);
    };
    if (!session)
        return filter;
    // An offline session has these placeholders instead of secrets.
    if (session->session != "-")
        hide(session->session, tr("<SESSION ID>"));
    if (session->accessToken != "0")
        hide(session->accessToken, tr("<ACCESS TOKEN>"));
    // There is no placeholder to compare with here, so the profile ID of an offline session is
    // hidden too, unless it is blank.
    hide(session->uuid, tr("<PROFILE ID>"));
    return filter;
}

QStringList MinecraftInstance::getLogFileSearchPaths()
{
    return {FS::PathCombine(gameRoot(), "crash-reports"), FS::PathCombine(gameRoot(), "logs"), gameRoot()};
}

QString MinecraftInstance::getStatusbarDescription()
{
    QString version = getPackProfile()->getComponentVersion("net.minecraft");
    // An empty version is taken as a sign that the components are not loaded yet. The reload uses
    // offline mode, since this only serves a status text. If the version is still empty
    // afterwards, the text simply begins with "Minecraft " and no number.
    if (version.isEmpty()) {
        getPackProfile()->reload(Net::Mode::Offline);
        version = getPackProfile()->getComponentVersion("net.minecraft");
    }

    QString description = tr("Minecraft %1").arg(version);
    if (settings()->get("ShowGameTime").toBool()) {
        const bool withoutDays = m_globalSettings && m_globalSettings->get("ShowGameTimeWithoutDays").toBool();
        // Both values are needed: a start time of 0 would be shown as a date in 1970.
        if (lastTimePlayed() > 0 && lastLaunch() > 0) {
            const QDateTime start = QDateTime::fromMSecsSinceEpoch(lastLaunch());
            description += tr(", last played on %1 for %2")
                               .arg(QLocale().toString(start, QLocale::ShortFormat),
                                    Time::prettifyDuration(lastTimePlayed(), withoutDays));
        }
        // Tested separately, so the total still appears when the data of the last session is
        // missing.
        if (totalTimePlayed() > 0)
            description += tr(", total played for %1").arg(Time::prettifyDuration(totalTimePlayed(), withoutDays));
    }
    if (lastLaunchFailed())
        description += tr(", has crashed.");
    return description;
}
