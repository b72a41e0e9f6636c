// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/AppServices.h"
#include "core/INISettingsObject.h"

#include <QNetworkAccessManager>
#include <QTemporaryDir>

/// The running application as a test wants it: make one, set what matters, let it go at the end of the test.
class TestServices : public AppServices
{
public:
    TestServices();

    /// A settings file of its own, with the settings that requests and jobs read.
    SettingsObject* settings() const override { return &m_settings; }
    QNetworkAccessManager* network() const override { return &m_network; }
    HttpMetaCache* metacache() const override { return m_metacache; }
    SecretStore* secrets() const override { return m_secrets; }

    Capabilities capabilities() const override { return m_capabilities; }
    QString getUserAgent() const override { return "TestAgent/1"; }
    QString getFlameAPIKey() const override { return m_flameKey; }
    QString getModrinthAPIToken() const override { return m_modrinthToken; }

    HttpMetaCache* m_metacache = nullptr;
    SecretStore* m_secrets = nullptr;
    Capabilities m_capabilities = None;
    QString m_flameKey;
    QString m_modrinthToken;

private:
    QTemporaryDir m_folder;
    mutable INISettingsObject m_settings{m_folder.filePath("settings.cfg")};
    mutable QNetworkAccessManager m_network;
};
