#pragma once

#include <QtGlobal>

namespace Webcam {

/// The one living object of a class, for classes that everywhere may ask for. Whoever owns the object makes
/// it (the program its one, a test one of its own); asking makes nothing.
template <class T>
class Single {
public:
    static T* instance() {
        Q_ASSERT_X(instance_, "Single", "asked for before it was made");
        return static_cast<T*>(instance_);
    }

protected:
    Single() { instance_ = this; }  // No T yet: its construction goes on.
    ~Single() { instance_ = nullptr; }
    Q_DISABLE_COPY_MOVE(Single)

private:
    inline static Single* instance_ = nullptr;
};

}  // namespace Webcam
