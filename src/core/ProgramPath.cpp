// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/ProgramPath.h"

#include "core/DesktopServices.h"

#include <QDebug>
#include <QFileInfo>
#include <QProcess>

#include <filesystem>

namespace {

/// Replaces an old link atomically.
bool replaceTargetWithLink(const QString& source, const QString& target)
{
    namespace fs = std::filesystem;
    const fs::path place = target.toStdString();
    // Lies in the same folder, as a rename cannot cross file systems: "/usr/local/bin/app" is
    // prepared as "/usr/local/bin/app.new".
    const fs::path temporary = place.string() + ".new";
    std::error_code error;
    fs::create_directories(place.parent_path(), error);
    if (!error)
        fs::create_symlink(source.toStdString(), temporary, error);
    if (error)
        return false;
    fs::rename(temporary, place, error);
    if (error) {
        // Needs its own variable: a successful removal would clear `error`, and the failed rename
        // would be returned as a success.
        std::error_code ignored;
        fs::remove(temporary, ignored);
    }
    return !error;
}

} // namespace

bool createProgramLinkAt(const QString& program, const QString& target)
{
    const QString source = DesktopServices::persistentPath(program);
    if (source.isEmpty())
        return false;
    qDebug() << "Symlinking" << source << "to" << target;
    // If the program is already at `target`, a link there would replace it and lead to itself.
    const QString current = QFileInfo(target).canonicalFilePath();
    if (!current.isEmpty() && current == QFileInfo(source).canonicalFilePath())
        return true;
    if (replaceTargetWithLink(source, target))
        return true;
    const QString script = R"(mkdir -p "${2%/*}" && ln -sfT "$1" "$2")";
    // The extra "sh" becomes $0, so the paths arrive as $1 and $2 and are not parsed as shell
    // code.
    return QProcess::execute("pkexec", {"/bin/sh", "-c", script, "sh", source, target}) == 0;
}
