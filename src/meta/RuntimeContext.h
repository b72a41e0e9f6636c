// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/SysInfo.h"

/// The platform of a launch: the system, and the processor of the Java runtime, which can differ from the machine's.
struct RuntimeContext
{
    QString javaArchitecture;     ///< "32" or "64"
    QString javaRealArchitecture; ///< as the Java runtime calls it, such as "amd64"
    QString system = SysInfo::currentSystem();

    /// Returns one name for each architecture, such as "x86_64" also for "amd64".
    QString normalizedArchitecture() const;
    /// Such as "osx-arm64".
    QString platformClassifier() const;
    bool isX86Architecture() const;

    /// A name without an architecture, such as "linux", only matches x86 machines.
    bool matchesPlatform(const QString& name) const;
};
