// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/RuntimeContext.h"

QString RuntimeContext::normalizedArchitecture() const
{
    if (javaRealArchitecture == "amd64")
        return "x86_64";
    if (javaRealArchitecture == "i386" || javaRealArchitecture == "i686")
        return "x86";
    if (javaRealArchitecture == "aarch64")
        return "arm64";
    if (javaRealArchitecture == "arm" || javaRealArchitecture == "armhf")
        return "arm32";
    return javaRealArchitecture;
}

QString RuntimeContext::platformClassifier() const
{
    return system + '-' + normalizedArchitecture();
}

bool RuntimeContext::isX86Architecture() const
{
    const QString architecture = normalizedArchitecture();
    return architecture == "x86_64" || architecture == "x86";
}

bool RuntimeContext::matchesPlatform(const QString& name) const
{
    return name == platformClassifier() || (name == system && isX86Architecture());
}
