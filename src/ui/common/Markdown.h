// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// Supports tables, plain addresses and strikethrough as GitHub does. Keeps raw HTML and links of every scheme, so the
/// view has to block what it must not load or open.
QString markdownToHTML(const QString& markdown);
