#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/filter/interfaces.h"

/// The bases of a source filter: they keep the states, make the connection and run the streaming thread.
namespace platform::filter {

class CSourceStream;

/// A filter with outputs only. It is made with `new` and ends with its last reference.
class CSource : public IBaseFilter {
public:
    CSource(const CSource&) = delete;
    CSource& operator=(const CSource&) = delete;

    /// How many filters of this library are alive.
    static int instances();

    HResult QueryInterface(const Guid& id, void** result) override;
    std::uint32_t AddRef() final;
    std::uint32_t Release() final;

    HResult GetPin(int index, void** pin) final;
    HResult Pause() final;
    HResult Run() final;
    HResult Stop() final;
    FilterState GetState() final;

    /// Guards the state, and each pin's type and connection. A pin's thread never takes it: type and
    /// connection change only while there is no such thread.
    std::recursive_mutex& stateLock() { return stateLock_; }

protected:
    CSource();
    virtual ~CSource();
    void addPin(std::unique_ptr<CSourceStream> pin);

private:
    HResult enter(FilterState state);

    std::atomic<std::uint32_t> references_ = 0;
    std::recursive_mutex stateLock_;
    FilterState state_ = FilterState::Stopped;
    std::vector<std::unique_ptr<CSourceStream>> pins_;
};

/// A pin that fills one sample after the other on a thread of its own. It shares its filter's references.
class CSourceStream : public IPin {
public:
    virtual ~CSourceStream() = default;

    HResult QueryInterface(const Guid& id, void** result) override;
    std::uint32_t AddRef() override { return filter_.AddRef(); }
    std::uint32_t Release() override { return filter_.Release(); }

    const char* Name() const final { return name_.c_str(); }
    HResult Connect(IFilterGraph& graph, const MediaType* type) final;
    HResult Disconnect() final;

protected:
    CSourceStream(CSource& filter, std::string name, MediaType type);

    /// Takes the type that was agreed on.
    virtual HResult SetMediaType(const MediaType& type);
    /// The bytes that a sample of the current type needs.
    virtual std::size_t DecideBufferSize() = 0;

    // On the streaming thread, in this order. A failure of FillBuffer ends the stream.
    virtual void OnThreadCreate() = 0;
    virtual void OnThreadStartPlay() = 0;
    virtual HResult FillBuffer(MediaSample& sample) = 0;
    virtual void OnThreadDestroy() = 0;

    CSource& filter() const { return filter_; }
    MediaType& currentType() { return type_; }
    /// Null while the pin isn't connected.
    IFilterGraph* graph() const { return graph_; }

private:
    friend class CSource;
    void startStreaming();
    void stopStreaming() { thread_ = {}; }
    void stream(const std::stop_token& stop);

    CSource& filter_;
    const std::string name_;
    MediaType type_;
    IFilterGraph* graph_ = nullptr;
    std::vector<std::byte> buffer_;
    std::jthread thread_;
};

/// Makes the filters of one class. It lives as long as its library.
class CClassFactory final : public IClassFactory {
public:
    /// Gives a new filter without a reference; null when memory runs out.
    using Create = CSource* (*)();
    explicit CClassFactory(Create create) : create_(create) {}

    HResult QueryInterface(const Guid& id, void** result) override;
    std::uint32_t AddRef() override { return 1; }
    std::uint32_t Release() override { return 1; }
    HResult CreateInstance(const Guid& id, void** result) override;

private:
    const Create create_;
};

}  // namespace platform::filter
