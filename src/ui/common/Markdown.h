// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// Raw HTML and links of every scheme pass through: a view that must not follow them has to say so itself.
QString markdownToHTML(const QString& markdown);
