// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"
#include "net/JsonRequest.h"
#include "ui/instance/ManagedPackPage.h"

/// The page for a modpack from a mod platform.
class PlatformPackPage : public ManagedPackPage
{
    Q_OBJECT

public:
    void parseManagedPack() override;
    QString url() const override;

public slots:
    void suggestVersion() override;
    void update() override;
    void updateFromFile() override;

protected:
    // Protected, as only the subclasses below construct the page, each with the `PackKind` of its
    // platform.
    PlatformPackPage(BaseInstance* instance, PackKind kind, QWidget* parent);

    void refresh() override;

    virtual bool isInstalled(const ModPlatform::IndexedVersion& version) const = 0;
    virtual void showChangelog(const ModPlatform::IndexedVersion& version) = 0;
    /// Returns the version for the name of the updated instance, or an empty string to keep the name.
    virtual QString versionInInstanceName(const ModPlatform::IndexedVersion& version) const = 0;
    // The overrides give a translated description followed by the patterns in parentheses, the
    // form that Qt file dialogs parse.
    virtual QString fileFilter() const = 0;

private:
    QString translated(const char* text) const;
    void storeVersions(const QList<ModPlatform::IndexedVersion>& versions);
    void updateFrom(const QUrl& archive);
    /// Returns null when there are no versions.
    const ModPlatform::IndexedVersion* chosenVersion() const;

    // Const, so a page keeps its provider for as long as it exists.
    const ModPlatform::ResourceProvider m_provider;
    // Starts as an empty pack instead of null, so it can be read before any versions have been
    // stored.
    ModPlatform::IndexedPack::Ptr m_pack = std::make_shared<ModPlatform::IndexedPack>();
    Net::JsonRequest::Ptr m_request; ///< for the versions
};

class ModrinthManagedPackPage : public PlatformPackPage
{
    Q_OBJECT

public:
    explicit ModrinthManagedPackPage(BaseInstance* instance, QWidget* parent = nullptr)
        : PlatformPackPage(instance, PackKind::Modrinth, parent)
    {
    }

    QString helpPage() const override { return "modrinth-managed-pack"; }

protected:
    bool isInstalled(const ModPlatform::IndexedVersion& version) const override;
    void showChangelog(const ModPlatform::IndexedVersion& version) override;
    // With a version named "1.2.0", the updated instance gets a name with "1.2.0".
    QString versionInInstanceName(const ModPlatform::IndexedVersion& version) const override
    {
        return version.versionName;
    }
    // Only the description goes through `tr`. The patterns stay outside, as a translation that
    // altered them would change which files the dialog offers.
    QString fileFilter() const override { return tr("Modrinth pack") + " (*.mrpack *.zip)"; }
};

class FlameManagedPackPage : public PlatformPackPage
{
    Q_OBJECT

public:
    explicit FlameManagedPackPage(BaseInstance* instance, QWidget* parent = nullptr)
        : PlatformPackPage(instance, PackKind::Flame, parent)
    {
    }

    QString helpPage() const override { return "curseforge-managed-pack"; }

protected:
    bool isInstalled(const ModPlatform::IndexedVersion& version) const override;
    void showChangelog(const ModPlatform::IndexedVersion& version) override;
    // The empty string makes an updated instance keep its name, whatever the version is.
    QString versionInInstanceName(const ModPlatform::IndexedVersion&) const override { return {}; }
    // Accepts only "*.zip", unlike the Modrinth page, which also takes "*.mrpack".
    QString fileFilter() const override { return tr("CurseForge pack") + " (*.zip)"; }

private:
    // Separate from the request for the versions, which is private to the base class, so loading a
    // changelog does not cancel loading the versions.
    Net::JsonRequest::Ptr m_changelog; ///< for the chosen version; drops the previous request
};
