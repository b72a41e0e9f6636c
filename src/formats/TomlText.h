// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QByteArray;

/// Whether a TOML text from outside can go into the library that parses it. The library frees tables within tables by
/// recursion, so that a key such as "a.a.a", with some thousand parts, would end the program.
bool isShallowToml(const QByteArray& text);
