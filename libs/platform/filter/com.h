#pragma once

#include <cstdint>
#include <utility>

#include "platform/system/guid.h"

/// The frame in which a camera that is a program lives: a library that video applications load, with a source
/// filter in it. Objects cross the library's border as interfaces that count their references.
namespace platform::filter {

/// Negative is a failure.
using HResult = std::int32_t;

namespace hresult {
constexpr HResult failure(std::uint32_t code) {
    return static_cast<HResult>(code);
}
inline constexpr HResult kOk = 0;
inline constexpr HResult kFalse = 1;
inline constexpr HResult kNoMoreItems = 0x00040103;  ///< No failure: whoever lists things tests for kOk.
inline constexpr HResult kNotImplemented = failure(0x80004001);
inline constexpr HResult kNoInterface = failure(0x80004002);
inline constexpr HResult kPointer = failure(0x80004003);
inline constexpr HResult kFail = failure(0x80004005);
inline constexpr HResult kUnexpected = failure(0x8000FFFF);
inline constexpr HResult kClassNotAvailable = failure(0x80040111);
inline constexpr HResult kInvalidMediaType = failure(0x80040200);
inline constexpr HResult kAlreadyConnected = failure(0x80040204);
inline constexpr HResult kNoAcceptableTypes = failure(0x80040207);
inline constexpr HResult kNotStopped = failure(0x80040224);
inline constexpr HResult kNotFound = failure(0x80070002);
inline constexpr HResult kAccessDenied = failure(0x80070005);
inline constexpr HResult kOutOfMemory = failure(0x8007000E);
inline constexpr HResult kInvalidArgument = failure(0x80070057);
inline constexpr HResult kModuleNotFound = failure(0x8007007E);
inline constexpr HResult kPropertyIdUnsupported = failure(0x80070490);
inline constexpr HResult kPropertySetUnsupported = failure(0x80070492);
}  // namespace hresult

class IUnknown {
public:
    static constexpr Guid kId = guid("{00000000-0000-0000-C000-000000000046}");

    /// Gives the object's interface of this id, with one more reference.
    virtual HResult QueryInterface(const Guid& id, void** result) = 0;
    virtual std::uint32_t AddRef() = 0;
    virtual std::uint32_t Release() = 0;

protected:
    ~IUnknown() = default;
};

/// The end of a QueryInterface that has found what it was asked for.
template <class Interface>
HResult handOut(Interface* found, void** result) {
    if (!result) return hresult::kPointer;
    found->AddRef();
    *result = found;
    return hresult::kOk;
}

/// Owns one reference.
template <class Interface>
class ComPtr {
public:
    ComPtr() = default;
    ComPtr(ComPtr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    ComPtr& operator=(ComPtr other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~ComPtr() {
        if (object_) get()->Release();
    }

    /// Where a call puts the reference that it hands out. For an empty pointer only.
    void** receive() { return &object_; }

    Interface* get() const { return static_cast<Interface*>(object_); }
    Interface* operator->() const { return get(); }
    explicit operator bool() const { return object_ != nullptr; }

    /// Another interface of the same object; empty when it has none.
    template <class Other>
    [[nodiscard]] ComPtr<Other> as() const {
        ComPtr<Other> other;
        get()->QueryInterface(Other::kId, other.receive());
        return other;
    }

private:
    void* object_ = nullptr;
};

}  // namespace platform::filter
