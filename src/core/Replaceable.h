// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <memory>
#include <utility>

/// CRTP base class of an interface with default implementations, which the running launcher replaces by its own object:
/// `class Questions : public Replaceable<Questions>`.
template <typename Interface>
class Replaceable
{
public:
    static Interface& current() { return *holder(); }
    /// Null restores the default implementations.
    static void setCurrent(std::unique_ptr<Interface> object)
    {
        holder() = object ? std::move(object) : std::make_unique<Interface>();
    }

private:
    static std::unique_ptr<Interface>& holder()
    {
        static auto object = std::make_unique<Interface>();
        return object;
    }
};
