// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <string>

/// While this object exists, the first access to each file and folder below `folder` takes 1 ms, as on an uncached hard
/// disk or network drive. Only one object may exist at a time.
///
/// Other programs get the same with `libslow-disk.so` in `LD_PRELOAD`, and the folder in `SLOW_FOLDER`.
class SlowDisk
{
public:
    explicit SlowDisk(const std::string& folder);
    ~SlowDisk();
    SlowDisk(const SlowDisk&) = delete;
};
