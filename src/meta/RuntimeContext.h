// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/SysInfo.h"

/// What a launch is made for: the system, and the processor of the Java runtime, which can differ from the machine's.
struct RuntimeContext
{
    QString javaArchitecture;     ///< "32" or "64"
    QString javaRealArchitecture; ///< as the Java runtime calls it, such as "amd64"
    QString system = SysInfo::currentSystem();

    /// One name for each processor, whatever Java calls it.
    QString normalizedArchitecture() const;
    /// Such as "osx-arm64".
    QString platformClassifier() const;
    bool isX86Architecture() const;

    /// The bare name of a system stands for its x86 machines only.
    bool matchesPlatform(const QString& name) const;
};
