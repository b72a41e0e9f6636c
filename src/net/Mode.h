// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

namespace Net {

/// How a load may use the network.
enum class Mode {
    Offline, ///< only for what is not there yet
    Online,  ///< also to see whether there is something newer
};

} // namespace Net
