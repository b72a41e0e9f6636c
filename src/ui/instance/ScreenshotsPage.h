// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FolderWatch.h"
#include "ui/common/FastFileIconProvider.h"
#include "ui/instance/ToolBarPage.h"

#include <QFileInfo>
#include <QModelIndex>

#include <memory>

class FilterModel;
class QFileSystemModel;
namespace Ui {
class ScreenshotsPage;
}

/// The screenshots of an instance, the newest first.
class ScreenshotsPage : public ToolBarPage
{
    Q_OBJECT

public:
    explicit ScreenshotsPage(const QString& folder, QWidget* parent = nullptr);
    ~ScreenshotsPage() override;

    QString id() const override { return "screenshots"; }
    QString displayName() const override { return tr("Screenshots"); }
    QIcon icon() const override { return QIcon::fromTheme("screenshots"); }
    QString helpPage() const override { return "Screenshots-management"; }
    /// Keeps the window open during an upload.
    bool apply() override { return !m_isUploading; }
    void openedImpl() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void adaptContextMenu(QMenu& menu) override;

private:
    void setUpList();
    void connectActions();
    void retranslateActions();
    void onFolderChanged();
    void listScreenshots();
    void onCurrentSelectionChanged();

    void on_actionUpload_triggered();
    void on_actionCopy_Image_triggered();
    void on_actionCopy_File_s_triggered();
    void on_actionDelete_triggered();
    void on_actionRename_triggered();

    QModelIndexList selected() const;
    /// Returns the selected files with their current dates and sizes.
    QList<QFileInfo> selectedFiles() const;
    /// Asks for confirmation, and returns the selected files that have not changed meanwhile.
    QList<QFileInfo> confirmSelected(const QString& title, const QString& questionForOne,
                                     const QString& questionForMany);

    const QString m_folder;
    const std::unique_ptr<Ui::ScreenshotsPage> m_ui;
    FastFileIconProvider m_icons;              ///< used by a thread of `m_files`
    std::unique_ptr<QFileSystemModel> m_files; ///< null until the page is first opened
    const std::unique_ptr<FilterModel> m_filterModel;
    QDateTime m_folderBirth;
    FolderWatch m_watch;
    QTimer m_selectionTimer; ///< combines many changes, such as when many files are deleted
    bool m_isUploading = false;
};
