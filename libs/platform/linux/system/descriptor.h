/*
 * Gives a file descriptor one owner, which closes it once; a negative value stands for none.
 */
#pragma once

#include <utility>

#include <unistd.h>

namespace platform {

/// Owns a file descriptor.
class Descriptor {
public:
    Descriptor() = default;
    explicit Descriptor(int value) : value_(value) {}
    Descriptor(Descriptor&& other) noexcept : value_(other.release()) {}
    Descriptor& operator=(Descriptor&& other) noexcept {
        // Taken out before reset(), so that a self-move finds -1 there, closes nothing and gets
        // its number back.
        const int value = other.release();
        reset();
        value_ = value;
        return *this;
    }
    ~Descriptor() { reset(); }

    int get() const { return value_; }
    explicit operator bool() const { return value_ >= 0; }
    int release() { return std::exchange(value_, -1); }
    void reset() {
        if (value_ >= 0) close(release());
    }

private:
    int value_ = -1;
};

}  // namespace platform
