// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/JarSteps.h"

#include "core/FileSystem.h"
#include "core/StringUtils.h"
#include "formats/Extraction.h"
#include "meta/JavaVersion.h"
#include "meta/LaunchProfile.h"

namespace {

/// `renameJnilib` changes the suffix to ".dylib", which Java 8 and later expect on macOS.
bool extractNativeJar(const QString& jar, const QString& target, bool renameJnilib, QString& reason)
{
    BWRZip::Extraction extraction({}, target, BWRZip::Extraction::Names::AsTheyAre);
    BWRZip::ArchiveReader reader(jar);
    const bool extracted = reader.parse([&](BWRZip::ArchiveReader::File* file) {
        QString name = file->filename();
        if (renameJnilib && name.endsWith(".jnilib"))
            name = name.chopped(7) + ".dylib";
        const auto place = extraction.placeOf(name);
        const bool written = extraction.isInTarget(*place) && extraction.write(file, *place);
        reason = file->lastWriteError();
        return written;
    });
    return extracted && !reader.endedEarly();
}

} // namespace

QString ModMinecraftJar::jarPath() const
{
    return QDir(m_instance->binRoot()).absoluteFilePath("minecraft.jar");
}

bool ModMinecraftJar::removeJar()
{
    return QFile::remove(jarPath()) || !QFileInfo::exists(jarPath());
}

void ModMinecraftJar::executeTask()
{
    // Even a jar mod without a file needs the modded jar: with any jar mod, the class path contains the modded jar.
    const auto profile = m_instance->launchProfile();
    if (profile->getJarMods().isEmpty()) {
        emitSucceeded();
        return;
    }
    if (!QDir().mkpath(m_instance->binRoot())) {
        emitFailed(tr("Couldn't create the bin folder for Minecraft.jar"));
        return;
    }
    if (!removeJar()) {
        emitFailed(tr("Couldn't remove stale jar file: %1").arg(jarPath()));
        return;
    }
    const LibraryPtr& game = profile->getMainJar();
    QString reason;
    if (!game ||
        !BWRZip::createModdedJar(game->jarPath(m_instance->runtimeContext(), m_instance->getLocalLibraryPath()),
                                 jarPath(), m_instance->getJarMods(), &reason)) {
        emitFailed(StringUtils::withReason(tr("Failed to create the custom Minecraft jar file."), reason));
        return;
    }
    emitSucceeded();
}

void ExtractNatives::executeTask()
{
    const QString target = m_instance->getNativePath();
    // An imported instance may contain libraries there, which the game would load before its own.
    if (!FS::deletePath(target)) {
        emitFailed(tr("Couldn't remove stale native libraries: %1").arg(target));
        return;
    }
    const bool renameJnilib = m_instance->getJavaVersion().major() >= 8;
    for (const QString& jar : m_instance->getNativeJars()) {
        QString reason;
        if (extractNativeJar(jar, target, renameJnilib, reason))
            continue;
        const char* const text = QT_TR_NOOP("Couldn't extract native jar '%1' to destination '%2'");
        emit logLine(StringUtils::withReason(QString(text).arg(jar, target), reason), MessageLevel::Fatal);
        emitFailed(StringUtils::withReason(tr(text).arg(jar, target), reason));
        return;
    }
    emitSucceeded();
}

void ExtractNatives::finalize()
{
    FS::deletePath(m_instance->getNativePath());
}
