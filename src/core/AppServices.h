// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMap>
#include <QMutex>
#include <QObject>

class HttpMetaCache;
class QNetworkAccessManager;
class SecretStore;
class SettingsObject;

/// What every part of the launcher may ask of the running application. The launcher makes one;
/// a tool or a plain test runs without, so callers ask `instance()` first.
class AppServices : public QObject
{
    Q_OBJECT

public:
    enum Capability { None = 0, SupportsMSA = 1, SupportsFlame = 2 };
    Q_DECLARE_FLAGS(Capabilities, Capability)

    explicit AppServices(QObject* parent = nullptr);
    ~AppServices() override;

    /// The application in use, or null.
    static AppServices* instance();

    virtual SettingsObject* settings() const = 0;
    virtual QNetworkAccessManager* network() const = 0;
    virtual HttpMetaCache* metacache() const = 0;
    virtual SecretStore* secrets() const = 0;

    virtual Capabilities capabilities() const = 0;
    virtual QString getUserAgent() const = 0;
    virtual QString getFlameAPIKey() const = 0;
    virtual QString getModrinthAPIToken() const = 0;

    /// Files being saved, by the beginning of their temporary names. Any thread may call these;
    /// folder scanners skip the files for which `checkQSavePath` is true.
    void addQSavePath(const QString& prefix);
    void removeQSavePath(const QString& prefix);
    bool checkQSavePath(const QString& path) const;

private:
    mutable QMutex m_savePathsMutex;
    QMap<QString, int> m_savePaths;
};

Q_DECLARE_OPERATORS_FOR_FLAGS(AppServices::Capabilities)
