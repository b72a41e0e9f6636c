// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/AppServices.h"
#include "core/INISettingsObject.h"
#include "launch/LaunchRequest.h"
#include "net/NetworkManager.h"
#include "ui/common/LauncherWindows.h"

#include <QTemporaryDir>

// Lets code that expects the running application work in a test. `TestServices` implements both
// interfaces mostly with public members: getters return what the test has put there, and calls
// that would open windows, launch or kill leave a record to compare. Its network is a
// `TestNetwork`, which can redirect requests for the internet to a local server. Settings are
// real, but live in a temporary folder.
class HttpServer;

/// Once `m_internet` is set, requests for other machines go to that server, with the same paths.
class TestNetwork : public NetworkManager
{
public:
    // Not owned: the server must outlive the requests that go to it. While this is null, requests
    // go out unchanged.
    const HttpServer* m_internet = nullptr;

protected:
    QNetworkReply* createRequest(Operation operation, const QNetworkRequest& request, QIODevice* body) override;
};

/// Stands in for the running application: create one in a test, and set the members that matter.
class TestServices : public AppServices, public LauncherWindows
{
public:
    TestServices();

    /// All settings of the launcher with their defaults, in a file of their own.
    SettingsObject* settings() const override { return &m_settings; }
    // Like the getters below that return plain pointers, this gives null until the test sets the
    // member.
    SecretStore* secrets() const override { return m_secrets; }
    QNetworkAccessManager* network() const override { return &m_network; }
    HttpMetaCache* metacache() const override { return m_metacache; }
    IconList* icons() const override { return m_icons; }
    ThemeManager* themeManager() const override { return m_themeManager; }
    TranslationsModel* translations() const override { return m_translations; }
    LogModel* logModel() const override { return m_logModel; }
    InstanceList* instances() const override { return m_instances; }
    AccountList* accounts() const override { return m_accounts; }
    Meta::Index* metadataIndex() const override { return m_metadataIndex; }
    JavaInstallList* javalist() const override { return m_javalist; }
    MCEditTool* mcedit() const override { return m_mcedit; }
    ExternalUpdater* updater() const override { return m_updater; }
    QMap<QString, std::shared_ptr<BaseProfilerFactory>> profilers() const override { return m_profilers; }

    Capabilities capabilities() const override { return m_capabilities; }
    QString getUserAgent() const override { return "TestAgent/1"; }
    QString getFlameAPIKey() const override { return m_flameKey; }
    QString getModrinthAPIToken() const override { return m_modrinthToken; }

    // These only record the call, or do nothing.
    void updateProxySettings(const QString&, const QString&, int, const QString&, const QString&) override {}
    // Counts the calls and checks nothing.
    void triggerUpdateCheck() override { ++m_updateChecks; }
    bool launch(const LaunchRequest& request) override;
    bool kill(BaseInstance* instance) override;
    bool updatesAreAllowed() const override { return m_updatesAreAllowed; }
    void showInstanceWindow(BaseInstance* instance, const QString& openPage) override
    {
        m_instanceWindowsShown.append({instance, openPage});
    }
    void showLogWindow() override {}
    void ShowGlobalSettings(QWidget*, const QString& openPage) override { m_settingsPagesShown += openPage; }
    void execSettings(QWidget*, const QString& openPage, const QString& field) override
    {
        // For example, page "java" with field "memory" is recorded as "java memory", and without a
        // field as "java".
        m_settingsPagesAsked += field.isEmpty() ? openPage : openPage + ' ' + field;
    }
    QList<BasePage*> createTarnwickSettingsPages() const override { return {}; }

    // Mutable, since the const getter hands out a pointer that can be changed through.
    mutable TestNetwork m_network;
    // This and the pointers below are not owned. The test keeps the objects alive as long as code
    // may ask for them, as `TestGame` does with its cache.
    HttpMetaCache* m_metacache = nullptr;
    SecretStore* m_secrets = nullptr;
    IconList* m_icons = nullptr;
    ThemeManager* m_themeManager = nullptr;
    TranslationsModel* m_translations = nullptr;
    LogModel* m_logModel = nullptr;
    InstanceList* m_instances = nullptr;
    AccountList* m_accounts = nullptr;
    Meta::Index* m_metadataIndex = nullptr;
    JavaInstallList* m_javalist = nullptr;
    MCEditTool* m_mcedit = nullptr;
    ExternalUpdater* m_updater = nullptr;
    Capabilities m_capabilities = None;
    int m_updateChecks = 0;
    bool m_updatesAreAllowed = true;
    QStringList m_settingsPagesShown;
    QStringList m_settingsPagesAsked;                                ///< by `execSettings`, with the field
    QList<std::pair<BaseInstance*, QString>> m_instanceWindowsShown; ///< with the id of the opened page
    // Bare pointers, in the order of the calls. An instance may be gone by the time a test looks,
    // so compare them rather than follow them.
    QList<BaseInstance*> m_killed;
    QMap<QString, std::shared_ptr<BaseProfilerFactory>> m_profilers;
    // Holds the requests in order. `launch` adds one and returns false, as nothing is started.
    QList<LaunchRequest> m_launches;
    QString m_flameKey;
    QString m_modrinthToken;

private:
    // Must stay before `m_settings`, whose file lies in it. The folder disappears with this
    // object, so no setting passes from one test to the next.
    QTemporaryDir m_folder;
    mutable INISettingsObject m_settings{m_folder.filePath("settings.cfg")};
};
