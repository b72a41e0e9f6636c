// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

struct QMetaObject;

/// Translates a text of a base class. Older translations list it under the name of the derived class, new ones under
/// that of the base class, where `lupdate` finds it.
QString inheritedText(const char* text, const QMetaObject* derived);
