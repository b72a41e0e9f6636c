// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "java/JavaInstall.h"

#include <QProcessEnvironment>
#include <QStringList>

/// Where Java runtimes may lie on this machine, and what running one takes.
namespace JavaUtils {

/// The file name of the program in a runtime's folder.
inline const QString javaExecutable = QStringLiteral("java");

constexpr int mostMemoryOf32Bit = 2048; ///< MiB that a 32-bit Java can take

/// The Java that the system finds on the search path, of which nothing else is known.
JavaInstall::Ptr GetDefaultJava();

/// Paths where a `java` may be; only running one tells whether it is there and works.
QStringList FindJavaPaths();

/// The program that tells what a runtime is; empty when it is missing.
QString getJavaCheckPath();

} // namespace JavaUtils

/// The launcher's own environment without what would change how a Java program runs.
QProcessEnvironment CleanEnviroment();

/// Takes the entries of `remove` out of `target`, both lists with ":" between the entries.
/// `name` is that of the variable, for the warning about an entry that is not there.
QString stripVariableEntries(const QString& name, const QString& target, const QString& remove);

/// Adds the paths that the player names in the variable "TARNWICKLAUNCHER_JAVA_PATHS".
QStringList addJavasFromEnv(QStringList javas);

/// The runtimes that the game's official launcher installed.
QStringList getMinecraftJavaBundle();

/// Where a `java` may be in the folder of managed runtimes.
QStringList getKorvelJavaBundle();
