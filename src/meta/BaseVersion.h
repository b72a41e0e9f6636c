// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QMetaType>
#include <QString>

#include <memory>

/// Anything that is chosen from a list of versions: a game, a loader, a Java runtime.
class BaseVersion
{
public:
    using Ptr = std::shared_ptr<BaseVersion>;

    virtual ~BaseVersion() = default;

    /// Unique within its list.
    virtual QString descriptor() const = 0;
    virtual QString name() const = 0;
    virtual QString typeString() const = 0;

    virtual bool operator<(const BaseVersion& other) const { return name() < other.name(); }
    virtual bool operator>(const BaseVersion& other) const { return name() > other.name(); }
};

Q_DECLARE_METATYPE(BaseVersion::Ptr)
Q_DECLARE_METATYPE(QList<BaseVersion::Ptr>)
