// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

namespace Net {

/// How a task may use the network.
enum class Mode {
    Offline, ///< only for missing files
    Online,  ///< also to check for newer versions
};

} // namespace Net
