// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/BuildConfig.h"

#include "BuildOptions.h"

#include <QDebug>
#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>
#include <QUrl>

namespace {

/// Uses only Qt: this runs before `main`, when the globals of other files may not be initialised yet.
QJsonObject readServicesFile(const QString& envName)
{
    // The variable's name is built from `envName`, so "TARNWICKLAUNCHER" leads to
    // "TARNWICKLAUNCHER_SERVICES". Unset or empty, it gives an empty object, and the fields keep
    // their built-in values.
    const QString path = qEnvironmentVariable(qPrintable(envName + "_SERVICES"));
    if (path.isEmpty())
        return {};
    QFile file(path);
    // An unreadable file is logged and then treated like no file at all, so the launcher still
    // starts with its built-in values.
    if (!file.open(QIODevice::ReadOnly)) {
        qCritical() << "Could not read the service addresses:" << path << file.errorString();
        return {};
    }
    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(file.readAll(), &error);
    // For broken JSON or an array at the top level, `object()` below is empty, so nothing is
    // overridden.
    if (!document.isObject())
        qCritical() << "The service addresses are not a JSON object:" << path << error.errorString();
    return document.object();
}

// Removes the member as it reads it, so that whatever is left in `members` at the end matched no
// field. Only a missing member gives `otherwise`. One that is present but cannot be converted
// gives the default value of T, such as 0 for the text "abc" in an int field.
template <typename T>
T takeMember(QJsonObject& members, const char* name, const T& otherwise)
{
    const QJsonValue member = members.take(QLatin1String(name));
    return member.isUndefined() ? otherwise : member.toVariant().value<T>();
}

/// Returns an empty string for an empty base, which disables the features that need the address.
QString extended(const QString& base, const char* rest)
{
    return base.isEmpty() ? QString() : base + rest;
}

} // namespace

// Sets a field to the value, unless the services file overrides it.
#define SET(field, value) field = takeMember<decltype(field)>(services, #field, value)

// The order of the assignments matters: several defaults are computed from fields set further up,
// which already contain their overrides. Overriding `siteBaseURL`, for instance, also changes
// `domain`, `newsPageURL`, `wikiURL` and `discordURL`, unless these have members of their own.
Config::Config()
{
    // Needed before the file can be found, as it names the environment variable.
    envName = "TARNWICKLAUNCHER";
    QJsonObject services = readServicesFile(envName);

    SET(launcherName, "TarnwickLauncher");
    SET(binaryName, "tarnwick-launcher");
    SET(displayName, "Tarnwick Launcher");
    SET(legalNotice, "© 2026 Tarnwick Launcher contributors\nLicensed under the GNU GPL, version 3 or later");
    SET(siteBaseURL, TARNWICK_SITE_URL);
    SET(domain, QUrl(siteBaseURL).host());
    SET(configFileName, "tarnwick-launcher.cfg");
    SET(sourceRepositoryURL, TARNWICK_SOURCE_URL);
    SET(appID, TARNWICK_APP_ID);
    // With an empty `appID` and no overrides, this is "tarnwick-launcher.svg".
    SET(iconFileName, (appID.isEmpty() ? binaryName : appID) + ".svg");
    // The file has been read by now, so an override changes the field but not which variable was
    // looked up.
    SET(envName, envName);

    SET(versionMajor, VERSION_MAJOR);
    SET(versionMinor, VERSION_MINOR);
    SET(versionPatch, VERSION_PATCH);

    SET(buildPlatform, BUILD_PLATFORM);
    SET(buildArtifact, "");
    SET(buildDate, BUILD_DATE);
    SET(compilerName, COMPILER_NAME);
    SET(compilerVersion, COMPILER_VERSION);
    SET(systemName, SYSTEM_NAME);
    SET(systemVersion, SYSTEM_VERSION);
    SET(systemProcessor, SYSTEM_PROCESSOR);
    SET(glfwLibraryName, QString("libglfw") + LIBRARY_SUFFIX);
    SET(openALLibraryName, QString("libopenal") + LIBRARY_SUFFIX);

    SET(updaterReleaseSource, "");
    SET(updatePublicKey, TARNWICK_UPDATE_PUBLIC_KEY);
    // Follows an overridden `updatePublicKey`, but can also be overridden alone.
    SET(publicKey, updatePublicKey);
    SET(updateFeedURL, TARNWICK_UPDATE_FEED_URL);
    // There are two ways to enable the updater: a key together with a feed, or a release source
    // together with a build artifact. Half of a pair is not enough. All four fields must be set
    // before this line.
    SET(updaterEnabled, (!updatePublicKey.isEmpty() && !updateFeedURL.isEmpty()) ||
                            (!updaterReleaseSource.isEmpty() && !buildArtifact.isEmpty()));
    SET(javaDownloaderEnabled, true);
    // Uses `versionString()`, so the three version numbers must be set first. Version 1.4.0 gives
    // "TarnwickLauncher/1.4.0".
    SET(userAgent, launcherName + '/' + versionString());

    SET(gitCommit, TARNWICK_GIT_COMMIT);
    SET(gitTag, TARNWICK_GIT_TAG);
    SET(gitRefspec, TARNWICK_GIT_REFSPEC);
    // Without usable Git data, the build is presented as a stable release: the tag becomes the
    // version and the channel below becomes "stable". As this runs after the overrides, it
    // replaces overridden Git fields too.
    if (gitRefspec.isEmpty() || gitRefspec == "GITDIR-NOTFOUND" || gitTag == "GITDIR-NOTFOUND" ||
        gitTag == "GIT-NOTFOUND") {
        gitRefspec = "refs/heads/stable";
        gitTag = versionString();
        gitCommit.clear();
    }
    // A branch gives its name, so "refs/heads/develop" becomes "develop". Any other refspec, such
    // as that of a tag, gives the first 8 characters of the commit, or "unknown" if there is no
    // commit. `remove` changes its string in place, hence the copy of `gitRefspec`.
    QString channel = "unknown";
    if (gitRefspec.startsWith("refs/heads/"))
        channel = QString(gitRefspec).remove("refs/heads/");
    else if (!gitCommit.isEmpty())
        channel = gitCommit.left(8);
    SET(versionChannel, channel);

    SET(newsFeedURL, TARNWICK_NEWS_FEED_URL);
    SET(newsPageURL, extended(siteBaseURL, "/actualites"));
    SET(wikiURL, extended(siteBaseURL, "/wiki"));
    SET(helpURL, extended(TARNWICK_HELP_URL, "/wiki/help-pages/%1"));
    SET(bugTrackerURL, extended(sourceRepositoryURL, "/issues"));
    SET(translationsURL, TARNWICK_TRANSLATIONS_URL);
    SET(matrixURL, "");
    SET(discordURL, extended(siteBaseURL, "/communaute"));
    SET(subredditURL, "");
    SET(gameServerAddress, TARNWICK_GAME_SERVER);
    SET(playerFacesBaseURL, TARNWICK_PLAYER_FACES_URL);
    SET(packBootstrapSHA256, TARNWICK_PACK_BOOTSTRAP_SHA256);
    SET(packInstallerSHA256, TARNWICK_PACK_INSTALLER_SHA256);

    // The endings of these three belong to the defaults only. An overriding member is taken as it
    // is, without "/v1/" or a slash being added.
    SET(metaURL, extended(TARNWICK_META_URL, "/v1/"));
    SET(legacyFMLLibsURL, extended(TARNWICK_LEGACY_FILES_URL, "/fmllibs/"));
    SET(translationFilesURL, extended(TARNWICK_TRANSLATION_FILES_URL, "/"));

    SET(resourceBaseURL, "https://resources.download.minecraft.net/");
    SET(libraryBaseURL, "https://libraries.minecraft.net/");
    SET(legacyAssetIndexURL, "https://launchermeta.mojang.com/mc/assets/legacy/"
                             "c0fd82e8ce9fbc93119e40d96d5a4e62cfa3f729/legacy.json");
    SET(oldAssetIndexesBaseURL, "https://s3.amazonaws.com/Minecraft.Download/indexes");
    SET(gameServicesBaseURL, "https://api.minecraftservices.com");
    // Not derived from `gameServicesBaseURL`, so overriding one leaves the other unchanged.
    SET(gameServicesRelyingParty, "rp://api.minecraftservices.com/");
    SET(sessionServerBaseURL, "https://sessionserver.mojang.com");
    SET(textureServerBaseURL, "https://textures.minecraft.net");
    SET(gameStorePageURL, "https://www.minecraft.net/en-us/store/minecraft-java-edition");
    SET(childAccountHelpPageURL, "https://help.minecraft.net/hc/en-us/articles/4408968616077");
    SET(forgeForumURL, "https://forums.minecraftforge.net/");
    SET(mceditPageURL, "https://github.com/mcedit/mcedit2");
    SET(jprofilerPageURL, "https://www.ej-technologies.com/jprofiler");
    SET(visualVMPageURL, "https://visualvm.github.io/");

    SET(loginCallbackURL, "");
    SET(msaClientID, TARNWICK_MSA_CLIENT_ID);
    // These endpoints are separate fields with no common base, so moving the login to another
    // service takes an override for each.
    SET(msaAuthorizeURL, "https://login.microsoftonline.com/consumers/oauth2/v2.0/authorize");
    SET(msaTokenURL, "https://login.microsoftonline.com/consumers/oauth2/v2.0/token");
    SET(msaDeviceCodeURL, "https://login.microsoftonline.com/consumers/oauth2/v2.0/devicecode");
    SET(msaDeviceLoginPageURL, "https://www.microsoft.com/link");
    SET(microsoftLoginPageURL, "https://login.live.com/login.srf");
    SET(microsoftFamilyPageURL, "https://account.microsoft.com/family/");
    SET(xboxUserAuthenticateURL, "https://user.auth.xboxlive.com/user/authenticate");
    SET(xboxUserRelyingParty, "http://auth.xboxlive.com");
    SET(xstsAuthorizeURL, "https://xsts.auth.xboxlive.com/xsts/authorize");

    SET(modrinthProductionURL, "https://api.modrinth.com/v2");
    SET(modrinthStagingURL, "https://staging-api.modrinth.com/v2");
    SET(modrinthCDNHost, "cdn.modrinth.com");
    SET(modrinthSiteBaseURL, "https://modrinth.com");
    SET(modrinthTokenHelpPageURL, "https://docs.modrinth.com/api/#authentication");
    // Includes an overridden `modrinthCDNHost`, which must therefore be set earlier. A member for
    // this field is an array of strings and replaces the whole list instead of adding to it.
    SET(trustedModpackHosts, QStringList({modrinthCDNHost, "github.com", "raw.githubusercontent.com", "gitlab.com"}));
    SET(flameAPIKey, TARNWICK_FLAME_API_KEY);
    SET(flameAPIBaseURL, "https://api.curseforge.com/v1");
    SET(flameCDNHost, "edge.forgecdn.net");
    SET(flameSiteBaseURL, "https://www.curseforge.com");
    SET(flameFormerSiteBaseURL, "https://minecraft.curseforge.com");
    SET(ftbAPIBaseURL, "https://api.feed-the-beast.com/v1/modpacks/public");
    SET(legacyFTBBaseURL, "https://dist.creeper.host/FTB2/");
    SET(atlDownloadBaseURL, "https://download.nodecdn.net/containers/atl/");
    SET(atlAPIBaseURL, "https://api.atlauncher.com/v1/");
    SET(technicAPIBaseURL, "https://api.technicpack.net/");
    SET(technicBuildID, "bellweir");

    SET(imgurClientID, TARNWICK_IMGUR_CLIENT_ID);
    SET(imgurBaseURL, "https://api.imgur.com/3/");
    SET(imgurSiteBaseURL, "https://imgur.com");
    SET(pasteFileUploadBaseURL, "https://0x0.st");
    SET(pasteDocumentStoreBaseURL, "https://hst.sh");
    SET(pasteApiBaseURL, "https://paste.gg");
    // A complete address of its own, which does not follow an overridden `pasteApiBaseURL`.
    SET(pasteApiUploadURL, "https://api.paste.gg/v1/pastes");
    SET(pasteLogShareBaseURL, "https://api.mclo.gs");

    // Each SET took its member out, so the remaining names match no field, for example because of
    // a typing error or different case. They are only logged. A new field needs its SET above this
    // check, or its override would be reported here and have no effect.
    if (!services.isEmpty())
        qCritical() << "There are no such service addresses:" << services.keys();
}

#undef SET

// Joins the numbers with dots, such as "1.4.0". The constructor calls this too, so it may depend
// only on the three version fields.
QString Config::versionString() const
{
    return QString("%1.%2.%3").arg(versionMajor).arg(versionMinor).arg(versionPatch);
}

// Accepts a tag with or without a leading "v": for version 1.4.0, both "1.4.0" and "v1.4.0" count
// as tagged. On the channel "develop" without such a tag, the result is "1.4.0-develop".
QString Config::printableVersionString() const
{
    const QString version = versionString();
    if (versionChannel == "stable" || gitTag == version || gitTag == 'v' + version)
        return version;
    return version + '-' + versionChannel;
}

// Leaves out the separator when the version is unknown, so that no " - " trails the name.
QString Config::compilerID() const
{
    return compilerVersion.isEmpty() ? compilerName : compilerName + " - " + compilerVersion;
}

// Empty parts are not skipped, so their spaces remain in the result.
QString Config::systemID() const
{
    return systemName + ' ' + systemVersion + ' ' + systemProcessor;
}
