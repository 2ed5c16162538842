#include "source_filter/virtual_cam_source.h"

#include <cstring>
#include <new>
#include <utility>

#include "foundation/log.h"
#include "source_filter/client_log.h"
#include "source_filter/offered_formats.h"

namespace korva::vcam {

using namespace platform::filter;
using namespace hresult;

namespace {

constexpr int kFirstTypeIndex = 1;

bool isInTable(int index) {
    return index >= 0 && std::cmp_less(index, GetVirtualCameraModes().size());
}

}  // namespace

CKCamStream::CKCamStream(CSource& filter)
    : CSourceStream(filter, kVirtualCameraName, mediaTypeOf(GetVirtualCameraModes()[kFirstTypeIndex])) {}

CKCamStream::~CKCamStream() {
    LOG_I() << "begin free CKCamStream ";
    service_.ClientClosed();
    service_.StopHeartbeat();
    LOG_I() << "end free CKCamStream ";
}

HResult CKCamStream::QueryInterface(const Guid& id, void** result) {
    if (id == IAMStreamConfig::kId) return handOut<IAMStreamConfig>(this, result);
    if (id == IKsPropertySet::kId) return handOut<IKsPropertySet>(this, result);
    return CSourceStream::QueryInterface(id, result);
}

// Agreeing on a type

HResult CKCamStream::GetMediaType(int position, MediaType* type) {
    if (position < 0) return kInvalidArgument;
    if (!isInTable(position)) return kNoMoreItems;
    if (position == 0) return GetFormat(type);
    if (!type) return kPointer;
    *type = mediaTypeOf(GetVirtualCameraModes()[position]);
    return kOk;
}

HResult CKCamStream::CheckMediaType(const MediaType* type) {
    return type && isOffered(*type) ? kOk : kInvalidArgument;
}

HResult CKCamStream::SetMediaType(const MediaType& type) {
    const HResult result = CSourceStream::SetMediaType(type);
    LOG_I() << "SetMediaType, hr: " << result;
    return result;
}

std::size_t CKCamStream::DecideBufferSize() {
    const BitmapInfoHeader bitmap = currentType().videoInfo()->bitmap;
    return static_cast<std::size_t>(bitmap.biWidth) * bitmap.biHeight * 2;
}

HResult CKCamStream::SetFormat(const MediaType* type) {
    if (!type) {
        LOG_E() << "Param is null";
        return kInvalidMediaType;
    }
    if (CheckMediaType(type) != kOk) return kFail;
    const VideoInfoHeader format = *type->videoInfo();
    LOG_I() << "SetFormat was called! buffer size: " << format.bitmap.biSizeImage;
    const std::lock_guard lock(filter().stateLock());
    if (filter().GetState() != FilterState::Stopped) return kFail;
    currentType().setVideoInfo(format);
    if (graph()) graph()->Reconnect(*this);
    return kOk;
}

HResult CKCamStream::GetFormat(MediaType* type) {
    if (!type) return kPointer;
    const std::lock_guard lock(filter().stateLock());
    *type = currentType();
    return kOk;
}

HResult CKCamStream::GetNumberOfCapabilities(int* count, int* size) {
    if (!count || !size) return kPointer;
    *count = static_cast<int>(GetVirtualCameraModes().size());
    *size = sizeof(VideoStreamConfigCaps);
    return kOk;
}

HResult CKCamStream::GetStreamCaps(int index, MediaType* type, VideoStreamConfigCaps* capabilities) {
    if (!isInTable(index)) return kInvalidArgument;
    if (!type || !capabilities) return kPointer;
    const VirtualCameraMode& mode = GetVirtualCameraModes()[index];
    *type = mediaTypeOf(mode);
    type->fixedSizeSamples = false;
    *capabilities = capabilitiesOf(mode);
    return kOk;
}

// The pin's category

HResult CKCamStream::Set(const Guid& /*set*/, std::uint32_t /*id*/, std::span<const std::byte> /*data*/) {
    return kNotImplemented;
}

HResult CKCamStream::Get(const Guid& set, std::uint32_t id, std::span<std::byte> data,
                         std::uint32_t* returned) {
    if (const HResult known = QuerySupported(set, id, nullptr); known != kOk) return known;
    if (!data.data() && !returned) return kPointer;
    if (returned) *returned = sizeof kPinCategoryCapture;
    if (!data.data()) return kOk;
    if (data.size() < sizeof kPinCategoryCapture) return kUnexpected;
    std::memcpy(data.data(), &kPinCategoryCapture, sizeof kPinCategoryCapture);
    return kOk;
}

HResult CKCamStream::QuerySupported(const Guid& set, std::uint32_t id, std::uint32_t* support) {
    if (set != kPinProperties) return kPropertySetUnsupported;
    if (id != kPinCategoryProperty) return kPropertyIdUnsupported;
    if (support) *support = kSupportsGet;
    return kOk;
}

// The streaming thread

void CKCamStream::OnThreadCreate() {
    LOG_I() << "OnThreadCreate()";
    delivery_.emplace(*currentType().videoInfo());
}

void CKCamStream::OnThreadStartPlay() {
    LOG_I() << "OnThreadStartPlay()";
}

HResult CKCamStream::FillBuffer(MediaSample& sample) {
    return resolutionRequested_ ? delivery_->fillNext(sample)
                                : delivery_->fillFirst(sample, service_, resolutionRequested_);
}

void CKCamStream::OnThreadDestroy() {
    LOG_I() << "Thread destroy";
    service_.ClientClosed();
    LOG_I() << "OnThreadDestroy " << GetHostProcessName();
    delivery_.reset();
}

// The filter

CSource* CKCam::CreateInstance() try {
    InitClientLog();
    LOG_I() << "CKCam::CreateInstance!";
    return new CKCam;
} catch (const std::bad_alloc&) {
    return nullptr;
}

CKCam::CKCam() {
    auto pin = std::make_unique<CKCamStream>(*this);
    pin_ = pin.get();
    addPin(std::move(pin));
}

HResult CKCam::QueryInterface(const Guid& id, void** result) {
    if (id == IAMStreamConfig::kId || id == IKsPropertySet::kId) return pin_->QueryInterface(id, result);
    return CSource::QueryInterface(id, result);
}

}  // namespace korva::vcam
