// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/UpdateNotes.h"

#include "app/Application.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "ui/common/CustomMessageBox.h"

#include <QDebug>
#include <QGridLayout>

#include <memory>

namespace {

// Tells the player how the last update ended, judging by marker files in the working directory.
// `showUpdateResult` looks for the lock, the failure and the success in this order. The first two
// block with a question, and a refusal returns at once, leaving that marker and the later ones for
// the next start. A success only queues a box that does not block. The names are relative, so the
// working directory must be set before the check.
constexpr char lockFile[] = ".korvel_launcher_update.lock";
constexpr char failMarker[] = ".korvel_launcher_update.fail";
constexpr char successMarker[] = ".korvel_launcher_update.success";

// Absolute, as the player gets to see this path in the texts of the boxes.
QString updaterLogPath()
{
    return QDir::current().absoluteFilePath("logs/korvel_launcher_update.log");
}

/// Returns an empty text for a missing file, as the updater may have been stopped before it wrote everything.
QString readText(const QString& path)
{
    try {
        // Bytes that are not valid UTF-8 become replacement characters, so a damaged log can still
        // be shown.
        return QString::fromUtf8(FS::read(path));
    } catch (const FS::FileSystemException& error) {
        // A failed read costs only the details: the box still appears, and `read_lock_File`
        // returns empty fields.
        qWarning() << "Could not read what the updater left:" << error.what();
        return {};
    }
}

// The caller takes over the box. `confirmAndDeleteMarker` holds it in a unique_ptr, and
// `showUpdateSuccess` lets it delete itself on closing.
QMessageBox* makeBox(const QString& title, const QString& text, QMessageBox::Icon icon,
                     QMessageBox::StandardButtons buttons, QMessageBox::StandardButton defaultButton)
{
    QMessageBox* box = CustomMessageBox::selectable(nullptr, title, text, icon, buttons, defaultButton);
    // With an empty text, Qt leaves out the button for the details.
    box->setDetailedText(readText(updaterLogPath()));
    // A message box sets its own width; only its layout can make it wider.
    if (auto* grid = qobject_cast<QGridLayout*>(box->layout()))
        grid->addItem(new QSpacerItem(460, 0), grid->rowCount(), 0, 1, grid->columnCount());
    return box;
}

bool confirmAndDeleteMarker(const char* marker, const QString& title, const QString& text)
{
    const std::unique_ptr<QMessageBox> box(
        makeBox(title, text, QMessageBox::Warning, QMessageBox::Ignore | QMessageBox::Abort, QMessageBox::Abort));
    // Closing the box without a choice counts as a refusal too. The marker then stays, so the same
    // question returns at the next start.
    if (box->exec() != QMessageBox::Ignore) {
        qDebug() << "Exiting because update lockfile is present";
        return false;
    }
    FS::deletePath(marker);
    return true;
}

void showUpdateSuccess()
{
    // One call of `arg` with several texts fills all placeholders in a single pass, so a "%1"
    // inside the log path is not replaced again. The numbers follow the arguments, not the
    // sentence: %3 is the display name, although it comes before %2.
    const QString text = Application::tr("Update succeeded\n\n"
                                         "You are now running %1 .\n"
                                         "Check the %3 updater log at: \n%2\n"
                                         "for details.")
                             .arg(BuildConfig.printableVersionString(), updaterLogPath(), BuildConfig.displayName);
    QMessageBox* box =
        makeBox(Application::tr("Update Succeeded"), text, QMessageBox::Information, QMessageBox::Ok, QMessageBox::Ok);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->show();
}

} // namespace

// Reads lines of the form "key=value" in any order. Lines without "=" and unknown keys are
// skipped, a repeated key overwrites the earlier value, and a missing file leaves all fields
// empty.
UpdateLockInfo read_lock_File(const QString& path)
{
    UpdateLockInfo info;
    for (const QString& line : readText(path).split('\n')) {
        // Only the first "=" separates, so a value may contain more of them: "target=/opt/a=b"
        // gives the key "target" and the value "/opt/a=b". Keys ignore case, while values are
        // taken exactly as they stand.
        const qsizetype separator = line.indexOf('=');
        if (separator < 0)
            continue;
        const QString key = line.left(separator).toLower();
        const QString value = line.mid(separator + 1);
        if (key == "timestamp")
            info.timestamp = QDateTime::fromString(value, Qt::ISODate);
        else if (key == "from")
            info.from = value;
        else if (key == "to")
            info.to = value;
        else if (key == "target")
            info.target = value;
        else if (key == "data_path")
            info.data_path = value;
    }
    return info;
}

bool showUpdateResult()
{
    // After "Ignore" the check goes on, so a lock and a failure marker lead to two questions in a
    // row.
    if (QFileInfo::exists(lockFile)) {
        const UpdateLockInfo info = read_lock_File(lockFile);
        const QString text =
            Application::tr(
                "This installation has a update lock file present at: %1\n\n"
                "Timestamp: %2\n"
                "Updating from version %3 to %4\n"
                "Target install path: %5\n"
                "Data Path: %6\n"
                "This likely means that a update attempt failed. Please ensure your installation is in working "
                "order before proceeding.\n"
                "Check the %8 updater log at: \n%7\n"
                "for details on the last update attempt.\n\n"
                "To delete this lock and proceed select \"Ignore\" below.")
                .arg(QDir::current().absoluteFilePath(lockFile), info.timestamp.toString(Qt::ISODate), info.from,
                     info.to, info.target, info.data_path, updaterLogPath(), BuildConfig.displayName);
        if (!confirmAndDeleteMarker(lockFile, Application::tr("Update In Progress"), text))
            return false;
    }

    if (QFileInfo::exists(failMarker)) {
        const QString text = Application::tr("An update attempt failed\n\n"
                                             "Please ensure your installation is in working order before proceeding.\n"
                                             "Check the %2 updater log at: \n%1\n"
                                             "for details on the last update attempt.")
                                 .arg(updaterLogPath(), BuildConfig.displayName);
        if (!confirmAndDeleteMarker(failMarker, Application::tr("Update Failed"), text))
            return false;
    }

    if (QFileInfo::exists(successMarker)) {
        // Deleted before the box is shown, so that the message does not return at the next start,
        // even if the launcher closes early.
        FS::deletePath(successMarker);
        // Queued, else the main window would cover the box.
        QMetaObject::invokeMethod(qApp, showUpdateSuccess, Qt::QueuedConnection);
    }
    return true;
}
