// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// What lists of projects tell of a row, beside its logo and whether it is checked.
enum ProjectRole {
    PackRole = Qt::UserRole, ///< the record itself
    TitleRole,
    DescriptionRole,
    InstalledRole, ///< whether the instance has it already
    LogoFileRole,  ///< the path of the logo, once it is there
};

/// For a tool tip: ends before the last whole word or line that has room.
QString shortDescription(const QString& description);
