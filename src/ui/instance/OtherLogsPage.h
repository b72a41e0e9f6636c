// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"

#include <QFileSystemWatcher>
#include <QWidget>

#include <memory>

class BaseInstance;
class LogDisplay;
class LogModel;
class QFile;
namespace Ui {
class OtherLogsPage;
}

/// The log files of an instance, or the launcher's live log and log files. The list of files is updated while the page
/// is open. A file is only read when it is chosen or reloaded.
class OtherLogsPage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    /// `instance` is null for the launcher's own logs. `displayName` is called again after a change of language.
    OtherLogsPage(const QString& id, std::function<QString()> displayName, const QString& helpPage,
                  BaseInstance* instance, QWidget* parent = nullptr);
    ~OtherLogsPage() override;

    QString id() const override { return m_id; }
    QString displayName() const override { return m_displayName(); }
    QIcon icon() const override { return QIcon::fromTheme("log"); }
    QString helpPage() const override { return m_helpPage; }
    void openedImpl() override;
    void closedImpl() override;
    void retranslate() override;

    /// Returns the log files, relative to the game's or the launcher's folder.
    QStringList getPaths() const;
    /// Shows one of the files of `getPaths`.
    void choose(const QString& path);

private slots:
    void populateSelectLogBox();

private:
    void connectControls();
    void on_selectLogBox_currentIndexChanged(int index);
    void on_btnReload_clicked();
    void on_btnPaste_clicked();
    void on_btnCopy_clicked();
    void on_btnDelete_clicked();
    void on_btnClean_clicked();

    bool showsLiveLauncherLog() const { return !m_instance && m_currentFile.isEmpty(); }
    QString fullPath(const QString& name) const;
    void setControlsEnabled(bool enabled);
    void labelReloadButton();
    void showLiveLauncherLog();
    /// Reads the chosen file. If the file cannot be opened, only the reload button stays enabled.
    void reload();
    std::unique_ptr<LogModel> newModel() const;
    /// Returns an error message, or an empty string.
    QString read(QFile& file, LogModel& model) const;
    QString shownText() const;

    const QString m_id;
    const std::function<QString()> m_displayName;
    const QString m_helpPage;
    BaseInstance* const m_instance;
    const QString m_basePath;
    const QStringList m_searchPaths;
    QString m_currentFile; ///< relative path; empty for none and for the live log
    QFileSystemWatcher m_watcher;
    const std::unique_ptr<Ui::OtherLogsPage> m_ui;
    LogDisplay* m_display;
    std::unique_ptr<LogModel> m_fileModel;
};
