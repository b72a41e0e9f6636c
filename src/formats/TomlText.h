// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QByteArray;

/// Whether an untrusted TOML text can safely be parsed. The library frees nested tables by recursion, so a key such as
/// "a.a.a", with some thousand parts, would overflow the stack.
bool isShallowToml(const QByteArray& text);
