// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

struct QMetaObject;

/// The translation of a text that stands in a base class. Existing translations have it under the name of the derived
/// class, new ones where `lupdate` finds it: under that of the base class.
QString inheritedText(const char* text, const QMetaObject* derived);
