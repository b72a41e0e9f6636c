// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMap>
#include <QMutex>
#include <QObject>
#include <QUrl>
#include <QVariantMap>

#include <memory>

class AccountList;
class BaseInstance;
class BaseProfilerFactory;
class ExternalUpdater;
class HttpMetaCache;
class IconList;
class InstanceList;
class JavaInstallList;
class LogModel;
class MCEditTool;
class QIcon;
class QNetworkAccessManager;
class SecretStore;
class SettingsObject;
class ThemeManager;
class TranslationsModel;
class UnsavedFiles;
struct LaunchRequest;
namespace Meta {
class Index;
}

/// The services of the running application, for code of all folders.
class AppServices : public QObject
{
    Q_OBJECT

public:
    enum Capability { None = 0, SupportsMSA = 1, SupportsFlame = 2 };
    Q_DECLARE_FLAGS(Capabilities, Capability)

    explicit AppServices(QObject* parent = nullptr);
    ~AppServices() override;

    /// Returns null before the services are created and after they are destroyed, when worker threads may still run,
    /// and in tools and tests without services. Code of windows and launches need not check.
    static AppServices* instance();

    virtual SettingsObject* settings() const = 0;
    virtual SecretStore* secrets() const = 0;
    virtual QNetworkAccessManager* network() const = 0;
    virtual HttpMetaCache* metacache() const = 0;
    virtual IconList* icons() const = 0;
    virtual ThemeManager* themeManager() const = 0;
    virtual TranslationsModel* translations() const = 0;
    /// The launcher's own log.
    virtual LogModel* logModel() const = 0;
    /// Null where the launcher does not update itself.
    virtual ExternalUpdater* updater() const = 0;

    // Null or empty where the application has none.
    virtual InstanceList* instances() const { return nullptr; }
    virtual AccountList* accounts() const { return nullptr; }
    virtual Meta::Index* metadataIndex() const { return nullptr; }
    virtual JavaInstallList* javalist() const { return nullptr; }
    virtual MCEditTool* mcedit() const { return nullptr; }
    virtual QMap<QString, std::shared_ptr<BaseProfilerFactory>> profilers() const { return {}; }

    /// Depend on the API keys, which the player can change in the settings.
    virtual Capabilities capabilities() const = 0;

    // A value from the player's settings replaces the built-in one.
    virtual QString getMSAClientID() const;
    virtual QString getFlameAPIKey() const;
    virtual QString getModrinthAPIToken() const;
    virtual QString getUserAgent() const;

    /// The folder of managed Java runtimes.
    QString javaPath() const;
    /// The path of one of the launcher's own jars. Empty when the file is missing.
    QString getJarPath(const QString& jarFile) const;
    QIcon logo() const;

    /// Opens the file in the editor from the settings, or else in the default program of the system.
    bool openJsonEditor(const QString& filename) const;
    /// Converts what the player typed, dropped or opened to a URL: a local one if the file exists, else a web address.
    static QUrl normalizeImportUrl(const QString& url);

    /// `type` is "None", "SOCKS5" or "HTTP". Any other value selects the proxy of the system.
    virtual void updateProxySettings(const QString& type, const QString& address, int port, const QString& user,
                                     const QString& password) = 0;
    /// Whether this build looks for updates on this system.
    static bool updaterEnabled();
    virtual void triggerUpdateCheck() = 0;

    /// Returns whether the link is the browser's answer to a sign-in, and if so emits `oauthReplyRecieved`. Other links
    /// of the launcher's scheme name something to install or import.
    bool handleOAuthReply(const QUrl& link);

    /// Returns whether the launch has begun, or a window has opened that shows why it cannot.
    virtual bool launch(const LaunchRequest& request) = 0;
    /// Asks the player before ending the game. Returns false when it keeps running.
    virtual bool kill(BaseInstance* instance) = 0;
    /// False while a game runs.
    virtual bool updatesAreAllowed() const = 0;

    /// Registers the temporary files of a `PSaveFile`, whose paths begin with `prefix`. Folder scanners skip files for
    /// which `checkQSavePath` returns true. All three functions are thread-safe.
    void addQSavePath(const QString& prefix);
    void removeQSavePath(const QString& prefix);
    bool checkQSavePath(const QString& path) const;

    UnsavedFiles* unsavedFiles() const { return m_unsavedFiles.get(); }

    /// Whether a signal such as SIGTERM has told the launcher to end. Windows must then abort their tasks and close
    /// without asking the player.
    bool isEnding() const { return m_isEnding; }
    void setEnding() { m_isEnding = true; }

signals:
    void updateAllowedChanged(bool isAllowed);
    void globalSettingsAboutToOpen();
    void globalSettingsApplied();
    int currentCatChanged(int index);
    /// Emitted when a game has ended, if its launch had closed all windows.
    void mainWindowNeeded();
    /// Emitted with the parameters that the browser returns after a sign-in.
    void oauthReplyRecieved(QVariantMap reply);

private:
    mutable QMutex m_savePathsMutex;
    QMap<QString, int> m_savePaths;
    const std::unique_ptr<UnsavedFiles> m_unsavedFiles;
    bool m_isEnding = false;
};

Q_DECLARE_OPERATORS_FOR_FLAGS(AppServices::Capabilities)
