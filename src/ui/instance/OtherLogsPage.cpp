// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/OtherLogsPage.h"
#include "ui_OtherLogsPage.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/GZip.h"
#include "instances/BaseInstance.h"
#include "launch/LogModel.h"
#include "launch/LogParser.h"
#include "ui/common/BasePageContainer.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/instance/LogDisplay.h"
#include "ui/instance/LogUpload.h"

namespace {

// The number of bytes read at a time from an uncompressed log.
constexpr qint64 blockSize = 64 * 1024;
// Five names still fit in the text of a message box; with six, they move to the details.
constexpr int maxNamedFiles = 5;

/// Splits a log file, which is read in blocks, into lines. Decodes whole lines, as a block may end within a character.
class OtherLogReader
{
public:
    OtherLogReader(LogModel& model, bool isLauncherLog) : m_model(model), m_isLauncherLog(isLauncherLog) {}

    /// Checked while reading, as a few compressed kilobytes can be larger than the memory.
    bool isTooBig() const { return m_size > LogModel::maxFileSize; }

    // These return false to stop reading.
    bool addBlock(const QByteArray& block)
    {
        // Counts the bytes after decompression, before the block is used, so a block that passes
        // the limit adds no lines.
        m_size += block.size();
        if (isTooBig())
            return false;
        qsizetype start = 0;
        // Blocks "ab\ncd" and "ef\n" give the lines "ab" and "cdef": "cd" waits in `m_pending`
        // until its end arrives.
        for (qsizetype end; (end = block.indexOf('\n', start)) >= 0; start = end + 1) {
            QByteArrayView line = QByteArrayView(block).sliced(start, end - start);
            if (!m_pending.isEmpty())
                line = m_pending.append(line);
            const bool shouldContinue = addLine(line);
            // Cleared only after `addLine`, as `line` may be a view of this buffer.
            m_pending.clear();
            if (!shouldContinue)
                return false;
        }
        m_pending.append(QByteArrayView(block).sliced(start));
        return true;
    }
    // Adds the text after the last line break. If the file ends with a break, nothing is pending
    // and nothing is added.
    bool addLastLine() { return addLine(m_pending); }

private:
    bool addLine(QByteArrayView bytes)
    {
        // Removes the rest of a Windows line ending. A line that is empty after this is skipped,
        // and reading goes on.
        if (bytes.endsWith('\r'))
            bytes.chop(1);
        if (bytes.isEmpty())
            return true;
        const QString line = QString::fromUtf8(bytes);
        if (m_isLauncherLog) {
            QString copy = line; // the level is removed from the copy only
            m_level = MessageLevel::takeFromLauncherLine(copy);
        } else {
            // The level of the line before is passed along, so that the guess can take it into
            // account.
            m_level = LogParser::guessLevel(line, m_level);
        }
        m_model.append(m_level, line);
        // Ends the reading as soon as the model reports an overflow, so the rest of a long log is
        // not decoded for nothing.
        return !m_model.isOverFlow();
    }

    LogModel& m_model;
    const bool m_isLauncherLog;
    MessageLevel m_level = MessageLevel::Unknown;
    QByteArray m_pending; ///< a line whose end is in the next block
    qint64 m_size = 0;
};

// Deletes the file for good only if it cannot be moved to the trash. If both fail, the file's
// error string tells why the removal failed.
bool trashOrRemoveLog(QFile& file)
{
    return FS::trash(file.fileName()) || file.remove();
}

/// Lists the files in the text or, if there are many, in the details.
QMessageBox* createLogFilesBox(QWidget* parent, const QString& title, const QString& textForFew,
                               const QString& textForMany, const QStringList& files, QMessageBox::Icon icon,
                               QMessageBox::StandardButtons buttons)
{
    const QString names = files.join('\n');
    // `textForFew` needs a "%1" for the names, while `textForMany` is used as it is.
    const bool areFew = files.size() <= maxNamedFiles;
    QMessageBox* box = CustomMessageBox::plain(parent, title, areFew ? textForFew.arg(names) : textForMany, icon,
                                               buttons, QMessageBox::Ok);
    if (!areFew)
        box->setDetailedText(names);
    return box;
}

} // namespace

// Without an instance, the page shows the launcher's own logs, with paths relative to the current
// directory. Otherwise the game's root is the base and the instance names the folders to search.
OtherLogsPage::OtherLogsPage(const QString& id, std::function<QString()> displayName, const QString& helpPage,
                             BaseInstance* instance, QWidget* parent)
    : QWidget(parent)
    , m_id(id)
    , m_displayName(std::move(displayName))
    , m_helpPage(helpPage)
    , m_instance(instance)
    , m_basePath(instance ? instance->gameRoot() : QDir::currentPath())
    , m_searchPaths(instance ? instance->getLogFileSearchPaths() : QStringList("logs"))
    , m_ui(std::make_unique<Ui::OtherLogsPage>())
{
    m_ui->setupUi(this);
    m_ui->trackLogCheckbox->setVisible(!instance);
    m_display = new LogDisplay(LogDisplay::Widgets::of(*m_ui), this);
    // The controls start with the state of the live log. `showLiveLauncherLog` later copies in the
    // other direction, from the controls to the model.
    if (!instance)
        m_display->modelStateToUI(*AppServices::instance()->logModel());
    connectControls();
}

OtherLogsPage::~OtherLogsPage() = default;

void OtherLogsPage::connectControls()
{
    connect(&m_watcher, &QFileSystemWatcher::directoryChanged, this, &OtherLogsPage::populateSelectLogBox);
    connect(m_ui->selectLogBox, &QComboBox::currentIndexChanged, this,
            &OtherLogsPage::on_selectLogBox_currentIndexChanged);
    connect(m_ui->btnReload, &QPushButton::clicked, this, &OtherLogsPage::on_btnReload_clicked);
    connect(m_ui->btnPaste, &QPushButton::clicked, this, &OtherLogsPage::on_btnPaste_clicked);
    connect(m_ui->btnCopy, &QPushButton::clicked, this, &OtherLogsPage::on_btnCopy_clicked);
    connect(m_ui->btnDelete, &QPushButton::clicked, this, &OtherLogsPage::on_btnDelete_clicked);
    connect(m_ui->btnClean, &QPushButton::clicked, this, &OtherLogsPage::on_btnClean_clicked);
    // Wrapping changes the height of the text, so the view is moved back to its end.
    for (const QCheckBox* box : {m_ui->wrapCheckbox, m_ui->colorCheckbox})
        connect(box, &QCheckBox::clicked, m_ui->text, &LogView::scrollToBottom);
}

void OtherLogsPage::retranslate()
{
    m_ui->retranslateUi(this);
    // `retranslateUi` has just reset this label, which depends on the log that is shown.
    labelReloadButton();
    // Row 0 is the live log only on the launcher's page, and the list is empty until it is first
    // filled.
    if (!m_instance && m_ui->selectLogBox->count() > 0)
        m_ui->selectLogBox->setItemText(0, tr("Current logs"));
}

void OtherLogsPage::openedImpl()
{
    // A folder that does not exist yet cannot be watched. `populateSelectLogBox` tries again each
    // time it runs.
    for (const QString& path : m_searchPaths)
        qDebug() << (m_watcher.addPath(path) ? "Started watching" : "Failed to start watching") << path;
    populateSelectLogBox();
}

void OtherLogsPage::closedImpl()
{
    for (const QString& path : m_searchPaths)
        qDebug() << (m_watcher.removePath(path) ? "Stopped watching" : "Failed to stop watching") << path;
}

// The names in the list are relative to the base path, so they have to pass through here before a
// file is opened.
QString OtherLogsPage::fullPath(const QString& name) const
{
    return FS::PathCombine(m_basePath, name);
}

QStringList OtherLogsPage::getPaths() const
{
    QStringList paths;
    for (const QString& searchPath : m_searchPaths) {
        QStringList patterns = {"*.log", "*.log.gz"};
        // The game's root also holds text files that are not logs, so "*.txt" is left out there.
        if (searchPath != m_basePath)
            patterns.append("*.txt");
        const QDir folder(searchPath);
        // Lists the newest files first within a folder; the folders themselves keep the order of
        // the search paths.
        for (const QString& name : folder.entryList(patterns, QDir::Files | QDir::Readable, QDir::Time))
            paths.append(QDir(m_basePath).relativeFilePath(folder.absoluteFilePath(name)));
    }
    return paths;
}

void OtherLogsPage::choose(const QString& path)
{
    // A path that is not in the list gives -1, which clears the choice. The flag for case is
    // needed because `MatchFixedString` alone ignores it.
    m_ui->selectLogBox->setCurrentIndex(
        m_ui->selectLogBox->findText(path, Qt::MatchFixedString | Qt::MatchCaseSensitive));
}

void OtherLogsPage::populateSelectLogBox()
{
    m_watcher.addPaths(m_searchPaths); // the game creates some of the folders later

    QComboBox* box = m_ui->selectLogBox;
    {
        // Without the blocker, clearing and filling the box would load a log for each change of
        // the current row. The scope ends it before the slot is called below.
        const QSignalBlocker blocker(box);
        box->clear();
        if (!m_instance)
            box->addItem(tr("Current logs"));
        box->addItems(getPaths());
        const int shown =
            m_currentFile.isEmpty() ? -1 : box->findText(m_currentFile, Qt::MatchFixedString | Qt::MatchCaseSensitive);
        // If the shown file is still listed, its row is selected again without reloading, so a
        // change in the folder does not disturb the reader.
        if (shown >= 0) {
            box->setCurrentIndex(shown);
            return;
        }
    }
    // Otherwise the current row is shown, which is the first one after filling. An empty list
    // gives -1, which clears the page.
    on_selectLogBox_currentIndexChanged(box->currentIndex());
}

void OtherLogsPage::on_selectLogBox_currentIndexChanged(int index)
{
    // On the page of an instance, row 0 is a file like the others and is handled below.
    if (!m_instance && index == 0) {
        m_currentFile.clear();
        showLiveLauncherLog();
        setControlsEnabled(true);
        return;
    }
    m_currentFile = m_ui->selectLogBox->itemText(index);
    // The file may have been deleted since the list was made.
    if (!m_currentFile.isEmpty() && QFileInfo::exists(fullPath(m_currentFile))) {
        reload();
        return;
    }
    // Cleared before the controls are set, as their state depends on which log is shown.
    m_currentFile.clear();
    m_display->showText({});
    setControlsEnabled(false);
}

// Deleting and cleaning apply to files, and tracking applies to the live log, so these controls
// need more than `enabled`.
void OtherLogsPage::setControlsEnabled(bool enabled)
{
    labelReloadButton();
    m_ui->btnDelete->setEnabled(enabled && !showsLiveLauncherLog());
    m_ui->btnClean->setEnabled(enabled && !showsLiveLauncherLog());
    m_ui->trackLogCheckbox->setEnabled(enabled && showsLiveLauncherLog());
    for (QWidget* widget : QList<QWidget*>{m_ui->btnReload, m_ui->btnCopy, m_ui->btnPaste, m_ui->text})
        widget->setEnabled(enabled);
}

void OtherLogsPage::labelReloadButton()
{
    m_ui->btnReload->setText(showsLiveLauncherLog() ? tr("Clear") : tr("&Reload"));
    m_ui->btnReload->setToolTip(showsLiveLauncherLog() ? tr("Clear the log")
                                                       : tr("Reload the contents of the log from the disk"));
}

void OtherLogsPage::showLiveLauncherLog()
{
    LogModel* const log = AppServices::instance()->logModel();
    m_display->UIToModelState(*log);
    m_display->setModel(log);
    m_ui->text->scrollToBottom();
    // Freed last, after the display has been given the other model.
    m_fileModel.reset();
}

void OtherLogsPage::reload()
{
    // Empties the display before the model that it may still show is freed.
    m_display->showText({});
    m_fileModel.reset();

    QFile file(fullPath(m_currentFile));
    const bool isOpened = file.open(QIODevice::ReadOnly);
    setControlsEnabled(isOpened);
    if (!isOpened) {
        // `setControlsEnabled` has just disabled this button, but the player needs it to try
        // again.
        m_ui->btnReload->setEnabled(true);
        const QString text = tr("Unable to open %1 for reading: %2").arg(m_currentFile, file.errorString());
        CustomMessageBox::showError(this, tr("Error"), text);
        return;
    }

    // Stays local until the file is read. If there is a problem, its text is shown and the partly
    // filled model is dropped.
    auto model = newModel();
    const QString problem = read(file, *model);
    if (!problem.isEmpty()) {
        m_display->showText(problem);
        return;
    }
    // The page owns the model and the display gets a plain pointer, so the member has to keep it
    // while it is shown.
    m_fileModel = std::move(model);
    m_display->UIToModelState(*m_fileModel);
    m_display->setModel(m_fileModel.get());
    m_ui->text->scrollToBottom();
}

// The line limit and the overflow behaviour come from the instance's settings, or from the
// launcher's if there is no instance.
std::unique_ptr<LogModel> OtherLogsPage::newModel() const
{
    SettingsObject* settings = m_instance ? m_instance->settings() : AppServices::instance()->settings();
    auto model = std::make_unique<LogModel>();
    model->setMaxLines(getConsoleMaxLines(settings));
    model->setStopOnOverflow(shouldStopOnConsoleOverflow(settings));
    model->setOverflowMessage(
        tr("Cannot display this log since the log length surpassed %1 lines.").arg(model->getMaxLines()));
    return model;
}

/// Reads the log into the model. If it cannot be shown, returns the text to show instead.
QString OtherLogsPage::read(QFile& file, LogModel& model) const
{
    const QString tooBig =
        tr("The file (%1) is too big. You may want to open it in a viewer optimized for large files.")
            .arg(file.fileName());
    // Refuses a large file without reading it. For a compressed log this is the compressed size,
    // so the reader also counts what comes out.
    if (file.size() > LogModel::maxFileSize)
        return tooBig;

    OtherLogReader reader(model, !m_instance);
    QString error;
    if (file.fileName().endsWith(".gz")) {
        error = GZip::readGzFileByBlocks(&file, [&reader](const QByteArray& block) { return reader.addBlock(block); });
    } else {
        QByteArray block;
        // An empty block means the end of the file or an error, which the check below tells apart.
        // The reader can also end the loop.
        do
            block = file.read(blockSize);
        while (!block.isEmpty() && reader.addBlock(block));
        if (file.error() != QFile::NoError)
            error = file.errorString();
    }
    // Tested before `error`, so that the size is reported if both apply.
    if (reader.isTooBig())
        return tooBig;
    if (!error.isEmpty())
        return tr("The file (%1) encountered an error when reading: %2.").arg(file.fileName(), error);
    // After a stop on overflow nothing is pending, so this adds no part of a line.
    reader.addLastLine();
    return {};
}

void OtherLogsPage::on_btnReload_clicked()
{
    // A file is read again from the disk, while for the live log the same button empties the
    // launcher's model.
    if (!showsLiveLauncherLog()) {
        reload();
        return;
    }
    AppServices::instance()->logModel()->clear();
    if (parentContainer)
        parentContainer->refreshContainer();
}

/// Returns the text of the model. The view splits long lines, and a player's name that is split would not be removed.
QString OtherLogsPage::shownText() const
{
    // There is no file model while a message is shown instead of a log, such as the one for a file
    // that is too big. The text of the view is used then.
    const LogModel* log = showsLiveLauncherLog() ? AppServices::instance()->logModel() : m_fileModel.get();
    return log ? log->toPlainText() : m_ui->text->toPlainText();
}

void OtherLogsPage::on_btnPaste_clicked()
{
    // The live log has no file name, so the page's name stands in for it.
    LogUpload::run(this, m_currentFile.isEmpty() ? displayName() : m_currentFile, shownText());
}

void OtherLogsPage::on_btnCopy_clicked()
{
    LogUpload::copy(shownText());
}

void OtherLogsPage::on_btnDelete_clicked()
{
    if (m_currentFile.isEmpty()) {
        setControlsEnabled(false);
        return;
    }
    const QString name = m_currentFile; // another may be chosen while the question is open
    const QString question = tr("You are about to delete \"%1\".\n"
                                "This may be permanent and it will be gone from the logs folder.\n\n"
                                "Are you sure?")
                                 .arg(name);
    if (!CustomMessageBox::confirm(this, tr("Confirm Deletion"), question))
        return;
    QFile file(fullPath(name));
    // The list is not changed here. The watcher reports the changed folder, and
    // `populateSelectLogBox` then fills the list again.
    if (!trashOrRemoveLog(file))
        CustomMessageBox::showError(this, tr("Error"), tr("Unable to delete %1: %2").arg(name, file.errorString()));
}

void OtherLogsPage::on_btnClean_clicked()
{
    // Searches the folders again, so this covers all logs that are there now. The same list is
    // used for the question and the deletion, so a file that appears in between is kept.
    const QStringList names = getPaths();
    if (names.isEmpty())
        return;
    if (createLogFilesBox(this, tr("Confirm Cleanup"), tr("Are you sure you want to delete all these files?\n%1"),
                          tr("Are you sure you want to delete all log files?"), names, QMessageBox::Question,
                          QMessageBox::Ok | QMessageBox::Cancel)
            ->exec() != QMessageBox::Ok)
        return;

    // Collects the failures, so that one box reports them together and one locked file does not
    // stop the rest.
    QStringList failed;
    for (const QString& name : names) {
        QFile file(fullPath(name));
        qDebug() << "Deleting log" << file.fileName();
        if (!trashOrRemoveLog(file))
            failed.append(name);
    }
    // `open` returns at once, unlike the `exec` above, as no answer is needed.
    if (!failed.isEmpty())
        createLogFilesBox(this, tr("Error"), tr("Couldn't delete some files:\n%1"), tr("Couldn't delete some files!"),
                          failed, QMessageBox::Critical, QMessageBox::Ok)
            ->open();
}
