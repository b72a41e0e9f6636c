// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// The data roles of lists of projects, in addition to those of Qt for the logo and the check state.
enum ProjectRole {
    PackRole = Qt::UserRole, ///< the project or pack itself
    TitleRole,
    DescriptionRole,
    InstalledRole, ///< whether the instance has it already
    LogoFileRole,  ///< the path of the logo's file; empty until it is loaded
};

/// Shortens a description for a tool tip, at the end of a word or line.
QString shortDescription(const QString& description);
