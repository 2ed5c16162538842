#include "desktop/preview/preview_facts.h"

#include <algorithm>

namespace Webcam {
namespace {

bool isDue(const PreviewFacts& facts) {
    if (facts.cameraPath.empty() || facts.own.resetting) return false;
    return facts.own.neededByFeature || (!facts.closedByUser && (facts.shown || facts.recording));
}

/// Until the service has followed to another camera, it tells about the one before.
bool serviceHasCamera(const PreviewFacts& facts) {
    return facts.service.opened && facts.service.camera == facts.cameraPath;
}

/// Before a status that is younger than the stream, it may have been this preview that had the camera.
bool serviceLacksCamera(const PreviewFacts& facts) {
    return facts.service.occupied && facts.service.camera == facts.cameraPath && facts.own.serviceHeard;
}

/// Between two openings the service needs it free, or others would see no picture from then on.
bool leavesCameraToCall(const PreviewFacts& facts) {
    return facts.own.leftCall && facts.service.inCall && facts.feedsVirtualCamera &&
           !showsVirtualCamera(facts);
}

}  // namespace

bool joinsCall(const PreviewFacts& facts) {
    if (facts.own.leftCall) return false;
    // A recording keeps the effects that it has, also when the call ends before it.
    if (facts.own.joinedCall && (facts.service.inCall || facts.recording)) return true;
    const bool othersHaveCamera =
        facts.own.stream == PreviewState::PreviewOccupied && !serviceHasCamera(facts);
    return facts.service.inCall && isDue(facts) && !othersHaveCamera;
}

bool showsVirtualCamera(const PreviewFacts& facts) {
    return facts.feedsVirtualCamera && facts.virtualCameraInstalled &&
           (facts.wantsVirtual || facts.own.joinedCall);
}

std::optional<ViewData> formatOfCall(const PreviewFacts& facts) {
    if (!showsVirtualCamera(facts)) return std::nullopt;
    if (facts.service.inCall) return facts.service.picture;
    // A service that was lost tells of no end. The next one starts in a moment and has yet to hear the call,
    // and another format would end some recordings.
    const bool lost = facts.own.callsFormat && !facts.service.callEnded;
    return lost && facts.recording ? std::optional(facts.format) : std::nullopt;
}

VirtualPicture pictureOfVirtualCamera(const PreviewFacts& facts) {
    const ServiceStatus& service = facts.service;
    return {.format = service.inCall ? service.picture.value_or(facts.format) : facts.format,
            .seen = service.inCall || showsVirtualCamera(facts)};
}

std::optional<CaptureParams> dueStream(const PreviewFacts& facts) {
    if (!isDue(facts) || leavesCameraToCall(facts)) return std::nullopt;
    const bool isVirtual = showsVirtualCamera(facts);
    const int rate = facts.format.frameRate;
    return CaptureParams{.deviceName = isVirtual ? "Korvel Virtual Camera" : facts.cameraName,
                         .devicePath = facts.cameraPath,
                         .width = facts.format.width,
                         .height = facts.format.height,
                         .fps = isVirtual ? std::min(rate, kVirtualRate) : rate,
                         .isVirtual = isVirtual};
}

PreviewState shownState(const PreviewFacts& facts) {
    if (isDue(facts) && leavesCameraToCall(facts)) return PreviewState::PreviewOccupied;
    const PreviewState stream = facts.own.stream;
    if (facts.own.strangePortrait) return PreviewState::PreviewVirtualStreamNotSupport;
    if (showsVirtualCamera(facts) && serviceLacksCamera(facts) && stream != PreviewState::PreviewClosed)
        return PreviewState::PreviewVirtualStreamOccupied;
    // A service that had only the preview to serve lets go of the camera in a moment.
    const bool serviceLeaves = facts.feedsVirtualCamera && facts.service.running && !facts.service.inCall &&
                               !serviceLacksCamera(facts);
    if (stream == PreviewState::PreviewOccupied && serviceLeaves) return PreviewState::PreviewNull;
    return stream;
}

}  // namespace Webcam
