// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/BaseVersion.h"
#include "meta/JavaVersion.h"

/// A Java runtime found on the machine.
class JavaInstall : public BaseVersion
{
public:
    using Ptr = std::shared_ptr<JavaInstall>;

    JavaInstall() = default;
    JavaInstall(const JavaVersion& id, const QString& arch, const QString& path) : id(id), arch(arch), path(path) {}

    QString descriptor() const override { return id.toString(); }
    QString name() const override { return id.toString(); }
    QString typeString() const override { return arch; }

    bool operator<(const BaseVersion& other) const override;
    bool operator>(const BaseVersion& other) const override;
    /// Ignores the case of architecture and path, unlike `operator==`.
    bool operator<(const JavaInstall& other) const;
    bool operator==(const JavaInstall& other) const;
    bool operator>(const JavaInstall& other) const;

    JavaVersion id;
    QString arch;
    QString path; ///< path of its `java`, or only the name for the one in PATH
    bool is64Bit = false;
};
