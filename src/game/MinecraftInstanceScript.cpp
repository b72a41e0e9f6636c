// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/MinecraftInstance.h"

#include "accounts/AuthSession.h"
#include "core/BuildConfig.h"
#include "launch/MinecraftTarget.h"
#include "meta/LaunchProfile.h"

#include <QApplication>
#include <QMainWindow>
#include <QScreen>
#include <QWindow>

namespace {

/// The script for the launcher's Java program: a key and its value in each line.
class ScriptText
{
public:
    // Keeps an entry on one line: the value is taken as a copy and edited, so "a\nb" is written as
    // "a b", and "\r\n" becomes two spaces. The key is written as it is and must not contain a
    // space or a line break itself.
    void add(const QString& key, QString value)
    {
        // Replace line breaks, as a value such as the instance's name could otherwise add lines.
        value.replace('\r', ' ').replace('\n', ' ');
        m_text += key + ' ' + value + '\n';
    }
    // Leaves out the whole line, whereas `add` would write the key with nothing behind it.
    void addUnlessEmpty(const QString& key, const QString& value)
    {
        if (!value.isEmpty())
            add(key, value);
    }
    QString text() const { return m_text; }

private:
    QString m_text;
};

/// The size of a maximised window's content, in the game's units. Empty when there is no screen.
QSize maximizedSize()
{
    const QScreen* const screen = QGuiApplication::primaryScreen();
    if (!screen)
        return {};
    // On X11, the game uses physical pixels, while the launcher uses scaled ones.
    const bool countsPixels = QGuiApplication::platformName() == "xcb";
    const auto scaleOf = [countsPixels](const auto& place) { return countsPixels ? place.devicePixelRatio() : 1.0; };
    // The available size leaves out panels and task bars. On X11 with a ratio of 1.5, 1920x1040
    // becomes 2880x1560; elsewhere the factor is 1.
    const QSize available = screen->availableSize() * scaleOf(*screen);
    const QWidgetList widgets = QApplication::topLevelWidgets();
    const auto mainWindow = std::find_if(widgets.begin(), widgets.end(),
                                         [](QWidget* widget) { return qobject_cast<QMainWindow*>(widget) != nullptr; });
    // The frame of the launcher's own main window serves as the measure for the game's. With
    // margins of 30 at the top and 1 at the other sides, 1920x1040 shrinks to 1918x1009. Without a
    // native window there are no margins to read, so the full size is used.
    const QWindow* const window = mainWindow == widgets.end() ? nullptr : (*mainWindow)->windowHandle();
    return window ? available.shrunkBy(window->frameMargins() * scaleOf(*window)) : available;
}

QString windowParams(SettingsObject* settings, bool isLegacy)
{
    QSize size;
    if (settings->get("LaunchMaximized").toBool()) {
        if (isLegacy)
            return "maximized";
        size = maximizedSize();
    }
    // Covers two cases: the setting is off, so `size` was never set, or there was no usable
    // maximised size.
    if (size.isEmpty())
        size = {settings->get("MinecraftWinWidth").toInt(), settings->get("MinecraftWinHeight").toInt()};
    return QString("%1x%2").arg(size.width()).arg(size.height());
}

// A server takes precedence over a world. With the trait, host and port 25565 give
// "--quickPlayMultiplayer host:25565", otherwise "--server host --port 25565". A world has no such
// fallback: without its trait, nothing is added.
QStringList serverOrWorldArguments(const LaunchProfile& profile, const MinecraftTarget& target)
{
    const QString port = QString::number(target.port);
    if (!target.address.isEmpty()) {
        if (profile.hasTrait("feature:is_quick_play_multiplayer"))
            return {"--quickPlayMultiplayer", target.address + ':' + port};
        return {"--server", target.address, "--port", port};
    }
    if (!target.world.isEmpty() && profile.hasTrait("feature:is_quick_play_singleplayer"))
        return {"--quickPlaySingleplayer", target.world};
    return {};
}

} // namespace

// Needs a launch profile that can be built, as the pointer is used without a check;
// `createLaunchScript` makes sure of that before its call. The arguments of the join target come
// after those of the profile and the tweakers.
QStringList MinecraftInstance::processMinecraftArgs(const AuthSession* session,
                                                    const MinecraftTarget* targetToJoin) const
{
    const auto profile = launchProfile();
    // Split before inserting the values, as these may contain spaces.
    QStringList arguments = profile->getMinecraftArguments().split(' ', Qt::SkipEmptyParts);
    for (const QString& tweaker : profile->getTweakers())
        arguments << "--tweakClass" << tweaker;
    if (targetToJoin)
        arguments << serverOrWorldArguments(*profile, *targetToJoin);

    auto variables = makeProfileVarMapping(*profile);
    if (session) {
        variables.insert({
            {"auth_session", session->session},
            {"auth_access_token", session->accessToken},
            {"auth_player_name", session->playerName},
            {"auth_uuid", session->uuid},
            {"user_properties", session->serializeUserProperties()},
            {"user_type", session->userType},
        });
    }
    // Runs last, so tokens are also replaced in the tweakers and the join target. Each argument is
    // expanded on its own and stays one argument, even if a value contains spaces.
    for (QString& argument : arguments)
        argument = expandProfileTokens(argument, variables);
    return arguments;
}

// Returns an empty string when the components cannot be combined, so callers have to treat that as
// a failure. Keys such as "param" and "traits" are repeated, one line for each value.
QString MinecraftInstance::createLaunchScript(const AuthSession* session, const MinecraftTarget* targetToJoin)
{
    const auto profile = launchProfile();
    if (!profile)
        return {};

    ScriptText script;
    script.addUnlessEmpty("mainClass", profile->getMainClass());
    script.addUnlessEmpty("appletClass", profile->getAppletClass());
    // The port only has a meaning together with an address. If both an address and a world are
    // set, the world is ignored, as in `serverOrWorldArguments`.
    if (targetToJoin && !targetToJoin->address.isEmpty()) {
        script.add("serverAddress", targetToJoin->address);
        script.add("serverPort", QString::number(targetToJoin->port));
    } else if (targetToJoin) {
        script.addUnlessEmpty("worldName", targetToJoin->world);
    }
    // Without the join target, which was added above: the Java program translates it for each version of the game.
    for (const QString& argument : processMinecraftArgs(session, nullptr))
        script.add("param", argument);

    script.add("windowTitle", windowTitle());
    script.add("windowParams", windowParams(settings(), isLegacy()));
    script.add("launcherBrand", BuildConfig.launcherName);
    script.add("launcherVersion", BuildConfig.printableVersionString());
    script.add("instanceName", name());
    script.add("instanceIconKey", name());
    script.add("instanceIconPath", "icon.png");
    if (session) {
        script.add("userName", session->playerName);
        script.add("sessionId", session->session);
    }
    for (const QString& trait : profile->getTraits())
        script.add("traits", trait);
    // Written only when the fixes apply; there is no line with "false".
    if (shouldApplyOnlineFixes())
        script.add("onlineFixes", "true");
    script.add("launcher", getLauncher());
    return script.text();
}
