// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>
#include <QStringList>

/// The build configuration. An empty string disables the features that need it.
///
/// When the environment variable "%1_SERVICES" (%1 is `envName`) names a JSON file, its members override the fields of
/// the same names, so that the launcher can use other services.
class Config
{
public:
    Config();

    QString versionString() const;
    /// The version, with the channel appended unless this is a stable or tagged build.
    QString printableVersionString() const;
    QString compilerID() const;
    QString systemID() const;

    QString launcherName;
    QString binaryName;
    QString displayName;
    QString legalNotice;
    QString domain;
    QString configFileName;
    QString sourceRepositoryURL;
    QString appID;
    QString iconFileName;
    QString envName;

    int versionMajor = 0;
    int versionMinor = 0;
    int versionPatch = 0;
    QString versionChannel;
    bool updaterEnabled = false;
    bool javaDownloaderEnabled = false;

    QString buildPlatform;
    QString buildArtifact;
    QString buildDate;
    QString compilerName;
    QString compilerVersion;
    QString systemName;
    QString systemVersion;
    QString systemProcessor;

    QString updaterReleaseSource;
    /// While this is set, no first-run wizard is offered.
    QString publicKey;
    QString updatePublicKey;
    QString updateFeedURL;
    QString userAgent;

    QString gitCommit;
    QString gitTag;
    QString gitRefspec;

    QString newsFeedURL;
    QString newsPageURL;
    QString wikiURL;
    /// %1 is the name of a page.
    QString helpURL;
    QString loginCallbackURL;
    QString imgurClientID;
    QString msaClientID;
    QString flameAPIKey;
    QString metaURL;
    QString glfwLibraryName;
    QString openALLibraryName;
    QString bugTrackerURL;
    QString translationsURL;
    QString matrixURL;
    QString discordURL;
    QString subredditURL;

    QString resourceBaseURL;
    QString libraryBaseURL;
    QString imgurBaseURL;
    QString legacyFMLLibsURL;
    QString translationFilesURL;
    QString ftbAPIBaseURL;
    QString legacyFTBBaseURL;
    QString atlDownloadBaseURL;
    QString atlAPIBaseURL;
    QString technicAPIBaseURL;
    QString technicBuildID;
    QString modrinthStagingURL;
    QString modrinthProductionURL;
    QStringList trustedModpackHosts;
    QString modrinthCDNHost;
    QString flameAPIBaseURL;
    QString flameCDNHost;

    // The base URLs from here on have no trailing slash.
    QString siteBaseURL;
    QString gameServerAddress;
    QString playerFacesBaseURL;
    /// Digests of the two programs that update the official pack, in lower-case hexadecimal, separated by spaces.
    QString packBootstrapSHA256;
    QString packInstallerSHA256;

    QString msaAuthorizeURL;
    QString msaTokenURL;
    QString msaDeviceCodeURL;
    QString msaDeviceLoginPageURL;
    QString xboxUserAuthenticateURL;
    QString xboxUserRelyingParty;
    QString xstsAuthorizeURL;
    QString gameServicesRelyingParty;
    QString gameServicesBaseURL;
    QString sessionServerBaseURL;
    QString textureServerBaseURL;
    QString legacyAssetIndexURL;
    QString oldAssetIndexesBaseURL;

    QString pasteFileUploadBaseURL;
    QString pasteDocumentStoreBaseURL;
    QString pasteApiBaseURL;
    QString pasteApiUploadURL;
    QString pasteLogShareBaseURL;

    QString imgurSiteBaseURL;
    QString modrinthSiteBaseURL;
    QString flameSiteBaseURL;
    /// The former address of CurseForge's project pages, which old descriptions still link to.
    QString flameFormerSiteBaseURL;
    QString forgeForumURL;
    QString mceditPageURL;
    QString jprofilerPageURL;
    QString visualVMPageURL;
    QString modrinthTokenHelpPageURL;
    QString gameStorePageURL;
    QString microsoftLoginPageURL;
    QString microsoftFamilyPageURL;
    QString childAccountHelpPageURL;
};

/// Initialised before the other globals of each file that includes this header, so they may use it.
inline const Config BuildConfig;
