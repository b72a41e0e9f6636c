// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/INISettingsObject.h"

class LogModel;
class SecretStore;

/// The player's preferences for the whole launcher, in a file of the data folder, which is the working directory.
/// What settings files of earlier versions hold in another form is brought to the current one first.
///
/// Passwords, keys and tokens lie in the key store instead. They are read when first asked for, then kept here. While
/// that store is locked they count as empty, and are read again once it may be open.
class GlobalSettings : public INISettingsObject
{
    Q_OBJECT

public:
    /// The key store outlives the settings. `log` is the launcher's own, which gets its limits from them.
    GlobalSettings(SecretStore* secrets, LogModel* log, QObject* parent = nullptr);

signals:
    /// The key store had some that could not be read before.
    void secretsFound();

protected slots:
    void changeSetting(const Setting& setting, QVariant value) override;

protected:
    QVariant retrieveValue(const Setting& setting) override;

private:
    void moveSecretsToStore();
    bool keepSecret(const QString& id, const QString& value);
    void keepLater(const QString& id);
    bool readSecret(const QString& id);
    void readMissingSecrets();
    void migratePasteService();
    void resetInvalidUrlOverride(const Setting& setting);

    SecretStore* const m_secrets;
    QHash<QString, QString> m_secretValues;
    QSet<QString> m_missingSecrets; ///< the key store could not be asked for them
};
