// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/GlobalSettings.h"

#include "core/BuildConfig.h"
#include "core/LauncherSettings.h"
#include "core/SecretStore.h"
#include "core/UnsavedFiles.h"
#include "launch/LaunchHost.h"
#include "launch/LogModel.h"
#include "net/PasteUpload.h"

#include <QFont>
#include <QFontInfo>
#include <QGuiApplication>

namespace {

const QStringList secretIds = {"ProxyPass", "MSAClientIDOverride", "FlameKeyOverride", "ModrinthToken"};

QString detectConsoleFont()
{
    // For a family that is not installed, the system may choose a proportional font that suits the player's language.
    QFont font(QStringList{"Menlo", "Noto Sans Mono", "DejaVu Sans Mono"});
    font.setStyleHint(QFont::Monospace);
    font.setFixedPitch(true);
    const QString family = QFontInfo(font).family();
    qDebug() << "Detected default console font: " << family << ", substitutions: " << QFont::substitutions().join(',');
    return family;
}

void limitLog(LogModel* log, SettingsObject* settings)
{
    log->setMaxLines(getConsoleMaxLines(settings));
    log->setStopOnOverflow(shouldStopOnConsoleOverflow(settings));
    log->setOverflowMessage(
        QCoreApplication::translate("Application", "Cannot display this log since the log length surpassed %1 lines.")
            .arg(log->getMaxLines()));
}

} // namespace

GlobalSettings::GlobalSettings(SecretStore* secrets, LogModel* log, QObject* parent)
    : INISettingsObject(QStringList{BuildConfig.configFileName, "ostrel.cfg", "bellweir.cfg"}, parent)
    , m_secrets(secrets)
{
    registerLauncherSettings(*this, detectConsoleFont());
    limitLog(log, this);
    connect(this, &SettingsObject::SettingChanged, log, [=, this](const Setting& setting) {
        if (setting.id().startsWith("Console"))
            limitLog(log, this);
    });

    connect(secrets, &SecretStore::opened, this, &GlobalSettings::readMissingSecrets);
    connect(qGuiApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive) // the player may have unlocked the key store elsewhere
            readMissingSecrets();
    });

    suspendSave();
    moveSecretsToStore();
    migratePasteService();
    for (const char* id : {"MetaURLOverride", "ResourceURLOverride", "LegacyFMLLibsURLOverride"})
        resetInvalidUrlOverride(*getSetting(id));
    resumeSave();
}

void GlobalSettings::resetInvalidUrlOverride(const Setting& setting)
{
    const QString address = setting.get().toString();
    const QUrl url(address, QUrl::TolerantMode);
    if (!address.isEmpty() && (!url.isValid() || (url.scheme() != "http" && url.scheme() != "https")))
        reset(setting.id());
}

/// Converts the settings of earlier versions, which had only one type of paste service, at any URL.
void GlobalSettings::migratePasteService()
{
    const QString address = get("PastebinURL").toString();
    if (!address.isEmpty() && address != PasteUpload::PasteTypes[PasteUpload::FileUpload].defaultBase) {
        set("PastebinType", int(PasteUpload::FileUpload));
        set("PastebinCustomAPIBase", address);
        reset("PastebinURL");
    }

    bool isNumber = false;
    const int type = get("PastebinType").toInt(&isNumber);
    if (!isNumber || type < 0 || type >= int(PasteUpload::PasteTypes.size())) {
        reset("PastebinType");
        reset("PastebinCustomAPIBase");
    }
}

/// Earlier versions stored the secrets in the settings file. Each stays there until the key store has it.
void GlobalSettings::moveSecretsToStore()
{
    for (const QString& id : secretIds) {
        const auto setting = getSetting(id);
        const QVariant value = INISettingsObject::retrieveValue(*setting);
        if (value.isValid() && storeSecret(id, value.toString()))
            INISettingsObject::changeSetting(*setting, {});
    }
}

/// Writes a secret to the key store. Returns whether that succeeded.
bool GlobalSettings::storeSecret(const QString& id, const QString& value)
{
    m_secretValues.insert(id, value);
    m_missingSecrets.remove(id);
    return value.isEmpty() ? m_secrets->remove(id) : m_secrets->write(id, value);
}

void GlobalSettings::storeSecretLater(const QString& id)
{
    Setting* const setting = getSetting(id).get();
    UnsavedFiles::report(setting, {}, [this, id, setting] {
        const QString value = m_secretValues.value(id);
        if (storeSecret(id, value))
            INISettingsObject::changeSetting(*setting, {});
        else if (!value.isEmpty()) // an emptied secret is deleted from the store at the next start
            storeSecretLater(id);
    });
}

void GlobalSettings::changeSetting(const Setting& setting, QVariant value)
{
    const QString id = setting.id();
    if (!secretIds.contains(id)) {
        INISettingsObject::changeSetting(setting, value);
        return;
    }

    // Removes an old secret that an earlier version has left in the file. If the key store did not take the new one, an
    // empty text in the file marks the secret in the store as out of date.
    const bool isTaken = storeSecret(id, value.toString());
    INISettingsObject::changeSetting(setting, isTaken ? QVariant() : QVariant(""));
    if (!isTaken) {
        storeSecretLater(id);
        UnsavedFiles::resetKeyStoreWarning();
    }
}

QVariant GlobalSettings::retrieveValue(const Setting& setting)
{
    const QString id = setting.id();
    if (!secretIds.contains(id))
        return INISettingsObject::retrieveValue(setting);

    if (!m_secretValues.contains(id) && !loadSecret(id))
        m_missingSecrets.insert(id);
    return m_secretValues.value(id);
}

/// Reads a secret from the key store. Returns false when the store is not available.
bool GlobalSettings::loadSecret(const QString& id)
{
    const SecretStore::Reading reading = m_secrets->read(id);
    m_secretValues.insert(id, reading.value);
    return reading.status != SecretStore::Status::Unavailable;
}

/// Does not emit `SettingChanged`: a settings page would then overwrite what the player is typing.
void GlobalSettings::readMissingSecrets()
{
    bool isAnyFound = false;
    for (const QString& id : m_missingSecrets.values()) {
        if (!loadSecret(id))
            break;
        m_missingSecrets.remove(id);
        isAnyFound |= !m_secretValues.value(id).isEmpty();
    }
    if (isAnyFound)
        emit secretsFound();
}
