// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "appearance/IconList.h"
#include "appearance/PixmapCache.h"
#include "instances/InstanceList.h"
#include "kit/HttpServer.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/MetadataTree.h"
#include "kit/TestGame.h"
#include "kit/Widgets.h"
#include "tasks/RunToEnd.h"
#include "ui/common/BasePage.h"
#include "ui/common/IconPickerDialog.h"
#include "ui/common/PageContainer.h"
#include "ui/newinstance/NewInstanceDialog.h"

#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>

/// The services that the dialog for a new instance uses, and the dialog itself.
class NewInstanceServices : public TestGame
{
public:
    NewInstanceServices()
    {
        services().m_icons = &m_icons;
        services().m_instances = &m_instances;
        QObject::connect(&m_instances, &InstanceList::instanceCommitted, &m_instances,
                         [this](const QString& id) { m_createdId = id; });
        for (const char* base :
             {"ATLauncherPacks", "FTBPacks", "FlamePacks", "ModrinthModpacks", "TechnicPacks", "general"})
            services().metacache()->addBase(base, path("cache/" + QString(base)));
        set("NumberOfManualRetries", 0); // otherwise a dialog offers to retry each failed request
    }

    /// Opens the dialog. The versions are those in the tree at this time.
    NewInstanceDialog& open(const QString& group = {}, const QString& url = {},
                            const QMap<QString, QString>& extraInfo = {})
    {
        set("MetaURLOverride", m_tree.serve(m_server).toString());
        m_dialog = std::make_unique<NewInstanceDialog>(group, url, extraInfo);
        m_dialog->show();
        return *m_dialog;
    }

    template <typename Widget>
    Widget& find(const char* name) const
    {
        return *findOne<Widget>(*m_dialog, name);
    }

    /// Finds a widget on one page, as several pages have widgets with the same name.
    template <typename Widget>
    Widget& find(const QString& pageId, const char* name) const
    {
        return *findOne<Widget>(*dynamic_cast<QWidget*>(page(pageId)), name);
    }

    QPushButton& ok() const { return *m_dialog->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok); }
    QString suggestedName() const { return find<QLineEdit>("instNameTextBox").placeholderText(); }

    /// Selects an icon like the player.
    void pickIcon(const QString& key) const
    {
        MessageBoxAnswerer player;
        player.expectDialog("Pick icon", [&key](QDialog& picker) {
            static_cast<IconPickerDialog&>(picker).selectedIconKey = key;
            picker.accept();
        });
        find<QToolButton>("iconButton").click();
    }

    /// Creates the instance that the dialog's OK button would create. Returns the error, or an empty text.
    QString createInstance()
    {
        ok().click();
        std::unique_ptr<InstanceTask> task = m_dialog->extractTask();
        // The server has no files of the game, so their download is skipped.
        QObject::connect(task.get(), &Task::abortButtonTextChanged, task.get(), &Task::abort, Qt::QueuedConnection);
        const std::unique_ptr<Task> creation = m_instances.wrapInstanceTask(std::move(task));
        runToEnd(*creation);
        return creation->failReason();
    }
    BaseInstance& createdInstance() const { return *m_instances.getInstanceById(m_createdId); }

    /// Selects a page like a click on its title.
    void select(const QString& pageId) const { m_dialog->findChild<PageContainer*>()->selectPage(pageId); }
    BasePage* page(const QString& id) const { return m_dialog->findChild<PageContainer*>()->getPage(id); }

    PixmapCache m_pictures;
    HttpServer m_server;
    MetadataTree m_tree;
    IconList m_icons{{}, "icons"};
    InstanceList m_instances{services().settings(), "instances", nullptr, &TestGame::makeInstance};
    std::unique_ptr<NewInstanceDialog> m_dialog;
    QString m_createdId;
};
