// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/InstanceTask.h"
#include "ui/common/BasePageProvider.h"
#include "ui/common/Dialog.h"

#include <QMap>

#include <memory>

class ImportPage;
class PageContainer;
class QDialogButtonBox;

namespace Ui {
class NewInstanceDialog;
}

/// Sets up a new instance. The selected page suggests a task that creates it, with a name and an icon, which the player
/// can change. When the dialog is accepted, its caller takes the task and runs it.
class NewInstanceDialog : public Dialog, public BasePageProvider
{
    Q_OBJECT

public:
    /// Opens on `url`, a file or a link to import, unless that is empty.
    NewInstanceDialog(const QString& initialGroup, const QString& url, const QMap<QString, QString>& extraInfo,
                      QWidget* parent = nullptr);
    ~NewInstanceDialog() override;

    /// Null when none is suggested.
    std::unique_ptr<InstanceTask> extractTask();

    /// What the player typed, else what is suggested.
    QString instName() const;
    QString instGroup() const;
    QString iconKey() const { return m_iconKey; }

    // For the pages, each time that they are opened and when their choice changes. A suggestion without a task
    // withdraws the one before.
    void setSuggestedPack(const QString& name = {}, std::unique_ptr<InstanceTask> task = {});
    void setSuggestedPack(const QString& name, const QString& version, std::unique_ptr<InstanceTask> task = {});
    /// The picture at `path` becomes an icon when the dialog is accepted, with `name` where that is free.
    void setSuggestedIconFromFile(const QString& path, const QString& name);

    QString dialogTitle() override { return tr("New Instance"); }
    QList<BasePage*> getPages() override;

public slots:
    void accept() override;
    void reject() override;

signals:
    /// By the player.
    void iconPicked();

private:
    struct IconFile
    {
        QString path;
        QString name; ///< for a file in the icons folder
    };

    void fillGroups(const QString& initialGroup);
    void createButtons();
    void createPages(const QString& pageId);
    void setDefaultSize();
    void selectedPageChanged(BasePage* previous, BasePage* selected);

    QString suggestedName() const;
    QString typedName() const;
    void updateOkButton();
    void on_iconButton_clicked();
    void setIcon(const QString& key);
    void importIconNow();

    std::unique_ptr<Ui::NewInstanceDialog> m_ui;
    PageContainer* m_container = nullptr;
    QDialogButtonBox* m_buttons = nullptr;
    ImportPage* m_importPage = nullptr;
    std::unique_ptr<InstanceTask> m_task;
    QString m_suggestedVersion;
    QString m_searchTerm; ///< goes along from one page with packs to the next
    QString m_iconKey;
    QString m_usualIconKey; ///< for packs without a logo
    IconFile m_pendingIcon; ///< becomes the icon when it is needed; without a path there is none
};
