#include "platform/filter/source.h"

#include <exception>
#include <new>
#include <utility>

#include "platform/system/thread_name.h"

namespace platform::filter {

using namespace hresult;

namespace {

std::atomic<int> livingFilters = 0;

HResult refuseInterface(void** result) {
    if (!result) return kPointer;
    *result = nullptr;
    return kNoInterface;
}

}  // namespace

CSource::CSource() {
    ++livingFilters;
}

CSource::~CSource() {
    pins_.clear();
    --livingFilters;
}

int CSource::instances() {
    return livingFilters;
}

void CSource::addPin(std::unique_ptr<CSourceStream> pin) {
    const std::lock_guard lock(stateLock_);
    pins_.push_back(std::move(pin));
}

HResult CSource::QueryInterface(const Guid& id, void** result) {
    if (id == IUnknown::kId || id == IBaseFilter::kId) return handOut<IBaseFilter>(this, result);
    return refuseInterface(result);
}

std::uint32_t CSource::AddRef() {
    return ++references_;
}

std::uint32_t CSource::Release() {
    const std::uint32_t left = --references_;
    if (left == 0) {
        Stop();  // The pins' threads call what the destructors are about to take away.
        delete this;
    }
    return left;
}

HResult CSource::GetPin(int index, void** pin) {
    const std::lock_guard lock(stateLock_);
    if (index < 0) return kInvalidArgument;
    if (std::cmp_greater_equal(index, pins_.size())) return kNoMoreItems;
    return handOut<IPin>(pins_[index].get(), pin);
}

HResult CSource::Pause() {
    return enter(FilterState::Paused);
}

HResult CSource::Run() {
    return enter(FilterState::Running);
}

HResult CSource::Stop() {
    return enter(FilterState::Stopped);
}

FilterState CSource::GetState() {
    const std::lock_guard lock(stateLock_);
    return state_;
}

HResult CSource::enter(FilterState state) {
    const std::lock_guard lock(stateLock_);
    const FilterState before = std::exchange(state_, state);
    for (const auto& pin : pins_) {
        if (state == FilterState::Stopped) {
            pin->stopStreaming();
        } else if (before == FilterState::Stopped) {
            pin->startStreaming();
        }
    }
    return kOk;
}

CSourceStream::CSourceStream(CSource& filter, std::string name, MediaType type)
    : filter_(filter), name_(std::move(name)), type_(std::move(type)) {}

HResult CSourceStream::QueryInterface(const Guid& id, void** result) {
    if (id == IUnknown::kId || id == IPin::kId) return handOut<IPin>(this, result);
    return refuseInterface(result);
}

HResult CSourceStream::Connect(IFilterGraph& graph, const MediaType* type) try {
    const std::lock_guard lock(filter_.stateLock());
    if (graph_) return kAlreadyConnected;
    if (filter_.GetState() != FilterState::Stopped) return kNotStopped;
    MediaType preferred;
    if (!type && GetMediaType(0, &preferred) == kOk) type = &preferred;
    if (CheckMediaType(type) != kOk) return kNoAcceptableTypes;
    if (const HResult taken = SetMediaType(*type); taken < 0) return taken;
    buffer_.resize(DecideBufferSize());
    graph_ = &graph;
    return kOk;
} catch (const std::bad_alloc&) {
    return kOutOfMemory;
}

HResult CSourceStream::Disconnect() {
    const std::lock_guard lock(filter_.stateLock());
    if (filter_.GetState() != FilterState::Stopped) return kNotStopped;
    return std::exchange(graph_, nullptr) ? kOk : kFalse;
}

HResult CSourceStream::SetMediaType(const MediaType& type) {
    type_ = type;
    return kOk;
}

void CSourceStream::startStreaming() {
    if (!graph_) return;
    thread_ = std::jthread([this](const std::stop_token& stop) {
        nameThisThread("filter stream");
        OnThreadCreate();
        OnThreadStartPlay();
        stream(stop);
        OnThreadDestroy();
    });
}

void CSourceStream::stream(const std::stop_token& stop) try {
    while (!stop.stop_requested()) {
        MediaSample sample{.buffer = buffer_};
        if (const HResult filled = FillBuffer(sample); filled != kOk) {
            graph_->EndOfStream(filled);
            return;
        }
        if (stop.stop_requested() || graph_->Receive(sample) != kOk) return;
    }
} catch (const std::exception&) {
    graph_->EndOfStream(kUnexpected);  // The application must live on.
}

HResult CClassFactory::QueryInterface(const Guid& id, void** result) {
    if (id == IUnknown::kId || id == IClassFactory::kId) return handOut<IClassFactory>(this, result);
    return refuseInterface(result);
}

HResult CClassFactory::CreateInstance(const Guid& id, void** result) {
    if (!result) return kPointer;
    CSource* const filter = create_();
    if (!filter) return kOutOfMemory;
    filter->AddRef();
    const HResult found = filter->QueryInterface(id, result);
    filter->Release();
    return found;
}

}  // namespace platform::filter
