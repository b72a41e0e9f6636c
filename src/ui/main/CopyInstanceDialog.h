// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystemType.h"
#include "instances/InstanceCopyPrefs.h"
#include "ui/common/Dialog.h"

#include <memory>

class BaseInstance;

namespace Ui {
class CopyInstanceDialog;
}

/// Asks for the options for copying an instance. The caller makes the copy.
///
/// Links and clones exclude each other. The handler of a check box can change other boxes, whose handlers then update
/// their options, so an option that is not available is off in the end.
class CopyInstanceDialog : public Dialog
{
    Q_OBJECT

public:
    explicit CopyInstanceDialog(BaseInstance* source, QWidget* parent = nullptr);
    ~CopyInstanceDialog() override;

    /// Enables the links and clones that this file system supports. The constructor passes that of the source.
    void setFilesystemType(FS::FilesystemType type);

    /// Returns the name without surrounding spaces.
    QString instName() const;
    QString instGroup() const;
    QString iconKey() const { return m_iconKey; }
    const InstanceCopyPrefs& getChosenOptions() const { return m_options; }

private:
    void help();
    void on_iconButton_clicked();
    void on_selectAllCheckbox_stateChanged(bool checked);
    void on_copySavesCheckbox_stateChanged(bool checked);
    void on_symbolicLinksCheckbox_stateChanged(bool checked);
    void on_hardLinksCheckbox_stateChanged(bool checked);
    void on_recursiveLinkCheckbox_stateChanged(bool checked);
    void on_dontLinkSavesCheckbox_stateChanged(bool checked);
    void on_useCloneCheckbox_stateChanged(bool checked);

    void setUpButtons();
    void setUpGroups(const QString& instanceId);
    void setUpCopyOptions();
    void setUpLinkOptions();

    void updateDialogState();
    void updateSelectAllCheckbox();
    void updateLinkOptions();
    void updateUseCloneCheckbox();
    void selectIcon(const QString& key);

    std::unique_ptr<Ui::CopyInstanceDialog> m_ui;
    QString m_iconKey;
    InstanceCopyPrefs m_options;
    bool m_linksSupported = false;
    bool m_clonesSupported = false;
};
