// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/AppServices.h"
#include "ui/common/LauncherWindows.h"

#include <memory>

// Holds what the parts of the launcher share and lends it out as plain pointers, while ownership
// stays here. The start functions fill the members step by step; until then the simple getters
// return null, whereas the Java list and the metadata index are created when asked for. Changed
// settings come back as signals and lead to a new proxy, new capabilities or another instance
// folder. Launches and window requests are passed on to Application.
class Application;
class Setting;

/// Creates and owns the services of the launcher. Keep the order of the start functions: later ones need the earlier.
class Services final : public AppServices, public LauncherWindows
{
    Q_OBJECT

public:
    // Keeps a reference, so the application object has to outlive this one.
    explicit Services(Application& app);
    ~Services() override;

    void createSettings();
    void startNetwork();
    // Has to come before loadInstances, which gives the icon list its test for used icons.
    void loadAppearance();
    void loadInstances();
    void loadAccounts();
    void loadHttpMetaCache();
    void loadTranslations();
    void registerTools();
    // Can be called again at any time after createSettings, as it works out all flags anew.
    void updateCapabilities();
    void startUpdater();

    SettingsObject* settings() const override { return m_settings.get(); }
    SecretStore* secrets() const override { return m_secrets.get(); }
    QNetworkAccessManager* network() const override { return m_network.get(); }
    HttpMetaCache* metacache() const override { return m_metacache.get(); }
    IconList* icons() const override { return m_icons.get(); }
    ThemeManager* themeManager() const override { return m_themeManager.get(); }
    TranslationsModel* translations() const override { return m_translations.get(); }
    LogModel* logModel() const override;
    ExternalUpdater* updater() const override { return m_updater.get(); }
    JavaInstallList* javalist() const override;
    Meta::Index* metadataIndex() const override;
    InstanceList* instances() const override { return m_instances.get(); }
    AccountList* accounts() const override { return m_accounts.get(); }
    MCEditTool* mcedit() const override { return m_mcedit.get(); }
    // Returns a copy of the map, but the factories in it are shared with this object.
    QMap<QString, std::shared_ptr<BaseProfilerFactory>> profilers() const override { return m_profilers; }

    Capabilities capabilities() const override { return m_capabilities; }

    void updateProxySettings(const QString& type, const QString& address, int port, const QString& user,
                             const QString& password) override;
    void triggerUpdateCheck() override;

    bool launch(const LaunchRequest& request) override;
    bool kill(BaseInstance* instance) override;
    void showInstanceWindow(BaseInstance* instance, const QString& openPage) override;
    void showLogWindow() override;
    bool updatesAreAllowed() const override;
    void ShowGlobalSettings(QWidget* parent, const QString& openPage) override;
    void execSettings(QWidget* parent, const QString& openPage, const QString& field) override;
    QList<BasePage*> createTarnwickSettingsPages() const override;

private:
    void applyProxySettings();
    void changeInstancesFolder(const Setting& setting);

    Application& m_app;
    // Members are destroyed from the last to the first. The secret store therefore outlives the
    // settings, which hold a pointer to it, and the network outlives the members below it. Keep
    // this in mind when moving a member.
    std::unique_ptr<SecretStore> m_secrets;
    std::unique_ptr<SettingsObject> m_settings;
    std::unique_ptr<QNetworkAccessManager> m_network;
    std::unique_ptr<IconList> m_icons;
    std::unique_ptr<ThemeManager> m_themeManager;
    std::unique_ptr<InstanceList> m_instances;
    std::unique_ptr<AccountList> m_accounts;
    std::unique_ptr<HttpMetaCache> m_metacache;
    std::unique_ptr<TranslationsModel> m_translations;
    QMap<QString, std::shared_ptr<BaseProfilerFactory>> m_profilers;
    std::unique_ptr<MCEditTool> m_mcedit;
    std::unique_ptr<ExternalUpdater> m_updater;
    mutable std::unique_ptr<JavaInstallList> m_javalist;  ///< created on first use
    mutable std::unique_ptr<Meta::Index> m_metadataIndex; ///< created on first use
    // Stays None until updateCapabilities has run.
    Capabilities m_capabilities = None;
};
