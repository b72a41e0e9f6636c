// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <Qt>

/// What lists of projects tell of a row, beside its logo and whether it is checked.
enum ProjectRole {
    PackRole = Qt::UserRole, ///< the record itself
    TitleRole,
    DescriptionRole,
    InstalledRole, ///< whether the instance has it already
};
