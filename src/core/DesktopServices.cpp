// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/DesktopServices.h"

#include "core/FileSystem.h"
#include "core/StringUtils.h"

#include <QDebug>
#include <QDesktopServices>
#include <QProcess>
#include <QStandardPaths>

namespace DesktopServices {

namespace {

// The last step of `openPath` and `openLink`. Only the logged address goes through
// `withoutSecrets`; the desktop gets the full one.
bool openUrl(const QUrl& url)
{
    qDebug() << "Opening URL" << StringUtils::withoutSecrets(url).toDisplayString();
    return QDesktopServices::openUrl(url);
}

} // namespace

bool openPath(const QFileInfo& path, bool ensureFolderPathExists)
{
    qDebug() << "Opening path" << path.filePath();
    if (ensureFolderPathExists)
        FS::ensureFolderPathExists(path);
    // A file URL has no working directory to resolve a relative path against, so the path is made
    // absolute.
    return openUrl(QUrl::fromLocalFile(path.absoluteFilePath()));
}

bool openPath(const QString& path, bool ensureFolderPathExists)
{
    return openPath(QFileInfo(path), ensureFolderPathExists);
}

bool openLink(const QUrl& link)
{
    // QUrl keeps schemes in lower case, so "HTTPS" matches as well. A link without a scheme is
    // refused.
    for (const char* scheme : {"http", "https", "mailto"}) {
        if (link.scheme() == scheme)
            return openUrl(link);
    }
    qWarning() << "Not opening a link of another kind:" << link.scheme(); // `data:` links contain whole files
    return false;
}

// The result tells whether the program started, not whether it succeeded.
bool run(const QString& program, const QStringList& arguments, const QString& workingDirectory, qint64* pid)
{
    qDebug() << "Running" << program << "with args" << arguments.join(' ');
    return QProcess::startDetached(program, arguments, workingDirectory, pid);
}

bool isFlatpak()
{
    return QFile::exists("/.flatpak-info");
}

// Checks only that the variable exists, whatever its value.
bool isSnap()
{
    return qEnvironmentVariableIsSet("SNAP");
}

// Taking the parent folder drops the repeated last name: ".local/share/Name/Name" becomes
// ".local/share/Name".
QString perUserDataFolder()
{
    // This location ends with the names of organisation and application, which are the same.
    return isSnap() ? qEnvironmentVariable("SNAP_USER_COMMON")
                    : QFileInfo(QStandardPaths::writableLocation(QStandardPaths::AppDataLocation)).absolutePath();
}

bool isInAppImage(const QString& program)
{
    return program.startsWith("/tmp/.mount_");
}

QString persistentPath(const QString& program)
{
    // The variables may be inherited from another AppImage that started the launcher.
    const QString mount = qEnvironmentVariable("APPDIR");
    // The image is returned only if the program really lies inside this mount; otherwise the
    // variables describe some other program.
    const QString image = qEnvironmentVariable("APPIMAGE");
    if (!mount.isEmpty() && !image.isEmpty() && FS::isInside(mount, program))
        return image;
    const bool isMoved = program.startsWith("/private/var/"); // macOS runs downloaded programs from changing places
    // A program in a mount that the variables do not cover has no known image file, so the result
    // is empty.
    return isMoved || isInAppImage(program) ? QString() : program;
}

} // namespace DesktopServices
