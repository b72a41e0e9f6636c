// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>
#include <QSharedPointer>

#include <functional>
#include <type_traits>

class Task;

/// A shared pointer to a QObject, which is deleted by `deleteLater()`, so that a slot of the object's own signals may
/// release the last pointer. The object's thread must run an event loop. Calls `Task::stopSilently()` first when the
/// object is a task.
template <typename T>
class shared_qobject_ptr : public QSharedPointer<T>
{
public:
    constexpr shared_qobject_ptr() = default;
    constexpr shared_qobject_ptr(std::nullptr_t) {}
    explicit shared_qobject_ptr(T* object) : QSharedPointer<T>(object, &release) {}

    template <typename Derived, typename = std::enable_if_t<std::is_convertible_v<Derived*, T*>>>
    shared_qobject_ptr(const shared_qobject_ptr<Derived>& other) : QSharedPointer<T>(other)
    {
    }

    void reset() { QSharedPointer<T>::reset(); }
    void reset(T* object) { QSharedPointer<T>::reset(object, &release); }

    friend bool operator<(const shared_qobject_ptr& a, const shared_qobject_ptr& b)
    {
        return std::less<T*>()(a.get(), b.get());
    }

private:
    static void release(T* object)
    {
        if constexpr (std::is_base_of_v<Task, T>)
            object->stopSilently();
        object->deleteLater();
    }
};

/// Creates an object and returns a shared pointer to it.
template <typename T, typename... Args>
shared_qobject_ptr<T> makeShared(Args&&... args)
{
    return shared_qobject_ptr<T>(new T(std::forward<Args>(args)...));
}
