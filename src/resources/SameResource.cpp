// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/SameResource.h"

#include "core/DisabledName.h"
#include "core/FileCopy.h"
#include "resources/Mod.h"
#include "resources/ModUtils.h"

#include <QRegularExpression>

// Decides whether one mod file can stand in for another, and finds free names for files that
// collide. Mod ids are only read when the contents differ. The search for a name leaves the check
// to a callback.
QSet<QString> modIdsIn(const QString& path)
{
    Mod mod{QFileInfo(path)};
    ModUtils::process(mod);
    QStringList ids = mod.details().other_ids + QStringList(mod.details().mod_id);
    ids.removeAll(QString());
    ids.removeAll("examplemod"); // left over from the template of many mods
    return {ids.begin(), ids.end()};
}

bool hasSameContentOrMods(const QString& oldPath, const QString& newPath)
{
    if (FS::haveSameContent(oldPath, newPath))
        return true;
    const QSet<QString> mods = modIdsIn(oldPath);
    // All old ids must be in the new file: {a} can be replaced by {a, b}, but not the reverse.
    // Without the first check, a file without ids would match anything.
    return !mods.isEmpty() && modIdsIn(newPath).contains(mods);
}

QString freeFileName(const QString& fileName, const std::function<bool(const QString& name)>& isFree)
{
    const qsizetype dot = fileName.lastIndexOf('.');
    // A leading dot does not start an ending, so a taken ".zip" becomes ".zip (2)".
    const qsizetype end = dot > 0 ? dot : fileName.size();
    QString name = fileName;
    for (int number = 2; !isFree(name); ++number)
        name = fileName.left(end) + " (" + QString::number(number) + ')' + fileName.mid(end);
    return name;
}

QString getUniqueResourceName(const QString& path)
{
    static const QRegularExpression suffix("\\.(disabled|duplicate\\d*)$");
    const qsizetype end = path.indexOf(suffix);
    const QFileInfo enabled(path.left(end));
    // Without a suffix, `end` is -1 and `left` returns the whole path.
    if (end < 0 || (isDisabledName(path) && !enabled.exists()))
        return path;
    const QDir folder = enabled.dir();
    const auto isFree = [&folder](const QString& name) {
        return !folder.exists(name) && !folder.exists(disabledName(name));
    };
    return folder.filePath(disabledName(freeFileName(enabled.fileName(), isFree)));
}
