// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/StartOptions.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"

#include <QCommandLineParser>
#include <QCoreApplication>

namespace {

// Declares the command line once and turns it into a StartOptions value, or into help or version
// text. Both `parse` and `printHelpOrVersion` pass a fresh parser through here first, so the two
// know the same options. `parse` ends the process itself on a bad command line, while
// `printHelpOrVersion` returns quietly unless help or the version was asked for. `lacksInstance`
// and `launchMessageArguments` then work on the filled struct alone, without the parser.
void addOptions(QCommandLineParser& parser)
{
    parser.setApplicationDescription(BuildConfig.displayName);
    parser.addOptions({
        {{"d", "dir"}, "Use a custom path as application root (use '.' for current directory)", "directory"},
        {{"l", "launch"}, "Launch the specified instance (by instance ID)", "instance"},
        {{"s", "server"}, "Join the specified server on launch (only valid in combination with --launch)", "address"},
        {{"w", "world"}, "Join the specified world on launch (only valid in combination with --launch)", "world"},
        {{"a", "profile"},
         "Use the account specified by its profile name (only valid in combination with --launch)",
         "profile"},
        {{"o", "offline"},
         "Launch offline, with given player name (only valid in combination with --launch)",
         "offline"},
        {"alive", "Write a small 'live.check' file after the launcher starts"},
        {"show-window", "Show the main launcher window (useful in combination with --launch)"},
        {{"I", "import"}, "Import instance or resource from specified local path or URL", "url"},
        {"show", "Opens the window for the specified instance (by instance ID)", "show"},
    });
    parser.addPositionalArgument("URL", "Import the resource(s) at the given URL(s) (same as -I / --import)",
                                 "[URL...]");
    parser.addHelpOption();
    parser.addVersionOption();
}

} // namespace

StartOptions StartOptions::parse(const QStringList& arguments)
{
    QCommandLineParser parser;
    addOptions(parser);
    parser.process(arguments);

    StartOptions options;
    // Stays unset without the option, so that a missing "--dir" can be told apart from an empty
    // one.
    if (parser.isSet("dir"))
        options.dataFolder = parser.value("dir");
    options.instanceToLaunch = parser.value("launch");
    options.serverToJoin = parser.value("server");
    options.worldToJoin = parser.value("world");
    options.profileToUse = parser.value("profile");
    // The flag and the name are kept apart: "--offline Alex" gives true and "Alex", while an empty
    // name still counts as offline.
    options.offline = parser.isSet("offline");
    options.offlineName = parser.value("offline");
    options.liveCheck = parser.isSet("alive");
    // Values of "--import" come before positional ones, whatever the typed order: "b -I a" yields
    // a, then b.
    for (const QString& url : parser.values("import") + parser.positionalArguments())
        options.urlsToImport += AppServices::normalizeImportUrl(url);
    options.instanceToShow = parser.value("show");
    options.showMainWindow = parser.isSet("show-window");
    return options;
}

void StartOptions::printHelpOrVersion(int argc, char** argv)
{
    // Lives only until this function returns, as Qt allows just one application object at a time.
    QCoreApplication app(argc, argv);
    QCommandLineParser parser;
    addOptions(parser);
    // Otherwise an option of Qt, such as "-reverse", would be read as single letters, and its "v" as ours.
    parser.setSingleDashWordOptionMode(QCommandLineParser::ParseAsLongOptions);
    // Unlike `process`, `parse` does not end the process on an unknown option, so options meant
    // for Qt itself do no harm here.
    parser.parse(app.arguments());
    if (parser.isSet("help"))
        parser.showHelp();
    if (parser.isSet("version"))
        parser.showVersion();
}

bool StartOptions::lacksInstance() const
{
    // "--server host" without "--launch" makes the result true. "--show-window" does not count, as
    // it makes sense without an instance.
    const bool hasLaunchOptions =
        !serverToJoin.isEmpty() || !worldToJoin.isEmpty() || !profileToUse.isEmpty() || offline;
    return hasLaunchOptions && instanceToLaunch.isEmpty();
}

QMap<QString, QString> StartOptions::launchMessageArguments() const
{
    QMap<QString, QString> args{{"id", instanceToLaunch}};
    // A server takes precedence: when both are set, the world is left out of the message.
    if (!serverToJoin.isEmpty())
        args["server"] = serverToJoin;
    else if (!worldToJoin.isEmpty())
        args["world"] = worldToJoin;
    if (!profileToUse.isEmpty())
        args["profile"] = profileToUse;
    if (offline) {
        // The map holds only text, so the flag travels as "true". Both offline keys are absent for
        // a normal launch.
        args["offline_enabled"] = "true";
        args["offline_name"] = offlineName;
    }
    return args;
}
