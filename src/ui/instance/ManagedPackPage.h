// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"
#include "instances/InstanceImportTask.h"
#include "ui/common/BasePage.h"

#include <QPointer>
#include <QTimer>
#include <QWidget>

namespace Ui {
class ManagedPackPage;
}

/// The page for the modpack of an instance: its version, the available versions, and updates to them. A pack that is on
/// no platform is updated from a URL that the player enters.
class ManagedPackPage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    /// Creates the page for this type of pack. For an unknown type, the page is never displayed.
    static ManagedPackPage* createPage(BaseInstance* instance, const QString& type, QWidget* parent = nullptr);

    ~ManagedPackPage() override;

    QString id() const override { return "managed_pack"; }
    QString displayName() const override;
    QIcon icon() const override;
    bool shouldDisplay() const override { return m_instance && m_instance->isManagedPack(); }
    bool apply() override;
    void openedImpl() override;
    void closedImpl() override { apply(); }
    void retranslate() override;

    /// Fetches and shows the versions that the platform offers.
    virtual void parseManagedPack() {}
    /// Returns the URL of the pack's page on its platform.
    virtual QString url() const { return {}; }

public slots:
    /// Called when the player has chosen a version.
    virtual void suggestVersion() { setStage(Stage::Ready); }
    /// Updates the instance to the chosen version.
    virtual void update() {}
    virtual void updateFromFile() {}
    /// Shows that the versions could not be loaded.
    void setFailState();

protected:
    enum class Stage { Fetching, Ready, Failed };

    ManagedPackPage(BaseInstance* instance, PackKind kind, QWidget* parent);

    void setStage(Stage stage);
    /// Updates the widgets from the instance and its pack.
    virtual void refresh();

    /// Installs a pack over the instance. Runs an event loop, so the page may be deleted meanwhile.
    void updatePack(std::unique_ptr<InstanceImportTask> task, const QString& versionName = {});

    const QPointer<BaseInstance> m_instance;
    const std::unique_ptr<Ui::ManagedPackPage> m_ui;
    bool m_loaded = false; ///< whether a list of versions has arrived

private:
    void setUpForm();
    void reload();
    void showLocalPackInfo();
    /// `version` is the name of the pack's version, if it is known.
    void onUpdateTaskCompleted(bool succeeded, const QString& version) const;

    const bool m_canUpdate; ///< whether there is an installer for this kind of pack
    Stage m_stage = Stage::Fetching;
    QTimer m_urlTimer; ///< saves the URL after a pause in typing
};

class GenericManagedPackPage : public ManagedPackPage
{
    Q_OBJECT

public:
    explicit GenericManagedPackPage(BaseInstance* instance, QWidget* parent = nullptr)
        : ManagedPackPage(instance, PackKind::Unknown, parent)
    {
    }

    bool shouldDisplay() const override { return false; }
};
