// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/INISettingsObject.h"

class LogModel;
class SecretStore;

/// The launcher's settings, in a file of the data folder, which is the working directory. Settings of earlier versions
/// are converted first.
///
/// Passwords, keys and tokens are in the key store instead. They are read on first use, and then cached. While the
/// store is locked, they are empty; they are read again when it may have been unlocked.
class GlobalSettings : public INISettingsObject
{
    Q_OBJECT

public:
    /// The key store has to outlive the settings. `log` is the launcher's own log, whose limits are settings.
    GlobalSettings(SecretStore* secrets, LogModel* log, QObject* parent = nullptr);

signals:
    /// Emitted when secrets were read that had not been available before.
    void secretsFound();

protected slots:
    void changeSetting(const Setting& setting, QVariant value) override;

protected:
    QVariant retrieveValue(const Setting& setting) override;

private:
    void moveSecretsToStore();
    bool storeSecret(const QString& id, const QString& value);
    void storeSecretLater(const QString& id);
    bool loadSecret(const QString& id);
    void readMissingSecrets();
    void migratePasteService();
    void resetInvalidUrlOverride(const Setting& setting);

    SecretStore* const m_secrets;
    QHash<QString, QString> m_secretValues;
    QSet<QString> m_missingSecrets; ///< not read yet, as the key store was not available
};
