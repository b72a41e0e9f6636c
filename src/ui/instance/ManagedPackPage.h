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

/// The modpack that an instance was made of: which version it has, what else there is, and the update to that. A pack
/// that no platform knows is updated from an address that the player types.
class ManagedPackPage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    /// The page for this type of pack. Every instance gets a page: for any other type, one that never shows.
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
    /// Of the pack's page on its platform.
    virtual QString url() const { return {}; }

public slots:
    /// The player has chosen a version.
    virtual void suggestVersion() { setStage(Stage::Ready); }
    /// To the chosen version.
    virtual void update() {}
    virtual void updateFromFile() {}
    /// The versions cannot be had.
    void setFailState();

protected:
    enum class Stage { Fetching, Ready, Failed };

    ManagedPackPage(BaseInstance* instance, PackKind kind, QWidget* parent);

    void setStage(Stage stage);
    /// Shows again what is known of the instance and its pack.
    virtual void refresh();

    /// Puts a pack over the instance. Events are handled meanwhile, so the page may be gone afterwards.
    void updatePack(std::unique_ptr<InstanceImportTask> task, const QString& versionName = {});

    const QPointer<BaseInstance> m_instance;
    const std::unique_ptr<Ui::ManagedPackPage> m_ui;
    bool m_loaded = false; ///< whether a list of versions has arrived

private:
    void setUpForm();
    void reload();
    void refreshLocalPack();
    /// `version` is the one that the player has chosen, if its name is known.
    void onUpdateTaskCompleted(bool succeeded, const QString& version) const;

    const bool m_canUpdate; ///< whether there is an installer for this kind of pack
    Stage m_stage = Stage::Fetching;
    QTimer m_urlTimer; ///< runs while a typed address waits to be stored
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
