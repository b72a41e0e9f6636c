// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <memory>
#include <utility>

/// For an interface whose own answers do until the running launcher sets an object with better ones:
/// `class Questions : public Replaceable<Questions>`.
template <typename Interface>
class Replaceable
{
public:
    static Interface& current() { return *holder(); }
    /// Null brings the answers of the interface itself back.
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
