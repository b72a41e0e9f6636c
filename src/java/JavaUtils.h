// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "java/JavaInstall.h"

#include <QProcessEnvironment>
#include <QStringList>

/// Finds Java runtimes on this machine, and sets up the environment to run them.
namespace JavaUtils {

/// The file name of the program in a runtime's folder.
inline const QString javaExecutable = QStringLiteral("java");

constexpr int maxMemoryOf32Bit = 2048; ///< MiB that a 32-bit Java can take

/// The `java` in PATH, whose version is unknown.
JavaInstall::Ptr GetDefaultJava();

/// Paths where a `java` may be; only running one tells whether it is there and works.
QStringList FindJavaPaths();

/// The path of the program that `JavaChecker` runs; empty when it is missing.
QString getJavaCheckPath();

} // namespace JavaUtils

/// The launcher's own environment for Java programs: without variables that change how they run, and with a locale in
/// which they find all files.
QProcessEnvironment CleanEnviroment();

/// Removes the entries of `remove` from `target`; both are lists separated by ":". `name` is that of the variable, for
/// a warning about a missing entry.
QString stripVariableEntries(const QString& name, const QString& target, const QString& remove);

/// Adds the paths that the player names in the variable "TARNWICKLAUNCHER_JAVA_PATHS".
QStringList addJavasFromEnv(QStringList javas);

/// The runtimes that the game's official launcher installed.
QStringList getMinecraftJavaBundle();

/// Paths where a `java` may be in the folder of managed runtimes.
QStringList getKorvelJavaBundle();
