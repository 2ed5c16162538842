#pragma once

#include <optional>

#include "platform/filter/source.h"
#include "source_filter/frame_delivery.h"
#include "source_filter/service_zeruzezera.h"

namespace korva::vcam {

using platform::Guid;
using platform::filter::HResult;
using platform::filter::MediaType;

/// The virtual camera's one output: it offers the mode table, and streams the service's picture. The service
/// is started by the first sample and kept alive until the pin's end, also while the filter is stopped.
class CKCamStream final : public platform::filter::CSourceStream,
                          public platform::filter::IAMStreamConfig,
                          public platform::filter::IKsPropertySet {
public:
    explicit CKCamStream(platform::filter::CSource& filter);
    ~CKCamStream() override;

    HResult QueryInterface(const Guid& id, void** result) override;
    std::uint32_t AddRef() override { return CSourceStream::AddRef(); }
    std::uint32_t Release() override { return CSourceStream::Release(); }

    /// Position 0 is the current type, the others are the table's entries of that index.
    HResult GetMediaType(int position, MediaType* type) override;
    HResult CheckMediaType(const MediaType* type) override;

    HResult SetFormat(const MediaType* type) override;
    HResult GetFormat(MediaType* type) override;
    HResult GetNumberOfCapabilities(int* count, int* size) override;
    HResult GetStreamCaps(int index, MediaType* type,
                          platform::filter::VideoStreamConfigCaps* capabilities) override;

    HResult Set(const Guid& set, std::uint32_t id, std::span<const std::byte> data) override;
    HResult Get(const Guid& set, std::uint32_t id, std::span<std::byte> data,
                std::uint32_t* returned) override;
    HResult QuerySupported(const Guid& set, std::uint32_t id, std::uint32_t* support) override;

private:
    HResult SetMediaType(const MediaType& type) override;
    std::size_t DecideBufferSize() override;

    void OnThreadCreate() override;
    void OnThreadStartPlay() override;
    HResult FillBuffer(platform::filter::MediaSample& sample) override;
    void OnThreadDestroy() override;

    ServiceZeruzezera service_;
    bool resolutionRequested_ = false;  ///< Only a pin's first size is asked for; later ones are scaled.
    std::optional<FrameDelivery> delivery_;
};

/// The filter that video applications open as a camera.
class CKCam final : public platform::filter::CSource {
public:
    static CSource* CreateInstance();

    HResult QueryInterface(const Guid& id, void** result) override;

private:
    CKCam();

    CKCamStream* pin_ = nullptr;
};

}  // namespace korva::vcam
