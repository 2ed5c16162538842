#pragma once

#include <QObject>
#include <type_traits>

namespace Webcam {

/// An object that keeps the values of its properties, and tells their changes with signals of its own.
class PropertyOwner : public QObject {
protected:
    using QObject::QObject;

    /// Stores a value that differs and tells it. Returns whether it differed.
    template <class Owner, class T>
    bool update(T& value, const std::type_identity_t<T>& now, void (Owner::*changed)()) {
        if (value == now) return false;
        value = now;
        emit(static_cast<Owner*>(this)->*changed)();
        return true;
    }
};

}  // namespace Webcam
