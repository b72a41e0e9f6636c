// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/BaseVersion.h"
#include "modplatform/ModLoader.h"
#include "ui/common/BasePage.h"

#include <QWidget>

#include <memory>

class NewInstanceDialog;

namespace Ui {
class CustomPage;
}

/// The page for an instance with a plain game version, and a mod loader if the player chooses one.
class CustomPage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    explicit CustomPage(NewInstanceDialog* dialog, QWidget* parent = nullptr);
    ~CustomPage() override;

    QString id() const override { return "vanilla"; }
    QString displayName() const override { return tr("Custom"); }
    QIcon icon() const override { return QIcon::fromTheme("minecraft"); }
    QString helpPage() const override { return "Vanilla-platform"; }
    void openedImpl() override;
    void retranslate() override;

    /// Null when none is selected.
    BaseVersion::Ptr selectedVersion() const { return m_selectedVersion; }
    /// Returns the uid of the mod loader's component, or an empty string.
    QString selectedLoader() const;

private slots:
    void setSelectedVersion(const BaseVersion::Ptr& version);
    void setSelectedLoaderVersion(const BaseVersion::Ptr& version);
    void filterChanged();
    void loaderFilterChanged();
    void refresh();
    void loaderRefresh();

private:
    void addLoaderButtons();
    void connectWidgets();
    const ModPlatform::ModLoader* checkedLoader() const; ///< null for none
    void clearLoaderVersions(const QString& reason);
    void showLoaderVersions(const ModPlatform::ModLoader& loader);
    void suggestCurrent();

    NewInstanceDialog* m_dialog;
    std::unique_ptr<Ui::CustomPage> m_ui;
    bool m_initialized = false;
    BaseVersion::Ptr m_selectedVersion;
    BaseVersion::Ptr m_selectedLoaderVersion;
};
