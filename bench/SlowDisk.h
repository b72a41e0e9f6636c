// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <string>

/// While it lives, the first touch of each file or folder in a folder takes 1 ms, as on a hard disk or a network drive
/// whose content is in no cache yet. There may be one at a time.
///
/// Another program gets the same with `libslow-disk.so` in its `LD_PRELOAD`, and the folder in `SLOW_FOLDER`.
class SlowDisk
{
public:
    explicit SlowDisk(const std::string& folder);
    ~SlowDisk();
    SlowDisk(const SlowDisk&) = delete;
};
