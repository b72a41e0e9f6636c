// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>
#include <QSharedPointer>

#include <functional>

/// Shared ownership of a QObject that is released by `deleteLater()`, so that the last holder may let go
/// inside one of the object's own signals. The object's thread must run an event loop.
/// A class that has to end at once what it does for others hides `deleteLater()` with one of its own.
template <typename T>
class shared_qobject_ptr : public QSharedPointer<T>
{
public:
    constexpr shared_qobject_ptr() = default;
    constexpr shared_qobject_ptr(std::nullptr_t) {}
    explicit shared_qobject_ptr(T* object) : QSharedPointer<T>(object, &T::deleteLater) {}

    template <typename Derived, typename = std::enable_if_t<std::is_convertible_v<Derived*, T*>>>
    shared_qobject_ptr(const shared_qobject_ptr<Derived>& other) : QSharedPointer<T>(other)
    {
    }

    void reset() { QSharedPointer<T>::reset(); }
    void reset(T* object) { QSharedPointer<T>::reset(object, &T::deleteLater); }

    friend bool operator<(const shared_qobject_ptr& a, const shared_qobject_ptr& b)
    {
        return std::less<T*>()(a.get(), b.get());
    }
};

/// Makes the object and its shared pointer in one go.
template <typename T, typename... Args>
shared_qobject_ptr<T> makeShared(Args&&... args)
{
    return shared_qobject_ptr<T>(new T(std::forward<Args>(args)...));
}
