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

/// What every part of the launcher may ask of the running application.
class AppServices : public QObject
{
    Q_OBJECT

public:
    enum Capability { None = 0, SupportsMSA = 1, SupportsFlame = 2 };
    Q_DECLARE_FLAGS(Capabilities, Capability)

    explicit AppServices(QObject* parent = nullptr);
    ~AppServices() override;

    /// Null in tools and tests that make none, until the launcher has made its own, and for worker threads that outlive
    /// it. Windows and launches need no check.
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

    /// Follow the keys that the player enters.
    virtual Capabilities capabilities() const = 0;

    // What the player sets wins over what is built in.
    virtual QString getMSAClientID() const;
    virtual QString getFlameAPIKey() const;
    virtual QString getModrinthAPIToken() const;
    virtual QString getUserAgent() const;

    /// The folder of managed Java runtimes.
    QString javaPath() const;
    /// One of the launcher's own jars; empty when it is missing.
    QString getJarPath(const QString& jarFile) const;
    QIcon logo() const;

    /// With the editor that the player chose, else as the desktop opens such files.
    bool openJsonEditor(const QString& filename) const;
    /// From what a player typed, dropped or opened: an existing file, else an address.
    static QUrl normalizeImportUrl(const QString& url);

    /// `type` is "None", "SOCKS5" or "HTTP"; any other means what the system says.
    virtual void updateProxySettings(const QString& type, const QString& address, int port, const QString& user,
                                     const QString& password) = 0;
    /// Whether this build looks for updates on this system.
    static bool updaterEnabled();
    virtual void triggerUpdateCheck() = 0;

    /// Whether the link was the browser's answer to a sign-in, which then goes to whoever waits for it. Other links of
    /// the launcher's scheme name what to install or import.
    bool takeOAuthReply(const QUrl& link);

    /// Whether a launch began, or a window opened that shows why not.
    virtual bool launch(const LaunchRequest& request) = 0;
    /// Asks the player first. False when the game goes on.
    virtual bool kill(BaseInstance* instance) = 0;
    /// Not while a game runs.
    virtual bool updatesAreAllowed() const = 0;

    /// Files being saved, by the beginning of their temporary names in the folder's canonical path. Any thread may call
    /// these; folder scanners skip the files for which `checkQSavePath` is true.
    void addQSavePath(const QString& prefix);
    void removeQSavePath(const QString& prefix);
    bool checkQSavePath(const QString& path) const;

    UnsavedFiles* unsavedFiles() const { return m_unsavedFiles.get(); }

    /// Whether a signal has told the launcher to end. No window may refuse to close then: it aborts its task, and asks
    /// the player nothing.
    bool isEnding() const { return m_isEnding; }
    void setEnding() { m_isEnding = true; }

signals:
    void updateAllowedChanged(bool isAllowed);
    void globalSettingsAboutToOpen();
    void globalSettingsApplied();
    int currentCatChanged(int index);
    /// Emitted at the end of a game for which all windows were closed.
    void mainWindowNeeded();
    /// The browser's answer to a sign-in.
    void oauthReplyRecieved(QVariantMap reply);

private:
    mutable QMutex m_savePathsMutex;
    QMap<QString, int> m_savePaths;
    const std::unique_ptr<UnsavedFiles> m_unsavedFiles;
    bool m_isEnding = false;
};

Q_DECLARE_OPERATORS_FOR_FLAGS(AppServices::Capabilities)
