#pragma once

#include <functional>
#include <memory>

#include "platform/filter/filter_library.h"

namespace platform::filter {

/// A source filter as a video application holds it: loaded, and its first pin led to two functions.
/// Destroying it stops and releases the filter.
class CaptureGraph final : private IFilterGraph {
public:
    /// Both are called on the pin's thread.
    struct Receivers {
        std::function<void(const MediaSample&)> onSample;
        std::function<void(HResult reason)> onEnd;
    };

    /// Null when the class isn't registered, its library can't be loaded or its filter has no pin.
    [[nodiscard]] static std::unique_ptr<CaptureGraph> create(const Guid& classId, Receivers receivers);
    ~CaptureGraph();

    const ComPtr<IBaseFilter>& filter() const { return filter_; }
    const ComPtr<IPin>& pin() const { return pin_; }
    /// Connects the pin with the type that it prefers.
    [[nodiscard]] HResult connect() { return Reconnect(*pin_.get()); }

private:
    CaptureGraph(FilterLibrary library, Receivers receivers)
        : library_(std::move(library)), receivers_(std::move(receivers)) {}

    HResult Receive(const MediaSample& sample) override;
    void EndOfStream(HResult reason) override;
    HResult Reconnect(IPin& pin) override;

    const FilterLibrary library_;
    const Receivers receivers_;
    ComPtr<IBaseFilter> filter_;
    ComPtr<IPin> pin_;
};

}  // namespace platform::filter
