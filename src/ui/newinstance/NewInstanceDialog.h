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
/// can change. After the dialog is accepted, the caller runs the task of `extractTask`.
class NewInstanceDialog : public Dialog, public BasePageProvider
{
    Q_OBJECT

public:
    /// Shows the import page with `url`, a file or a link, unless `url` is empty.
    NewInstanceDialog(const QString& initialGroup, const QString& url, const QMap<QString, QString>& extraInfo,
                      QWidget* parent = nullptr);
    ~NewInstanceDialog() override;

    /// Returns null when the page has not suggested a task.
    std::unique_ptr<InstanceTask> extractTask();

    /// The name that the player typed, or else the suggested one.
    QString instName() const;
    QString instGroup() const;
    QString iconKey() const { return m_iconKey; }

    // Called by a page when it is opened and when its choice changes. Without a task, OK is disabled.
    void setSuggestedPack(const QString& name = {}, std::unique_ptr<InstanceTask> task = {});
    void setSuggestedPack(const QString& name, const QString& version, std::unique_ptr<InstanceTask> task = {});
    /// Suggests the picture at `path`. It is added to the icons when it is needed, as `name` where that is free.
    void setSuggestedIconFromFile(const QString& path, const QString& name);

    QString dialogTitle() override { return tr("New Instance"); }
    QList<BasePage*> getPages() override;

public slots:
    void accept() override;
    void reject() override;

signals:
    /// Emitted when the player has picked an icon.
    void iconPicked();

private:
    struct IconFile
    {
        QString path;
        QString name; ///< for the copy in the icons folder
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
    QString m_searchTerm; ///< passed from one page with packs to the next
    QString m_iconKey;
    QString m_usualIconKey; ///< for packs without a logo
    IconFile m_pendingIcon; ///< not added to the icons yet; an empty path stands for none
};
